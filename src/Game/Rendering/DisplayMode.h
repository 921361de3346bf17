#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

class IVRendererNode;
class VTextureObject;
class VisRenderContext_cl;

// The way in which the picture is presented. This base class is a normal full-screen picture; subclasses add stereo.
// Angles are in degrees.
class DisplayMode
{
public:
  DisplayMode() = default;
  virtual ~DisplayMode() = default;
  DisplayMode(const DisplayMode&) = delete;
  DisplayMode& operator=(const DisplayMode&) = delete;

  // Life
  virtual bool Initialize();  // fails if the mode is unavailable or already initialised
  virtual bool DeInitialize();
  virtual void Update() {}  // called in each frame

  // Eyes
  int GetEyeCount() const { return m_EyeCount; }
  virtual void GetEyeResolution(int& width, int& height) const;   // pixels
  virtual hkvVec3 GetEyeOffset(int /*eye*/) const { return {}; }  // relative to the head camera
  virtual bool UsesHeadCamera() const { return false; }           // true if the camera follows head tracking
  virtual hkvVec3 GetHeadOrientation() const { return {}; }       // yaw, pitch, roll
  // Creates the node that combines both eyes' images on the screen; null in mono.
  virtual VSmartPtr<IVRendererNode> CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                                     VTextureObject* right);

  // View
  float GetAspectRatio() const { return m_AspectRatio; }  // width / height
  float GetHorizontalFov() const { return m_HorizontalFov; }
  float GetVerticalFov() const { return m_VerticalFov; }
  virtual void SetFieldOfView(float horizontal, float vertical);

  // Features that a mode may rule out
  virtual bool AllowsDepthOfField() const { return true; }
  virtual bool ForbidsFXAA() const { return false; }
  virtual bool AllowsHardwareCursor() const { return true; }

  // GUI placement. The layout is VaelApp::m_PlayGuiFlag, which is different for play and for menus.
  struct GuiViewport
  {
    float width = 0.0f;  // pixels
    float height = 0.0f;
    float x = 0.0f;  // upper left corner, as fractions of the screen
    float y = 0.0f;
  };
  virtual hkvVec2 GetGuiResolution(int layout) const;  // size of the GUI canvas
  virtual GuiViewport GetGuiViewport(int layout) const;
  virtual bool RendersGuiToTexture() const { return false; }

protected:
  bool m_IsInitialized = false;
  int m_EyeCount = 1;
  float m_AspectRatio = 1.0f;
  float m_HorizontalFov = 0.0f;
  float m_VerticalFov = 0.0f;
};
