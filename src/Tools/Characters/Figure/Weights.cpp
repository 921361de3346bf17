#include "Tools/Characters/Figure/Weights.h"

namespace
{
// Distributes a share along a chain of bones. Each ramp passes its part on to the bones after it.
void DealAlong(BoneShares& shares, float share, std::initializer_list<int> bones, std::initializer_list<float> ramps)
{
  auto ramp = ramps.begin();
  for (const int bone : bones)
  {
    const float passed = ramp != ramps.end() ? share * *ramp++ : 0;
    shares[static_cast<size_t>(bone)] += share - passed;
    share = passed;
  }
}

float GetArmShare(const Figure& figure, const hkvVec3& p, const hkvVec3& arm, Material material)
{
  const float nearerThanTorso = figure.body.GetTorsoDistance(p) - figure.body.GetSleeveDistance(arm);
  if (arm.y > 66)
    return Length(arm.x, arm.z - 146) < 15 && std::abs(p.y) > 36 ? 1.0f : 0.0f;
  const float softness = material == Material::Cape ? 7.0f : 3.2f;
  return Max(Rise(-softness, softness, nearerThanTorso) * Rise(13, 25, arm.y),
             Rise(30, 36, arm.y) * Rise(-1, 1.5f, nearerThanTorso));
}

// Moves a part of the share to the legs, and returns the rest, which stays with the trunk. The front panels of a coat
// belong completely to the leg on their side. At the back, the change from left to right depends on the angle: so
// outside and lining have equal weights and never cross.
float DealToLegs(BoneShares& shares, float share, const Figure& figure, const hkvVec3& p, Material material)
{
  using namespace HumanoidRig;
  const bool isSkirt = (material == Material::Coat || material == Material::Lining) && p.z < 104;
  const bool hangsFree = isSkirt || (material == Material::Apron && p.z < 100);
  const hkvVec3 leg = figure.pose.ToLeg(MirrorToLeft(p));

  float legShare = Rise(98 + 0.12f * std::abs(p.y), 82 + 0.25f * std::abs(p.y), p.z);
  float leftShare = p.z > 84 ? Rise(-4, 4, p.y) : p.z > 70 ? Rise(-1.6f, 1.6f, p.y) : p.y > 0;
  float knee = Rise(55.5f, 44.5f, leg.z), ankle = Rise(14, 7, leg.z);
  if (hangsFree)
  {
    legShare = Rise(102, 74, p.z);
    leftShare = isSkirt && p.x > -1 ? p.y > 0 : Rise(-0.95f, 0.95f, p.y / (Length(p.x + 1, p.y) + 0.01f));
    knee *= 0.45f;
    ankle = 0;
  }
  const float toe = Rise(8, 14, leg.x) * Rise(9, 7, leg.z);
  for (const int right : {0, 1})
    DealAlong(shares, share * legShare * (right ? 1 - leftShare : leftShare),
              {kLeftUpLeg + right, kLeftLeg + right, kLeftFoot + right, kLeftToeBase + right}, {knee, ankle, toe});
  return share * (1 - legShare);
}

// Moves some of the head's share to the jaw, the corners of the mouth, the brows and the lids.
void DealToFace(BoneShares& shares, const Figure& figure, const hkvVec3& p)
{
  using namespace HumanoidRig;
  const hkvVec3 face = figure.head.ToFace(p);
  const bool isLeft = p.y > 0;
  const float head = shares[kHead];
  const auto give = [&](Bone bone, float part) {
    const float share = Min(head * part, shares[kHead]);
    shares[bone] += share;
    shares[kHead] -= share;
  };

  // The border of the jaw is sharp between the lips, and soft at their corner and on the cheek.
  const float softness = 0.1f + 1.3f * Max(0, face.y - 2.2f) + 0.5f * Max(0, 7.5f - face.x);
  give(kJaw, Rise(-softness, softness, figure.head.GetMouthLine(face) - face.z) * Rise(-2.5f, 3, face.x) *
                 Rise(154.5f, 159, face.z + 0.3f * (face.x - 3)));
  give(isLeft ? kLeftMouth : kRightMouth,
       0.8f * std::exp(-(Square(face.y - 2.7f) + Square(face.z - 163.3f) * 0.8f) / 3.6f) * Rise(5, 7.5f, face.x));
  give(isLeft ? kLeftBrow : kRightBrow,
       0.95f * std::exp(-Square(face.y - 2) * 0.28f - Square(face.z - 172.9f) * 0.55f) * Rise(6, 8, face.x));
  if (face.x < 6.5f)
    return;
  const float across = (face.y - Head::kEye.y) / (1.75f * figure.person.eyeSize);
  const float onLid = Max(0, 1 - Square(across * across)), height = face.z - Head::kEye.z - 0.1f * across;
  give(isLeft ? kLeftUpperLid : kRightUpperLid, onLid * Rise(0, 0.25f, height) * Rise(1.9f, 0.9f, height));
  give(isLeft ? kLeftLowerLid : kRightLowerLid, onLid * Rise(0, -0.2f, height) * Rise(-1.5f, -0.6f, height));
}
}

BoneShares GetBodyShares(const Figure& figure, const hkvVec3& p, Material material)
{
  using namespace HumanoidRig;
  BoneShares shares{};
  if (material == Material::Brass && p.x < -14 && p.z > 115)  // gear on the back is rigid
  {
    shares[kSpine2] = 1;
    return shares;
  }

  const int right = p.y < 0;
  const float side = std::abs(p.y);
  const hkvVec3 arm = figure.pose.ToArm(MirrorToLeft(p));
  const float armShare = GetArmShare(figure, p, arm, material);
  DealAlong(shares, armShare,
            {kLeftArm + right, kLeftElbow + right, kLeftForeArm + right, kLeftForeArmRoll + right, kLeftHand + right},
            {Rise(39.5f, 46, arm.y), Rise(46, 52.5f, arm.y), Rise(51, 63, arm.y), Rise(67.5f, 73, arm.y)});

  const float shoulderShare = (1 - armShare) * 0.75f * Rise(5, 15, side) * Rise(128, 143, p.z);
  shares[static_cast<size_t>(kLeftShoulder + right)] = shoulderShare;
  const float trunkShare = DealToLegs(shares, 1 - armShare - shoulderShare, figure, p, material);
  DealAlong(shares, trunkShare, {kHips, kSpine, kSpine1, kSpine2, kNeck},
            {Rise(97, 107, p.z), Rise(108, 120, p.z), Rise(121, 133, p.z), Rise(147, 153, p.z) * Rise(9, 6, side)});
  return shares;
}

BoneShares GetHeadShares(const Figure& figure, const hkvVec3& p, Material material)
{
  using namespace HumanoidRig;
  constexpr Material kNeckwear[] = {Material::Shirt,  Material::Neckcloth, Material::Coat,
                                    Material::Lining, Material::Jacket,    Material::Plate};
  BoneShares shares{};
  if (std::ranges::find(kNeckwear, material) != std::end(kNeckwear))
    DealAlong(shares, 1, {kSpine2, kNeck}, {0.8f * Rise(147, 155, p.z)});
  else if (material == Material::Helmet || material == Material::Plume)
    shares[kHead] = 1;
  else
    DealAlong(
        shares, 1, {kSpine2, kNeck, kHead},
        {Rise(147, 153, p.z), Rise(153, 161, p.z + 0.25f * p.x * (p.x > 0 ? 2.5f : -1.0f) * Rise(152, 156, p.z))});

  const bool isChinStrap = material == Material::Leather && p.z < 168;
  if (material == Material::Skin || isChinStrap)
    DealToFace(shares, figure, p);
  return shares;
}
