#pragma once

#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/Visibility/Visibility.h"

#include <array>

class VCompiledTechnique;
class VTextureObject;
class VisScreenMask_cl;
using VScreenMaskList = VObjectList<VisScreenMask_cl>;

// A screen overlay image, positioned in pixels of the main context. It is shown for as long as it is referenced.
class VisScreenMask_cl : public VRefTarget
{
public:
  explicit VisScreenMask_cl(const char* textureName = nullptr);
  ~VisScreenMask_cl() override;
  static const std::vector<VisScreenMask_cl*>& GetScreenMasks();  // all masks in the order of their creation

  // Picture
  void LoadTexture(const char* name);                                                // null or "" removes the picture
  bool LoadFromMemory(const void* pixels, int width, int height, int bitsPerPixel);  // 32: red, green, blue, alpha
  void Unload();
  VTextureObject* GetTexture() const { return m_Texture; }
  void SetTexture(VTextureObject* texture);

  // Place
  void SetPos(float x, float y) { m_Position = {x, y}; }
  hkvVec2 GetPos() const { return m_Position; }
  void SetTargetSize(float width, float height) { m_Size = {width, height}; }
  hkvVec2 GetTargetSize() const { return m_Size; }
  void SetTextureRange(float left, float top, float right, float bottom);  // texels; initially the whole texture
  void SetWrapping(bool horizontal, bool vertical);
  void SetRotation(float degrees) { m_Rotation = degrees; }  // counter-clockwise about the centre
  void SetZVal(float depth) { m_Depth = depth; }             // 0 is nearest

  // Appearance
  void SetColor(VColorRef color) { m_Color = color; }  // colour that multiplies the texture
  VColorRef GetColor() const { return m_Color; }
  // Takes a surface transparency type. All types except 0 use alpha blending.
  void SetTransparency(int type) { m_Transparency = type; }
  void SetVisible(bool visible) { m_VisibleBitmask = visible ? 0xffffffffu : 0; }
  void SetVisibleBitmask(unsigned int mask) { m_VisibleBitmask = mask; }
  unsigned int GetVisibleBitmask() const { return m_VisibleBitmask; }
  void SetTechnique(VCompiledTechnique* technique);  // the technique's first pass replaces the default shader
  VCompiledTechnique* GetTechnique() const { return m_Technique; }

  // Sets the scene's colour and depth for the technique's "SceneColor" and "SceneDepth" samplers.
  void SetSources(VTextureObject* color, VTextureObject* depth);

  // Sets the render hook at which the mask is drawn. Orders below kHook_BeforeScreenMasks are drawn together with the
  // other masks, lowest first, unless an effect draws them itself.
  void SetRenderOrder(unsigned int order) { m_RenderOrder = order; }
  void SetDrawnByEffect(bool isDrawn) { m_IsDrawnByEffect = isDrawn; }

  // Drawing into the current context
  void Draw() const;
  // Draws the visible masks, except for those that effects draw themselves.
  static void DrawMasks(unsigned int fromOrder, unsigned int toOrder);
  static void DrawMasks(const VScreenMaskList& masks);

private:
  std::array<VSimpleVertex, 4> GetCorners() const;  // pixels of the current context

  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VTextureObject> m_SceneColor;
  VSmartPtr<VTextureObject> m_SceneDepth;
  hkvVec2 m_Position;
  hkvVec2 m_Size;
  hkvVec2 m_TexelMin;
  hkvVec2 m_TexelMax;  // 0, 0 selects the whole texture
  bool m_WrapsHorizontally = false;
  bool m_WrapsVertically = false;
  float m_Rotation = 0.0f;
  float m_Depth = 0.0f;
  VColorRef m_Color{255, 255, 255};
  int m_Transparency = 2;
  unsigned int m_VisibleBitmask = 0xffffffffu;
  unsigned int m_RenderOrder = 0;
  bool m_IsDrawnByEffect = false;
};
