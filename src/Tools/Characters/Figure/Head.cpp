/*
 * Computes the distance from a point to the head and neck, and collects it with the eyes, teeth,
 * hair, hat and neckwear as layers. Sample first derives the versions of the point that the
 * features need, then builds the skin step by step: skull, nose, mouth, lids, ear and neck. The
 * finished skin becomes the first layer, and the others are added to it. An open mouth enters
 * through the angle that the constructor stores: the lower jaw and the lower lip are measured at
 * the turned point, the rest of the face at the unturned one.
 */
#include "Tools/Characters/Figure/Head.h"

namespace
{
constexpr hkvVec3 kHeadCenter{0, 0, 168};
constexpr float kHeadScale = 1.07f;
constexpr hkvVec3 kJawHinge{1.2f, 0, 167};
constexpr float kOpenJawDegrees = 9;

hkvVec3 ToLifeSize(const hkvVec3& p)
{
  // Shrinks the point instead of enlarging the head: a height of 178.7 becomes 178. Distances
  // measured at the result are therefore in life-size units.
  return (p - kHeadCenter) / kHeadScale + kHeadCenter;
}
}

// The head keeps references to the person and the body, so both must outlive it. The sine and
// cosine read m_JawAngle, which has to stay declared before them.
Head::Head(const Person& person, const Body& body, bool isMouthOpen, float clothThickness)
    : m_Person(person),
      m_Body(body),
      m_JawAngle(isMouthOpen ? kOpenJawDegrees / kDegreesPerRadian : 0),
      m_JawSine(std::sin(m_JawAngle)),
      m_JawCosine(std::cos(m_JawAngle)),
      m_ClothThickness(clothThickness)
{}

// The half degree beyond the opening makes sure that the lips close.
float Head::GetJawDegrees(const Person& person)
{
  // A longer face needs a wider turn: 9.5 degrees for a faceLength of 1, about 10.7 for 1.2.
  return kOpenJawDegrees * (0.35f + 0.65f * person.faceLength) + 0.5f;
}

// Places

hkvVec3 Head::ToFace(const hkvVec3& p) const
{
  const hkvVec3 skull = ToLifeSize(p);
  // Only the part below the eyes is stretched, and both branches agree at kEye.z, so that no step
  // appears. With a faceLength of 1.1, a point 11 cm below the eye is looked up 10 cm below it.
  const float z = skull.z < kEye.z ? kEye.z + (skull.z - kEye.z) / m_Person.faceLength : skull.z;
  return {skull.x, std::abs(skull.y) / m_Person.faceWidth, z};
}

float Head::GetLipGap(const hkvVec3& face) const
{
  // This is the arc for half the jaw's angle: with 9 degrees, at x = 10, it is 8.8 * 0.157 / 2 =
  // 0.69. It is 0 when the mouth is closed.
  return (face.x - kJawHinge.x) * m_JawAngle / 2;
}

float Head::GetMouthLine(const hkvVec3& face) const
{
  // The upper lip stays and the lower one turns by the whole angle, so the middle sinks by one
  // gap. The minimum stops the smile from climbing past the corner of the mouth.
  return 163.42f - GetLipGap(face) + m_Person.smile * Square(Min(face.y, 2.8f));
}

float Head::GetHairDepth(const hkvVec3& face) const
{
  const bool isSwept = m_Person.hairStyle == HairStyle::Swept, isBun = m_Person.hairStyle == HairStyle::Bun;
  const float widowsPeak = Rise(1.6f, 0, face.y) * (isSwept ? 2.0f : 0.18f),
              temples = Rise(2, 4.5f, face.y) * (isSwept ? 1.55f : 0.5f);
  const float sideburn = isBun ? 171.2f : isSwept ? 167.0f : 167.6f;
  const float nape = isBun ? 164.5f : isSwept ? 160.0f : 165.0f;
  const float forward = face.x + 0.12f * (face.z - 170);
  // The hairline is a height that changes from back to front, each Mix replacing the one before it
  // further forwards. For short hair it goes from 165 at the nape to 172.3, down to 167.6 at the
  // sideburn, and over 172.6 to about 177.6 above the forehead.
  float line = Mix(nape, 172.3f, Rise(-3.6f, -1.6f, forward));
  line = Mix(line, sideburn, Rise(1.1f, 1.7f, forward));
  line = Mix(line, 172.6f, Rise(2.7f, 4.2f, forward));
  return face.z - Mix(line, 177.6f - widowsPeak + temples, Rise(4.6f, 7, forward));
}

Head::EyeOpening Head::GetEyeOpening(const hkvVec3& face) const
{
  const float size = m_Person.eyeSize, across = (face.y - kEye.y) / (1.42f * size);
  // The maximum keeps the base of pow from going negative, which would give NaN. Beyond the
  // corners both edges meet in the middle, and the eye is closed there.
  const float arch = Max(0, 1 - across * across), middle = kEye.z + 0.1f * across;
  return {across, middle + m_Person.lids * size * std::pow(arch, 0.55f), middle - 0.42f * size * std::pow(arch, 0.8f)};
}

// Volumes

NearestLayer Head::Sample(const hkvVec3& p) const
{
  Place at{p, ToLifeSize(p), ToFace(p), {}};
  // The point is turned up about the hinge, which has the effect of turning the jaw down.
  const hkvVec3 fromHinge = at.face - kJawHinge;
  at.jaw = kJawHinge + hkvVec3(fromHinge.x * m_JawCosine - fromHinge.z * m_JawSine, fromHinge.y,
                               fromHinge.x * m_JawSine + fromHinge.z * m_JawCosine);

  // Small features are evaluated only around their places.
  float skin = GetSkull(at);
  // The innermost call runs first. The slit between the lids is cut last, into skin that already
  // has the nose and the mouth.
  if (at.face.x > 3 && skin < 7 && at.face.z > 156 && at.face.z < 177)
    skin = AddLids(at, AddMouth(at, AddNose(at, skin)));
  if (at.face.y > 4)
    skin = Join(skin, GetEar(at), 0.7f);
  // GetNeck measures in the figure's own scale, the rest of the skin at life size; the division
  // makes the two comparable.
  skin = Join(skin, GetNeck(p) / kHeadScale, 2);

  NearestLayer layers{skin, Material::Skin};
  layers.Add(at.face.GetDistanceTo(kEye) - 1.32f * m_Person.eyeSize, Material::Eye);
  if (m_JawAngle > 0)
    AddTeeth(at, layers);
  if (m_Person.moustache > 0)
    AddMoustache(at, layers);
  if (m_Person.hairStyle != HairStyle::Bald)
    AddHair(at, layers);
  AddHats(at, skin, layers);
  if (p.z < 166)
    AddNeckwear(p, layers);
  return layers;
}

float Head::GetSkull(const Place& at) const
{
  const hkvVec3 &p = at.face, &jaw = at.jaw;
  const float width = m_Person.jaw, chin = m_Person.chin, cheek = m_Person.cheek - 1, soft = m_Person.softness;
  float skull = Join(Ellipsoid(p, {0.2f, 0, 172.6f}, {9.5f, 7.5f, 9.1f}),
                     Ellipsoid(p, {4.2f, 0, 168.6f}, {5.9f, 5.9f, 8.6f}), 2.5f);
  skull = Trim(skull, p.x * 0.35f + p.y - 8.35f, 2);  // temples
  if (p.x < -8 || p.z > 180 || p.z < 150)
    return skull;

  float lowerJaw = Capsule(jaw, {1.4f, 4.35f * width, 164}, {7.6f, 1.6f * width, 160.3f}, 1.75f, 1.55f);
  lowerJaw = Join(
      lowerJaw,
      Ellipsoid(jaw, {7.5f + chin, 0, 161.1f - 0.6f * chin}, {1.9f, (2.2f - 0.35f * soft) * width, 1.9f * chin}), 1.6f);
  lowerJaw = Join(lowerJaw, Ellipsoid(jaw, {4.8f, 0, 163.2f}, {5.2f, 4.9f * width, 3.6f}), 2.2f);
  skull = Join(skull, lowerJaw, 2.2f);

  // Joins the cheekbone, the cheek, and the hollow below them. The hollow is a large volume pressed in gently, because
  // a small one would leave a hole.
  skull =
      Join(skull, Ellipsoid(p, {6.6f, 4.75f, 167.9f}, {2.1f, 1.6f, 1.3f}) - cheek * 0.35f + 0.3f * soft, 2.4f + soft);
  skull = Join(skull, Ellipsoid(p, {6, 3.5f, 164.6f + 0.6f * soft}, {2.7f, 2.2f + 0.35f * soft, 3.2f}), 2.4f);
  skull = Trim(skull, -Ellipsoid(p, {7.6f, 8.5f + 1.5f * soft - 0.5f * cheek, 163.4f}, {3.4f, 2.7f, 3.2f}), 2);

  skull = Join(skull,
               Capsule(p, {9.35f, 1.3f, 172.2f}, {7.9f, 4.9f - 0.9f * soft, 172.9f}, 0.75f * m_Person.brow,
                       0.6f * m_Person.brow),
               1.8f);
  return Trim(skull, -Ellipsoid(p, {10.3f, 3.2f, 170.5f}, {2.3f, 2.1f, 1.5f}), 1.3f);  // eye socket
}

float Head::AddNose(const Place& at, float skin) const
{
  const hkvVec3& p = at.face;
  const float longer = m_Person.nose - 1, width = m_Person.noseWidth;
  const hkvVec3 tip{11.7f + 1.8f * longer, 0, 166.5f - 0.4f * longer};
  float nose = Capsule(p, {9.3f, 0, 171.6f}, tip, 0.6f * width + 0.08f, 0.74f * width);
  nose = Join(nose, Capsule(p, {10.1f + 0.5f * longer, 0, 169.4f}, {10.1f, 0, 167.1f}, 0.85f * width, width), 1);
  nose = Join(nose, Ellipsoid(p, {9.8f, 1.15f * width, 166.4f}, {1.05f, 0.64f * width, 0.78f}), 0.6f);
  nose = Join(nose, Capsule(p, {9.3f, 0, 165.5f}, tip - hkvVec3(0.9f, 0, 0.25f), 0.5f, 0.45f), 0.6f);
  return Join(skin, nose, 1.1f);
}

float Head::AddMouth(const Place& at, float skin) const
{
  const hkvVec3& p = at.face;
  const float y = Min(p.y, 2.75f), front = 9.95f - 0.17f * y * y, smile = m_Person.smile;
  const float fullness = m_Person.lips * (1 - 0.62f * Rise(1, 2.8f, p.y));
  const auto lip = [&](const hkvVec3& point, float x, float z) {
    return hkvVec3((point.x - x) * 0.85f, point.y - y, point.z - z).GetLength();
  };
  const float bow = 0.1f * Rise(0, 0.7f, y) * Rise(1.6f, 0.6f, y);
  skin = Join(skin, Ellipsoid(p, {7.4f, 0, 163.9f}, {2.35f, 3.3f, 2.3f}), 1.4f);
  skin = Join(skin, lip(p, front - 0.1f, 163.98f + (smile - 0.02f) * y * y + bow) - 0.42f * fullness - 0.1f, 0.55f);
  // The lower lip is measured in the space of the jaw and moves away from the upper one as the
  // mouth opens.
  skin = Join(skin, lip(at.jaw, front - 0.3f, 162.85f + (smile + 0.03f) * y * y) - 0.52f * fullness - 0.09f, 0.6f);
  if (m_JawAngle > 0)
  {
    // The opening narrows like an ellipse and closes at y = 2.8; at y = 1.4 it still has 87 % of
    // its height. The maximum avoids the root of a negative number beyond the corner.
    const float gap = 0.98f * GetLipGap(p) * std::sqrt(Max(0, 1 - Square(p.y / 2.8f)));
    const float cavity = Max(0.9f * Max(std::abs(p.z - GetMouthLine(p)) - gap, p.y - 2.75f), 6 - p.x);
    skin = Trim(skin, -cavity, 0.28f);
  }
  const float furrow = Capsule(p, {10, 2, 166.3f}, {8.7f, 3.4f, 163.2f}, 0.12f, 0.16f);
  return skin + 0.17f * m_Person.age * Rise(1, 0, furrow);
}

// Adds a shell around the eyeball with a slit in it.
float Head::AddLids(const Place& at, float skin) const
{
  const hkvVec3& p = at.face;
  const float fromEye = p.GetDistanceTo(kEye);
  if (fromEye > 4.5f)
    return skin;
  const EyeOpening opening = GetEyeOpening(p);
  const float slit = Max(Between(p.z, opening.bottom, opening.top), std::abs(opening.across) - 1, 7.9f - p.x);
  // The shell lies 0.26 cm outside the eyeball, and the slit cuts through it so that the eye layer
  // shows.
  return Trim(Join(skin, fromEye - 1.32f * m_Person.eyeSize - 0.26f, 0.55f), -0.9f * slit, 0.12f);
}

float Head::GetEar(const Place& at) const
{
  const float size = m_Person.earSize, point = m_Person.earPoint;
  const hkvVec3 offset = at.face - hkvVec3(-0.7f, 7.25f, 169.5f);
  // In the ear's own space, x points backwards along the ear and y away from the head.
  const hkvVec3 turned{-offset.x * 0.88f + offset.y * 0.475f, offset.x * 0.475f + offset.y * 0.88f, offset.z};
  hkvVec3 p{turned.x * 0.985f - turned.z * 0.17f, turned.y, turned.z * 0.985f + turned.x * 0.17f};
  p.x += 0.1f * Max(0, -p.z);

  float ear = Ellipsoid(p, {0.3f, 0, 0}, {1.85f * size, 0.55f + 0.1f * (m_ClothThickness - 1), 3.1f * size});
  if (point > 0)
    ear = Join(ear,
               Capsule(p, {0.5f, 0, 1.2f}, {1 + 0.45f * point, 0.55f * point, 2.6f + 0.6f * point}, 1.15f,
                       0.25f * m_ClothThickness),
               1);
  ear = Trim(ear, -Ellipsoid(p, {0.15f, 0.62f, 0.35f}, {1.25f * size, 0.62f, 2.15f * size}), 0.3f);
  // Joined after the hollow is cut, which would otherwise remove part of it.
  return Join(ear, Ellipsoid(p, {-0.9f, 0.2f, -0.1f}, {0.5f, 0.4f, 0.7f}), 0.4f);
}

float Head::GetNeck(const hkvVec3& point) const
{
  // The neck receives the raw point, whose y still has its sign, so it is mirrored here.
  const hkvVec3 p = MirrorToLeft(point);
  const float girth = Mix(1.0f, 0.82f, m_Person.softness);
  float neck = Capsule(p, {-2, 0, 146}, {-0.6f, 0, 165}, 6 * girth, 5.3f * girth);
  neck = Join(neck, Capsule(p, {-3, 5 * girth, 165}, {3, 1.4f, 152}, 1, 1), 2);
  if (m_Person.softness < 0.5f)
    neck = Join(neck, Ellipsoid(p, {4.6f, 0, 157.4f}, {1.1f, 1, 1.4f}), 1.2f);
  return Max(neck, 144 - p.z);
}

void Head::AddTeeth(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.face;
  const float arch = std::abs(Length(p.x - 6.2f, p.y * 1.1f) - 3.1f) - 0.28f;
  layers.Add(Max(arch, Between(p.z, 163.2f, 164.7f), 6 - p.x), Material::Teeth);
  if (m_Person.fangs > 0)
    layers.Add(Capsule(p, {8.9f, 1.45f, 163.7f}, {9, 1.4f, 163.2f - 0.75f * m_Person.fangs}, 0.36f, 0.15f),
               Material::Teeth);
}

void Head::AddMoustache(const Place& at, NearestLayer& layers) const
{
  const float size = m_Person.moustache;
  const float wing =
      Capsule(at.face, {10.75f, 0.3f, 164.75f}, {9.5f, 2.9f - 0.2f * size, 164.1f}, 0.62f * size, 0.3f * size);
  const float distance =
      Join(wing, Capsule(at.face, {9.5f, 2.7f, 164.1f}, {8.9f, 3.5f, 164.7f}, 0.34f * size, 0.08f), 0.4f);
  layers.Add(distance < 1 ? distance - 0.1f * Ridge(at.skull.y * 5 + at.skull.z * 1.5f) : distance, Material::Hair);
}

// Adds hair whose thickness rises behind the hairline. With an even thickness it would look like a knitted cap.
void Head::AddHair(const Place& at, NearestLayer& layers) const
{
  const hkvVec3 &p = at.face, &skull = at.skull;
  const float depth = GetHairDepth(p), length = m_Person.hairLength;
  if (depth < -9 && p.x > 2)
    return;
  const auto shell = [&](float thickness) {
    // At the hairline the hair has a quarter of its thickness, and the whole of it from 2.6 cm
    // behind.
    thickness *= 0.25f + 0.75f * Rise(0, 2.6f, depth);
    return Trim(Ellipsoid(p, {0, 0, 172.8f}, {9.7f + thickness, 7.6f + thickness, 9.3f + thickness}), -depth, 0.45f);
  };

  if (m_Person.hairStyle == HairStyle::Swept)
  {
    const float mane = Join(Ellipsoid(p, {-5.2f, 0, 163.5f}, {4.9f, 5.2f, 10.5f * length}),
                            Ellipsoid(p, {-4.5f, 4.6f, 169}, {4.4f, 2.9f, 6.5f}), 2);
    const float hair = Join(shell(0.75f + 0.7f * Rise(2, 9, p.x) * Rise(174, 180, p.z)),
                            Max(mane, p.x + 1.4f - 0.1f * (172 - p.z)), 2);
    const float shift = 1.8f * SolidNoise(skull * 0.27f);
    const float strands = Mix(0.5f * Ridge(std::atan2(skull.y, skull.x) * 14 + p.z * 0.25f + shift),
                              0.2f * Ridge(skull.y * 2.3f + shift), Rise(2, 6, p.x));
    layers.Add(hair - strands, Material::Hair);
  }
  else if (m_Person.hairStyle == HairStyle::Bun)
  {
    // The sign of the slope changes at the parting, y = -2.2, so that the hair is combed away from
    // it on both sides. The groove below runs along this jump on top of the head.
    const float comb = std::atan2(skull.y, skull.z - 168) * 11 + (skull.y > -2.2f ? 0.19f : -0.19f) * p.x +
                       1.2f * SolidNoise(skull * 0.3f);
    const float parting =
        0.35f * Rise(0.55f, 0, std::abs(skull.y + 2.2f)) * Rise(0, 4, skull.x) * Rise(176, 178, skull.z);
    const float hair = shell(0.75f + Rise(177.8f, 181, p.z) * Rise(-9, -2, p.x));
    layers.Add(hair - 0.2f * Ridge(comb) * Rise(-8, -4, p.x) - 0.1f + parting, Material::Hair);

    // A low knot moves forwards so that it stays close to the head: at a height of 165 its x is
    // -8.62 rather than -9.6.
    const hkvVec3 knot{-9.6f + 0.14f * Max(0, 172 - m_Person.knotHeight), 0, m_Person.knotHeight};
    const float coil = std::atan2(skull.z - knot.z, skull.y) * 2 + Length(skull.y, skull.z - knot.z) * 2.2f;
    layers.Add(Ellipsoid(skull, knot, {3.9f, 4.3f, 3.9f}) - 0.28f * Ridge(coil), Material::Hair);
  }
  else
  {
    const float thickness = m_Person.hairStyle == HairStyle::Short ? 0.8f + Rise(176, 181, p.z) * length : 0.35f;
    layers.Add(
        shell(thickness) - 0.16f * length * Ridge(skull.y * 1.9f + p.x * 0.7f + 2.5f * SolidNoise(skull * 0.35f)),
        Material::Hair);
  }
}
