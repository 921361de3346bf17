#pragma once

#include "Tools/Characters/Figure/Figure.h"

// The share with which each bone moves a point. The sum is 1. The shares depend only on the position and have smooth
// ramps across the joints.
using BoneShares = std::array<float, HumanoidRig::kSkinBoneCount>;

BoneShares GetBodyShares(const Figure& figure, const hkvVec3& p, Material material);
BoneShares GetHeadShares(const Figure& figure, const hkvVec3& p, Material material);
