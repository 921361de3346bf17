#pragma once

#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"

#include <optional>

struct ShadowSettings;

// Chooses the detail level of every shadow for one frame. Lowering a level is free; raising one is rationed, because it
// needs a new map.
class ShadowLevelChoice
{
public:
  ShadowLevelChoice(const ShadowSettings& settings, const std::optional<hkvAlignedBBox>& avatar)
      : m_Settings(settings),
        m_Avatar(avatar)
  {}

  // Call these in order
  void Consider(const IVShadowMapComponent& component);  // for each component that has a level set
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
  std::vector<Candidate> m_Candidates[VShadowMapLevelSet::kLevelCount];  // those that want or have each level
  int m_DynamicCount = 0;                                                // number of maps rendered every frame
};
