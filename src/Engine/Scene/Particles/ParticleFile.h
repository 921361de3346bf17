#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Engine/Scene/Particles/Particles.h"

#include <string_view>

enum class VParticleShape
{
  Point,
  Box,
  Sphere,
  Ring,  // the rim of a disc on the ground, with the height of the extent
  Mesh   // the surface of the effect's emitter
};

struct VParticleRange
{
  float min = 0.0f;
  float max = 0.0f;
};

// A particle group as described by its file. Directions are in the effect's space; lengths are centimetres at scaling
// 1.
struct VParticleGroupData
{
  VParticleGroupData();

  // Appearance
  VParticleGroupType type = VParticleGroupType::Billboard;
  VTextureLink texture;
  int transparency = 12;  // a surface transparency type; 12 is particle alpha
  VColorRef color{255, 255, 255};
  int renderOrder = 0x200;
  bool isRefracting = false;  // uses the texture as a normal map, and ignores the render order
  bool isAttached = false;    // particles move with the effect
  bool isPiercing = false;    // particles shine through what hides them

  // Emission
  float rate = 20.0f;     // particles a second
  int burst = 0;          // particles emitted at the start
  float emitTime = 1.0f;  // 0 emits forever
  int maxCount = 100;     // limit for the particles alive at the same time
  VParticleShape shape = VParticleShape::Point;
  hkvVec3 extent;  // full size of the shape

  // Each particle
  VParticleRange life{1.0f, 1.0f};
  VParticleRange speed;
  VParticleRange spin;  // degrees a second
  hkvVec3 direction{0, 0, 1};
  float spread = 0.0f;   // degrees away from the direction
  float gravity = 0.0f;  // cm/s² downwards
  float drag = 0.0f;     // exponential loss of speed per second
  VCurve2DBase size;     // over the normalised lifetime
  VCurve2DBase alpha;
};

// Returns false if the file is missing, or with a warning if it is damaged. An invalid value is skipped with a warning.
bool ReadParticleFile(const char* fileName, std::vector<std::unique_ptr<VParticleGroupData>>& groups);
