#pragma once

#include "Game/Rendering/Shadows/LightShadowMap.h"

// The shadow maps of a light in up to three levels. It shows one of them, and fades to another when it is told to.
class VShadowMapLevelSet : public IVShadowMapProvider
{
public:
  enum Level
  {
    kLevel_Far = 0,      // coarse, drawn once; always there
    kLevel_Near = 1,     // fine, drawn once
    kLevel_Dynamic = 2,  // fine, drawn in every frame
    kLevelCount
  };

  // Life
  explicit VShadowMapLevelSet(IVShadowMapComponent& component) : m_Component(component) {}
  bool Init(int baseSize);  // false when the light can have no map; then nothing else may be called
  void ReleaseLevels();     // the same afterwards

  // Of the current level
  VTextureObject* GetShadowMapTexture() const override { return GetCurrentMap().GetShadowMapTexture(); }
  int GetViewCount() const override { return GetCurrentMap().GetViewCount(); }
  VShadowMapView& GetView(int index) override { return GetCurrentMap().GetView(index); }
  std::span<const hkvMat4> GetTextureMatrices() const override { return GetCurrentMap().GetTextureMatrices(); }
  std::span<const hkvMat4> GetTargetTextureMatrices() const { return GetTargetMap().GetTextureMatrices(); }

  // For all levels
  void Update() override;  // also moves the fade on
  void SetEnabled(bool enabled) override;
  void RenderNow() override;
  void Redraw();

  // Switching
  void SwitchTo(Level level);  // at once when the component isn't active; not at all when its map can't be made
  bool IsSwitching() const { return m_CurrentLevel != m_TargetLevel; }
  bool Uses(Level level) const { return m_CurrentLevel == level || m_TargetLevel == level; }
  Level GetCurrentLevel() const { return m_CurrentLevel; }
  Level GetTargetLevel() const { return m_TargetLevel; }
  float GetBlend() const { return m_Blend; }  // 0 to 1 towards the target
  VLightShadowMap& GetCurrentMap() const { return *m_Levels[m_CurrentLevel]; }
  VLightShadowMap& GetTargetMap() const { return *m_Levels[m_TargetLevel]; }

private:
  int GetSize(Level level) const;  // texels of one view
  bool CreateLevel(Level level);
  void ReleaseUnusedLevels();
  void FinishSwitch();

  IVShadowMapComponent& m_Component;  // owns it
  std::array<VSmartPtr<VLightShadowMap>, kLevelCount> m_Levels;
  int m_BaseSize = 0;
  Level m_CurrentLevel = kLevel_Far;
  Level m_TargetLevel = kLevel_Far;
  float m_Blend = 0.0f;
};
