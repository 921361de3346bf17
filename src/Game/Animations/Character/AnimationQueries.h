#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <vector>

// Facts about a clip that don't need a character. Names are those of the catalogue, without folder and extension.

struct TextTrackEntry
{
  VString text;
  float time = 0.0f;  // seconds
};

float GetAnimationDuration(const char* name);                                // 0 when the clip is missing
std::vector<TextTrackEntry> GetAnimationTextTrackEntries(const char* name);  // in file order
// Writes the root's placement at the start of the clip. Returns false and writes nothing when the clip has none.
bool GetAnimationRootMotion(const char* name, hkvVec3& position, hkvQuat& rotation);

hkvVec3 QuatToEulerDegrees(const hkvQuat& rotation);  // yaw, pitch, roll
