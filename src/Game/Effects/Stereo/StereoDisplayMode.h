#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Rendering/DisplayMode.h"

// Values of "Screen.Stereo3D.Mode". RenderSetup uses the same numbers.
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

// Shows the scene to two eyes. It provides the positions of the eyes to RenderSetup, and tells StereoOutput how to
// combine their pictures on the screen.
class StereoDisplayMode : public DisplayMode
{
public:
  explicit StereoDisplayMode(StereoMode mode) : m_Mode(mode) {}

  bool Initialize() override;
  void GetEyeResolution(int& width, int& height) const override;
  hkvVec3 GetEyeOffset(int eye) const override;
  bool AllowsHardwareCursor() const override { return m_EyeLayout == EyeLayout::FullScreen; }
  VSmartPtr<IVRendererNode> CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                             VTextureObject* right) override;

  // Composition. Eye 0 is the left one.
  bool ClearsBeforeComposite() const { return m_EyeLayout == EyeLayout::FullScreen; }
  virtual EffectPass CreateEyeTechnique(int eye) const;  // empty if the mode has none
  // The part of the screen for this eye; null if the mode has no layout.
  VSmartPtr<VisMeshBuffer_cl> CreateEyeMesh(int eye) const;

protected:
  static constexpr const char* kLibrary = "ShaderLibs/Stereo.ShaderLib";
  static float ReadHalfEyeSeparation(float automatic);  // in cm, from the settings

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
  hkvVec3 m_FilterColors[2];  // colours of the anaglyph glasses
};
