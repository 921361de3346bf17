#pragma once

#include "Engine/Base/Types/Type.h"

// Status codes passed to OnLoadSceneStatus. Loads may be nested.
enum VLoadSceneStatus
{
  kLoadSceneStatus_Begin = 0x100,
  kLoadSceneStatus_Progress = 0x2000,
  kLoadSceneStatus_End = 0x4000  // also sent after a failed load
};

// The engine's interface to the application object.
class IVisApp_cl : public VRefTarget
{
public:
  void Quit() { m_WantsToQuit = true; }  // the running frame ends, then Run returns false
  void CancelQuit() { m_WantsToQuit = false; }
  bool WantsToQuit() const { return m_WantsToQuit; }

  virtual bool Run() = 0;  // one whole frame; false ends the loop
  virtual void OnUpdateScene() = 0;
  virtual void OnLoadSceneStatus(int status, float progress, const char* text) = 0;

private:
  bool m_WantsToQuit = false;
};

class VisionApp_cl : public IVisApp_cl
{
public:
  virtual bool Initialize() = 0;
  virtual void DeInitialize() = 0;
  virtual void Render() = 0;
};

namespace Vision
{
VisionApp_cl* GetApplication();  // null before SetApplication and after shutdown
void SetApplication(VisionApp_cl* application);
}
