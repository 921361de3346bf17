/*
 * Builds the garments as signed distances, negative inside, and adds each to the caller's
 * NearestLayer with its material. A method takes the distances to torso, sleeve or trouser leg
 * that Place already holds, subtracts an ease to inflate them, then cuts hems and openings with
 * Max or Trim. The ease therefore sets which garment lies outside: on the torso the shirt has 0.7,
 * the vest 1.35 and the coat 2.1. Shapes computed from at.left appear on both sides of the body;
 * one-sided or asymmetric details must use at.p.
 */
#include "Tools/Characters/Figure/Body.h"

namespace
{
constexpr float kTuckedBootHeight = 16;  // trousers go into higher boots

// Returns the height of the nearest button in a row, so that only this button is evaluated.
float GetNearestInRow(float z, float first, float spacing, int count)
{
  // Rounds to the nearest index and clamps it, so points beyond the row get its end button. With
  // first 101 and spacing 5, z = 113 gives index 2 and height 111. A negative spacing counts
  // downwards. The count must be at least 1, or the clamp's bounds cross.
  return first + spacing * std::clamp(std::round((z - first) / spacing), 0.0f, static_cast<float>(count - 1));
}

// The ease is 1.7 above 112 and grows below it, to 2.5 at z = 100. Cloth and buttons both use it,
// so the buttons stay on the surface.
float GetJacketEase(float z)
{
  return 1.7f + 0.05f * Max(0, 106 - z) + 0.5f * Rise(112, 100, z);
}

// Returns half the width of a coat's open front.
float GetCoatGap(float z)
{
  // Narrowest between 104 and 112 with 4.2, then wider both ways: 7.2 at z = 64.
  return 4.2f + 0.17f * Max(0, z - 112) + 0.075f * Max(0, 104 - z);
}
}

void Body::AddTrousers(const Place& at, NearestLayer& layers) const
{
  const hkvVec3 &p = at.left, &leg = at.leg;
  // Clamping the height to 101 continues that cross-section upwards until the waistband is cut at
  // 102.5.
  const float seat = m_Torso.GetDistance(Min(p.z, 101), p.x, p.y, 0.9f, 0.2f);
  const float cloth = Trim(Join(at.trouserLeg, seat, 4) - at.legFolds, p.z - 102.5f, 0.4f);
  // Tucked trousers end 2 below the top of the boot, so the shaft hides the hem. Otherwise the hem
  // rises towards the toes, from 4.6 at x = -4 to 5.8 at x = 6.
  float hem = m_Person.bootHeight > kTuckedBootHeight ? m_Person.bootHeight - 2 : 4.6f + 0.12f * (leg.x + 4);
  // Torn trousers override both hems. The unmirrored point makes the left leg end 12 higher than
  // the right before ridges and noise fray the edge.
  if (m_Person.tornAt > 0)
    hem = m_Person.tornAt + (at.p.y > 0 ? 6 : -6) + 4 * Ridge(5 * std::atan2(leg.y - 9, leg.x)) +
          5 * SolidNoise(at.p * 0.3f);
  layers.Add(Max(cloth, hem - leg.z), Material::Trousers);
}

void Body::AddShoe(const Place& at, NearestLayer& layers) const
{
  const hkvVec3 &foot = at.foot, &leg = at.leg;
  const float height = m_Person.bootHeight;
  const float instep = Capsule({foot.x, foot.y, foot.z * 1.05f}, {-1, 9, 6.4f}, {10.5f, 9.7f, 3.5f}, 4.2f, 3.6f);
  float upper = Join(Ellipsoid(foot, {-2.6f, 9, 4.6f}, {5.4f, 3.9f, 4.9f}), instep, 3);
  // The upper starts near z = 1 while the sole reaches up to 1.9, so the two overlap without a
  // gap.
  upper = Trim(Join(upper, Ellipsoid(foot, {14, 10, 2.8f}, {8.2f, 4.7f, 3.7f}), 3), 1 - foot.z, 0.5f);

  float shaft = m_Leg.GetDistance(-leg.z, leg.x, leg.y - 9, 1.1f);
  // High boots get a thicker cuff over their top 3 units, and creases that are full below 12 and
  // gone at 24.
  if (height > kTuckedBootHeight)
    shaft -= 0.25f * Rise(height - 3, height, leg.z) +
             0.25f * Ridge(leg.z * 0.9f + std::sin(leg.x * 0.6f) * 1.2f) * Rise(24, 12, leg.z);
  upper = Join(upper, Max(shaft, leg.z - height), 2.5f);
  layers.Add(Max(upper, 0.6f - foot.z), m_Person.harness ? Material::Plate : Material::Shoe);

  const float outline = Column(foot, 6.6f, 9.45f, 15.6f, 5 - 0.9f * Rise(8, -2, foot.x));
  // Lifts the underside by up to 0.55 between heel and ball, which leaves both near the ground at
  // 0.05.
  const float arch = 0.55f * Rise(-0.2f, 0.4f, foot.x) * Rise(6.5f, 3.5f, foot.x);
  layers.Add(Max(Trim(outline, foot.z - 1.9f, 0.3f), 0.05f + arch - foot.z), Material::Sole);
}

void Body::AddShirt(const Place& at, NearestLayer& layers) const
{
  const hkvVec3 &p = at.left, &arm = at.arm;
  const float sleeveEnd = m_Person.sleeveEnd;
  const float sleeve = Max(at.sleeve + 0.9f, arm.y - sleeveEnd);
  // The shirt goes down to 99 and the trousers up to 102.5, so the overlap hides the shirt's lower
  // edge.
  float cloth = Join(Max(at.torso - 0.7f, 99 - p.z), sleeve, 4.5f) - 0.7f * at.torsoFolds - 0.6f * at.armFolds;
  // Only thin cloth gets the neck opening. From a thickness of 2 the shirt stays closed there.
  if (m_ClothThickness < 2)
    cloth = Trim(cloth, Min(p.z - 151.3f + 0.1f * (p.x + 2), (m_Person.plates ? 6.8f : 8.2f) - p.y), 0.3f);
  if (sleeveEnd < 60)
  {
    // A sleeve that ends before 60 is rolled up: a ring around the bare arm from 3.5 before the
    // end to 0.3 past it.
    const float roll = m_Arm.GetDistance(arm.y, arm.x, arm.z - 146, 1.7f);
    cloth = Join(cloth, Max(Between(arm.y, sleeveEnd - 3.5f, sleeveEnd + 0.3f), roll), 0.5f);
  }
  layers.Add(cloth, Material::Shirt);
}

// Adds only the tie's blade. The knot belongs to the head, whose grid is finer.
void Body::AddTie(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  // The blade widens from 1.5 at z = 149 to 3.4 at 112. The second factor then shrinks it to a
  // point at 106.
  const float halfWidth = Mix(1.5f, 3.4f, Rise(149, 112, p.z)) * Rise(106, 112, p.z);
  layers.Add(Max(at.torso - 1.5f, p.y - halfWidth, Between(p.z, 106, 152.5f), -p.x), Material::Neckcloth);
}

void Body::AddVest(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  // Below 134 the value is negative for any mirrored y, so the front stays closed. At 144 the V is
  // 3.9 wide on each side. The -9 keeps the back uncut.
  const float opening = p.x > -2 ? 0.42f * Max(0, p.z - 134) - 0.3f - p.y : -9;
  // The hem dips to 95 at the centre line, which gives the front its two points. Only the front
  // also rises towards the sides.
  const float hem = 97 + 0.35f * p.y * (p.x > 0) - 2 * Rise(3, 0, p.y);
  layers.Add(Max(at.torso - 1.35f - 0.3f * at.torsoFolds, opening, Between(p.z, hem, 150), p.y - 14.5f),
             Material::Vest);

  const float z = GetNearestInRow(p.z, 101, 5, 6);
  layers.Add(Ellipsoid(p, {GetChestFront(z) + 1.5f, 0, z}, {0.55f, 0.8f, 0.8f}), Material::Brass);
}

// Adds a bib, a hanging panel, straps, a string, and a pocket with three tools.
void Body::AddApron(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  const float hem = m_Person.apronHem, below = Max(0, 92 - p.z);
  // The panel flares below 92, where waves also grow towards the hem. They use the unmirrored y,
  // so left and right differ. Above 86 the last term draws the panel in towards the waist.
  const float panel =
      Column(p, 0.6f, 0, 12.6f * m_Person.girth + 2 + 0.04f * below, 15.9f * m_Person.hip + 1.2f + 0.05f * below) -
      0.55f * Rise(92, hem, p.z) * std::sin(at.p.y * 0.62f + 0.8f) + 0.28f * Max(0, p.z - 86);
  const float inside = Join(at.torso - 1.6f, Max(panel, p.z - 103), 5);
  float cloth = inside - 0.42f;
  // Hollows the hanging part into a sheet. From 76 to 86 the wall thickens by 8, so the sheet
  // passes into the solid upper part without a step.
  if (p.z < 86)
    cloth = Max(cloth, -(inside + 0.9f * m_ClothThickness + 8 * Rise(76, 86, p.z)));
  // Half the bib's width is 8.7 at z = 139 and grows along a curve to 20.2 at 115.
  cloth = Trim(cloth, p.y - 8.7f - 11.5f * std::pow(Clamp01((139 - p.z) / 24), 1.7f), 0.4f);
  cloth = Trim(cloth, Between(p.z, hem, 141), 0.4f);
  layers.Add(Trim(cloth, (p.z < 122 ? -2.0f : 2.0f) - p.x, 0.3f), Material::Apron);

  const bool isFront = p.x > -2;
  // Behind, the straps converge from 10.4 at z = 146 to about 0.3 at 107, where they meet the
  // string.
  const float strapY = isFront ? 7.4f + 0.3f * (p.z - 140) : 10.4f - 0.26f * Max(0, 146 - p.z);  // beside the collar
  const float strap = Max(at.torso - 1.25f, std::abs(p.y - strapY) - 1.25f, (isFront ? 139.0f : 107.0f) - p.z);
  const float string = Max(at.torso - 2.1f, Between(p.z, 105.3f, 108.7f));
  // The pocket stands 0.63 proud of the apron's cloth. The last term keeps it a thin layer instead
  // of filling the body.
  const float pocket = Max(inside - 1.05f, p.y - 9.5f, Between(p.z, 84.5f, 97.5f), -p.x, -(inside + 1));
  layers.Add(Min(strap, string, pocket), Material::Apron);

  for (const float tool : {0.0f, 1.0f, 2.0f})
  {
    const float y = -5.5f + tool * 1.8f;
    const float handle = Capsule(at.p, {GetChestFront(95) + 2.5f, y, 92},
                                 {GetChestFront(99) + 2.9f, y + 0.2f, 99.5f + tool * 0.9f}, 0.42f, 0.36f);
    layers.Add(handle, tool == 1 ? Material::Brass : Material::Leather);
  }
}

// Adds a uniform's jacket with lapels, pocket flaps and cuffs.
void Body::AddJacket(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  const float opening = m_Person.jacketOpening;
  // Torso and trouser legs are joined before inflating, so a long jacket also covers the thighs.
  // AddBelt repeats this join and has to match it.
  const float trunk =
      Trim(Join(at.torso, at.trouserLeg + 0.7f, 5) - GetJacketEase(p.z), m_Person.jacketHem - p.z, 0.5f);
  const float sleeve = Trim(at.sleeve - 0.2f - 0.3f * Rise(63.5f, 63.9f, at.arm.y), at.arm.y - 70, 0.3f);
  float cloth = Join(trunk, sleeve, 5) - at.torsoFolds - at.armFolds;
  if (p.x > -1)
  {
    const float gap = GetLapelGap(p.z, opening);
    // The lapel widens from the opening to at most 5.6. The jump to 3.9 at 140 forms the notch
    // below the collar.
    const float lapelWidth = p.z < 140 ? Min(5.6f, 0.62f * (p.z - opening)) : 3.9f;
    const float hipFlap = Max(Between(p.y, 6.3f, 14.7f), std::abs(p.z - 96 + 0.08f * p.y) - 1.6f);
    const float chestFlap = Max(Between(p.y, 5.7f, 12.9f), Between(p.z, 130.2f, 132.8f));
    cloth -= 0.38f * Rise(lapelWidth + 0.25f, lapelWidth - 0.2f, p.y - gap) * Rise(opening - 0.2f, opening + 1, p.z);
    cloth -= 0.45f * Rise(0.25f, 0, hipFlap) + (m_Person.badge ? 0.4f * Rise(0.25f, 0, chestFlap) : 0);
    // Below the opening a raised strip, slightly off centre through the unmirrored y, marks where
    // the fronts overlap. Above it the cloth is cut apart.
    if (p.z < opening)
      cloth -= 0.3f * Rise(1.4f, 1.15f, at.p.y) * Rise(-2, -1.6f, at.p.y);
    else
      cloth = Trim(cloth, gap - p.y, 0.3f);
  }
  layers.Add(CutNeckHole(cloth, p, 150.5f), Material::Jacket);
}

// Adds buttons, cords across the chest, the badge and shoulder straps.
void Body::AddJacketTrimmings(const Place& at, NearestLayer& layers) const
{
  constexpr float kButtonSpacing = 8.2f;
  const hkvVec3& p = at.left;
  const float top = Min(m_Person.jacketOpening - 2, 143);
  // Fits as many buttons as leave 5 units above the hem. With top 123 and hem 95, 23 / 8.2 gives
  // 2, plus 1 makes 3. The lower bound of 1 is what GetNearestInRow needs.
  const int count =
      std::clamp(static_cast<int>((top - m_Person.jacketHem - 5) / kButtonSpacing) + 1, 1, m_Person.frogging ? 5 : 4);
  // The ease is taken at the button's height, not the point's, so the button keeps its shape.
  const float z = GetNearestInRow(p.z, top, -kButtonSpacing, count), ease = GetJacketEase(z);
  layers.Add(Ellipsoid(at.p, {GetChestFront(z) + ease + 0.35f, -0.3f, z}, {0.6f, 0.95f, 0.95f}), Material::Brass);
  if (m_Person.frogging)
  {
    const float reach = 6 + 0.12f * (z - 105);
    layers.Add(Max(at.torso - ease - 0.7f, std::abs(p.z - z) - 0.6f, p.y - reach, -p.x), Material::Brass);
    layers.Add(Ellipsoid(p, {GetChestFront(z, reach) + ease + 0.3f, reach + 0.5f, z}, {0.9f, 1.3f, 1.3f}),
               Material::Brass);
  }
  if (m_Person.badge)
    layers.Add(RoundedBox(at.p, {GetChestFront(134) + 0.2f, 9.2f, 136.6f}, {1.6f, 1.5f, 1.9f}, 0.5f), Material::Brass);
  if (m_Person.epaulettes)
  {
    const hkvVec3 offset = p - hkvVec3(-1.6f, 12.8f, 152.2f);
    // Turns the offset by about 20 degrees around the x axis, so the strap falls outwards along
    // the shoulder.
    const hkvVec3 sloped{offset.x, offset.y * 0.936f - offset.z * 0.352f, offset.y * 0.352f + offset.z * 0.936f};
    layers.Add(RoundedBox(sloped, {}, {2.6f, 4.9f, 0.95f}, 0.4f), Material::Hat);
    layers.Add(Ellipsoid(sloped, {0, -3.4f, 1}, {0.75f, 0.75f, 0.5f}), Material::Brass);
  }
}

// Adds a fitted top, and a swinging skirt as a lined shell with a vent at the back.
void Body::AddCoat(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  const float sleeve = Trim(at.sleeve - 0.6f - 0.5f * Rise(61.5f, 61.9f, at.arm.y), at.arm.y - 70.5f, 0.3f);
  float cloth = Join(Max(at.torso - 2.1f, 103 - p.z), sleeve, 5) - at.torsoFolds - at.armFolds;
  Material material = Material::Coat;
  // The skirt ends at 107 and joins the top with radius 1, so it can be skipped from 114 upwards.
  if (p.z < 114)
  {
    const float angle = std::atan2(at.p.y, p.x);
    const float waves =
        Rise(100, m_Person.coatHem, p.z) * (1.7f * std::sin(angle * 5 + 0.6f) + 0.7f * std::sin(angle * 9 + 2));
    const float outside = m_Skirt.GetDistance(p.z, p.x, p.y, 0, 0.1f) - waves;
    // The wall is 1.5 thick, times the cloth factor, and 7 thicker above 92, where it has to merge
    // with the solid top.
    const float shell = Max(outside, -(outside + 1.5f * m_ClothThickness + 7 * Rise(82, 92, p.z)), p.z - 107);
    cloth = Trim(Join(cloth, shell, 1), m_Person.coatHem + 1.5f * std::sin(angle * 3) - p.z, 0.4f);
    // Points deeper than half the wall belong to the inner face and show the lining.
    if (p.z < 101 && outside < -0.75f * m_ClothThickness)
      material = Material::Lining;
  }

  // The front is cut open along the coat's gap. Behind, the vent starts at 78 and widens
  // downwards.
  if (p.x > -2)
  {
    const float fromEdge = p.y - GetCoatGap(p.z), lapelWidth = 7.2f - 0.15f * std::abs(p.z - 140);
    cloth -= 0.55f * Rise(0, 0.3f, fromEdge) * Rise(lapelWidth + 0.2f, lapelWidth - 0.2f, fromEdge) *
             Rise(110, 114, p.z) * Rise(151, 149, p.z);
    cloth = Trim(cloth, -fromEdge, 0.35f);
  }
  else if (p.z < 78)
    cloth = Trim(cloth, 0.05f + 0.028f * (78 - p.z) - p.y, 0.3f);
  layers.Add(CutNeckHole(cloth, p, 151), material);
}

// Adds two rows of buttons in front and half a belt behind.
void Body::AddCoatTrimmings(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  if (p.x > -2)
  {
    // The row follows the edge of the opening at a distance of 1.9, with buttons at 108, 115.5,
    // 123 and 130.5.
    const float z = GetNearestInRow(p.z, 108, 7.5f, 4), y = GetCoatGap(z) + 1.9f;
    layers.Add(Ellipsoid(p, {GetChestFront(z, y) + 2.4f, y, z}, {0.6f, 0.95f, 0.95f}), Material::Brass);
    return;
  }
  layers.Add(Max(at.torso - 2.75f, Between(p.z, 104.1f, 107.9f), p.y - 8.5f), Material::Coat);
  layers.Add(Ellipsoid(p, {-11.6f, 6.6f, 106}, {0.9f, 0.9f, 0.9f}), Material::Brass);
}

// Adds two tiers of cloth over the shoulders and upper arms.
void Body::AddCape(const Place& at, NearestLayer& layers) const
{
  const hkvVec3& p = at.left;
  // Sideways distance counts 0.8 and starts 4 from the centre. For y = 19 and z = 137 this is the
  // length of (12, 16), so 20.
  const float drop = Length(Max(p.y - 4, 0) * 0.8f, 153 - p.z);  // distance from the collar
  const float waves = 0.5f * Rise(12, 30, drop) * std::sin(9 * std::atan2(p.y * 0.6f, p.x + 1));
  // The upper tier is 1.1 thicker and breaks off at a drop of about 20. The lower one continues to
  // 30, and both flare with the drop.
  float cloth = Join(at.torso - 2.6f, at.sleeve - 1.1f, 10) - waves - 0.07f * drop -
                1.1f * Rise(20.3f, 19.7f, drop) * Rise(4, 20, drop);
  cloth = Trim(cloth, drop - 30, 0.5f);
  if (p.x > -2)
    cloth = Trim(cloth, 7 + 0.08f * drop - p.y, 0.4f);
  layers.Add(CutNeckHole(cloth, p, 150), Material::Cape);
}
