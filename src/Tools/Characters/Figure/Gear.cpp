/*
 * Adds belt, armour and winding key over the clothed body as signed distances with materials. Most
 * plates inflate the torso, sleeve or limb distances from Place by more than the cloth below and
 * cut out the part they cover, while rivets, knees and pouches are simple solids. Pairs are
 * modelled once through at.left; AddBelt also uses at.p for what hangs on one side only. The
 * methods depend on Place and the person, not on each other.
 */
#include "Tools/Characters/Figure/Body.h"

// Returns the height of overlapping steel bands of the given width. Each rises to its end and then drops onto the next.
static float GetLames(float place, float width)
{
  // The height follows the share up to 0.88 of the width and falls back to 0 at 1. Callers pass
  // negated heights for legs and trunk, so those bands thicken downwards.
  const float share = Fraction(place / width);
  return share * Rise(1, 0.88f, share);
}

// Adds a belt with its buckle. Two pouches, a holster and a torch hang from it.
void Body::AddBelt(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.p;
  const float ease = m_Person.jacket ? 2.9f : 2.0f;
  // The same join as the trunk in AddJacket, so the belt runs parallel to the jacket. The larger
  // ease keeps it outside that cloth.
  const float waist = m_Person.jacket ? Join(at.torso, at.trouserLeg + 0.7f, 5) : at.torso;
  layers.Add(Trim(waist - ease - 0.5f, Between(p.z, 100.5f, 104.5f), 0.3f), Material::Belt);
  layers.Add(RoundedBox(p, {GetChestFront(102.5f) + ease + 0.6f, 0, 102.5f}, {0.7f, 2.6f, 2.3f}, 0.4f),
             Material::Brass);
  // The flag controls the holster and the torch as well as the pouches.
  if (!m_Person.pouches)
    return;

  const float side = 16.4f * m_Person.hip + ease;
  layers.Add(RoundedBox(at.left, {GetChestFront(101, 12.6f) + ease + 1, 12.6f, 99.5f}, {2.3f, 2.9f, 3.9f}, 0.9f),
             Material::Leather);
  // The holster hangs on the right, at negative y, and the torch on the left.
  layers.Add(RoundedBox(p, {-2, -side - 1.2f, 97}, {3, 2.2f, 6.5f}, 0.9f), Material::Leather);
  layers.Add(Capsule(p, {1, side + 0.8f, 92}, {1, side + 0.6f, 104}, 1.7f, 2), Material::Sole);
}

// Adds breast and back with their rivets, and two tassets over the thighs.
void Body::AddBreastplate(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  const bool isFront = p.x > 0;
  // The front gets a keel: 0.9 extra at the centre line, fading out at y = 6.
  float plate = Join(at.torso, at.sleeve + 1, 4.5f) - 3.1f - (isFront ? 0.9f * Rise(6, 0, p.y) : 0);
  plate = Trim(plate, Between(p.z, 113.5f - (isFront ? 0.35f * p.y : 0), 143.5f), 0.6f);
  // Cuts the armhole. Above 131 the edge curves inwards, by about 3.2 at z = 141. Narrow shoulders
  // do not shrink the plate.
  plate = Trim(plate, p.y - 14.9f * Max(m_Person.shoulder, 1) + 0.05f * std::pow(Max(0, p.z - 131), 1.8f), 0.6f);
  if (isFront)
    plate = Trim(plate, 5.2f - Length(p.y * 0.72f, p.z - 147.5f), 0.6f);
  // Adding to the distance sinks the surface, here into a groove 0.6 deep that slopes down from
  // 124 at the centre.
  layers.Add(plate + 0.6f * Rise(0.5f, 0.2f, std::abs(p.z - 124 + 0.2f * p.y)), Material::Plate);

  const float rivetZ = p.z < 127 ? 118.5f : 136.5f;
  layers.Add(Ellipsoid(p, {GetChestFront(rivetZ, 11) + 3.5f, 12, rivetZ}, {0.8f, 0.8f, 0.8f}), Material::Brass);

  const float tasset = Trim(Join(at.torso, at.trouserLeg + 0.3f, 4) - 2.7f, Between(p.z, 88, 98.5f), 0.4f);
  layers.Add(Trim(Trim(tasset, Between(p.y, 5.5f, 17.5f), 0.4f), 1 - p.x, 0.4f), Material::Plate);
}

// Adds plates on shoulders, forearms, knees and, above low boots, shins.
void Body::AddLimbPlates(const Place& at, NearestLayer& layers) const
{
  // Arms and legs are evaluated separately, split at a height that none of these plates comes near
  // in the modelling pose.
  if (at.p.z > 85)
  {
    const hkvVec3 shoulder = at.arm - hkvVec3(0, 19.5f, 146.2f);
    const float upper = Trim(Ellipsoid(shoulder, {}, {9.3f, 8, 9}), 0.5f - shoulder.z, 0.5f);
    const float lower = Trim(Ellipsoid(shoulder, {0, 4.8f, -1.2f}, {8.6f, 6.8f, 8.6f}), 0.2f - shoulder.z, 0.5f);
    const float forearm = Trim(Trim(at.sleeve - 1.2f, Between(at.arm.y, 51, 66), 0.5f), 144.5f - at.arm.z, 0.4f);
    layers.Add(Min(upper, lower, forearm), Material::Plate);
    return;
  }
  layers.Add(Trim(Ellipsoid(at.leg, {2.6f, 9, 50.5f}, {8.5f, 7, 7.7f}), 7.4f - at.leg.x, 0.5f), Material::Plate);
  // From 30 upwards the boots cover the shins themselves.
  if (m_Person.bootHeight < 30)
    layers.Add(Trim(Trim(at.trouserLeg - 0.9f, Between(at.leg.z, 18, 43), 0.5f), 1.8f - at.leg.x, 0.5f),
               Material::Plate);
}

// Adds full plate armour from neck to foot, with two sockets on the back for the energy packs.
void Body::AddHarness(const Place& at, NearestLayer& layers) const
{
  const hkvVec3 &p = at.left, &arm = at.arm, &leg = at.leg;
  if (p.z < 92)
  {
    const float thigh = Trim(at.trouserLeg - 0.7f - 0.6f * GetLames(-leg.z, 9), Between(leg.z, 57, 84), 0.5f);
    // The shin follows the bare leg, not the trousers, and has a ridge along its middle at y = 9.
    const float shin = Trim(m_Leg.GetDistance(-leg.z, leg.x, leg.y - 9, 1.9f) - 0.6f * Rise(2, 0, std::abs(leg.y - 9)),
                            Between(leg.z, 11, 45), 0.5f);
    const float knee =
        Min(Ellipsoid(leg, {4, 9, 51}, {7.2f, 7.2f, 6.6f}), Ellipsoid(leg, {1, 17, 51}, {5.5f, 1.6f, 5}));
    layers.Add(Min(thigh, shin, knee), Material::Plate);
  }
  // This limit lies below the 92 above, so around the hips both leg plates and trunk are evaluated
  // and no gap opens between the two ranges.
  if (p.z < 76)
    return;

  // The armour widens by 0.06 for each unit below 110, which forms a skirt of bands over the hips.
  const float trunk =
      Join(at.torso, at.trouserLeg + 0.3f, 4) - 1.6f - 0.06f * Max(0, 110 - p.z) - 0.8f * GetLames(-p.z, 5.5f);
  layers.Add(CutNeckHole(Trim(trunk, 88.2f - p.z, 0.5f), p, 150), Material::Plate);

  const hkvVec3 shoulder = arm - hkvVec3(0, 21, 146.5f);
  const float dome =
      Ellipsoid(shoulder, {}, {11.8f, 13, 11.5f}) - 0.8f * GetLames(shoulder.y, 4.6f) * Rise(-1, 0, shoulder.y);
  const float pauldron = Trim(dome, -2 - shoulder.z, 0.6f);
  // With a half axis of 60 the ellipsoid hardly curves along y. The cut leaves an upright wall 1.8
  // thick that leans outwards beside the neck.
  const float flange = Trim(Ellipsoid(p, {-1, 15.5f, 153}, {9.5f, 60, 10.5f}),
                            Max(std::abs(p.y - 14 - 0.2f * (p.z - 150)) - 0.9f, 148 - p.z), 0.5f);
  const float tube = Trim(at.sleeve - 0.6f - 1.4f * Rise(62, 71, arm.y), Between(arm.y, 28, 70), 0.5f);
  const float elbow = Ellipsoid(arm, {-1.8f, 46, 146}, {8, 5.4f, 7.4f});
  layers.Add(Min(pauldron, tube, elbow), Material::Plate);
  layers.Add(flange, Material::Brass);

  const float socket = Trim(Length(p.y - 7, p.z - 133) - 4.6f, Between(p.x, -18.5f, -8), 0.6f);
  // Bores a hole of radius 3.2 into the rear end, from -18.5 to -17, so the socket keeps a floor.
  layers.Add(Trim(socket, -Max(Length(p.y - 7, p.z - 133) - 3.2f, p.x + 17), 0.4f), Material::Brass);
}

// Adds a shaft between the shoulder blades that ends in two rings.
void Body::AddWindingKey(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  const float shaft = Capsule(p, {-10, 0, 135}, {-27, 0, 135}, 2.4f, 2);
  // A torus with its centre at y = 9 and radius 7, so its inner side comes to y = 2 and meets the
  // shaft. The mirrored point yields the second ring. Coarser levels get a thicker ring.
  const float ring = Length(Length(p.y - 9, p.z - 135) - 7, (p.x + 27) * 1.2f) - 1.5f - 0.2f * m_ClothThickness;
  layers.Add(Join(shaft, ring, 1.5f), Material::Brass);
}
