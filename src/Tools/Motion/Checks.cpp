/*
 * Plays a baked clip back, records the worst value of each measurement with its time and bone, and
 * compares these peaks with fixed limits. Measure samples the moving figure first, then reads the
 * rotation keys of the tracks, and looks at the overlap and the release of the victim if the clip
 * has a partner. The results pass through Note, which keeps the highest value. One table of limits
 * serves both the printed line and the warnings, so a new measurement needs a row there to appear
 * in either.
 */
#include "Tools/Motion/Checks.h"

#include "Engine/Base/Error.h"
#include "Tools/Motion/Body.h"
#include "Tools/Motion/Easing.h"

#include <deque>

namespace Motion
{
namespace
{
using namespace HumanoidRig;

// Samples between the frames show errors that arise when the engine interpolates, for example a
// foot that slides although it is right at both frames.
constexpr int kSamplesPerFrame = 4;

struct Limit
{
  const char* name;
  Peak Measurements::*peak;
  float highest;
};
constexpr Limit kLimits[] = {
    {"slip", &Measurements::slip, 1.0f},     {"knee", &Measurements::knee, 160.0f},
    {"elbow", &Measurements::elbow, 155.0f}, {"jerk", &Measurements::jerk, 45.0f},
    {"gap", &Measurements::loopGap, 0.1f},   {"grip", &Measurements::grip, 3.0f},
    {"clash", &Measurements::clash, 6.0f},  // high, because clothes and flesh give way
    {"sunk", &Measurements::sunk, 5.0f},
};

// Keeps the earlier moment if a value comes up again. Peaks start at 0, so negative values, such
// as a foot above the floor, leave no trace.
void Note(Peak& peak, float value, float seconds, int bone)
{
  if (!(value <= peak.value))
    peak = {value, seconds, bone};
}

float GetDegrees(const hkvQuat& rotation)
{
  // The absolute value of w picks the shorter way round, since a quaternion and its negative are
  // the same rotation. The result lies between 0 and 180 degrees.
  return 2.0f * std::atan2(hkvVec3(rotation.x, rotation.y, rotation.z).GetLength(), std::abs(rotation.w)) *
         kDegreesPerRadian;
}

// Returns the angle between the two parts of a limb: 0 for a straight one, 90 if the calf is at a
// right angle to the thigh.
float GetBend(const Figure& figure, int base, int middle, int end)
{
  return (figure[middle].position - figure[base].position)
      .GetAngleBetween(figure[end].position - figure[middle].position);
}

// Returns how far the foot has slipped. The sole rolls, so either its ball or its heel must be in place. Lifting off
// early is not a slip.
float GetSlip(const Figure& figure, Side side, const FootPlace& place)
{
  const std::array<hkvVec3, 2> wanted = GetSoleAt(side, place);
  const auto getError = [&](size_t point) {
    const hkvVec3 error = figure.Carry(kLeftFoot + static_cast<int>(side), GetRestSole(side)[point]) - wanted[point];
    // Height counts only below the wanted point. An error of (0.3, 0.4, 2) is a slip of 0.5 cm, as
    // the 2 cm of lift are dropped.
    return std::hypot(error.x, error.y, std::min(error.z, 0.0f));
  };
  return std::min(getError(0), getError(1));
}

void MeasureMoment(const BakedClip& baked, float seconds, Measurements& measured)
{
  const Performer& performer = baked.performer;
  const Clip& clip = performer.GetClip();
  // Footwork and grips follow the time as the clip is written. At 0.5 s of a reversed clip of 2 s,
  // that is 1.5 s.
  const float written = clip.isReversed ? clip.seconds - seconds : seconds;
  const Heading start = performer.GetRoot(clip.isReversed ? clip.seconds : 0.0f);
  Figure figure = PlayBack(*baked.animation, seconds);
  // The playback begins at the origin. This puts it back where the clip starts, so that the places
  // of feet and hands can be compared with it.
  figure.Move({start.position, TurnLeft(start.turn)});
  for (const Side side : kSides)
  {
    const int offset = side;
    if (performer.IsPlanted(side, written))
      Note(measured.slip, GetSlip(figure, side, performer.GetFootwork().GetFoot(side, written).place), seconds,
           kLeftFoot + offset);
    Note(measured.knee, GetBend(figure, kLeftUpLeg + offset, kLeftLeg + offset, kLeftFoot + offset), seconds,
         kLeftLeg + offset);
    Note(measured.elbow, GetBend(figure, kLeftArm + offset, kLeftForeArm + offset, kLeftHand + offset), seconds,
         kLeftForeArm + offset);
    Note(measured.grip, performer.GetGripError(figure, side, written), seconds, kLeftHand + offset);
  }
}

Clash FindClash(const BakedClip& baked, float seconds)
{
  const Clip& clip = baked.performer.GetClip();
  Figure figure = PlayBack(*baked.animation, seconds);
  // Brings the performer into the partner's space. The partner's figure comes straight from its
  // clip, not from baked tracks.
  figure.Move(baked.performer.GetPlacement());
  return FindDeepestClash(GetBody(figure, false),
                          GetBody(baked.partner->GetFigure(clip.isReversed ? clip.seconds - seconds : seconds), true));
}

// Measures how deep limbs overlap. Nobody sees an overlap of less than two frames, so the smallest depth within that
// time counts.
void MeasureClash(const BakedClip& baked, Measurements& measured)
{
  constexpr float kSamplesPerSecond = 60.0f;
  // Five samples at 60 a second span 4/60 s, which is two frames at 30 a second.
  constexpr size_t kSamplesSeen = 5;
  std::deque<Clash> recent;
  for (float seconds = 0.0f; seconds <= baked.animation->duration; seconds += 1.0f / kSamplesPerSecond)
  {
    recent.push_back(FindClash(baked, seconds));
    if (recent.size() < kSamplesSeen)
      continue;
    // If the depths are 0, 9, 9, 9 and 0, the clash is too short and counts as 0. The time noted
    // is the end of the window. The reference points into the queue, so it must be used before the
    // pop below.
    const Clash& lasting = *std::ranges::min_element(recent, {}, &Clash::depth);
    Note(measured.clash, lasting.depth, seconds, lasting.bone);
    recent.pop_front();
  }
}

// With the event "Free", physics take over the victim. A ragdoll's feet are stiff, and those of a body on its knees
// would begin in the floor and hold it there: it would never fall.
void MeasureRelease(const BakedClip& baked, Measurements& measured)
{
  constexpr float kToes = 17.0f;  // ahead of the hips, in the rest pose
  const Clip& clip = baked.performer.GetClip();
  for (const EventKey& event : clip.keys.events)
  {
    if (event.text != "Free")
      continue;
    const float seconds = event.time * clip.seconds;
    const Figure victim = baked.partner->GetFigure(seconds);
    // Carries the point under the toes from the rest pose with the foot bone. If it ends at z =
    // -6, the foot is 6 cm in the floor.
    for (const int foot : {kLeftFoot, kRightFoot})
      Note(measured.sunk, -victim.Carry(foot, {kToes, GetRestPosition(foot).y, 0.0f}).z, seconds, foot);
  }
}

void MeasureTracks(const BakedClip& baked, Measurements& measured)
{
  const GrannyAnimation& animation = *baked.animation;
  for (const GrannyTrack& track : animation.tracks)
  {
    const auto joint =
        std::ranges::find_if(GetJoints(), [&](const Joint& each) { return track.boneName == each.name; });
    const int bone = static_cast<int>(joint - GetJoints().begin());
    const GrannyArray<hkvQuat>& keys = track.rotations;
    if (baked.performer.GetClip().Repeats())
      Note(measured.loopGap, GetDegrees(keys.front().GetInverse() * keys.back()), 0.0f, bone);
    // The first and the last key lack a neighbour. Adding to the frame, rather than subtracting
    // from the size, keeps an empty track from wrapping around.
    for (size_t frame = 1; frame + 1 < keys.size(); ++frame)
    {
      const hkvQuat before = keys[frame] * keys[frame - 1].GetInverse();
      const hkvQuat after = keys[frame + 1] * keys[frame].GetInverse();
      // Compares the turn into a frame with the turn out of it. A steady rotation gives 0; 5
      // degrees followed by 12 about the same axis give 7.
      Note(measured.jerk, GetDegrees(after * before.GetInverse()),
           animation.duration * static_cast<float>(frame) / static_cast<float>(keys.size() - 1), bone);
    }
  }
}
}

Measurements Measure(const BakedClip& baked)
{
  Measurements measured;
  const GrannyAnimation& animation = *baked.animation;
  if (baked.performer.GetClip().isFace)
    return measured;
  // For 31 frames this is 30 * 4 = 120, so that 121 samples run from the start to the exact end. A
  // single frame would make it 0 and the division below meaningless.
  const int last = (animation.frameCount - 1) * kSamplesPerFrame;
  for (int sample = 0; sample <= last; ++sample)
    MeasureMoment(baked, animation.duration * static_cast<float>(sample) / static_cast<float>(last), measured);
  MeasureTracks(baked, measured);
  if (baked.partner)
  {
    MeasureClash(baked, measured);
    MeasureRelease(baked, measured);
  }
  measured.rootMotion = animation.GetRootMotion(0.0f, animation.duration, false);
  return measured;
}

std::string FormatMeasurements(const Clip& clip, const Measurements& measurements)
{
  VString line = FormatString("%-40s %5.2f s", clip.name.c_str(), clip.seconds);
  for (const Limit& limit : kLimits)
    line += FormatString("  %s %6.2f", limit.name, (measurements.*limit.peak).value);
  const hkvVec3& way = measurements.rootMotion.translation;
  line += FormatString("  root %.0f %.0f %.0f, %.0f", way.x, way.y, way.z,
                       measurements.rootMotion.rotation.z * kDegreesPerRadian);
  return std::string(line.View());
}

bool CheckMeasurements(const Clip& clip, const Measurements& measurements)
{
  bool isSound = true;
  for (const Limit& limit : kLimits)
  {
    const Peak& peak = measurements.*limit.peak;
    // A value that is not a number fails this comparison and is warned about too. The loop goes on
    // after a warning, so that one run shows all exceeded limits.
    if (peak.value <= limit.highest)
      continue;
    isSound = false;
    VisError_cl::Warning("%s: %s: %s of %s is %.1f at %.2f s; the limit is %g", clip.source.c_str(), clip.name.c_str(),
                         limit.name, GetJoints()[static_cast<size_t>(peak.bone)].name, peak.value, peak.seconds,
                         limit.highest);
  }
  return isSound;
}
}
