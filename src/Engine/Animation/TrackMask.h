#pragma once

#include "Engine/Animation/Model.h"

// The New and Free functions in this file are for callers that need an object on the heap. The game has only members.

// A weight of 0 to 1 for each bone of one skeleton.
struct GrannyTrackMask : GrannyAllocated
{
  float defaultWeight = 0.0f;  // weight of the bones outside the mask
  GrannyArray<float> weights;
};
GrannyTrackMask* GrannyNewTrackMask(float defaultWeight, int boneCount);
void GrannyFreeTrackMask(GrannyTrackMask* mask);
void GrannySetTrackMaskBoneWeight(GrannyTrackMask& mask, int bone, float weight);  // no effect outside the mask

// Weights by track name, for any skeleton. May be copied.
struct GrannyUnboundTrackMask : GrannyAllocated
{
  struct Entry
  {
    VString name;
    float weight = 0.0f;
  };

  float defaultWeight = 0.0f;  // weight of the tracks without an entry
  GrannyArray<Entry> entries;
};
GrannyUnboundTrackMask* GrannyNewUnboundTrackMask(float defaultWeight, int entryCount);
void GrannyFreeUnboundTrackMask(GrannyUnboundTrackMask* mask);
GrannyTrackMask GrannyBindTrackMask(const GrannyUnboundTrackMask& mask, const GrannySkeleton& skeleton);
