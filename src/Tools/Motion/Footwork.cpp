/*
 * Turns a clip into a list of steps for each foot when it is constructed, either from gait numbers
 * or from foot keys, and then answers questions about any moment from these lists. The steps of a
 * foot must be in order of time, and the rolls are planned last because they depend on the gaps
 * between steps. The queries change nothing: the support point and the root's path are built from
 * the mean of both feet. The clip is held by reference, so it must outlive the object.
 */
#include "Tools/Motion/Footwork.h"

#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
constexpr float kRestFootOffset = 9.0f;       // cm beside the middle
constexpr float kSupportSmoothing = 0.11f;    // seconds
constexpr float kRootSmoothing = 0.16f;       // seconds
constexpr float kSwingRelief = 0.7f;          // share of its weight that a foot loses at the top of its swing
constexpr float kShortestAudibleStep = 5.0f;  // cm

// Height is left out, so a step straight up has no way.
float GetWay(const FootPlace& from, const FootPlace& to)
{
  return std::hypot(to.position.x - from.position.x, to.position.y - from.position.y);
}
}

Footwork::Footwork(const Clip& clip) : m_Clip(clip)
{
  for (const Side side : kSides)
  {
    // Set before planning, because PlanSteps starts from this place. PlanGait replaces it.
    m_FirstPlaces[side].position.y = GetSign(side) * kRestFootOffset;
    if (clip.isGait)
      PlanGait(side);
    else
      PlanSteps(side);
    PlanRolls(side);
  }
}

hkvVec3 Footwork::GetGaitWay(float distance) const
{
  // A positive direction points to the right: 90 leads along -y.
  return TurnLeft(-m_Clip.gait.direction) * hkvVec3(distance, 0.0f, 0.0f);
}

void Footwork::PlanGait(Side side)
{
  const GaitNumbers& gait = m_Clip.gait;
  const float cycle = m_Clip.seconds;
  // In cycles. With an offset of 0.5 and a phase of 0.25, the first foot strikes at -0.25 and the
  // other one at 0.25.
  const float firstStrike = (side == gait.firstFoot ? 0.0f : gait.offset) - gait.phase;
  const auto getPlace = [&](float strike) {
    // The foot lands where the root will be halfway through the stance. At 100 cm/s, with a cycle
    // of 1 s, a duty of 0.6 and no lead, that is 30 cm ahead of the root's place at the strike.
    const float middleOfStance = strike + gait.duty * cycle * 0.5f;
    return FootPlace{GetGaitWay(gait.speed * middleOfStance + gait.lead) +
                     hkvVec3(0, GetSign(side) * gait.width / 2, 0)};
  };
  // The extra cycles give the steps around the clip's ends real neighbours, from which PlanRolls
  // takes the stances.
  for (int pass = -2; pass <= 3; ++pass)
  {
    const float strike = (static_cast<float>(pass) + firstStrike) * cycle;
    m_Steps[side].push_back({strike - (1.0f - gait.duty) * cycle, strike, getPlace(strike - cycle), getPlace(strike),
                             gait.push, gait.strike, gait.lift});
  }
  m_FirstPlaces[side] = m_Steps[side].front().from;
}

void Footwork::PlanSteps(Side side)
{
  FootPlace place = m_FirstPlaces[side];
  float landed = 0.0f;
  for (const FootKey& key : m_Clip.keys.feet[side])
  {
    // A key at exactly 0 sets the starting place and makes no step.
    if (key.time == 0.0f)
      place = m_FirstPlaces[side] = key.place;
    if (key.place == place)
      continue;
    const float way = GetWay(place, key.place);
    const float rise = key.place.position.z - place.position.z;
    // Without a given length, a level step of 40 cm takes 0.26 + 0.088 = 0.348 s.
    const float seconds = key.stepLength > 0.0f ? key.stepLength * m_Clip.seconds
                                                : std::min(0.26f + 0.0022f * way + 0.0015f * std::abs(rise), 0.6f);
    const float end = key.time * m_Clip.seconds;
    // A step can't start before the previous one has landed, so close keys shorten it.
    Step step{std::max(end - seconds, landed), end, place, key.place};
    // A pitch set by the keys replaces the automatic roll, so push and strike stay 0.
    if (key.place.pitch != 0.0f || place.pitch != 0.0f)
    {
      step.clearance = key.place.pitch < 0.0f || way < 6.0f ? 0.0f : 3.0f;
    }
    else if (rise != 0.0f)
    {
      step.push = std::min(25.0f, 10.0f + 0.3f * way);
      step.clearance = rise > 0.0f ? 6.0f : 2.0f;
    }
    else
    {
      // A step of 40 cm gets a push of 30, a strike of 8.8 and a clearance of 5.4. A turn of 90
      // degrees on the spot still lifts the foot by 5.7.
      step.push = std::min(45.0f, 10.0f + 0.5f * way);
      step.strike = std::min(18.0f, 0.22f * way);
      step.clearance = std::min(9.0f, 3.0f + 0.06f * way + 0.03f * std::abs(key.place.turn - place.turn));
    }
    m_Steps[side].push_back(step);
    place = key.place;
    landed = end;
  }
}

// Plans how the feet roll over toe and heel. The roll reaches into the stances before and after a step.
void Footwork::PlanRolls(Side side)
{
  std::vector<Step>& steps = m_Steps[side];
  for (size_t i = 0; i < steps.size(); ++i)
  {
    const float stanceBefore = std::max(steps[i].start - (i > 0 ? steps[i - 1].end : 0.0f), 0.0f);
    const float stanceAfter =
        std::max((i + 1 < steps.size() ? steps[i + 1].start : m_Clip.seconds) - steps[i].end, 0.0f);
    steps[i].peelSeconds = stanceBefore < 0.3f ? 0.72f * stanceBefore : std::min(0.45f * stanceBefore, 0.3f);
    steps[i].settleSeconds = std::clamp(0.3f * stanceAfter, 0.04f, 0.1f);
    // A foot that lands just before the end or its next step has no time to roll down. With 0.05 s
    // left, the strike is halved; with none, it is gone.
    steps[i].strike *= std::min(stanceAfter / 0.1f, 1.0f);
  }
}

FootPlace Footwork::GetSwingPlace(const Step& step, float progress) const
{
  FootPlace place;
  place.position = Mix(step.from.position, step.to.position, 0.35f * Smooth(progress) + 0.65f * Smoother(progress));
  place.turn = Mix(step.from.turn, step.to.turn, Smooth(progress));
  place.pitch = Mix(step.from.pitch, step.to.pitch, Smooth(progress));

  // The foot rises early and comes down late, so that it clears the edge of a low step.
  const float rise = step.to.position.z - step.from.position.z;
  // 0 up to a rise of 25 cm, 1 from 50 cm. A low step is fully climbed at 0.6 of the swing, a high
  // one only at its end.
  const float high = std::clamp((std::abs(rise) - 25.0f) / 25.0f, 0.0f, 1.0f);
  const float climb = rise > 0.0f ? Smooth(progress / (0.6f + 0.4f * high))
                                  : Smooth((progress - 0.35f * (1.0f - high)) / (0.65f + 0.35f * high));
  // In a gait, the heel flies up early, and then the toe skims the floor.
  const float arc = std::sin(kPi * std::pow(progress, m_Clip.isGait ? 0.62f : 0.85f));
  // Replaces the height mixed above. Rounding can make the sine slightly negative at the end, and
  // its fractional power would be NaN.
  place.position.z = step.from.position.z + rise * climb + step.clearance * std::pow(std::max(arc, 0.0f), 1.5f);
  return place;
}

FootState Footwork::GetFoot(Side side, float seconds) const
{
  FootState foot{m_FirstPlaces[side]};
  float roll = 0.0f;
  for (const Step& step : m_Steps[side])
  {
    const float air = step.end - step.start;
    // Later steps overwrite earlier ones, so the last landing counts. The loop goes on because
    // neighbouring steps can add roll during a stance.
    if (seconds >= step.end)
    {
      foot.place = step.to;
    }
    else if (seconds > step.start)
    {
      foot.swing = (seconds - step.start) / air;
      foot.isStanding = false;
      foot.place = GetSwingPlace(step, foot.swing);
    }
    roll += step.push * Bell(seconds, step.start - step.peelSeconds, step.start + 0.12f * air, step.start + 0.7f * air);
    roll -= step.strike * Bell(seconds, step.start + 0.5f * air, step.end - 0.04f * air, step.end + step.settleSeconds);
  }
  // Must come before the roll is added, so that a foot that peels or settles still counts as flat.
  foot.isFlat = foot.isStanding && foot.place.pitch == 0.0f;
  foot.place.pitch += roll;
  return foot;
}

Heading Footwork::GetMeanOfFeet(float seconds, float swingRelief) const
{
  Heading mean;
  float totalWeight = 0.0f;
  for (const Side side : kSides)
  {
    const FootState foot = GetFoot(side, seconds);
    // A standing foot weighs 1. With a relief of 0.7, a foot in mid-swing weighs 0.3, which puts
    // the mean 77% of the way to the standing foot.
    const float weight = 1.0f - swingRelief * std::sin(kPi * foot.swing);
    mean.position += hkvVec3(foot.place.position.x, foot.place.position.y, 0.0f) * weight;
    mean.turn += foot.place.turn * 0.5f;
    totalWeight += weight;
  }
  return {mean.position / totalWeight, mean.turn};
}

Heading Footwork::SmoothMeanOfFeet(float seconds, float swingRelief, float width) const
{
  // Outside of the clip, the values are mirrored at the end points, which keeps the first and the last value exact.
  // Loops don't need this.
  const float length = m_Clip.seconds;
  const auto getMean = [&](float time) {
    if (m_Clip.isLoop)
      return GetMeanOfFeet(time - std::floor(time / length) * length, swingRelief);
    const float inside = std::clamp(time, 0.0f, length);
    const Heading mean = GetMeanOfFeet(inside, swingRelief);
    // If the mean is 10 at the start and 12 shortly after, it counts as 8 equally long before, and
    // the average stays 10.
    return time == inside ? mean
                          : mean * 2.0f - GetMeanOfFeet(std::clamp(2.0f * inside - time, 0.0f, length), swingRelief);
  };
  constexpr int kTapsPerWidth = 4;
  Heading sum;
  float totalWeight = 0.0f;
  // A bell curve that reaches three widths to both sides. It also looks ahead, so the hips shift
  // before a foot lifts.
  for (int tap = -3 * kTapsPerWidth; tap <= 3 * kTapsPerWidth; ++tap)
  {
    const float distance = static_cast<float>(tap) / kTapsPerWidth;
    const float weight = std::exp(-0.5f * distance * distance);
    sum = sum + getMean(seconds + distance * width) * weight;
    totalWeight += weight;
  }
  return sum * (1.0f / totalWeight);
}

Heading Footwork::GetSupport(float seconds) const
{
  if (m_Clip.isGait)
    return GetRoot(seconds);
  if (m_Clip.isFree)
    return {};
  if (m_Steps[kLeft].empty() && m_Steps[kRight].empty())
    return GetMeanOfFeet(seconds, 0.0f);
  return SmoothMeanOfFeet(seconds, kSwingRelief, kSupportSmoothing);
}

Heading Footwork::GetRoot(float seconds) const
{
  if (m_Clip.isGait)
    return {GetGaitWay(m_Clip.gait.speed * seconds)};
  if (m_Clip.isStill || m_Clip.isLoop)
    return {};
  // Subtracted below, so that the root starts at zero wherever the feet stand.
  const Heading start = GetMeanOfFeet(0.0f, 0.0f);
  const Heading end = GetMeanOfFeet(m_Clip.seconds, 0.0f) - start;
  const Heading wantedEnd{{m_Clip.endX.value_or(end.position.x), m_Clip.endY.value_or(end.position.y), 0.0f},
                          m_Clip.endYaw.value_or(end.turn)};
  // If the feet advance 80 cm and the clip wants 100, the missing 20 are eased in over the whole
  // clip, and the end is exact.
  return SmoothMeanOfFeet(seconds, 0.0f, kRootSmoothing) - start + (wantedEnd - end) * Smooth(seconds / m_Clip.seconds);
}

std::vector<float> Footwork::GetFootstepTimes(Side side) const
{
  constexpr float kTolerance = 1e-3f;
  std::vector<float> times;
  for (const Step& step : m_Steps[side])
  {
    const bool isAudible = GetWay(step.from, step.to) > kShortestAudibleStep && step.to.pitch == 0.0f && !m_Clip.isLimp;
    const float time = m_Clip.isReversed ? m_Clip.seconds - step.start : step.end;
    // The end of a repeating clip is its start again, so a step there would sound twice.
    const float latest = m_Clip.seconds + (m_Clip.Repeats() ? -kTolerance : kTolerance);
    if (isAudible && time > -kTolerance && time < latest)
      times.push_back(std::clamp(time, 0.0f, m_Clip.seconds));
  }
  return times;
}
}
