/*
 * Creates per-bone weight masks and binds masks by name to a skeleton. Binding starts with the
 * default weight for every bone and then overwrites the bones that have an entry.
 */
#include "Engine/Animation/TrackMask.h"

#include <algorithm>

GrannyTrackMask* GrannyNewTrackMask(float defaultWeight, int boneCount)
{
  return new GrannyTrackMask{
      {}, defaultWeight, GrannyArray<float>(static_cast<size_t>(std::max(boneCount, 0)), defaultWeight)};
}

void GrannyFreeTrackMask(GrannyTrackMask* mask)
{
  delete mask;
}

void GrannySetTrackMaskBoneWeight(GrannyTrackMask& mask, int bone, float weight)
{
  // A negative bone becomes a huge index in the cast, so this one test covers both ends.
  if (static_cast<size_t>(bone) < mask.weights.size())
    mask.weights[static_cast<size_t>(bone)] = weight;
}

GrannyUnboundTrackMask* GrannyNewUnboundTrackMask(float defaultWeight, int entryCount)
{
  auto* mask = new GrannyUnboundTrackMask{{}, defaultWeight, {}};
  mask->entries.resize(static_cast<size_t>(std::max(entryCount, 0)), {"", defaultWeight});
  return mask;
}

void GrannyFreeUnboundTrackMask(GrannyUnboundTrackMask* mask)
{
  delete mask;
}

GrannyTrackMask GrannyBindTrackMask(const GrannyUnboundTrackMask& mask, const GrannySkeleton& skeleton)
{
  GrannyTrackMask bound{{}, mask.defaultWeight, GrannyArray<float>(skeleton.bones.size(), mask.defaultWeight)};
  for (const GrannyUnboundTrackMask::Entry& entry : mask.entries)
  {
    // Names that the skeleton lacks are skipped, so one mask can serve different skeletons. If a
    // name occurs twice, the later entry wins.
    if (int bone = 0; GrannyFindBoneByName(skeleton, entry.name, bone))
      GrannySetTrackMaskBoneWeight(bound, bone, entry.weight);
  }
  return bound;
}
