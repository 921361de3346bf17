/*
 * Colours the face and the eyes and gives the forehead its relief. PaintFace converts the point
 * with Head::ToFace once and then runs the painters, each of which blends over the result of those
 * before, so their order decides what lies on top. PaintMouth also returns its coverage, which
 * keeps stubble off the lips. The weights are products of soft ramps, so features fade out instead
 * of ending in hard edges. GetFaceRelief and GetEyeColor stand alone and convert the point
 * themselves.
 */
#include "Tools/Characters/Figure/FacePaint.h"

namespace
{
float Spot(const hkvVec3& face, float y, float z, float narrownessY, float narrownessZ)
{
  // A bell curve that is 1 at the centre. With a narrowness of 0.16 it falls to 0.37 at a distance
  // of 2.5. It ignores x, so callers add a ramp on face.x to keep the spot at the front.
  return std::exp(-Square(face.y - y) * narrownessY - Square(face.z - z) * narrownessZ);
}

void PaintFlush(const hkvVec3& face, hkvVec3& color)
{
  const float cheek = Spot(face, 4.6f, 167.2f, 0.16f, 0.18f) * Rise(4, 7, face.x);
  const float nose = 0.9f * Spot(face, 0, 166.6f, 0.7f, 0.6f) * Rise(9, 11, face.x);
  const float ear = 0.8f * Rise(6.7f, 7.6f, face.y) * Rise(2.5f, 1, face.x);
  // The sum is clamped because the spots can overlap; the flush thus never exceeds 55 %.
  color = Mix(color, Tint(color, {1.1f, 0.72f, 0.66f}), 0.55f * Clamp01(cheek + nose + ear));
}

void PaintLids(const Figure& figure, const hkvVec3& face, hkvVec3& color)
{
  const float soft = figure.person.softness, front = Rise(7, 7.6f, face.x);
  const float socket = Spot(face, 3.1f, 170.6f, 0.35f, 0.55f) * Rise(6, 7.5f, face.x);
  // Age deepens the sockets: the peak weight is 0.6 at age 0 and 0.96 at age 1. Min caps it beyond
  // that.
  color = Mix(color, Tint(color, {0.62f, 0.5f, 0.52f}), Min((0.5f + 0.3f * figure.person.age) * socket * 1.2f, 1));

  const Head::EyeOpening opening = figure.head.GetEyeOpening(face);
  // A dark band just above the upper edge of the opening. Softness moves it up and widens it: its
  // outer limit is 0.26 from its middle at 0, and 0.35 at 1.
  const float lashes =
      Rise(0.26f + 0.09f * soft, 0.08f + 0.05f * soft, std::abs(face.z - opening.top - 0.07f - 0.05f * soft));
  color = Mix(color, {0.012f, 0.008f, 0.008f}, 0.92f * lashes * Rise(1.25f, 0.95f, std::abs(opening.across)) * front);
  const float lowerLid = Rise(0.16f, 0.05f, std::abs(face.z - opening.bottom + 0.04f));
  color *= 1 - 0.33f * lowerLid * Rise(1.1f, 0.9f, std::abs(opening.across)) * front;
}

void PaintBrow(const Person& person, const hkvVec3& p, const hkvVec3& face, hkvVec3& color)
{
  const float slant = person.hairStyle == HairStyle::Swept ? 0.28f : 0.02f;
  // The sine peaks at about y = 3.7 and has not returned to 0 at the outer end, so the brow ends
  // higher than it starts. Swept hair adds a strong outward slant.
  const float height = 172.55f + 0.25f * person.softness + 0.42f * std::sin(Clamp01((face.y - 1.2f) / 4.2f) * 2.6f) +
                       slant * (face.y - 3);
  const float halfWidth = Mix(0.42f, 0.16f, Clamp01((face.y - 1.3f) / 4.2f)) * Mix(1.05f, 0.6f, person.softness);
  const float brow = Rise(halfWidth + 0.14f, halfWidth - 0.06f, std::abs(face.z - height)) * Rise(1, 1.5f, face.y) *
                     Rise(5.6f, 4.8f, face.y) * Rise(5, 6.5f, face.x);
  // The noise changes faster along y than along z, which draws upright hairs. It takes the
  // unmirrored p, so the two brows can differ.
  color = Mix(color, person.hair.color * 0.6f, brow * (0.7f + 0.3f * SolidNoise({p.y * 7, p.z * 2, 0})));
}

// Paints the mouth, and returns how much of the point belongs to the lips.
float PaintMouth(const Figure& figure, const hkvVec3& face, Paint& skin)
{
  if (face.y >= 2.8f || face.x < 4)
    return 0;
  const Person& person = figure.person;
  const float height = face.z - figure.head.GetMouthLine(face), gap = figure.head.GetLipGap(face);
  // The 18 % dip at the centre shapes the upper lip's bow. With lips = 1 and no gap the height is
  // 0.66 at y = 0 and 0.77 at y = 0.5.
  const float upper = gap + 0.8f * person.lips * (1 - Square(face.y / 2.8f)) * (1 - 0.18f * Rise(0.5f, 0, face.y));
  const float lower = gap + 0.9f * person.lips * (1 - Square(face.y / 2.65f));
  const float lip =
      height > 0 ? Rise(upper + 0.12f, upper - 0.12f, height) : Rise(lower + 0.15f, lower - 0.15f, -height);
  skin.color = Mix(skin.color, person.mouth.color, 0.85f * lip);
  skin.gloss = Mix(skin.gloss, 0.55f, lip);
  // A closed mouth needs a gap of exactly 0 to get its dark line. Any other gap darkens the cavity
  // instead, by depth: at y = 0 the colour is unchanged from x = 9.3 forwards and darkest behind
  // 8.5. The squares of y move these limits back towards the corners.
  if (gap == 0)
    skin.color *= 1 - 0.75f * Rise(0.2f, 0.05f, std::abs(height)) * Rise(2.6f, 2.2f, face.y);
  else if (std::abs(height) < gap + 0.12f)
    skin.color = Mix(skin.color, {0.017f, 0.001f, 0.001f},
                     Rise(9.3f - 0.17f * face.y * face.y, 8.5f - 0.12f * face.y * face.y, face.x));
  return lip;
}

void PaintNostril(const Person& person, const hkvVec3& face, hkvVec3& color)
{
  const float spot = Rise(0.27f, 0.12f, Length(face.y - 0.62f * person.noseWidth, (face.x - 10.95f) * 0.6f));
  // The narrow range of heights limits the spot to the underside of the nose.
  color =
      Mix(color, {0.05f, 0.015f, 0.012f}, 0.45f * spot * Rise(166.1f, 165.8f, face.z) * Rise(165.3f, 165.45f, face.z));
}

void PaintStubble(const Person& person, const hkvVec3& p, const hkvVec3& face, float lip, Paint& skin)
{
  // The upper limit rises by 0.25 for each unit behind x = 4, so the beard climbs towards the
  // ears.
  const float chin =
      Rise(166.5f, 163.5f, face.z - 0.25f * Max(0, 4 - face.x)) * Rise(154, 159, face.z) * Rise(-0.5f, 2, face.x);
  const float upperLip = Rise(1, 0.3f, std::abs(face.z - 165)) * Rise(2.9f, 2.2f, face.y) * Rise(8, 9, face.x);
  const float beard = Max(chin, upperLip) * (1 - lip);
  skin.color =
      Mix(skin.color, person.hair.color * 1.4f, 0.45f * person.stubble * beard * (0.7f + 0.6f * SolidNoise(p * 6)));
  // Gloss falls by the beard's coverage alone, whatever the strength of the stubble, so the caller
  // must skip people without any.
  skin.gloss -= 0.1f * beard;
}
}

void PaintFace(const Figure& figure, const hkvVec3& p, Paint& skin)
{
  const Person& person = figure.person;
  const hkvVec3 face = figure.head.ToFace(p);
  PaintFlush(face, skin.color);
  PaintLids(figure, face, skin.color);
  PaintNostril(person, face, skin.color);
  const float lip = PaintMouth(figure, face, skin);
  if (person.stubble > 0)
    PaintStubble(person, p, face, lip, skin);
  // Bald people have neither brows nor hair roots, but they keep the stubble painted above.
  if (person.hairStyle == HairStyle::Bald)
    return;

  PaintBrow(person, p, face, skin.color);
  // Noise shifts the hairline by up to a quarter unit if it runs from 0 to 1. Its low frequency
  // along z stretches it into strands.
  const float roots = figure.head.GetHairDepth(face) + 0.5f * (SolidNoise({p.y * 2.2f, p.z * 0.6f, p.x * 2.2f}) - 0.5f);
  const float ear = Rise(7.3f, 7.7f, face.y) * Rise(174, 173, face.z);
  skin.color = Mix(skin.color, person.hair.color, 0.85f * Rise(-1, 0, roots) * (1 - ear));
}

float GetFaceRelief(const Figure& figure, const hkvVec3& p)
{
  const hkvVec3 face = figure.head.ToFace(p);
  // All the ramps below are 0 in this region, so the early return changes nothing but the cost.
  if (face.z < 171 || face.x < 6)
    return 0;
  // The upright furrow beside the centre, between the brows.
  float depth =
      Rise(0.2f, 0, std::abs(face.y - 0.45f)) * Rise(171.2f, 172, face.z) * Rise(174, 173, face.z) * Rise(8, 9, face.x);
  const float height = face.z - 0.12f * std::sin(face.y * 1.3f);
  for (const float furrow : {174.6f, 175.5f, 176.4f})
    depth += Rise(0.22f, 0, std::abs(height - furrow)) * Rise(4.6f, 2, face.y) * Rise(6, 8, face.x);
  // Up to an age of 0.15 the skin is smooth. At age 1 a full furrow is 0.0425 deep.
  return -0.05f * Max(0, figure.person.age - 0.15f) * depth;
}

hkvVec3 GetEyeColor(const Figure& figure, const hkvVec3& p)
{
  const hkvVec3 offset = figure.head.ToFace(p) - Head::kEye;
  // The sign of p.y flips the shift, so both highlights lie towards the same side of the head, as
  // from one light.
  if (Length(offset.y - 0.05f + (p.y > 0 ? 0.22f : -0.22f), offset.z - 0.28f) < 0.13f)
    return {0.8f, 0.8f, 0.8f};  // highlight

  // Dividing by the eye's size scales all rings together: pupil to about 0.27, iris to 0.66, then
  // the white, which reddens from 0.8 outwards.
  const float radius = Length(offset.y - 0.05f, offset.z + 0.04f) / figure.person.eyeSize;
  const float fibres = 0.25f * std::sin(std::atan2(offset.z, offset.y) * 13);
  const hkvVec3 iris = figure.person.eyes.color * (0.8f + 0.55f * Rise(0.2f, 0.55f, radius) + fibres) *
                       Mix(1, 0.25f, Rise(0.54f, 0.66f, radius));
  hkvVec3 color = Mix(iris, Mix({0.52f, 0.47f, 0.43f}, {0.42f, 0.26f, 0.23f}, Rise(0.8f, 1.4f, radius)),
                      Rise(0.64f, 0.68f, radius));
  // The pupil is mixed in last because it has to cover the iris and its fibres.
  color = Mix({0.004f, 0.004f, 0.005f}, color, Rise(0.25f, 0.29f, radius));
  return color * Mix(0.45f, 1, Rise(0.62f, 0.1f, offset.z));  // the lid throws a shadow
}
