#pragma once

#include "Game/Rendering/Shadows/LightShadowMap.h"

// A light's shadow maps at up to three levels of detail. One of them is current. Changing the level fades from one map
// to the other.
class VShadowMapLevelSet : public IVShadowMapProvider
{
public:
  enum Level
  {
    kLevel_Far = 0,      // low resolution, rendered once; always exists
    kLevel_Near = 1,     // high resolution, rendered once
    kLevel_Dynamic = 2,  // high resolution, rendered every frame
    kLevelCount
  };

  // Life
  explicit VShadowMapLevelSet(IVShadowMapComponent& component) : m_Component(component) {}
  bool Init(int baseSize);  // false if the light can't have a shadow map; don't call any other function then
  void ReleaseLevels();     // don't call any other function afterwards

  // Values of the current level
  VTextureObject* GetShadowMapTexture() const override { return GetCurrentMap().GetShadowMapTexture(); }
  int GetViewCount() const override { return GetCurrentMap().GetViewCount(); }
  VShadowMapView& GetView(int index) override { return GetCurrentMap().GetView(index); }
  std::span<const hkvMat4> GetTextureMatrices() const override { return GetCurrentMap().GetTextureMatrices(); }
  std::span<const hkvMat4> GetTargetTextureMatrices() const { return GetTargetMap().GetTextureMatrices(); }

  // Functions that affect all levels
  void Update() override;  // also continues the fade
  void SetEnabled(bool enabled) override;
  void RenderNow() override;
  void Redraw();

  // Changing the level
  void SwitchTo(Level level);  // has no fade if the component is inactive; does nothing if the map can't be created
  bool IsSwitching() const { return m_CurrentLevel != m_TargetLevel; }
  bool Uses(Level level) const { return m_CurrentLevel == level || m_TargetLevel == level; }
  Level GetCurrentLevel() const { return m_CurrentLevel; }
  Level GetTargetLevel() const { return m_TargetLevel; }
  float GetBlend() const { return m_Blend; }  // weight of the target level, 0 to 1
  VLightShadowMap& GetCurrentMap() const { return *m_Levels[m_CurrentLevel]; }
  VLightShadowMap& GetTargetMap() const { return *m_Levels[m_TargetLevel]; }

private:
  int GetSize(Level level) const;  // size of one view in texels
  bool CreateLevel(Level level);
  void ReleaseUnusedLevels();
  void FinishSwitch();

  IVShadowMapComponent& m_Component;  // owner of the maps
  std::array<VSmartPtr<VLightShadowMap>, kLevelCount> m_Levels;
  int m_BaseSize = 0;
  Level m_CurrentLevel = kLevel_Far;
  Level m_TargetLevel = kLevel_Far;
  float m_Blend = 0.0f;
};
