#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Rendering/DisplayMode.h"

// The values of "Screen.Stereo3D.Mode", as the render set-up numbers them.
enum class StereoMode
{
  None,
  SideBySide,
  TopBottom,
  Interlaced,
  Anaglyph,
  AnaglyphColor,
  Hd3d,
  HeadMounted
};

// Shows the scene to two eyes. It tells the render set-up where the eyes are, and the stereo output how to put their
// pictures on the screen.
class StereoDisplayMode : public DisplayMode
{
public:
  explicit StereoDisplayMode(StereoMode mode) : m_Mode(mode) {}
  StereoMode GetMode() const { return m_Mode; }

  bool Initialize() override;
  void GetEyeResolution(int& width, int& height) const override;
  hkvVec3 GetEyeOffset(int eye) const override;
  bool AllowsHardwareCursor() const override { return m_EyeLayout == EyeLayout::FullScreen; }
  VSmartPtr<IVRendererNode> CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                             VTextureObject* right) override;

  // Composition. Eye 0 is the left one.
  bool ClearsBeforeComposite() const { return m_EyeLayout == EyeLayout::FullScreen; }
  virtual EffectPass CreateEyeTechnique(int eye) const;      // empty for a mode that has none
  VSmartPtr<VisMeshBuffer_cl> CreateEyeMesh(int eye) const;  // the eye's part of the screen; null without a layout

protected:
  static constexpr const char* kLibrary = "ShaderLibs/Stereo.ShaderLib";
  static float ReadHalfEyeSeparation(float automatic);  // cm, from the settings

  float m_HalfEyeSeparation = 0.0f;  // cm

private:
  enum class EyeLayout
  {
    None,
    SideBySide,
    TopBottom,
    FullScreen
  };
  static EyeLayout GetEyeLayout(StereoMode mode);

  const StereoMode m_Mode;
  EyeLayout m_EyeLayout = EyeLayout::None;
  hkvVec3 m_FilterColors[2];  // of the anaglyph glasses
};
