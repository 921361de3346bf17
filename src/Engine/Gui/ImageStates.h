#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Window.h"

#include <array>
#include <optional>

class VCompiledTechnique;
class VTextureObject;

// The picture of a control in one state. Without a texture it draws nothing.
struct VImageState
{
  VImageState();
  VImageState(const VImageState&);
  VImageState& operator=(const VImageState&);
  ~VImageState();

  // Also sets the base range: the whole texture or the picture's place in the atlas.
  void SetTexture(VTextureObject* picture);
  hkvVec2 GetImageSize() const;  // pixels; 0, 0 without a texture

  VSmartPtr<VTextureObject> texture;
  VRectanglef baseRange = kUnitRectangle;   // texture coordinates of the whole picture
  VRectanglef range = kUnitRectangle;       // the part shown, as fractions of the base range; may be mirrored
  VColorRef color{255, 255, 255};           // multiplies the texture; alpha tweens write its alpha
  float opacity = 1.0f;                     // the file's "alpha", a further factor that tweens don't change
  std::optional<VTransform2D> transform;    // applied to the corners, in context units
  VSmartPtr<VCompiledTechnique> technique;  // draws with its first pass instead of the context's technique

  VRectanglef slice;    // nine-slice borders in pixels: min is left and top, max is right and bottom
  bool covers = false;  // crops the picture to keep its proportions
  float spin = 0.0f;    // degrees per second about the centre, clockwise

  int frameCount = 1;  // number of frames, if the picture is an animation laid out in a grid
  int frameColumns = 1;
  float framesPerSecond = 0.0f;
  bool loops = true;
};

// The four pictures of a control, indexed by VControlState.
class VImageStates
{
public:
  bool Build(TiXmlElement* element, const char* path, bool write);  // keeps the values that the element does not give
  void OnTick(float seconds) { m_Time += seconds; }
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info, const VRectanglef& box) const;
  void RestartAnimation() { m_Time = 0.0; }

  VImageState& operator[](int state) { return m_States[static_cast<size_t>(state)]; }
  const VImageState& operator[](int state) const { return m_States[static_cast<size_t>(state)]; }
  auto begin() { return m_States.begin(); }
  auto end() { return m_States.end(); }

  // Setters for all four states
  void SetTexture(VTextureObject* texture);
  void SetColor(VColorRef color);
  void SetRange(const VRectanglef& fractions);
  void SetTransform(const std::optional<VTransform2D>& transform);
  void SetTechnique(VCompiledTechnique* technique);

private:
  std::array<VImageState, kStateCount> m_States;
  double m_Time = 0.0;  // clock of animation and spin, in seconds
};
