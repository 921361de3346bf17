#pragma once

#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"

#include <optional>

struct ShadowSettings;

// One frame's choice of the levels of all shadows. Going down is free; going up is rationed, as new maps must be drawn.
class ShadowLevelChoice
{
public:
  ShadowLevelChoice(const ShadowSettings& settings, const std::optional<hkvAlignedBBox>& avatar)
      : m_Settings(settings),
        m_Avatar(avatar)
  {}

  // In this order
  void Consider(const IVShadowMapComponent& component);  // each that has a level set
  void GrantDynamicLevels();                             // to the lights that matter most to the avatar
  void GrantOneNearLevel() const;

private:
  using Level = VShadowMapLevelSet::Level;
  struct Candidate
  {
    VShadowMapLevelSet* levels;
    const VisLightSource_cl* light;
  };
  Level GetDesiredLevel(const IVShadowMapComponent& component) const;
  bool IsMoreImportant(const VisLightSource_cl& a, const VisLightSource_cl& b) const;

  const ShadowSettings& m_Settings;
  const std::optional<hkvAlignedBBox> m_Avatar;
  std::vector<Candidate> m_Candidates[VShadowMapLevelSet::kLevelCount];  // that want a level, or have it
  int m_DynamicCount = 0;                                                // of the maps that are drawn in every frame
};
