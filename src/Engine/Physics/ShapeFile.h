#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <optional>
#include <vector>

// The XML files of ragdolls and of rigid bodies' shapes; docs/physics.md describes them.

struct PrimitiveShape
{
  enum class Kind
  {
    Box,
    Sphere,
    Capsule  // along its z axis
  };
  Kind kind = Kind::Box;
  hkvVec3 size{};       // size of a box
  float radius = 0.0f;  // radius of a sphere or a capsule
  float length = 0.0f;  // distance between the centres of a capsule's ends
  hkvMat4 pose{};       // pose in the frame of the bone or the entity

  float GetVolume() const;  // cubic centimetres
};

struct BodyDescription
{
  VString bone;
  PrimitiveShape shape;
  float mass = 1.0f;      // kg
  float friction = 0.3f;  // against floors and walls; low, because clothes slide
};

struct JointDescription
{
  VString from;
  VString to;
  bool isHinge = false;
  hkvMat3 turn;  // rotation from the child bone's rest pose to the middle of the cone

  // Limits in degrees. A cone swings about the bone's z and y axes and twists about its x axis.
  float swing = 0.0f;
  float swing2 = 0.0f;
  float twist = 0.0f;
  hkvMat3 hingeFrame;    // turns z onto the hinge's axis
  float minimum = 0.0f;  // limits of a hinge for the rotation of "to" relative to "from"
  float maximum = 0.0f;
};

struct ShapeFile
{
  std::vector<BodyDescription> bodies;  // at least one
  std::vector<JointDescription> joints;

  static std::optional<ShapeFile> Load(const char* fileName);  // empty after one warning
};
