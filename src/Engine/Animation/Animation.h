#pragma once

#include "Engine/Animation/Allocation.h"
#include "Engine/Animation/Transform.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

// The keys of one bone, relative to its parent.
struct GrannyTrack
{
  VString boneName;
  GrannyArray<hkvQuat> rotations;  // one a frame, or a single one for the whole animation
  GrannyArray<hkvVec3> positions;  // one a frame, or none: the bone keeps its rest position
};

struct GrannyTextEntry
{
  float time = 0.0f;  // seconds
  VString text;
};

struct GrannyTextTrack
{
  GrannyArray<GrannyTextEntry> entries;  // in time order
};

struct GrannyTrackGroup
{
  VString name;                      // kGrannyRootName when the animation has a track of the root bone, otherwise empty
  GrannyTransform initialPlacement;  // where the character starts; in a paired animation, relative to the victim
  GrannyArray<GrannyTextTrack> textTracks;
};

// The root's path since frame 0.
struct GrannyRootKey
{
  hkvVec3 position;
  float yaw = 0.0f;  // radians, not wrapped
};

// How far the character moves over a time range, in its own space at the start of the range: walking ahead is +x.
struct GrannyRootMotion
{
  hkvVec3 translation;
  hkvVec3 rotation;  // radians about x, y and z; z is the yaw, positive to the left. Animations only turn about z.

  GrannyRootMotion Then(const GrannyRootMotion& next) const;  // this motion followed by another
  GrannyRootMotion operator*(float weight) const { return {translation * weight, rotation * weight}; }
  GrannyRootMotion operator+(const GrannyRootMotion& other) const
  {
    return {translation + other.translation, rotation + other.rotation};
  }
};

// A clip of evenly spaced frames. Counted: a source that plays it keeps it alive after its file has been freed.
struct GrannyAnimation : VRefTarget, GrannyAllocated
{
  VString name;
  float duration = 0.0f;  // seconds from the first frame to the last
  int frameCount = 1;     // a loop repeats its first frame at the end
  GrannyArray<GrannyTrack> tracks;
  GrannyArray<GrannyRootKey> rootKeys;        // one a frame, or none without root motion
  GrannyArray<GrannyTrackGroup> trackGroups;  // a file stores exactly one

  // A position between two frames.
  struct FramePosition
  {
    size_t frame = 0;
    size_t nextFrame = 0;
    float fraction = 0.0f;
  };
  FramePosition FindFrame(float time) const;  // clamped to the animation

  // In a loop, times outside 0 .. duration belong to other passes; otherwise they are clamped. "to" may lie before
  // "from".
  GrannyRootMotion GetRootMotion(float from, float to, bool isLooping) const;
};

// Overwrites the rotation, and the position if the track has one.
inline void GrannySampleTrack(const GrannyTrack& track, const GrannyAnimation::FramePosition& at, GrannyTransform& bone)
{
  if (track.rotations.size() == 1)
    bone.orientation = track.rotations[0];
  else
    bone.orientation = GrannyBlendRotations(track.rotations[at.frame], track.rotations[at.nextFrame], at.fraction);
  if (!track.positions.empty())
    bone.position = track.positions[at.frame] * (1.0f - at.fraction) + track.positions[at.nextFrame] * at.fraction;
}
