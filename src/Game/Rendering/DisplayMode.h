#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class IVRendererNode;
class VTextureObject;
class VisRenderContext_cl;

// How the picture is shown: plainly on the whole screen, unless a derived class has other plans. Angles in degrees.
class DisplayMode
{
public:
  DisplayMode() = default;
  virtual ~DisplayMode() = default;
  DisplayMode(const DisplayMode&) = delete;
  DisplayMode& operator=(const DisplayMode&) = delete;

  // Life
  virtual bool Initialize();  // false when it can't be had, or is initialised already
  virtual bool DeInitialize();
  virtual void Update() {}  // each frame

  // Eyes
  int GetEyeCount() const { return m_EyeCount; }
  virtual void GetEyeResolution(int& width, int& height) const;   // pixels
  virtual hkvVec3 GetEyeOffset(int /*eye*/) const { return {}; }  // from the head camera
  virtual bool UsesHeadCamera() const { return false; }           // which follows the player's head
  virtual hkvVec3 GetHeadOrientation() const { return {}; }       // yaw, pitch, roll
  // What puts the pictures of two eyes on the screen; null with one eye.
  virtual VSmartPtr<IVRendererNode> CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                                     VTextureObject* right);

  // View
  float GetAspectRatio() const { return m_AspectRatio; }  // width / height
  float GetHorizontalFov() const { return m_HorizontalFov; }
  float GetVerticalFov() const { return m_VerticalFov; }
  virtual void SetFieldOfView(float horizontal, float vertical);

  // What doesn't go with it
  virtual bool AllowsDepthOfField() const { return true; }
  virtual bool ForbidsFXAA() const { return false; }
  virtual bool AllowsHardwareCursor() const { return true; }

  // Interface. The layout is the application's choice between its play and menu screens.
  struct GuiViewport
  {
    float width = 0.0f;  // pixels
    float height = 0.0f;
    float x = 0.0f;  // of the upper left corner, as parts of the picture
    float y = 0.0f;
  };
  virtual hkvVec2 GetGuiResolution(int layout) const;  // of its canvas
  virtual GuiViewport GetGuiViewport(int layout) const;
  virtual bool RendersGuiToTexture() const { return false; }

protected:
  bool m_IsInitialized = false;
  int m_EyeCount = 1;
  float m_AspectRatio = 1.0f;
  float m_HorizontalFov = 0.0f;
  float m_VerticalFov = 0.0f;
};
