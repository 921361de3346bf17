/*
 * Builds headgear as distances to solids: each function combines simple shapes and adds the result
 * to the layers together with a material. Head::AddHats picks the pieces from the person's
 * features and hands them the life-size point, whose y keeps its sign, or the face-space point,
 * where both sides of the head fold into one. Tilted hats first move the point into their own
 * space, so that their shapes can be written upright. An amount subtracted from a distance makes
 * the shape thicker, and Max with a plane cuts it off.
 */
#include "Tools/Characters/Figure/Head.h"

// The hats use the point at life size. Their functions get half the thickness of the brims, which is larger for coarse
// grids.
namespace
{
// Returns the point in the space of a hat that is pushed back by the angle.
hkvVec3 PushBack(const hkvVec3& p, float radians)
{
  // These short forms of sine and cosine hold only for small angles. The callers pass at most
  // 0.12, where lengths change by less than 0.01 %; at 1 radian the hat would be distorted by 12
  // %.
  const float sine = radians, cosine = 1 - radians * radians / 2;
  // The turn is about the y axis through z = 177. With 0.1, the point (10, 0, 177) becomes (9.95,
  // 0, 176), so what is modelled at 176 in front ends up at 177. A negative angle lowers the front
  // instead.
  return {p.x * cosine + (p.z - 177) * sine, p.y, 177 + (p.z - 177) * cosine - p.x * sine};
}

void AddPeakedCap(const hkvVec3& skull, float brim, NearestLayer& layers)
{
  const hkvVec3 p = PushBack(skull, 0.1f);
  const float band = Column(p, -0.1f, 0, 10.45f, 8.6f);
  layers.Add(Trim(band, Between(p.z, 174.7f, 179.3f), 0.4f), Material::Hat);
  const float radius = 10.8f + 1.7f * Rise(178.5f, 181.8f, p.z);
  layers.Add(Trim(Column(p, 0.2f, 0, radius + 0.1f, radius - 1.5f), std::abs(p.z - 181 - 0.1f * p.x) - 2, 0.9f),
             Material::Hat);

  // The peak slopes down to the front and bends down at the sides: in the middle it is at 175.3
  // for x = 9 and at 172.5 for x = 15.
  const float peakHeight = 175.3f - 0.0275f * Square(p.x - 9) - 0.3f * (p.x - 9) - 0.02f * p.y * p.y;
  layers.Add(Max(Trim(Column(p, 4.4f, 0, 10.6f, 8.5f), std::abs(p.z - peakHeight) - brim, 0.25f), 7 - p.x),
             Material::Sole);
  layers.Add(Ellipsoid(p, {10.6f, 0, 178.8f}, {0.8f, 1.7f, 1.9f}), Material::Brass);
  layers.Add(Trim(band - 0.32f, Max(Between(p.z, 175.3f, 176.1f), 4 - p.x), 0.1f), Material::Brass);
}

void AddFlatCap(const hkvVec3& skull, float brim, NearestLayer& layers)
{
  const hkvVec3 p = PushBack(skull, -0.12f);
  const float seams = 0.12f * std::abs(std::sin(4 * std::atan2(p.y, p.x - 1)));
  const float crown = Join(Ellipsoid(p, {1.8f, 0, 179.6f}, {12.6f, 10.2f, 3.9f}) - seams,
                           Trim(Column(p, -0.1f, 0, 10.4f, 8.5f), Between(p.z, 175.4f, 180), 0.5f), 1.2f);
  const float peak = Trim(Column(p, 6, 0, 9.8f, 7.8f), std::abs(p.z - 177 + 0.025f * p.y * p.y) - brim - 0.1f, 0.3f);
  layers.Add(Min(crown, Max(peak, 6 - p.x), Ellipsoid(p, {1.5f, 0, 183.6f}, {1, 1, 0.6f})), Material::Hat);
}

void AddPillbox(const hkvVec3& skull, NearestLayer& layers)
{
  // This needs the signed y; with y folded as in face space, both sides would tilt alike. The side
  // of positive y sits lower: the point at y = 8 and z = 177 is looked up at 178.9.
  const hkvVec3 p{skull.x, skull.y * 0.97f - (skull.z - 177) * 0.24f,
                  177 + (skull.z - 177) * 0.97f + skull.y * 0.24f};  // the hat is cocked
  const float drum = Column(p, 0, 0, 8.8f, 8.2f);
  layers.Add(Trim(drum, Between(p.z, 177, 187), 0.7f), Material::Hat);
  // The nested absolute values give two rings, each 1 cm high, around z = 178.8 and z = 185.6.
  layers.Add(Trim(drum - 0.3f, std::abs(std::abs(p.z - 182.2f) - 3.4f) - 0.5f, 0.2f), Material::Brass);
  layers.Add(Ellipsoid(p, {0, 0, 187.4f}, {1.3f, 1.3f, 1.2f}), Material::Brass);
}

// Adds a top hat with a small lamp in its band.
void AddTopHat(const hkvVec3& skull, float brim, NearestLayer& layers)
{
  const hkvVec3 p = PushBack(skull, 0.08f);
  const float flare = 0.004f * Square(p.z - 184) - 0.5f + 0.04f * (p.z - 176);
  const float crown = Column(p, -0.3f, 0, 10.8f + flare, 9 + flare);
  const float brimHeight = 175.4f + 0.014f * p.y * p.y - 0.004f * p.x * p.x;
  layers.Add(Trim(crown, Between(p.z, brimHeight - 0.4f, 196), 0.8f), Material::Hat);
  layers.Add(Trim(crown - 0.25f, Between(p.z, 176.4f, 180), 0.2f), Material::HatBand);
  layers.Add(Trim(Column(p, 0, 0, 16, 13.2f), std::abs(p.z - brimHeight) - brim - 0.1f, 0.4f), Material::Hat);

  const float fromAxis = Length(p.y, p.z - 181);
  layers.Add(Trim(fromAxis - 2.6f, Between(p.x, 8, 12.4f), 0.5f), Material::Brass);
  layers.Add(Ellipsoid(p, {12.2f, 0, 181}, {0.9f, 2, 2}), Material::Glass);
}

// The functions below use the point in face space.

void AddChinStrap(const hkvVec3& p, float skin, NearestLayer& layers)
{
  // The strap follows the skin 0.32 cm above it and runs forward on its way down, from x = 1.9 at
  // z = 171 to x = 4.3 at z = 161.
  layers.Add(Trim(skin - 0.32f, Max(std::abs(p.x - 1.9f - 0.24f * (171 - p.z)) - 0.65f, Between(p.z, 157, 176)), 0.15f),
             Material::Leather);
}

void AddHelmet(const hkvVec3& p, float brim, NearestLayer& layers)
{
  const float dome = Ellipsoid(p, {-0.2f, 0, 173.2f}, {11.5f, 9.6f, 10.6f}), rim = 169 + 4.9f * Rise(1, 8, p.x);
  const float comb = 0.8f * Rise(1.6f, 0.9f, p.y) * Rise(172, 177, p.z), band = 0.3f * Rise(rim + 2, rim + 1.7f, p.z);
  layers.Add(Trim(dome - 0.55f, rim - p.z, 0.4f) - comb - band, Material::Helmet);
  const float flare =
      Trim(Column(p, 0.4f, 0, 13.6f, 11), std::abs(p.z - rim - 0.3f + 0.35f * Max(0, dome)) - brim - 0.05f, 0.3f);
  // Keeps only the part of the brim outside the dome, as it would otherwise be a plate through the
  // head.
  layers.Add(Max(flare, -dome - 0.5f), Material::Helmet);
  layers.Add(Ellipsoid(p, {1.2f, 9.9f, 172}, {1.1f, 0.7f, 1.1f}), Material::Brass);
}

// Adds a closed helm with a beak, and a glowing slit in place of the eyes.
void AddVisor(const hkvVec3& p, NearestLayer& layers)
{
  const float skull =
      Join(Ellipsoid(p, {0, 0, 173.5f}, {12, 10.2f, 11.5f}), Ellipsoid(p, {2, 0, 163.5f}, {11, 9.4f, 10}), 3);
  const float beak = Trim(
      Max(0.62f * (p.x - 19.5f) + 0.62f * p.y + 0.55f * std::abs(p.z - 166), Between(p.z, 157.5f, 176)), 3 - p.x, 0.5f);
  float helm = Join(skull, Trim(beak, p.y - 9.6f, 0.8f), 0.6f) - 0.9f * Rise(1.4f, 0.6f, p.y) * Rise(176, 180, p.z);
  const float slit = Max(Between(p.z, 170.2f, 171.9f), 5.5f - p.x, 0.6f - p.y);
  // Slots repeat every 1.7 cm, and the y range leaves three on each side, at 2.55, 4.25 and 5.95.
  const float breaths = Max(std::abs(Fraction(p.y / 1.7f) - 0.5f) * 1.7f - 0.28f, Between(p.z, 161, 164.6f),
                            Between(p.y, 1.7f, 6.8f), -p.x);
  // The inner layer must be taken from the helm before the openings are cut, so that it closes
  // them 1.1 cm below the surface.
  layers.Add(helm + 1.1f, Min(slit, 1) < 0.3f ? Material::Glass : Material::Sole);
  helm = Trim(helm, -Min(slit, breaths), 0.25f);
  layers.Add(helm, Material::Helmet);
  layers.Add(Ellipsoid(p, {2.5f, 10, 170.5f}, {2.2f, 1.1f, 2.2f}), Material::Brass);
}

// Adds an arc of horsehair from the crown to the nape.
void AddPlume(const hkvVec3& p, NearestLayer& layers)
{
  const float angle = std::atan2(p.x + 3, p.z - 175), radius = Length(p.x + 3, p.z - 175);
  const float reach = 19.5f + 0.5f * Ridge(angle * 16),
              halfWidth = 0.8f + 0.14f * (radius - 10) + 0.2f * Ridge(angle * 22);
  layers.Add(Trim(Trim(p.y - halfWidth, Between(radius, 6, reach), 1), Between(angle, -1.9f, 0.6f) * radius, 1),
             Material::Plume);
}

// Adds a watchmaker's lens on a headband, and a pin through the hair.
void AddLoupe(const hkvVec3& skull, const hkvVec3& face, float brim, NearestLayer& layers)
{
  layers.Add(
      Trim(Ellipsoid(face, {0, 0, 172.8f}, {11, 8.9f, 10.6f}), std::abs(face.z - 177 - 0.14f * face.x) - 0.75f, 0.2f),
      Material::Leather);
  const hkvVec3 offset = skull - hkvVec3(9.6f, 3.2f, 179);
  // The lens looks forwards and upwards along the unit vector (0.878, 0, 0.479); the second value
  // is the distance from that axis.
  const float along = offset.x * 0.878f + offset.z * 0.479f,
              fromAxis = Length(offset.y, offset.z * 0.878f - offset.x * 0.479f);
  layers.Add(Max(std::abs(fromAxis - 1.9f) - 0.35f, std::abs(along) - 1.6f), Material::Brass);
  layers.Add(Max(fromAxis - 1.8f, Between(along, -1.5f, 1.05f)), Material::Glass);
  layers.Add(Capsule(skull, {-10.5f, -7.2f, 182}, {-8.9f, 6.4f, 174.5f}, brim, brim), Material::Brass);
}
}

void Head::AddHats(const Place& at, float skin, NearestLayer& layers) const
{
  const float brim = 0.35f + 0.15f * (m_ClothThickness - 1);
  if (m_Person.helmet || m_Person.pillbox)
    AddChinStrap(at.face, skin, layers);
  if (m_Person.visor)
    AddVisor(at.face, layers);
  // The strap and the visor reach below this height and therefore come first. The other pieces are
  // all higher up, so points on the neck and shoulders skip them.
  if (at.p.z < 160)
    return;

  if (m_Person.cap)
    AddPeakedCap(at.skull, brim, layers);
  if (m_Person.flatCap)
    AddFlatCap(at.skull, brim, layers);
  if (m_Person.pillbox)
    AddPillbox(at.skull, layers);
  if (m_Person.topHat)
    AddTopHat(at.skull, brim, layers);
  if (m_Person.helmet)
    AddHelmet(at.face, brim, layers);
  if (m_Person.plume)
    AddPlume(at.face, layers);
  if (m_Person.loupe)
    AddLoupe(at.skull, at.face, brim, layers);
}
