/*
 * Answers questions about clips: how long they last, which text events they carry, where their
 * root starts and how fast they travel. The free functions look up a clip by name in
 * GrannyFileCache and fall back to a zero, an empty list or false when it isn't found. The
 * StatefulCharacter methods start from a node of a state machine instead, most of them finding it
 * by its path, and read or set the clip source that it holds.
 */
#include "Game/Animations/Character/AnimationQueries.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Game/Animations/Character/StatefulCharacter.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/App/MathHelpers.h"

#include <algorithm>

// Clips by name

static const GrannyAnimation* FindFirstAnimation(const char* name)
{
  // A file can hold several animations. Duration and root placement come from the first alone,
  // whereas text entries are gathered from all of them.
  const GrannyFileInfo* file = GrannyFileCache::GetFileInfo(name);
  return file && !file->animations.empty() ? file->animations.front().Get() : nullptr;
}

static void AppendTextTrackEntries(const GrannyAnimation& animation, std::vector<TextTrackEntry>& entries)
{
  for (const GrannyTrackGroup& group : animation.trackGroups)
    for (const GrannyTextTrack& track : group.textTracks)
      for (const GrannyTextEntry& entry : track.entries)
        entries.push_back({entry.text, entry.time});
}

float GetAnimationDuration(const char* name)
{
  const GrannyAnimation* animation = FindFirstAnimation(name);
  return animation ? animation->duration : 0.0f;
}

std::vector<TextTrackEntry> GetAnimationTextTrackEntries(const char* name)
{
  std::vector<TextTrackEntry> entries;
  if (const GrannyFileInfo* file = GrannyFileCache::GetFileInfo(name))
  {
    for (const GrannyAnimation* animation : file->animations)
      AppendTextTrackEntries(*animation, entries);
  }
  return entries;
}

bool GetAnimationRootMotion(const char* name, hkvVec3& position, hkvQuat& rotation)
{
  const GrannyAnimation* animation = FindFirstAnimation(name);
  if (!animation)
    return false;
  const auto group =
      std::ranges::find_if(animation->trackGroups, [](const auto& each) { return each.name == kGrannyRootName; });
  if (group == animation->trackGroups.end())
    return false;
  // Both outputs are written only after the clip and its root group have been found, so a caller's
  // defaults survive a failure.
  position = group->initialPlacement.position;
  rotation = group->initialPlacement.orientation;
  return true;
}

hkvVec3 QuatToEulerDegrees(const hkvQuat& rotation)
{
  hkvVec3 radians;
  // The angles are passed in reverse, so the first one that the conversion yields ends up in z and
  // the last in x.
  hkvEulerUtil::ConvertMat3ToEuler_Rad(hkvMat3(rotation), radians.z, radians.y, radians.x);
  return radians * kDegreesPerRadian;
}

// A character's states

static void GetSourceTextTrackEntries(const gstate::Node* node, std::vector<TextTrackEntry>& entries)
{
  if (const auto* source = gstate::NodeCast<gstate::anim_source>(node); source && source->GetAnimation())
    AppendTextTrackEntries(*source->GetAnimation(), entries);
  if (const auto* container = gstate::NodeCast<gstate::container>(node))
  {
    // Children are visited depth first, so the entries of a nested container come before those of
    // its next sibling. Times stay relative to each clip.
    for (int i = 0; i < container->GetChildCount(); ++i)
      GetSourceTextTrackEntries(container->GetChild(i), entries);
  }
}

std::vector<TextTrackEntry> StatefulCharacter::GetStateTextTrackEntries(std::string_view path) const
{
  std::vector<TextTrackEntry> entries;
  GetSourceTextTrackEntries(FindState(path), entries);
  return entries;
}

float StatefulCharacter::GetNodeBaseMotionSpeed(const gstate::Node* node) const
{
  const auto* source = gstate::NodeCast<gstate::anim_source>(node);
  if (!source || source->GetDuration() <= 0.0f)
    return 0.0f;
  // This is the net displacement over time, not the length of the path: 3 units in 1.5 seconds
  // give 2 units per second, and a clip that ends where it began gives 0.
  return source->GetAccumulatedMotion().translation.GetLength() / source->GetDuration();
}

float StatefulCharacter::GetStateBaseMotionSpeed(std::string_view path) const
{
  return GetNodeBaseMotionSpeed(FindState(path));
}

void StatefulCharacter::SetNodePlaybackDuration(gstate::Node* node, float seconds)
{
  auto* source = gstate::NodeCast<gstate::anim_source>(node);
  // A clip of 2 seconds that should last 4 gets the speed 0.5. A zero in either place leaves the
  // speed as it was.
  if (source && source->GetDuration() > 0.0f && seconds != 0.0f)
    source->SetSpeed(source->GetDuration() / seconds);
}
