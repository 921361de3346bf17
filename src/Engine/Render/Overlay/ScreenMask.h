#pragma once

#include "Engine/Render/MeshBuffer.h"
#include "Engine/Render/Visibility/Visibility.h"

#include <array>

class VCompiledTechnique;
class VTextureObject;
class VisScreenMask_cl;
using VScreenMaskList = VObjectList<VisScreenMask_cl>;

// A picture on the screen, placed in pixels of the main context. It leaves the screen with the last who holds it.
class VisScreenMask_cl : public VRefTarget
{
public:
  explicit VisScreenMask_cl(const char* textureName = nullptr);
  ~VisScreenMask_cl() override;
  static const std::vector<VisScreenMask_cl*>& GetScreenMasks();  // in the order of their creation

  // Picture
  void LoadTexture(const char* name);                                                // null or "" for none
  bool LoadFromMemory(const void* pixels, int width, int height, int bitsPerPixel);  // 32: red, green, blue, alpha
  void Unload();
  VTextureObject* GetTexture() const { return m_Texture; }
  void SetTexture(VTextureObject* texture);

  // Place
  void SetPos(float x, float y) { m_Position = {x, y}; }
  hkvVec2 GetPos() const { return m_Position; }
  void SetTargetSize(float width, float height) { m_Size = {width, height}; }
  hkvVec2 GetTargetSize() const { return m_Size; }
  void SetTextureRange(float left, float top, float right, float bottom);  // texels; at first the whole picture
  void SetWrapping(bool horizontal, bool vertical);
  void SetRotation(float degrees) { m_Rotation = degrees; }  // counter-clockwise around its middle
  void SetZVal(float depth) { m_Depth = depth; }             // 0 is nearest
  float GetZVal() const { return m_Depth; }

  // Looks
  void SetColor(VColorRef color) { m_Color = color; }  // times the picture
  VColorRef GetColor() const { return m_Color; }
  void SetTransparency(int type) { m_Transparency = type; }  // of surfaces; every type but 0 blends with alpha
  void SetVisible(bool visible) { m_VisibleBitmask = visible ? 0xffffffffu : 0; }
  void SetVisibleBitmask(unsigned int mask) { m_VisibleBitmask = mask; }
  unsigned int GetVisibleBitmask() const { return m_VisibleBitmask; }
  void SetTechnique(VCompiledTechnique* technique);  // its first pass draws in place of the plain picture
  VCompiledTechnique* GetTechnique() const { return m_Technique; }

  // What the scene looks like without it: pixel samplers "SceneColor" and "SceneDepth" of its technique.
  void SetSources(VTextureObject* color, VTextureObject* depth);

  // The render hook with which it is drawn: all below kHook_BeforeScreenMasks in the step of the masks, lower ones
  // first, unless some effect draws them itself.
  void SetRenderOrder(unsigned int order) { m_RenderOrder = order; }
  unsigned int GetRenderOrder() const { return m_RenderOrder; }
  void SetDrawnByEffect(bool isDrawn) { m_IsDrawnByEffect = isDrawn; }
  bool IsDrawnByEffect() const { return m_IsDrawnByEffect; }

  // Into the current context
  void Draw() const;
  static void DrawMasks(unsigned int fromOrder, unsigned int toOrder);  // visible ones that no effect draws
  static void DrawMasks(const VScreenMaskList& masks);

private:
  std::array<VSimpleVertex, 4> GetCorners() const;  // in pixels of the current context

  VSmartPtr<VTextureObject> m_Texture;
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VTextureObject> m_SceneColor;
  VSmartPtr<VTextureObject> m_SceneDepth;
  hkvVec2 m_Position;
  hkvVec2 m_Size;
  hkvVec2 m_TexelMin;
  hkvVec2 m_TexelMax;  // 0, 0: the whole picture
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
