/*
 * Gives each point of a figure's surface its colour, gloss and fine relief. GetPaint looks up the
 * basic values of the material, mottles the colour, adds patterns and braids, then the tones of
 * the skin, and finally turns the result into metal for a bronze figure. GetRelief uses the same
 * table and the same pattern functions, so that hair streaks, quilting and brocade are raised
 * where the colour is brighter. Points come in the modelling pose and are converted to the arm's
 * rest space only where a pattern needs it.
 */
#include "Tools/Characters/Figure/Paint.h"

#include "Tools/Characters/Figure/FacePaint.h"

namespace
{
constexpr hkvVec3 kBrassColor{0.579f, 0.325f, 0.071f};

// The properties that all surfaces of a material have in common.
struct Stuff
{
  hkvVec3 color;
  float gloss;
  float blotches;          // variation of brightness over some centimetres
  float grain = 0;         // cm of relief
  float grainSize = 0.3f;  // cm
};

// An earlier feature wins over a later one. If none is worn, the first is returned, so the list
// must not be empty. The reference is to the feature itself and stays valid after the list is
// gone.
const Feature& GetFirstWorn(std::initializer_list<const Feature*> features)
{
  const auto worn = std::ranges::find_if(features, &Feature::isPresent);
  return worn != features.end() ? **worn : **features.begin();
}

Stuff GetStuff(const Person& person, Material material)
{
  switch (material)
  {
    // clang-format off
    case Material::Skin:      return {person.skin.color, 0.38f, 0.2f, 0.004f, 0.15f};
    case Material::Eye:       return {person.eyes.color, 0.45f, 0};
    case Material::Teeth:     return {{0.62f, 0.57f, 0.45f}, 0.6f, 0};
    case Material::Claw:      return {{0.03f, 0.025f, 0.02f}, 0.65f, 0.3f};
    case Material::Hair:      return {person.hair.color, 0.5f, 0};
    case Material::Shirt:     return {person.shirt.color, 0.16f, 0.2f, 0.015f};
    case Material::Vest:      return {person.vest.color, 0.42f, 0};
    case Material::Trousers:  return {person.trousers.color, 0.15f, 0.32f, 0.02f};
    case Material::Shoe:      return {person.shoes.color, 0.62f, 0.5f, 0.012f, 0.5f};
    // The peak of the peaked cap and the inside of the visor use this material too, so they take a
    // dark tint of the shoes.
    case Material::Sole:      return {person.shoes.color * 0.3f, 0.45f, 0};
    case Material::Jacket:    return {person.jacket.color, 0.17f, 0.3f, 0.02f};
    case Material::Coat:      return {person.coat.color, 0.24f, 0.4f, 0.022f};
    case Material::Lining:    return {person.lining.color, 0.5f, 0.5f};
    case Material::Cape:      return {person.cape.color, 0.3f, 0.4f, 0.022f};
    case Material::Apron:     return {person.apron.color, 0.2f, 0.4f, 0.02f};
    case Material::Neckcloth: return {GetFirstWorn({&person.tie, &person.cravat, &person.scarf}).color, 0.34f, 0.3f};
    case Material::Belt:      return {person.belt.color, 0.5f, 0.5f, 0.015f};
    // Chin straps and headbands are leather as well, hence the dark brown for persons without
    // pouches.
    case Material::Leather:   return {person.pouches ? person.pouches.color : hkvVec3(0.04f, 0.018f, 0.008f), 0.5f, 0.5f, 0.015f};
    case Material::Glove:     return {person.gloves.color, 0.45f, 0.4f, 0.015f};
    case Material::Hat:       return {GetFirstWorn({&person.cap, &person.flatCap, &person.pillbox, &person.topHat}).color, 0.2f, 0.2f, 0.012f};
    case Material::HatBand:   return {person.lining.color, 0.4f, 0.2f};
    case Material::Helmet:    return {GetFirstWorn({&person.helmet, &person.visor}).color, 0.75f, 0.55f, 0.03f, 0.85f};
    case Material::Plume:     return {person.plume.color, 0.3f, 0.6f};
    case Material::Plate:     return {person.plates.color, 0.75f, 0.45f, 0.04f, 1.1f};
    case Material::Brass:     return {kBrassColor, 0.85f, 0.3f};
    case Material::Glass:     return {person.loupe ? person.loupe.color : person.eyes.color, 0.95f, 0};
      // clang-format on
  }
  return {};
}

float GetHairStreaks(const Person& person, const hkvVec3& p)
{
  // The noise is sampled densely across the strands and sparsely along them, which stretches it
  // into streaks.
  const float angle = std::atan2(p.y, p.x);
  return person.hairStyle == HairStyle::Swept ? SolidNoise({angle * 16, p.z * 0.25f, p.x * 0.1f})
                                              : SolidNoise({p.y * 3.2f, angle * 8, p.z * 0.5f});
}

// Returns the height of the padding under armour, which is 0 on the seams.
float GetQuilting(const hkvVec3& p)
{
  const float across = p.y + 0.5f * p.x;
  // Each sine is zero along one set of parallel diagonals; together they outline the diamonds of
  // the quilt.
  return std::abs(std::sin(across * 0.75f + p.z * 0.55f) * std::sin(across * 0.75f - p.z * 0.55f));
}

float GetBrocade(const hkvVec3& p)
{
  // Without the absolute value, the product is positive only in every other diamond, as on a
  // chessboard.
  return Rise(0.1f, 0.4f, std::sin(p.y * 1.7f + p.z * 1.15f) * std::sin(p.y * 1.7f - p.z * 1.15f));
}

bool IsOnCuffBraid(const Figure& figure, const hkvVec3& p, float place, float halfWidth)
{
  const hkvVec3 arm = figure.pose.ToArm(MirrorToLeft(p));
  // The braid is a slice across the arm at rest, so the arm's swing must be undone first. The
  // limit of 8 cm around the axis keeps the slice from marking other parts of the body.
  return std::abs(arm.y - place) < halfWidth && Length(arm.x, arm.z - 146) < 8;
}

bool IsOnHemBraid(const Person& person, const hkvVec3& p)
{
  // The braid waves three times around the body, between 1.5 and 4.5 cm above the hem.
  return std::abs(p.z - person.coatHem - 1.5f * std::sin(std::atan2(p.y, p.x) * 3) - 3) < 0.35f;
}

// Adds patterns, braids and dirt to the colour.
hkvVec3 Decorate(const Figure& figure, const hkvVec3& p, Material material, const hkvVec3& color)
{
  const Person& person = figure.person;
  switch (material)
  {
    case Material::Eye:
      return GetEyeColor(figure, p);
    case Material::Teeth:
      // Darkens the gaps between the teeth, at y = 0 and every 0.8 cm from there: for y = 0.8,
      // fmod(1.2, 0.8) - 0.4 is 0.
      return color * (0.75f + 0.25f * Rise(0.02f, 0.12f, std::abs(std::fmod(std::abs(p.y) + 0.4f, 0.8f) - 0.4f)));
    case Material::Hair:
      return color * (0.4f + 1.6f * GetHairStreaks(person, p));
    case Material::Shirt:
      return person.plates ? color * (0.55f + 0.45f * Rise(0, 0.2f, GetQuilting(p))) : color;
    case Material::Vest:
      return color * (0.9f + 0.6f * GetBrocade(p));
    case Material::Trousers:
      return color * (1 + 0.3f * Rise(14 + person.tornAt, 0, p.z) * Mottle(p * 1.7f));
    case Material::Jacket:
      return IsOnCuffBraid(figure, p, 64.3f, 0.5f) ? kBrassColor * 0.8f : color;
    case Material::Coat:
      if (IsOnHemBraid(person, p) || IsOnCuffBraid(figure, p, 63, 0.35f))
        return kBrassColor * 0.5f;
      return color * (1 + 0.35f * Rise(person.coatHem + 35, person.coatHem, p.z) * Mottle(p * 1.7f));
    case Material::Apron:
      return Mix(color, {0.13f, 0.09f, 0.05f}, 0.3f * Rise(0.7f, 0.9f, SolidNoise(p * 0.28f + hkvVec3(7, 3, 1))));
    case Material::Plate:
      return color * (0.9f + 0.15f * SolidNoise({p.x * 1.5f, p.y * 1.5f, p.z * 4}));
    default:
      return color;
  }
}

// Returns whether the material of a bronze figure keeps its colour: his livery is enamelled, so that he doesn't look
// bare.
bool IsEnamel(Material material)
{
  return material == Material::Jacket || material == Material::Trousers || material == Material::Shoe;
}

// Turns the paint into bronze. The colours underneath remain as lighter and darker metal, and verdigris runs down in
// streaks.
void CastInBronze(const Person& person, const hkvVec3& p, Paint& paint)
{
  // The square root lifts dark colours, so that differences between them remain visible in the
  // metal: a brightness of 0.04 gives 0.45 + 1.6 * 0.2 = 0.77.
  const float brightness = std::clamp(0.45f + 1.6f * std::sqrt(paint.color.Dot({0.3f, 0.6f, 0.1f})), 0.3f, 1.7f);
  const float verdigris = 0.8f * Rise(0.54f, 0.72f, Mottle({p.x * 0.22f, p.y * 0.22f, p.z * 0.05f}));
  paint = {Mix(person.bronze.color * brightness, {0.06f, 0.19f, 0.15f}, verdigris), Mix(0.85f, 0.2f, verdigris)};
}
}

Paint GetPaint(const Figure& figure, FigurePart part, const hkvVec3& p, Material material)
{
  const Stuff stuff = GetStuff(figure.person, material);
  // A Mottle value of 0.5 leaves the colour unchanged; with blotches of 0.2, a value of 0.75 makes
  // it 5 % brighter.
  const hkvVec3 plain = stuff.color * (1 + stuff.blotches * (Mottle(p * 0.35f) - 0.5f));
  Paint paint{Decorate(figure, p, material, plain), stuff.gloss};
  if (material == Material::Skin)
  {
    // Veins are the thin lines where the noise crosses 0.5. They appear only for an age above 1.
    const float veins = Rise(0.06f, 0, std::abs(SolidNoise(p * 0.3f) - 0.5f)) * Max(0, figure.person.age - 1);
    paint.color = Tint(paint.color, Mix({1.02f, 0.95f, 0.93f}, {0.55f, 0.5f, 0.66f}, veins));
    if (part == FigurePart::Head)
      PaintFace(figure, p, paint);
  }
  // Comes last because the bronze is derived from the finished colour, patterns included.
  if (figure.person.bronze && material != Material::Eye && !IsEnamel(material))
    CastInBronze(figure.person, p, paint);
  return paint;
}

float GetRelief(const Figure& figure, FigurePart part, const hkvVec3& p, Material material)
{
  const Stuff stuff = GetStuff(figure.person, material);
  const float grain = stuff.grain > 0 ? stuff.grain * SolidNoise(p / stuff.grainSize) : 0;
  if (material == Material::Skin && part == FigurePart::Head)
    return grain + GetFaceRelief(figure, p);
  if (material == Material::Shirt && figure.person.plates)
    return grain + 0.16f * Rise(0, 0.35f, GetQuilting(p));
  if (material == Material::Hair)
    return 0.25f * GetHairStreaks(figure.person, p);
  return material == Material::Vest ? 0.03f * GetBrocade(p) : grain;
}
