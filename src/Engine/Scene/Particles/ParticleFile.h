#pragma once

#include "Engine/Base/Math/Curve.h"
#include "Engine/Scene/Particles/Particles.h"

#include <string_view>

enum class VParticleShape
{
  Point,
  Box,
  Sphere,
  Mesh  // the surface of the effect's emitter
};

struct VParticleRange
{
  float min = 0.0f;
  float max = 0.0f;
};

// A group of particles as a file describes it. Directions are those of the effect, lengths are cm at scaling 1.
struct VParticleGroupData
{
  VParticleGroupData();

  // Looks
  VParticleGroupType type = VParticleGroupType::Billboard;
  VTextureLink texture;
  int transparency = 12;  // as surfaces have it: alpha for particles
  VColorRef color;
  int renderOrder = 0x200;
  bool isRefracting = false;  // then the texture is a normal map, and the order has no effect
  bool isAttached = false;    // particles go along with the effect

  // Emission
  float rate = 20.0f;     // particles a second
  int burst = 0;          // at the start
  float emitTime = 1.0f;  // 0: endless
  int maxCount = 100;     // at one time
  VParticleShape shape = VParticleShape::Point;
  hkvVec3 extent;  // whole size of the shape

  // Each particle
  VParticleRange life{1.0f, 1.0f};
  VParticleRange speed;
  VParticleRange spin;  // degrees a second
  hkvVec3 direction{0, 0, 1};
  float spread = 0.0f;   // degrees away from the direction
  float gravity = 0.0f;  // cm/s² downwards
  float drag = 0.0f;     // share of its speed that it loses in a second, at first
  VCurve2DBase size;     // over the share of its life
  VCurve2DBase alpha;
};

// False when the file is missing, or after a warning when it is damaged. A wrong value costs a warning and itself.
bool ReadParticleFile(const char* fileName, std::vector<std::unique_ptr<VParticleGroupData>>& groups);
