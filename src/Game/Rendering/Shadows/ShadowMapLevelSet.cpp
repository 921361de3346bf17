/*
 * Keeps a light's shadow maps and fades from one to another. SwitchTo creates the wanted map and
 * makes it the target, Update raises the blend weight, and FinishSwitch makes the target current
 * and releases what is no longer used. Init must succeed first, since the accessors dereference
 * the current map.
 */
#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"

#include "Engine/Base/Timer.h"
#include "Game/App/GameGlobals.h"
#include "Game/Rendering/Shadows/ShadowMapManager.h"

static constexpr float kFadeSeconds = 0.25f;
static constexpr int kSmallestSize = 128;  // texels
static constexpr int kLargestSize = 4096;

bool VShadowMapLevelSet::Init(int baseSize)
{
  m_BaseSize = std::clamp(baseSize, 1, kLargestSize);
  m_CurrentLevel = m_TargetLevel = kLevel_Far;
  m_Blend = 0.0f;
  return CreateLevel(kLevel_Far);
}

void VShadowMapLevelSet::ReleaseLevels()
{
  m_Levels.fill(nullptr);
}

int VShadowMapLevelSet::GetSize(Level level) const
{
  constexpr int kDoubledBelow = 256;
  const int coarse = m_BaseSize < kDoubledBelow ? std::max(2 * m_BaseSize, kSmallestSize) : m_BaseSize;
  if (level == kLevel_Far)
    return coarse;
  // Smaller maps would consist almost only of the gaps between the views of a point light.
  constexpr int kSmallestLimit = 16;
  const ShadowSettings& settings = ShadowMapManager::Get().GetSettings();
  // For a base size of 100, coarse is 200; a factor of 2 and a limit of 300 then give 300 instead
  // of 400. The negated comparison below also catches NaN.
  const float fine = std::round(static_cast<float>(coarse) * settings.resolutionFactor);
  if (!(fine >= kSmallestSize) || settings.upperSizeLimit < kSmallestLimit)
    return kSmallestSize;
  return static_cast<int>(std::min(fine, static_cast<float>(std::min(settings.upperSizeLimit, kLargestSize))));
}

bool VShadowMapLevelSet::CreateLevel(Level level)
{
  if (!m_Levels[level])
    m_Levels[level] = VLightShadowMap::Create(m_Component, GetSize(level), level != kLevel_Dynamic);
  return m_Levels[level] != nullptr;
}

void VShadowMapLevelSet::Update()
{
  for (VLightShadowMap* map : m_Levels)
    if (map)
      map->Update();
  // A frame of 0.05 seconds adds 0.2, so the fade takes about five such frames.
  const float step = GetGameGlobals()->GetGameTimer().GetTimeDifference() / kFadeSeconds;
  m_Blend = IsSwitching() ? std::clamp(m_Blend + step, 0.0f, 1.0f) : 0.0f;
  if (m_Blend >= 1.0f)
    FinishSwitch();
}

void VShadowMapLevelSet::SetEnabled(bool enabled)
{
  for (VLightShadowMap* map : m_Levels)
    if (map)
      map->SetEnabled(enabled);
}

void VShadowMapLevelSet::RenderNow()
{
  for (VLightShadowMap* map : m_Levels)
    if (map)
      map->RenderNow();
}

void VShadowMapLevelSet::Redraw()
{
  for (VLightShadowMap* map : m_Levels)
    if (map)
      map->Redraw();
}

void VShadowMapLevelSet::SwitchTo(Level level)
{
  if (!CreateLevel(level))
    return;
  m_TargetLevel = level;
  m_Blend = 0.0f;
  ReleaseUnusedLevels();
  // The manager calls Update only for active components, so the fade of an inactive one would
  // never end.
  if (!m_Component.IsActive() || !m_Component.IsInitialized())
    FinishSwitch();
}

void VShadowMapLevelSet::FinishSwitch()
{
  m_CurrentLevel = m_TargetLevel;
  ReleaseUnusedLevels();
}

void VShadowMapLevelSet::ReleaseUnusedLevels()
{
  // kLevel_Far is left out, so that there is a map to go back to at any time.
  for (const Level level : {kLevel_Near, kLevel_Dynamic})
    if (!Uses(level))
      m_Levels[level] = nullptr;
}
