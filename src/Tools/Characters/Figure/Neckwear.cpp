/*
 * Shapes collars, knots, scarves and a gorget around the neck as distances to solids.
 * Head::AddNeckwear measures the point once against the neck and the torso and passes these values
 * to the pieces that the person wears, which add their own layers. The shirt collar, the jacket
 * collar and the gorget widen like cones: an amount that grows downwards is subtracted from the
 * neck's distance.
 */
#include "Tools/Characters/Figure/Head.h"

namespace
{
// A point with its place relative to the bare neck. Collars are built from these values, so that they fit every person.
struct NeckPlace
{
  hkvVec3 p;
  float side;  // |y|
  float neck;  // distances
  float torso;
  float axisX;  // x of the neck's axis at this height
  float angle;  // around that axis, 0 in front
};

void AddShirtCollar(const NeckPlace& at, NearestLayer& layers)
{
  const hkvVec3& p = at.p;
  const float top = 155 - 0.2f * (p.x + 2), down = top - p.z;
  const float stand = Trim(at.neck - 0.6f, Between(p.z, 145, top - 0.3f), 0.2f);
  layers.Add(Max(stand, p.x > 2 ? 0.1f - at.side : -9), Material::Shirt);

  const float points = p.x > -1 ? 2.2f * Rise(5.5f, 1.5f, at.side) : 0;
  // The cone follows the neck down until it meets the shoulders, where it rests on the torso; the
  // inner maximum keeps that part near the neck.
  const float cone = Min(at.neck - 1 - 0.24f * down, Max(at.torso - 1.45f, at.neck - 3.2f));
  const float fall = Trim(cone, Between(p.z, top - 3.6f - points, top), 0.25f);
  // The two halves part towards the bottom: 3 cm below the top, the opening reaches 1.27 cm to
  // each side.
  layers.Add(p.x > 0 ? Trim(fall, 0.25f + 0.34f * down - at.side, 0.2f) : fall, Material::Shirt);
}

void AddTieKnot(const NeckPlace& at, NearestLayer& layers)
{
  const hkvVec3 p = at.p - hkvVec3(at.axisX + 7, 0, 150.9f);
  // Dividing y makes the knot wider at the top. The lower limit of 0.5 keeps the divisor from
  // reaching zero, as it would 3.75 cm below the centre.
  layers.Add(Ellipsoid({p.x, p.y / Max(0.5f, 1.05f + 0.28f * p.z), p.z}, {}, {1.1f, 1.25f, 1.75f}),
             Material::Neckcloth);
}

void AddCravat(const NeckPlace& at, float chestFront, NearestLayer& layers)
{
  const hkvVec3& p = at.p;
  const float folds = 0.36f * Ridge(p.z * 1.9f + 0.9f * std::sin(at.angle * 2));
  const float wrap = Trim(at.neck - 1 - folds, Between(p.z, 147.5f, 156 - 0.12f * (p.x + 2)), 0.5f);
  const float knot = Ellipsoid(p, {at.axisX + 7.2f, 0, 151.2f}, {1.5f, 2, 1.6f}) - 0.12f * Ridge(p.y * 2.4f);
  const float spread = Rise(151, 140, p.z);
  const float fall = Ellipsoid(p, {chestFront + 1.9f, 0, 145.2f}, {1.5f, 2.3f + 1.3f * spread, 6}) -
                     0.42f * Ridge(p.y * (2.6f - 1.1f * spread) + 0.8f);
  layers.Add(Join(Join(wrap, knot, 0.5f), fall, 0.5f), Material::Neckcloth);
}

void AddScarf(const NeckPlace& at, NearestLayer& layers)
{
  const hkvVec3& p = at.p;
  // The two values give the place in the ring's cross section, outwards from a circle of radius
  // 7.4 and upwards from its sloping height. The sines make the scarf slightly uneven.
  const float outwards = Length(p.x - at.axisX - 0.4f, p.y * 0.84f) - 7.4f - 0.25f * std::sin(at.angle * 2 + 1);
  const float upwards = p.z - 152.6f + 0.17f * p.x + 0.35f * std::sin(at.angle * 3);
  const float ring = Length(outwards * 0.9f, upwards * 0.72f) - 2.15f -
                     0.24f * Ridge(std::atan2(upwards, outwards) * 3 + at.angle * 2);
  const float knot = Ellipsoid(p, {8.6f, 2.4f, 149.6f}, {2.2f, 2, 2}) - 0.2f * Ridge(p.y * 2 + p.z);
  const float end = Ellipsoid(p, {10.8f, 3.6f, 145.6f}, {1.5f, 2.1f, 4.2f}) - 0.2f * Ridge((p.y + p.z * 0.25f) * 1.9f);
  layers.Add(Join(Join(ring, knot, 0.5f), end, 0.5f), Material::Neckcloth);
}

void AddJacketCollar(const NeckPlace& at, float opening, NearestLayer& layers)
{
  const hkvVec3& p = at.p;
  const float top = 153.8f - 0.34f * Max(0, p.x + 4);
  const float cone = Min(at.neck - 1.7f - 0.5f * (top - p.z), Max(at.torso - 2.7f, at.neck - 4.4f));
  const float collar = Trim(cone, Between(p.z, top - 4.3f, top), 0.3f);
  layers.Add(p.x > -1 ? Trim(collar, GetLapelGap(p.z, opening) - at.side, 0.3f) : collar, Material::Jacket);
}

// Adds a collar that stands up and opens like a funnel.
void AddCoatCollar(const NeckPlace& at, float height, float thickness, NearestLayer& layers)
{
  const hkvVec3& p = at.p;
  const float up = p.z - 147, flare = 1.9f + 0.24f * up + 0.022f * up * up;
  const float funnel = Column(p, -1.4f + 0.03f * up, 0, 6.3f + flare, 7.2f + flare);
  // The absolute value makes a wall of 0.8 * thickness around the funnel's surface; the sign of
  // funnel later tells the lining from the outside.
  float collar =
      Trim(std::abs(funnel) - 0.4f * thickness, Between(p.z, 143, 147 + height - 1.6f * Rise(-2, 6, p.x)), 0.3f);
  if (p.x > -1)
    collar = Trim(collar, 3.6f + 0.46f * Max(0, p.z - 146) - at.side, 0.3f);
  layers.Add(collar, funnel < 0 ? Material::Lining : Material::Coat);
}

void AddGorget(const NeckPlace& at, NearestLayer& layers)
{
  // The fraction grows downwards and starts again every 2.6 cm, which gives overlapping rings that
  // each flare by 0.4 cm.
  const float cone = at.neck - 2.4f - 0.7f * Max(0, 154 - at.p.z) - 0.4f * Fraction(-at.p.z / 2.6f);
  layers.Add(Trim(cone, Between(at.p.z, 145.5f, 158), 0.4f), Material::Plate);
}
}

void Head::AddNeckwear(const hkvVec3& p, NearestLayer& layers) const
{
  const Person& person = m_Person;
  const float axisX = -2 + 0.093f * (p.z - 150);
  // Above 156 the neck's distance is still taken at 156, so that collars reaching higher continue
  // straight up from there.
  const NeckPlace at{p,
                     std::abs(p.y),
                     GetNeck({p.x, p.y, Min(p.z, 156)}),
                     m_Body.GetTorsoDistance(p),
                     axisX,
                     std::atan2(p.y, p.x - axisX)};
  if (person.shirt && !person.coat && !person.scarf && !person.harness)
    AddShirtCollar(at, layers);
  if (person.tie)
    AddTieKnot(at, layers);
  if (person.cravat)
    AddCravat(at, m_Body.GetChestFront(146), layers);
  if (person.scarf)
    AddScarf(at, layers);
  if (person.jacket)
    AddJacketCollar(at, person.jacketOpening, layers);
  if (person.coat)
    AddCoatCollar(at, person.collarHeight, m_ClothThickness, layers);
  if (person.harness)
    AddGorget(at, layers);
}
