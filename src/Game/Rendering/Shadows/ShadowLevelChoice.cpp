/*
 * Picks a shadow level for each component according to the avatar's distance, and starts the
 * switches between levels. Consider has to see all components first: it lowers levels at once,
 * counts the dynamic maps in use and collects candidates for higher levels. GrantDynamicLevels
 * then ranks its candidates by importance and spends what is left of the dynamic budget.
 * GrantOneNearLevel finally raises at most one component to the near level.
 */
#include "Game/Rendering/Shadows/ShadowLevelChoice.h"

#include "Engine/Scene/Light.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"

namespace
{
constexpr auto kFar = VShadowMapLevelSet::kLevel_Far;
constexpr auto kNear = VShadowMapLevelSet::kLevel_Near;
constexpr auto kDynamic = VShadowMapLevelSet::kLevel_Dynamic;

float GetOverlapVolume(const hkvAlignedBBox& a, const hkvAlignedBBox& b)
{
  float volume = 1.0f;
  // Clamping each axis to 0 matters: without it, two negative overlaps would multiply to a
  // positive volume for boxes that don't touch.
  for (int axis = 0; axis < 3; ++axis)
    volume *= std::max(0.0f, std::min(a.m_vMax[axis], b.m_vMax[axis]) - std::max(a.m_vMin[axis], b.m_vMin[axis]));
  return volume;
}

float GetBrightnessAt(const VisLightSource_cl& light, const hkvVec3& point)
{
  const hkvVec3 way = point - light.GetPosition();
  // This also keeps the base of the power below positive and avoids dividing by a radius of 0.
  if (way.GetLength() >= light.GetRadius())
    return 0.0f;
  const VColorRef color = light.GetColor();
  const float luminance = hkvVec3(0.299f, 0.587f, 0.114f).Dot(hkvVec3(color.r, color.g, color.b)) / 255.0f;
  // Halfway to the radius, the falloff is 0.5 to the power of 1.6, or about 0.33.
  const float brightness =
      luminance * light.GetMultiplier() * std::pow(1.0f - way.GetLength() / light.GetRadius(), 1.6f);
  if (light.GetType() != VisLightType::Spot)
    return brightness;
  // Fades linearly from 1 on the axis to 0 at 1.1 times the projection angle. With an angle of 60,
  // a point 33 off the axis gets 1 - 33 / 66 = 0.5.
  const float outwards = light.GetDirection().GetAngleBetween(way) / (light.GetProjectionAngle() * 1.1f);
  return brightness * (outwards > 0.0f ? 1.0f - std::min(outwards, 1.0f) : 1.0f);
}
}

void ShadowLevelChoice::Consider(const IVShadowMapComponent& component)
{
  VShadowMapLevelSet& levels = *component.GetLevelSet();
  // Counted before the switch below, so a dynamic map that is lowered now still uses up budget in
  // this frame.
  m_DynamicCount += levels.Uses(kDynamic);
  // A running switch keeps its target, so a fade is not reversed halfway.
  const Level wanted = levels.IsSwitching() ? levels.GetTargetLevel() : GetDesiredLevel(component);
  if (wanted < levels.GetTargetLevel())
    levels.SwitchTo(wanted);
  else if (wanted != kFar)
    m_Candidates[wanted].push_back({&levels, component.GetLight()});
}

ShadowLevelChoice::Level ShadowLevelChoice::GetDesiredLevel(const IVShadowMapComponent& component) const
{
  if (!component.IsActive() || component.m_IsStatic || !m_Avatar || m_Settings.dynamicMax == 0)
    return kFar;
  const hkvAlignedBBox light = component.GetLight()->GetBoundingBox();
  // Half the box diagonals serve as radii of bounding spheres. A negative gap means that the
  // spheres overlap.
  const float radii = (light.GetExtent().GetLength() + m_Avatar->GetExtent().GetLength()) * 0.5f;
  const float gap = light.GetCenter().GetDistanceTo(m_Avatar->GetCenter()) - radii;
  if (gap < 0.0f)
    return kDynamic;
  constexpr float kHysteresis = 25.0f;  // prevents the level from flickering if the avatar stands at the boundary
  // With a margin of 100, a far shadow becomes near at a gap of 75 or less, and returns to far
  // above 125.
  const float threshold = component.GetLevelSet()->GetTargetLevel() != kFar ? kHysteresis : -kHysteresis;
  return gap - m_Settings.fadeInMargin > threshold ? kFar : kNear;
}

bool ShadowLevelChoice::IsMoreImportant(const VisLightSource_cl& a, const VisLightSource_cl& b) const
{
  const float moreOverlap =
      GetOverlapVolume(a.GetBoundingBox(), *m_Avatar) - GetOverlapVolume(b.GetBoundingBox(), *m_Avatar);
  // Differences within the tolerance count as equal and pass the decision on to brightness, then
  // to the sort value.
  if (std::abs(moreOverlap) > 0.2f)
    return moreOverlap > 0.0f;
  const float moreBrightness = GetBrightnessAt(a, m_Avatar->GetCenter()) - GetBrightnessAt(b, m_Avatar->GetCenter());
  if (std::abs(moreBrightness) > 0.01f)
    return moreBrightness > 0.0f;
  return a.GetSortValue() < b.GetSortValue();
}

void ShadowLevelChoice::GrantDynamicLevels()
{
  if (!m_Avatar)
    return;  // all candidates are still fading
  // The comparison has tolerances, so it is not a strict weak ordering. std::sort requires one, but a stable sort works
  // without it.
  std::vector<Candidate>& candidates = m_Candidates[kDynamic];
  std::ranges::stable_sort(
      candidates, [this](const Candidate& a, const Candidate& b) { return IsMoreImportant(*a.light, *b.light); });
  // Suppose the maximum is 2 and the ranking is A, B, C, where C alone is dynamic. The budget is
  // 1, so A is raised, B has to wait and C is lowered to near. B can get its place in a later
  // frame.
  int budget = m_Settings.dynamicMax - m_DynamicCount;
  int rank = 0;
  for (const Candidate& candidate : candidates)
  {
    const bool isAmongFirst = rank++ < m_Settings.dynamicMax;
    // Skipped after its rank was counted, so a fading light still occupies a place among the
    // first.
    if (candidate.levels->IsSwitching())
      continue;
    const bool isDynamic = candidate.levels->Uses(kDynamic);
    if (isDynamic && !isAmongFirst)
      candidate.levels->SwitchTo(kNear);
    else if (!isDynamic && budget-- > 0)
      candidate.levels->SwitchTo(kDynamic);
  }
}

void ShadowLevelChoice::GrantOneNearLevel() const
{
  const std::vector<Candidate>& candidates = m_Candidates[kNear];
  // Candidates that already use the near level are in the list too and have to be passed over. The
  // rest are served in the order of the Consider calls.
  const auto first = std::ranges::find_if(candidates, [](const Candidate& one) { return !one.levels->Uses(kNear); });
  if (first != candidates.end())
    first->levels->SwitchTo(kNear);
}
