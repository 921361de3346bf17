#pragma once

#include "Tools/Characters/Figure/Figure.h"

// How much each bone moves a point; the sum is 1. Weights follow from the position: smooth ramps across the joints.
using BoneShares = std::array<float, HumanoidRig::kSkinBoneCount>;

BoneShares GetBodyShares(const Figure& figure, const hkvVec3& p, Material material);
BoneShares GetHeadShares(const Figure& figure, const hkvVec3& p, Material material);
