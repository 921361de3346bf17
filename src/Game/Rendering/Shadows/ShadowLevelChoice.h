#pragma once

#include "Game/Rendering/Shadows/ShadowMapLevelSet.h"

#include <optional>

struct ShadowSettings;

// Chooses the detail level of every shadow for one frame. Levels can be lowered at any time. The number of raised
// levels is limited, because each needs a new map.
class ShadowLevelChoice
{
public:
  ShadowLevelChoice(const ShadowSettings& settings, const std::optional<hkvAlignedBBox>& avatar)
      : m_Settings(settings),
        m_Avatar(avatar)
  {}

  // Call these functions in this order.
  void Consider(const IVShadowMapComponent& component);  // call it for each component that has a level set
  void GrantDynamicLevels();                             // selects the lights that are most important for the avatar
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
  // Components that need or already have each level.
  std::vector<Candidate> m_Candidates[VShadowMapLevelSet::kLevelCount];
  int m_DynamicCount = 0;  // number of maps that are rendered in every frame
};
