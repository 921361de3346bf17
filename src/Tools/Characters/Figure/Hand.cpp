/*
 * Models a left hand from capsules, ellipsoids and a rounded box. The constructor bends the
 * fingers once for the given grip and stores their joints, so a query only measures distances to
 * fixed bones. Both public queries first move the rest-space point to the wrist and divide it by
 * the hand's size; the thumb is placed from the grip at each query.
 */
#include "Tools/Characters/Figure/Hand.h"

Hand::Hand(const Person& person, float grip)
    : m_Grip(grip),
      m_Size(Mix(1.0f, 0.9f, person.softness) + 0.03f * person.claws)
{
  // The fingers from the forefinger to the little finger: the position of the knuckle, the length of the first bone,
  // the radius.
  constexpr struct
  {
    float x, y, length, radius;
  } kFingers[] = {
      {2.95f, 9.0f, 4.5f, 1.0f}, {0.95f, 9.3f, 4.9f, 1.03f}, {-1.0f, 9.0f, 4.5f, 0.98f}, {-2.85f, 8.3f, 3.6f, 0.86f}};

  // A bend of 0 points along the fingers, and larger angles turn towards the palm, at negative z.
  const auto along = [](float bend) { return hkvVec3(0, std::cos(bend), -std::sin(bend)); };
  for (size_t i = 0; i < m_Fingers.size(); ++i)
  {
    const auto& shape = kFingers[i];
    // The forefinger curls less than the others, and each finger slightly more than the one
    // before, so they do not line up exactly.
    const float curl = grip * (i == 0 ? 0.72f : 1.0f) + 0.04f * static_cast<float>(i);
    // Each bone adds to the bend of the one before. An open forefinger has 0.18, 0.40 and 0.55
    // radians.
    const float firstBend = 0.18f + 1.15f * curl, secondBend = firstBend + 0.22f + 1.35f * curl,
                thirdBend = secondBend + 0.15f + 0.9f * curl;
    // Claws fan the fingers out from the middle. Without them the small negative factor draws the
    // fingers together so that they touch.
    const float spread = (person.claws > 0 ? 0.09f : -0.018f) * shape.x;
    Finger& finger = m_Fingers[i];
    finger.radius = shape.radius;
    finger.knuckle = {shape.x, shape.y, -0.05f};
    finger.middle = finger.knuckle + (along(firstBend) + hkvVec3(spread, 0, 0)) * shape.length;
    finger.last = finger.middle + along(secondBend) * (shape.length * 0.62f);
    finger.tip = finger.last + along(thirdBend) * (shape.length * 0.45f);
    // The extra 0.1 keeps the claw's capsule from having no length when there are no claws.
    finger.clawTip = finger.tip + along(thirdBend + 0.2f) * (person.claws + 0.1f);
  }
}

float Hand::GetThumbDistance(const hkvVec3& p) const
{
  const hkvVec3 root{3.2f, 2.6f, -1.0f}, knuckle{5.0f, 6.2f, -2.2f - 0.3f * m_Grip};
  // The grip carries joint and tip across the palm: the tip's x goes from 3.9 in an open hand to
  // 1.3 in a fist.
  const hkvVec3 joint{4.6f - 1.2f * m_Grip, 9.0f, -3.2f - 1.2f * m_Grip},
      tip{3.9f - 2.6f * m_Grip, 11.2f - 0.3f * m_Grip, -3.7f - 1.6f * m_Grip};
  const float free = Join(Capsule(p, knuckle, joint, 1.1f, 1.0f), Capsule(p, joint, tip, 1.0f, 0.78f), 0.3f);
  const float web = Capsule(p, {2.6f, 5.6f, -0.9f}, {4.0f, 5.4f, -1.7f}, 1.25f, 1.1f);
  return Join(Join(Capsule(p, root, knuckle, 1.5f, 1.15f), free, 0.5f), web, 0.8f);
}

float Hand::GetDistance(const hkvVec3& restPoint) const
{
  const hkvVec3 p = FromWrist(restPoint);
  float palm = RoundedBox(p, {0, 4.6f, -0.3f}, {4.1f, 4.9f, 1.45f}, 1.4f);
  palm = Join(palm, Ellipsoid(p, {2.4f, 3.6f, -1.1f}, {2.1f, 3.6f, 1.6f}), 1.4f);
  palm = Join(palm, Ellipsoid(p, {-2.7f, 3.4f, -1.0f}, {1.4f, 3.3f, 1.4f}), 1.2f);

  palm = Join(palm, Ellipsoid(p, {0, 1.2f, -0.1f}, {3.1f, 4.5f, 1.9f}), 1);  // the wrist

  float fingers = kFarAway;
  for (const Finger& finger : m_Fingers)
  {
    const float radius = finger.radius;
    const float bones = Min(Capsule(p, finger.knuckle, finger.middle, radius, radius * 0.92f),
                            Capsule(p, finger.middle, finger.last, radius * 0.93f, radius * 0.86f),
                            Capsule(p, finger.last, finger.tip, radius * 0.86f, radius * 0.74f));
    // The small radius keeps grooves visible between touching fingers, whereas the wider joins
    // below blend them into the palm.
    fingers = Join(fingers, bones, 0.28f);
  }
  return Join(Join(palm, fingers, 0.9f), GetThumbDistance(p), 0.8f);
}

float Hand::GetClawDistance(const hkvVec3& restPoint) const
{
  float distance = kFarAway;
  // Claws stay out of GetDistance, so a caller can treat them as a separate layer.
  for (const Finger& finger : m_Fingers)
    distance = Min(distance, Capsule(FromWrist(restPoint), finger.tip, finger.clawTip, 0.72f, 0.3f));
  return distance;
}
