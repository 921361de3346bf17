/*
 * Computes the pose of a whole body at a given time from a clip's curves, its footwork and small
 * periodic movements. The constructor samples the clip once to plan how far the hips must come
 * down; the other methods only read that plan. A pose grows from the hips outwards: hips, trunk,
 * legs, arms and face, because each step reads bones that earlier steps have placed. Goals for the
 * limbs are gathered here, while the solvers for limbs with two bones bend the joints. A hand can
 * follow a partner, whose pose is then computed for the same time.
 */
#include "Tools/Motion/Performer.h"

#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

constexpr float kBreathSeconds = 3.6f;
constexpr float kReachSeconds = 0.35f;  // time in which a free hand moves to a position
constexpr float kDropSamplesPerSecond = 120.0f;
// The shares add up to 1, so the three bones together make the keyed turn: 20 degrees become 6, 7
// and 7.
constexpr float kSpineShares[] = {0.3f, 0.35f, 0.35f};

// Spheres that must stay above the floor when the body lies or rolls.
struct BodySphere
{
  int bone;
  hkvVec3 centre;  // position in the rest pose
  float radius;
};
constexpr BodySphere kTrunkSpheres[] = {
    {kHips, {0, 5, 95}, 10},    {kHips, {0, -5, 95}, 10},    {kSpine1, {0, 0, 120}, 10},
    {kSpine2, {0, 10, 140}, 9}, {kSpine2, {0, -10, 140}, 9}, {kHead, {2, 0, 169}, 8.5f},
};

Values AddValues(Values values, const Values& added)
{
  std::ranges::transform(values, added, values.begin(), std::plus());
  return values;
}
}

// PlanHipDrop comes last because it poses the hips and legs, which needs the curves and the
// footwork. The partner may be null.
Performer::Performer(const Clip& clip, const Performer* partner)
    : m_Clip(clip),
      m_Partner(partner),
      m_Curves(clip),
      m_Footwork(clip)
{
  PlanHipDrop();
}

// The placement only shifts along the floor and turns about the vertical, so heights are the same
// in both spaces.
GrannyTransform Performer::GetPlacement() const
{
  return {{m_Clip.placementX, m_Clip.placementY, 0.0f}, TurnLeft(m_Clip.placementYaw)};
}

Heading Performer::GetRoot(float seconds) const
{
  // Keys for the root path take precedence over the path that follows from the steps.
  if (!m_Curves.HasKeys(kRootPath))
    return m_Footwork.GetRoot(seconds);
  const auto [x, y, z, turn] = m_Curves.Get(kRootPath, seconds);
  return {{x, y, z}, turn};
}

Heading Performer::GetSupport(float seconds) const
{
  return m_Curves.HasKeys(kRootPath) ? GetRoot(seconds) : m_Footwork.GetSupport(seconds);
}

bool Performer::IsPlanted(Side side, float seconds) const
{
  // A foot that is even partly posed by angles does not count as planted. Limp clips have no
  // planted feet, so PlanHipDrop finds nothing to lower for them.
  return !m_Clip.isLimp && m_Footwork.GetFoot(side, seconds).isFlat && m_Curves.Get(kFly, seconds)[side] <= 0.0f;
}

Figure Performer::GetFigure(float seconds) const
{
  const Life life = GetLife(seconds);
  const Heading root = GetRoot(seconds);
  Figure figure;
  PoseHips(figure, seconds, life);
  // The hips come down before the trunk and the limbs are placed, since those build on the hips.
  figure[kHips].position.z -= GetHipDrop(seconds);
  PoseTrunk(figure, seconds, life);
  // This comes before the final legs, so that their feet are solved for the raised hips.
  if (m_Clip.isFree)
    LiftOffFloor(figure, seconds);
  // Set after the lift, so the root keeps to its path, and before the arms, because GetArmGoal
  // turns the aim by the root's orientation.
  figure[kRoot] = {root.position, TurnLeft(root.turn)};

  for (const Side side : kSides)
    SolveLeg(figure, side, GetLegGoal(side, seconds));
  for (const Side side : {kRight, kLeft})  // the right hand comes first, because the left hand may hold its weapon
    SolveArm(figure, side, GetArmGoal(figure, side, seconds, life));
  figure.PlaceRigidly(kWeapon);
  figure.PlaceRigidly(kHolster);
  PoseFace(figure, seconds);
  return figure;
}

// Trunk

Performer::Life Performer::GetLife(float seconds) const
{
  Life life;
  const float length = m_Clip.seconds;
  const float strength = m_Curves.Get(kBreath, seconds)[0];
  // In a clip that plays once, the breath fades within 0.4 seconds of both ends. A repeating clip
  // gets a whole number of breaths, so that its end meets its start: 6 seconds give round(1.67) =
  // 2 breaths of 3 seconds. Repeating clips shorter than 2.4 seconds do not breathe.
  if (!m_Clip.Repeats())
    life.breath =
        -std::cos(2 * kPi * seconds / kBreathSeconds) * Smooth(std::min(seconds, length - seconds) / 0.4f) * strength;
  else if (length >= 2.4f)
    life.breath = -std::cos(2 * kPi * std::round(length / kBreathSeconds) * seconds / length) * strength;
  if (!m_Clip.isLoop)
    return life;

  // Adds several waves with periods that fit into the loop.
  const float angle = 2 * kPi * seconds / length;
  // The first argument must be a whole number, or the pose would jump where the loop closes. The
  // sums stay small: with a life of 1, sway is at most 1.15, which moves the hips sideways by
  // about 0.8 cm.
  const auto wave = [&](float turns, float shift) { return std::sin(turns * angle + shift) * m_Clip.life; };
  const float sway = 0.6f * wave(1, 0.7f) + 0.3f * wave(2, 2.1f) + 0.25f * wave(3, 4.0f);
  const float rock = 0.5f * wave(1, kPi / 2) + 0.35f * wave(2, 1.0f + kPi / 2) + 0.2f * wave(3, 0.0f);
  life.at = {0.5f * rock, 0.7f * sway};
  life.hips = {0.0f, 0.5f * sway, 0.4f * rock};
  // Cancels the sideways tilt of the hips over the length of the spine, so the chest does not tilt
  // along with them.
  life.back = {0.0f, -0.5f * sway};
  life.look = {0.5f * wave(2, 2.1f), 0.5f * rock, 1.5f * wave(1, 0.7f)};
  return life;
}

void Performer::PoseHips(Figure& figure, float seconds, const Life& life) const
{
  // The offset turns with the support, so a key means the same whichever way the body faces. The
  // hip drop must stay out of this method, because PlanHipDrop measures the missing reach from
  // this pose.
  const Heading support = GetSupport(seconds);
  const Values at = AddValues(m_Curves.Get(kAt, seconds), life.at);
  const Values turn = AddValues(m_Curves.Get(kHipsTurn, seconds), life.hips);
  figure[kHips] = {support.position + TurnLeft(support.turn) * (GetRestPosition(kHips) + hkvVec3(at[0], at[1], at[2])),
                   Orient(turn[0], turn[1], support.turn + turn[2])};
}

void Performer::PoseTrunk(Figure& figure, float seconds, const Life& life) const
{
  const Values back = AddValues(m_Curves.Get(kBack, seconds), life.back);
  // The turns accumulate from bone to bone, so each spine bone also carries the turns below it.
  hkvQuat chest = figure[kHips].orientation;
  for (int bone = kSpine; bone <= kSpine2; ++bone)
  {
    const float share = kSpineShares[bone - kSpine];
    const float breathLean = bone == kSpine2 ? -1.1f * life.breath : 0.0f;
    chest = chest * Orient(back[0] * share + breathLean, back[1] * share, back[2] * share);
    figure.Place(bone, chest);
  }
  // The head stays steady relative to the heading, whatever the body does. Limp bodies don't do this.
  const Values look = AddValues(m_Curves.Get(kLook, seconds), life.look);
  const hkvQuat head = (m_Clip.isLimp ? chest : TurnLeft(GetRoot(seconds).turn)) * Orient(look[0], look[1], look[2]);
  // The neck takes 45% of the way from chest to head, so both joints share the bend. A head turned
  // 40 degrees from the chest turns the neck by 18.
  figure.Place(kNeck, hkvQuat::Slerp(chest, head, 0.45f));
  figure.Place(kHead, head);
}

void Performer::LiftOffFloor(Figure& figure, float seconds) const
{
  // Starts at 0, so the body can be raised but not pulled down. A sphere of radius 10 whose centre
  // is 6 cm above the floor asks for a lift of 4.
  float depth = 0.0f;
  for (const BodySphere& sphere : kTrunkSpheres)
    depth = std::max(depth, m_Clip.floor + sphere.radius - figure.Carry(sphere.bone, sphere.centre).z);
  for (const Side side : kSides)
  {
    const LegGoal goal = GetLegGoal(side, seconds);
    // A trial solution that shows how low the leg reaches. GetFigure solves the legs again after
    // the lift.
    SolveLeg(figure, side, goal);
    // Relies on the right bone following directly after the left one in the rig.
    const int offset = side;
    const float lowest =
        std::min({figure[kLeftLeg + offset].position.z - 5.0f, figure[kLeftFoot + offset].position.z - 5.0f,
                  figure[kLeftToeBase + offset].position.z - 2.0f});
    // Only the share posed by angles counts, because the foot's position is a goal of its own. A
    // leg 6 cm below the floor with a flight of 0.5 asks for 3 cm.
    depth = std::max(depth, (m_Clip.floor - lowest) * std::clamp(goal.flight, 0.0f, 1.0f));
  }
  figure.Move({{0.0f, 0.0f, depth}, {}});
}

// Legs

LegGoal Performer::GetLegGoal(Side side, float seconds) const
{
  LegGoal goal;
  goal.foot = m_Footwork.GetFoot(side, seconds);
  // Keyed heel lift comes on top of the pitch that the footwork gives the foot.
  goal.foot.place.pitch += m_Curves.Get(kHeels, seconds)[side];
  goal.hipsTurn = GetSupport(seconds).turn + m_Curves.Get(kHipsTurn, seconds)[2];
  goal.kneeOut = m_Curves.Get(kKnees, seconds)[side];
  goal.maxHeel = m_Clip.maxHeel;
  goal.isInGait = m_Clip.isGait;
  goal.flight = m_Curves.Get(kFly, seconds)[side];
  goal.angles = m_Curves.Get(OfSide(kLeftLegAngles, side), seconds);
  return goal;
}

void Performer::PlanHipDrop()
{
  // Both ends are sampled, so there is one value more than there are intervals: a clip of 1 second
  // has 121.
  const int last = static_cast<int>(std::ceil(m_Clip.seconds * kDropSamplesPerSecond));
  std::vector<float> values;
  for (int i = 0; i <= last; ++i)
  {
    const float seconds = m_Clip.seconds * static_cast<float>(i) / static_cast<float>(last);
    Figure figure;
    PoseHips(figure, seconds, GetLife(seconds));
    // One drop has to serve both legs, so the larger need wins: 1.5 cm on the left and 0.4 cm on
    // the right give 1.5. A foot that is not planted asks for nothing.
    float missing = 0.0f;
    for (const Side side : kSides)
      missing = std::max(missing,
                         IsPlanted(side, seconds) ? FindMissingReach(figure, side, GetLegGoal(side, seconds)) : 0.0f);
    values.push_back(missing);
  }

  // Takes the maximum of the neighbouring values, then smooths them. So the hips are already down when the foot needs
  // it.
  constexpr int kRadius = 7;
  // A repeating clip wraps by last and not by last + 1, because its final sample is the same
  // moment as sample 0. The second remainder handles negative indices: with last = 120, index -3
  // reads sample 117. Other clips hold their end values.
  const auto getValue = [&](int i) {
    return values[static_cast<size_t>(m_Clip.Repeats() ? (i % last + last) % last : std::clamp(i, 0, last))];
  };
  // Each result starts at 0. This suits the sum, and also the maximum, because no value is
  // negative.
  const auto filter = [&](auto combine) {
    std::vector<float> filtered(values.size());
    for (int i = 0; i <= last; ++i)
    {
      for (int tap = -kRadius; tap <= kRadius; ++tap)
        filtered[static_cast<size_t>(i)] = combine(filtered[static_cast<size_t>(i)], getValue(i + tap), tap);
    }
    values = std::move(filtered);
  };
  // The maximum must use at least the radius of the smoothing. Then each value that the smoothing
  // averages is no lower than the need at the centre, so the result cannot fall below that need.
  filter([](float highest, float value, int) { return std::max(highest, value); });
  // The 15 bell-shaped weights add up to 1: the ones give 15, the cosines give 1, and the divisor
  // is 16.
  filter([](float sum, float value, int tap) {
    return sum + value * (1.0f + std::cos(kPi * static_cast<float>(tap) / (kRadius + 1))) / (2 * (kRadius + 1));
  });
  m_HipDrop = std::move(values);
}

float Performer::GetHipDrop(float seconds) const
{
  const float position = std::clamp(seconds / m_Clip.seconds, 0.0f, 1.0f) * static_cast<float>(m_HipDrop.size() - 1);
  // The index stops one before the last, so that a next value exists. With 121 values, the end of
  // the clip gives index 119 and a fraction of 1.
  const size_t index = std::min(static_cast<size_t>(position), m_HipDrop.size() - 2);
  return Mix(m_HipDrop[index], m_HipDrop[index + 1], position - static_cast<float>(index));
}

// Arms

ArmGoal Performer::GetArmGoal(const Figure& figure, Side side, float seconds, const Life& life) const
{
  const Channel angles = OfSide(kLeftArmAngles, side);
  const HandPlace place = GetHandPlace(figure, side, seconds);
  ArmGoal goal;
  goal.angles = m_Curves.Get(angles, seconds);
  goal.wrist = m_Curves.Get(OfSide(kLeftWrist, side), seconds);
  goal.shrug = m_Curves.Get(kShoulders, seconds)[side] + 1.6f * life.breath;
  goal.staysAboveFloor = !m_Clip.isGait;
  goal.floor = m_Clip.floor;
  goal.placeWeight = place.weight;
  goal.palm = place.palm;
  goal.elbowOut = m_Curves.Get(OfSide(kLeftElbow, side), seconds)[0];

  // A free hand trails behind the swing of its arm.
  constexpr float kInterval = 0.02f;
  const Values before = m_Curves.Get(angles, seconds - kInterval);
  // Shoulder and elbow count together, since both swing the hand forward.
  const float swingRate = (goal.angles[0] + goal.angles[3] - before[0] - before[3]) / kInterval;
  // The hyperbolic tangent keeps the lag below 16 degrees: a rate of 100 gives about 3.4, a rate
  // of 1000 about 15.6. A hand that is fully held at a position does not trail.
  goal.wrist[1] -= 16.0f * std::tanh(0.035f * swingRate / 16.0f) * (1.0f - place.weight);

  if (side == kRight)
  {
    const auto [weight, down, turn, unused] = m_Curves.Get(kAim, seconds);
    goal.aimWeight = std::clamp(weight, 0.0f, 1.0f);
    // The aim is relative to the root, so sway of the hips and chest does not turn the barrel.
    goal.aim = figure[kRoot].orientation * Orient(down, 0.0f, turn);
  }
  return goal;
}

hkvVec3 Performer::ResolveHandKey(const Figure& figure, const HandKey& key, float seconds) const
{
  // The result is in this figure's own space, whatever space the key uses.
  switch (key.space)
  {
    case HandKey::Space::Body:
      return figure.Carry(kSpine2, key.point);
    case HandKey::Space::Gun:
      return GetPointOnWeapon(figure, key.point);
    case HandKey::Space::Partner:
      // The partner's pose is in the partner's space, so the inverse placement brings the point
      // back. Without a partner, the point is used as it stands.
      if (m_Partner)
        return GetPlacement().GetInverse().TransformPoint(
            m_Partner->GetFigure(seconds).Carry(key.partnerBone, key.point));
      break;
    case HandKey::Space::Ground:
    case HandKey::Space::Free:
      break;
  }
  return key.point;
}

Performer::HandPlace Performer::GetHandPlace(const Figure& figure, Side side, float seconds) const
{
  const std::vector<HandKey>& keys = m_Clip.keys.hands[side];
  if (keys.empty())
    return {};
  const float time = seconds / m_Clip.seconds;
  // Finds the first key later than the time, so a key exactly at this time already counts as the
  // one before.
  const auto next = std::ranges::upper_bound(keys, time, {}, &HandKey::time);
  const auto shifted = [](HandKey key, float by) {
    key.time += by;
    return key;
  };
  const bool repeats = m_Clip.Repeats();
  // In a repeating clip, the neighbour beyond an end is the key from the other end, moved by one
  // whole clip. With keys at 0.2 and 0.8, time 0.1 lies between -0.2 and 0.2, three quarters of
  // the way. Otherwise the last key is held to the end.
  const HandKey from = next != keys.begin() ? *(next - 1) : repeats ? shifted(keys.back(), -1.0f) : HandKey();
  const HandKey to = next != keys.end() ? *next : shifted(repeats ? keys.front() : keys.back(), 1.0f);
  const float length = (to.time - from.time) * m_Clip.seconds;
  const float elapsed = (time - from.time) * m_Clip.seconds;

  if (from.space == HandKey::Space::Free && to.space == HandKey::Space::Free)
    return {};
  // The hand stays with its angles until the last 0.35 seconds before the key: in an interval of 1
  // second, it is free for 0.65. A shorter interval is used whole.
  if (from.space == HandKey::Space::Free)
    return {ResolveHandKey(figure, to, seconds), 1.0f - Smooth((length - elapsed) / std::min(length, kReachSeconds))};
  const hkvVec3 start = ResolveHandKey(figure, from, seconds);
  const float progress = Smooth(elapsed / length);
  // On release the position stays where it was, and only its weight fades, over the whole
  // interval.
  if (to.space == HandKey::Space::Free)
    return {start, 1.0f - progress};

  // On its way between two positions, the hand curves away from the shoulder, so that it does not pass through the
  // body.
  const hkvVec3 end = ResolveHandKey(figure, to, seconds);
  const hkvVec3 straight = Mix(start, end, progress);
  const hkvVec3 shoulder = figure.Carry(kSpine2, GetRestPosition(kLeftArm + static_cast<int>(side)));
  // The bow is 0 at both ends and 12% of the distance in the middle, so 6 cm on a way of 50.
  const float bow = 0.12f * start.GetDistanceTo(end) * std::sin(kPi * progress);
  // Only a palm that rests on one point of the partner grips. The exact comparison works because
  // equal keys go through the same calculation. A hand that slides along the partner is left out
  // of GetGripError.
  const bool grips = from.space == HandKey::Space::Partner && to.space == from.space && start == end;
  return {straight + (straight - shoulder).GetNormalized() * bow, 1.0f, grips};
}

float Performer::GetGripError(const Figure& figure, Side side, float seconds) const
{
  // The figure must still be in its own space, before GetPlacement is applied, because the wanted
  // palm is too.
  const HandPlace place = GetHandPlace(figure, side, seconds);
  return place.gripsPartner ? GetPalm(figure, side).GetDistanceTo(place.palm) : 0.0f;
}

// Face

void Performer::PoseFace(Figure& figure, float seconds) const
{
  // Reads the head's final orientation, so this must run after PoseTrunk. Shifts are along the
  // head's axes.
  const hkvQuat head = figure[kHead].orientation;
  const auto pose = [&](int bone, const hkvQuat& turn, const hkvVec3& shift) {
    figure.Place(bone, head * turn);
    figure[bone].position += head * shift;
  };
  const Values jaw = m_Curves.Get(kFaceJaw, seconds);
  const Values corners = m_Curves.Get(kFaceCorners, seconds);
  const Values brows = m_Curves.Get(kFaceBrows, seconds);
  const Values lids = m_Curves.Get(kFaceLids, seconds);
  pose(kJaw, LeanForward(jaw[0]), {jaw[1], 0.0f, 0.0f});
  for (const Side side : kSides)
  {
    // The sign mirrors sideways values, so one key moves both corners of the mouth outwards or
    // inwards.
    const float sign = GetSign(side);
    const bool isLeft = side == kLeft;
    pose(isLeft ? kLeftMouth : kRightMouth, {}, {corners[2], sign * corners[0], corners[1]});
    // The last value has opposite effects on the two sides: a height of 2 and a difference of 1
    // put the brows at 1 and 3.
    pose(isLeft ? kLeftBrow : kRightBrow, LeanRight(sign * brows[2]),
         {0.0f, -sign * brows[1], brows[0] - sign * brows[3]});
    pose(isLeft ? kLeftUpperLid : kRightUpperLid, LeanForward(lids[0]), {});
    pose(isLeft ? kLeftLowerLid : kRightLowerLid, LeanForward(lids[1]), {});
  }
}
}
