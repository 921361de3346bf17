/*
 * Turns the poses of a Performer into an engine animation and back. Bake samples the figure and
 * the root at evenly spaced times, then makes a track for each animated bone, keys for the root's
 * path and a sorted list of events. PlayBack rebuilds a figure from such an animation, from parent
 * to child. Figures store orientations without the joint's own axes while tracks include them, so
 * both directions have to convert in the same way.
 */
#include "Tools/Motion/Baking.h"

#include "Tools/Motion/ClipReader.h"
#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

// Indexed by Side, so the left foot must come first.
constexpr const char* kFootstepEvents[] = {"FootstepStimulusLeft", "FootstepStimulusRight"};

// Returns the bone's transform in its own axes, which the engine uses.
GrannyTransform GetBoneFrame(const Figure& figure, int bone)
{
  return {figure[bone].position, figure[bone].orientation * GetJoints()[static_cast<size_t>(bone)].GetOrientation()};
}

GrannyTransform GetLocalTransform(const Figure& figure, int bone)
{
  // The root's track stays at the origin, because its movement goes into the root keys.
  if (bone == kRoot)
    return {{}, GetJoints()[kRoot].GetOrientation()};
  return GetBoneFrame(figure, Figure::GetParent(bone)).GetInverse() * GetBoneFrame(figure, bone);
}

// Any bone not named here counts as a lid, so this is only meant for bones of the face. HasTrack
// tests that first.
Channel GetFaceChannel(int bone)
{
  if (bone == kJaw)
    return kFaceJaw;
  if (bone == kLeftMouth || bone == kRightMouth)
    return kFaceCorners;
  return bone == kLeftBrow || bone == kRightBrow ? kFaceBrows : kFaceLids;
}

// Returns whether the clip animates the bone. A face clip animates only the bones that it has keys for, so that other
// clips can move the rest of the face.
bool HasTrack(const Clip& clip, int bone)
{
  if (clip.isFace)
    return bone >= kBodyBoneCount && !clip.keys.curves[GetFaceChannel(bone)].empty();
  // The weapon and the holster get no track, so PlayBack leaves them at rest relative to their
  // parents.
  return bone < kBodyBoneCount && bone != kWeapon && bone != kHolster;
}

GrannyTrack MakeTrack(const std::vector<Figure>& frames, int bone)
{
  GrannyTrack track;
  track.boneName = GetJoints()[static_cast<size_t>(bone)].name;
  for (const Figure& figure : frames)
  {
    const GrannyTransform local = GetLocalTransform(figure, bone);
    track.rotations.push_back(local.orientation);
    // Other bones only rotate; their distance from the parent comes from the skeleton.
    if (bone == kHips || bone >= kBodyBoneCount)
      track.positions.push_back(local.position);
  }
  // Ignores w, so a quaternion and its negative count as the same rotation. The limit is about
  // 0.01 degrees. At least one frame is needed.
  const auto isLikeFirst = [first = track.rotations[0]](const hkvQuat& rotation) {
    const hkvQuat difference = first.GetInverse() * rotation;
    return hkvVec3(difference.x, difference.y, difference.z).IsZero(1e-4f);
  };
  // A bone that never turns needs just one key. Tracks with positions keep all their frames.
  if (track.positions.empty() && std::ranges::all_of(track.rotations, isLikeFirst))
    track.rotations.resize(1);
  return track;
}

GrannyArray<GrannyRootKey> MakeRootKeys(const std::vector<Heading>& path)
{
  GrannyArray<GrannyRootKey> keys;
  // Keys are relative to the first frame, in position and heading, so the first key is zero.
  // Turning from 90 to 120 degrees gives a yaw of about 0.52 radians.
  for (const Heading& root : path)
    keys.push_back(
        {TurnLeft(-path[0].turn) * (root.position - path[0].position), (root.turn - path[0].turn) / kDegreesPerRadian});
  const auto staysPut = [](const GrannyRootKey& key) {
    return key.position.IsZero(1e-3f) && std::abs(key.yaw) < 1e-5f;
  };
  // No keys at all means that the clip doesn't move the root.
  return std::ranges::all_of(keys, staysPut) ? GrannyArray<GrannyRootKey>() : keys;
}

GrannyTextTrack MakeEvents(const Performer& performer)
{
  const Clip& clip = performer.GetClip();
  GrannyTextTrack track;
  // Event times are shares of the clip: 0.25 in a reversed clip of 2 seconds becomes 1.5 seconds.
  for (const EventKey& event : clip.keys.events)
    track.entries.push_back({(clip.isReversed ? 1.0f - event.time : event.time) * clip.seconds, event.text.c_str()});
  for (const Side side : kSides)
  {
    for (const float time : performer.GetFootwork().GetFootstepTimes(side))
      track.entries.push_back({time, kFootstepEvents[side]});
  }
  // Stable, so at equal times the clip's own events stay ahead of footsteps.
  std::ranges::stable_sort(track.entries, {}, &GrannyTextEntry::time);
  return track;
}

std::optional<Performer> MakePartner(const Clip& clip, const std::vector<Clip>& allClips)
{
  // The partner's performer gets no partner itself, which ends the chain after one step.
  const Clip* partner = FindClip(allClips, clip.partner);
  return partner ? std::optional<Performer>(std::in_place, *partner, nullptr) : std::nullopt;
}
}

VSmartPtr<GrannyAnimation> Bake(const Performer& performer)
{
  const Clip& clip = performer.GetClip();
  VSmartPtr<GrannyAnimation> animation = new GrannyAnimation;
  animation->name = clip.name.c_str();
  animation->duration = clip.seconds;
  animation->frameCount = clip.GetFrameCount();

  std::vector<Figure> frames;
  std::vector<Heading> path;
  for (int frame = 0; frame < animation->frameCount; ++frame)
  {
    // Includes both ends: 5 frames give 0, 0.25, 0.5, 0.75 and 1. A single frame gives 0 instead
    // of dividing by zero.
    const float share = static_cast<float>(frame) / static_cast<float>(std::max(animation->frameCount - 1, 1));
    const float seconds = (clip.isReversed ? 1.0f - share : share) * clip.seconds;
    frames.push_back(performer.GetFigure(seconds));
    path.push_back(performer.GetRoot(seconds));
  }
  for (int bone = 0; bone < kBoneCount; ++bone)
  {
    if (HasTrack(clip, bone))
      animation->tracks.push_back(MakeTrack(frames, bone));
  }
  animation->rootKeys = MakeRootKeys(path);

  GrannyTrackGroup& group = animation->trackGroups.emplace_back();
  group.initialPlacement = performer.GetPlacement();
  if (GrannyTextTrack events = MakeEvents(performer); !events.entries.empty())
    group.textTracks.push_back(std::move(events));
  return animation;
}

Figure PlayBack(const GrannyAnimation& animation, float seconds)
{
  static const VSkeletonData skeleton = MakeSkeleton();
  const GrannyRootMotion motion = animation.GetRootMotion(0.0f, seconds, false);
  const GrannyTransform root{motion.translation, TurnLeft(motion.rotation.z * kDegreesPerRadian)};
  Figure figure;
  for (int bone = 0; bone < kBoneCount; ++bone)
  {
    const VBoneData& rest = skeleton.bones[static_cast<size_t>(bone)];
    // Starts at rest, which remains for bones without a track.
    GrannyTransform local{rest.position, rest.orientation};
    if (const auto track = std::ranges::find(animation.tracks, rest.name, &GrannyTrack::boneName);
        track != animation.tracks.end())
      GrannySampleTrack(*track, animation.FindFrame(seconds), local);
    // Reads the parent's finished entry, so parents must have lower indices than their children.
    figure[bone] = (rest.parent < 0 ? root : GetBoneFrame(figure, rest.parent)) * local;
    figure[bone].orientation =
        figure[bone].orientation * GetJoints()[static_cast<size_t>(bone)].GetOrientation().GetInverse();
  }
  return figure;
}

// Each member is built from the one before it, so they must be declared in this order.
BakedClip::BakedClip(const Clip& clip, const std::vector<Clip>& allClips)
    : partner(MakePartner(clip, allClips)),
      performer(clip, partner ? &*partner : nullptr),
      animation(Bake(performer))
{}
}
