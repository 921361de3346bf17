/*
 * Describes a clothed body as distances to its surfaces, each with a material. The constructor
 * turns the person's measurements into lofts, which are rows of cross sections along an axis. For
 * each point, Sample calls Locate once to get the mirrored and limb coordinates, the basic
 * distances and the folds, and then passes this Place to the layers that are worn and near enough
 * in height. Each layer shapes its own distance and adds it to the NearestLayer that Sample
 * returns. Left and right share one set of shapes through mirroring, except for the hands.
 */
#include "Tools/Characters/Figure/Body.h"

namespace
{
// The torso and the skirt run along z with u = x and v = y; arms along y with v = z - 146; legs along -z with v = y
// - 9.

Loft MakeTorso(const Person& person)
{
  const float girth = person.girth, hip = person.hip, shoulder = person.shoulder, waist = person.waist;
  const float belly = person.belly, bust = person.bust;
  // Each row is the place along the axis, the centre in u and v, and the radii in u and v. A belly
  // moves centres forward as well as widening the rows: at 99, a belly of 1 moves the front by 0.5
  // + 1.6 = 2.1 but the back by only 1.1.
  return {
      {86, -0.8f, 0, 9.2f * hip, 14.2f * hip},
      {92, -1.2f, 0, 11.2f * hip + belly, 16.2f * hip},
      {99, -0.6f + 0.5f * belly, 0, 10.5f * hip + 1.6f * belly, 15.6f * hip + 0.5f * belly},
      {108, 0.2f + 0.8f * belly, 0, (9.4f + 2 * belly) * waist, (13.4f + belly) * waist},
      {118, 0.4f + 0.5f * belly + 0.3f * bust, 0, (10.4f + belly) * girth + 0.3f * bust, 14.6f * girth + 0.5f * belly},
      {127, 0.7f + 0.9f * bust, 0, 11.6f * girth + 1.3f * bust, 16 * shoulder},
      {135, 0.4f + 0.2f * bust, 0, 11.5f * girth + 0.2f * bust, 16.6f * shoulder},
      {142, -0.9f, 0, 10 * girth, 15.6f * shoulder},
      {147, -1.9f, 0, 7.6f * girth, 12.4f * shoulder},
      {151, -1.9f, 0, 6.2f, 8},
      {155, -1.2f, 0, 5.5f, 6}};
}

// The arms begin well inside the chest, thin and low. Otherwise they would leave a dent at the armpit or rise beside
// the neck.
Loft MakeArm(float girth)
{
  // The last two rows ignore the girth, so the wrist has the same size for thin and stout arms.
  return {{10, -0.6f, -4.4f, 3 * girth, 3.2f * girth},
          {14.5f, -0.3f, -1.9f, 4.9f * girth, 5.1f * girth},
          {20, -0.2f, -0.2f, 6 * girth, 6.2f * girth},
          {26, 0, 0, 5.3f * girth, 5.4f * girth},
          {34, 0.2f, 0, 4.7f * girth, 4.6f * girth},
          {42, 0, 0, 4.1f * girth, 4.1f * girth},
          {46, 0, 0, 3.9f * girth, 4 * girth},
          {52, 0.2f, 0, 4.2f * girth, 4 * girth},
          {60, 0.1f, 0, 3.5f * girth, 3.3f * girth},
          {67, 0, 0, 2.9f, 2.4f},
          {72, 0, 0, 2.9f, 2.1f}};
}

Loft MakeSleeve(float girth)
{
  // The first rows share their centres with those of MakeArm and have larger radii, so the sleeve
  // encloses the arm from the shoulder on. At 20 the radii are 6.8 and 7 instead of 6 and 6.2.
  return {{10, -0.6f, -4.4f, 3.2f * girth, 3.4f * girth},
          {14.5f, -0.3f, -1.9f, 5.3f * girth, 5.5f * girth},
          {20, -0.2f, -0.2f, 6.8f * girth, 7 * girth},
          {26, 0, 0, 6.2f * girth, 6.3f * girth},
          {34, 0, -0.2f, 5.7f * girth, 5.7f * girth},
          {46, -0.1f, -0.2f, 5.2f * girth, 5.3f * girth},
          {52, 0, -0.2f, 5.1f * girth, 5.1f * girth},
          {62, 0, -0.1f, 4.7f, 4.6f},
          {70, 0, 0, 4.5f, 4.2f}};
}

Loft MakeLeg(float girth, float hip)
{
  // Places are negative heights, so that they increase from the hip at -96 down to the ankle at
  // -8. Callers therefore pass -z.
  return {{-96, -0.5f, -0.2f, 9.4f * girth * hip, 8.8f * girth * hip},
          {-86, -0.2f, -0.2f, 9.2f * girth * hip, 8.6f * girth * hip},
          {-74, 0.3f, -0.2f, 8.3f * girth, 7.6f * girth},
          {-62, 0.8f, 0, 7.1f * girth, 6.5f * girth},
          {-52, 1, 0, 6.2f * girth, 5.8f * girth},
          {-47, 0.9f, 0, 6 * girth, 5.6f * girth},
          {-37, -1.2f, 0, 6 * girth, 5.5f * girth},
          {-28, -1.6f, 0, 5.1f * girth, 4.8f * girth},
          {-16, -1.7f, 0, 3.9f, 3.6f},
          {-8, -1.8f, 0, 4, 3.6f}};
}

Loft MakeTrouserLeg(float girth, float hip, float width)
{
  // The upper three rows follow the body, and the rows from -62 down follow the trouser width
  // alone.
  return {{-96, -0.5f, 0, 10.2f * girth * hip, 9.2f * girth * hip},
          {-86, -0.2f, 0, 10 * girth * hip, 9.1f * girth * hip},
          {-74, 0.2f, 0.1f, 9.2f * girth, 8.6f * girth},
          {-62, 0.6f, 0.1f, 8.3f * width, 7.8f * width},
          {-50, 0.9f, 0.1f, 7.3f * width, 6.9f * width},
          {-37, -0.8f, 0.1f, 7.2f * width, 6.5f * width},
          {-24, -1.4f, 0.1f, 6.6f * width, 6 * width},
          {-12, -1.1f, 0.1f, 6.5f * width, 5.9f * width},
          {-3, -0.7f, 0.1f, 6.9f * width, 6.2f * width}};
}

Loft MakeSkirt(const Person& person)
{
  const float flare = person.coatFlare, hip = person.hip, belly = person.belly, waist = person.waist;
  // The flare widens only the two lowest rows. The top row repeats the waist of MakeTorso with 1.5
  // added to both radii, so a change to that row is needed here too.
  return {{20, -4, 0, 21.5f * flare, 28.5f * flare},
          {50, -2.5f, 0, 18.3f * flare, 25 * flare},
          {75, -1.3f, 0, 16, 22.2f},
          {92, -0.9f, 0, 14.4f * hip, 20.2f * hip},
          {100, -0.5f + 0.5f * belly, 0, 12.9f * hip + 1.6f * belly, 18.2f * hip + 0.5f * belly},
          {108, 0.2f + 0.8f * belly, 0, (9.4f + 2 * belly) * waist + 1.5f, (13.4f + belly) * waist + 1.5f}};
}

// Returns a bell curve around a joint, where the folds are deepest. The curve is exactly 0 beyond the reach, where the
// folds are not evaluated.
float Near(float place, float joint, float reach)
{
  return Rise(reach, 0, std::abs(place - joint));
}

float Fold(float depth, float phase)
{
  // A depth of 0 skips the evaluation of the ridge, which would be multiplied by 0 anyway.
  return depth != 0 ? depth * Ridge(phase) : 0;
}

float GetArmFolds(const hkvVec3& p)
{
  // The angle runs around the arm's axis at a height of 146. Its sine and cosine slant the folds
  // without a step where atan2 jumps from pi to -pi. The noise shifts the phase, so that folds are
  // not evenly spaced.
  const float angle = std::atan2(p.z - 146, p.x), shift = SolidNoise(p * 0.18f) * 3;
  // Elbow folds are deepest at 47 and end at 34 and 60. Their depth ranges from 0.5 on the side of
  // positive x to 0.1 on the opposite side.
  const float elbow = Fold(0.5f * Near(p.y, 47, 13) * (0.6f + 0.4f * std::cos(angle)),
                           p.y * 0.95f + 1.5f * std::cos(angle - 0.5f) + shift);
  const float wrist = Fold(0.24f * Near(p.y, 66, 11), p.y * 1.3f + 0.9f * std::sin(angle + 1) + shift);
  const float shoulder = Fold(0.16f * Near(p.y, 23, 9), p.y * 0.7f + 2 * std::sin(angle) + shift);
  // The product of two rises limits the twist to the upper arm: it starts at 22, is full from 32
  // to 38 and ends at 46.
  const float twist = Fold(0.34f * Rise(22, 32, p.y) * Rise(46, 38, p.y), p.y * 0.42f + 2 * angle + shift * 0.7f);
  return elbow + wrist + shoulder + twist;
}

float GetLegFolds(const hkvVec3& p)
{
  const float angle = std::atan2(p.y - 9, p.x), shift = SolidNoise(p * 0.15f) * 3;
  // In contrast to the elbow, the folds are deepest behind the knee, with 0.36 against 0.144 in
  // front.
  const float knee = Fold(0.36f * Near(p.z, 50, 16) * (0.7f - 0.3f * std::cos(angle)),
                          p.z * 0.75f + 1.4f * std::sin(angle + 0.6f) + shift);
  const float ankle = Fold(0.6f * Near(p.z, 12, 14), p.z * 0.8f + 1.1f * std::sin(angle + 2) + shift);
  // Strongest at 84, gone at 66 and 96. The factor with the cosine is 2 in front and 0 behind, so
  // the back stays smooth.
  const float crotch = Fold(0.25f * Rise(96, 84, p.z) * Rise(66, 84, p.z) * (1 + std::cos(angle)),
                            p.z * 0.55f - (p.y - 3) * 0.45f + shift);
  const float twist = Fold(0.42f * Rise(22, 32, p.z) * Rise(48, 40, p.z), p.z * 0.34f - 2 * angle + shift * 0.7f);
  return knee + ankle + crotch + twist;
}

float GetTorsoFolds(const hkvVec3& p)
{
  const float side = std::abs(p.y), shift = SolidNoise(p * 0.14f) * 3.2f;
  // The first folds lie around the waist and spare the 3 cm on either side of the middle. The
  // second ones rise towards the armpits, and need both a height above 124 and a distance from the
  // middle of more than 9.
  return Fold(0.55f * Near(p.z, 107, 16) * Rise(3, 11, side), p.z * 0.55f + side * 0.3f + shift) +
         Fold(0.22f * Rise(124, 134, p.z) * Rise(9, 15, side), p.z * 0.35f - side * 0.75f + shift);
}

constexpr float kOpenGrip = 0.3f;
constexpr float kPistolGrip = 0.55f;
constexpr float kClawGrip = 0.12f;
}

// The lofts depend only on the person, so they are built once here and not for each sampled point.
// Claws replace the grips of both hands; otherwise the right hand gets the pistol grip.
Body::Body(const Person& person, const ModellingPose& pose, float clothThickness)
    : m_Person(person),
      m_Pose(pose),
      m_ClothThickness(clothThickness),
      m_Torso(MakeTorso(person)),
      m_Arm(MakeArm(person.girth)),
      m_Sleeve(MakeSleeve(person.girth)),
      m_Leg(MakeLeg(person.girth, person.hip)),
      m_TrouserLeg(MakeTrouserLeg(person.girth, person.hip, person.trouserWidth)),
      m_Skirt(MakeSkirt(person)),
      m_LeftHand(person, person.claws > 0 ? kClawGrip : kOpenGrip),
      m_RightHand(person, person.claws > 0 ? kClawGrip : kPistolGrip)
{}

float Body::GetTorsoDistance(const hkvVec3& p) const
{
  const hkvVec3 left = MirrorToLeft(p);
  // A capsule from the neck to the shoulder fills the slope between them. Only the left one is
  // needed, because the point is mirrored.
  const float slope = Capsule(left, {-2.2f, 3.5f, 150.4f}, {-1.2f, 15, 146.6f}, 3.2f, 3.0f);
  return Join(m_Torso.GetDistance(left.z, left.x, left.y, 0, 0.25f), slope, 3.5f);
}

float Body::GetSleeveDistance(const hkvVec3& armPoint) const
{
  return m_Sleeve.GetDistance(armPoint.y, armPoint.x, armPoint.z - 146);
}

float Body::GetChestFront(float z, float y) const
{
  const Loft::Section section = m_Torso.GetSection(z);
  constexpr float kExponent = 2.3f;  // makes a section between an ellipse and the squarer one of the torso
  // The limit of 1 keeps the base of the outer power from becoming negative. Beyond the edge of
  // the torso, the result is the centre of the section.
  const float side = Min(std::abs(y) / section.radiusV, 1);
  // With a centre of 0.7 and a radius of 11.6, the front is at 0.7 + 0.985 * 11.6 = 12.13 in the
  // middle, and at about 11.05 halfway to the side.
  return section.centerU +
         0.985f * section.radiusU * (y == 0 ? 1 : std::pow(1 - std::pow(side, kExponent), 1 / kExponent));
}

Body::Place Body::Locate(const hkvVec3& p) const
{
  constexpr float kReach = 6;  // distance to which folds continue beyond their part of the body
  const hkvVec3 left = MirrorToLeft(p);
  Place at{p, left, m_Pose.ToArm(left), m_Pose.ToLeg(left), m_Pose.ToFoot(left)};
  at.torso = GetTorsoDistance(p);
  at.sleeve = GetSleeveDistance(at.arm);
  at.trouserLeg = m_TrouserLeg.GetDistance(-at.leg.z, at.leg.x, at.leg.y - 9, 0, 0.12f);
  // The folds need the distances above. They fade to 0 at the reach, so there is no step where the
  // evaluation stops.
  if (at.sleeve < kReach)
    at.armFolds = GetArmFolds(at.arm) * Rise(kReach, 3, at.sleeve);
  if (at.trouserLeg < kReach && p.z < 98)
    at.legFolds = GetLegFolds(at.leg);
  if (at.torso < kReach)
    at.torsoFolds = GetTorsoFolds(p) * Rise(kReach, 4, at.torso);
  return at;
}

NearestLayer Body::Sample(const hkvVec3& p) const
{
  // Each layer is evaluated only between two heights, which leave room for the probes of ambient occlusion.
  const Person& person = m_Person;
  // The heights must enclose all that a method adds, since a layer is missing outside them. Limits
  // that depend on a hem or a boot move with it: a boot height of 20 gives an upper limit of 36.
  // Bare legs are also added under torn trousers, where they can show through.
  const struct
  {
    bool isWorn;
    float lowest, highest;
    void (Body::*add)(const Place&, NearestLayer&) const;
  } layers[] = {{!person.shirt, 88, 200, &Body::AddBareTorso},
                {!person.shoes || person.tornAt > 0, -20, 90, &Body::AddBareLeg},
                {true, 70, 150, &Body::AddArmAndHand},
                {person.trousers.isPresent, -20, 110, &Body::AddTrousers},
                {person.shoes.isPresent, -20, person.bootHeight + 16, &Body::AddShoe},
                {person.shirt.isPresent, 88, 200, &Body::AddShirt},
                {person.tie.isPresent, 100, 158, &Body::AddTie},
                {person.vest.isPresent, 88, 158, &Body::AddVest},
                {person.apron.isPresent, person.apronHem - 8, 160, &Body::AddApron},
                {person.jacket.isPresent, person.jacketHem - 8, 200, &Body::AddJacket},
                {person.jacket.isPresent, 88, 162, &Body::AddJacketTrimmings},
                {person.coat.isPresent, person.coatHem - 9, 200, &Body::AddCoat},
                {person.coat.isPresent, 98, 136, &Body::AddCoatTrimmings},
                {person.cape.isPresent, 108, 200, &Body::AddCape},
                {person.belt.isPresent, 84, 112, &Body::AddBelt},
                {person.plates.isPresent, 80, 152, &Body::AddBreastplate},
                {person.plates && !person.harness, 10, 170, &Body::AddLimbPlates},
                {person.harness.isPresent, 0, 200, &Body::AddHarness},
                {person.windingKey.isPresent, 115, 155, &Body::AddWindingKey}};

  const Place at = Locate(p);
  NearestLayer nearest;
  for (const auto& layer : layers)
    if (layer.isWorn && p.z > layer.lowest && p.z < layer.highest)
      (this->*layer.add)(at, nearest);
  return nearest;
}

// Adds the torso of a starved person: ribs, a sunken belly, collar bones and a knobbed spine.
void Body::AddBareTorso(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  // Limits the ribs to the rib cage. Its lower edge forms an arch in front: the ribs have full
  // depth from 125 near the middle, but from 119.5 at 10 to the side. Behind, the edge is 7 lower.
  // The last factor leaves the breastbone smooth.
  const float ribCage =
      Rise(112, 118, p.z + 0.55f * Min(p.y, 10) - 7 * (p.x > 0)) * Rise(141, 134, p.z) * Rise(1.5f, 4, p.y);
  // The sine repeats every 2 * pi / 1.55 = 4.05 cm, which is the distance between two ribs.
  float torso = at.torso - 0.42f * ribCage * std::sin((p.z + 0.28f * p.y) * 1.55f);
  // The negated ellipsoid is cut out of the belly. Its centre is 4 in front of the surface and it
  // reaches 6 back, so the hollow is about 2 deep.
  torso = Trim(torso, -Ellipsoid(p, {GetChestFront(111) + 4, 0, 111}, {6, 8, 9}), 2.5f);
  torso = Join(torso, Capsule(p, {5, 2, 146.5f}, {1.5f, 15, 148.3f}, 0.9f, 0.9f), 1.2f);
  if (p.x < 0)
  {
    const Loft::Section section = m_Torso.GetSection(p.z);
    const float knobs = 1.3f + 0.6f * std::sin(p.z * 1.3f);
    // The column of knobs follows the back of each section, at the centre minus the radius, and
    // its thickness varies between 0.7 and 1.9. Between ends it at 102 and 153.
    torso =
        Join(torso, Max(Length(p.x - section.centerU + section.radiusU, p.y) - knobs, Between(p.z, 102, 153)), 1.2f);
    torso = Join(torso, Ellipsoid(p, {-7, 8, 137}, {3.6f, 4.2f, 6.5f}), 1.5f);
  }
  const float arm = m_Arm.GetDistance(at.arm.y, at.arm.x, at.arm.z - 146);
  // The arm is joined here, so that the bare shoulder has no seam. The maximum cuts off all that
  // is below 97.
  layers.Add(Max(Join(torso, arm, 3.5f), 97 - p.z), Material::Skin);
}

void Body::AddBareLeg(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& foot = at.foot;
  float distance = m_Leg.GetDistance(-at.leg.z, at.leg.x, at.leg.y - 9);
  distance = Join(distance, Ellipsoid(at.leg, {4, 9, 51}, {2.6f, 3, 3.6f}), 1.5f);
  // Shoes hide the foot, so only a bare foot gets a sole and toes.
  if (!m_Person.shoes && foot.z < 22)
  {
    float sole = Join(Ellipsoid(foot, {-3, 9, 3.4f}, {4, 3.2f, 3.8f}),
                      Capsule(foot, {-1, 9, 6}, {10, 9.6f, 1.8f}, 3.2f, 2.4f), 2.5f);
    for (const float side : {-2.7f, -0.9f, 0.9f, 2.7f})
    {
      // The innermost toe reaches furthest: a side of -2.7 puts the tip at x = 18.85, and 2.7 puts
      // it at 16.15.
      const hkvVec3 tip{17.5f - 0.5f * side, 9.8f + 1.3f * side, 1.1f};
      sole = Join(sole, Capsule(foot, {9, 9.6f + 0.8f * side, 1.8f}, tip, 1.5f, 1.05f), 0.5f);
      if (m_Person.claws > 0)
        layers.Add(Capsule(foot, tip, tip + hkvVec3(3, 0.1f * side, -0.5f), 0.8f, 0.35f), Material::Claw);
    }
    // Cutting at a height of 0 makes the sole flat, with a slightly rounded edge.
    distance = Trim(Join(distance, sole, 2.5f), -foot.z, 0.5f);
  }
  layers.Add(distance, Material::Skin);
}

void Body::AddArmAndHand(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.arm;
  // Skin begins 5 before the end of the sleeve, so that no gap shows at the cuff, but at 61 at the
  // latest. A sleeve end of 62 gives 57, and 70 gives 61. Without a shirt, AddBareTorso has
  // already added the upper arm.
  const float start = m_Person.shirt ? Min(m_Person.sleeveEnd - 5, 61) : 61;
  if (p.y < start - 2 || Length(p.x, p.z - 146) > 19)
    return;

  const float glove = m_Person.gloves ? 0.18f : 0;
  const float arm = m_Arm.GetDistance(p.y, p.x, p.z - 146, glove);
  float distance = Max(arm, start - p.y);
  if (p.y > 65)
  {
    // The arm's coordinates are mirrored, so only the original point tells which hand this is.
    const Hand& hand = at.p.y > 0 ? m_LeftHand : m_RightHand;
    // Hands get thicker with the cloth of the coarser levels: a cloth thickness of 3 adds 0.5, and
    // a thickness of 1 adds nothing.
    const float swelling = glove + 0.25f * (m_ClothThickness - 1);
    distance = Join(hand.GetDistance(p) - swelling, distance, 1.6f);
    if (m_Person.claws > 0)
      layers.Add(hand.GetClawDistance(p) - swelling, Material::Claw);
  }
  if (m_Person.gloves)
    distance = Join(distance, Max(arm - 1.2f, Between(p.y, 68, 71)), 0.4f);
  layers.Add(distance, m_Person.gloves ? Material::Glove : Material::Skin);
}
