/*
 * Declares the debugging state that all character animation code shares: one global set of display
 * switches, one global set of profiling element ids, some text colours, and a function that writes
 * text above an object.
 */
#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/VString.h"

// A forward declaration is enough, because the object is only passed by reference.
class VisObject3D_cl;

// Debug switches, set by the console variables "granny_...".
struct CharacterSwitches
{
  bool showCutsceneInfo = false;
  bool showFootIk = false;
  bool showAiming = false;
  bool showStates = false;
  bool showLod = false;
  bool showAnimEvents = false;
  bool showAnimSyncBars = false;
  bool showMotionVectors = false;
  bool showCapsule = false;
  bool showStatesExplicit = false;
  bool footsteps = false;
  bool showVisionSkeletons = false;
  bool showGrannySkeletons = false;
  bool showMoods = false;
  bool showVirtualMotionDelta = false;
  bool showDeserializedStates = false;
};
// Only a declaration; exactly one source file must define the object.
extern CharacterSwitches g_CharacterSwitches;

// Profiling elements of the group "GrannyAnimations".
struct CharacterProfiling
{
  // Each id holds kNoProfilingElement until a real element is assigned.
  int think = kNoProfilingElement;
  int footIk = kNoProfilingElement;
  int sampling = kNoProfilingElement;
  int aiming = kNoProfilingElement;
  int ragdoll = kNoProfilingElement;
  int skeleton = kNoProfilingElement;
  int boneQueries = kNoProfilingElement;
};
extern CharacterProfiling g_CharacterProfiling;

namespace CharacterColors
{
// Being inline, these constants can be included by many source files without duplicate
// definitions.
inline constexpr VColorRef kRed{255, 0, 0};
inline constexpr VColorRef kGreen{0, 255, 0};
inline constexpr VColorRef kBlue{0, 0, 255};
inline constexpr VColorRef kYellow{255, 255, 0};
inline constexpr VColorRef kWhite{255, 255, 255};
}

// A duration of 0 shows the text for one frame.
void ShowTextAbove(const VisObject3D_cl& object, float height, const VString& text, VColorRef color,
                   float seconds = 0.0f);
