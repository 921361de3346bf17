#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <array>

class GrannyEntity;

// Checks the feet of one figure against the collision geometry in every frame.
class FootWatch : private IVisCallbackHandler_cl
{
public:
  static FootWatch& Get();

  void Start(GrannyEntity& figure);
  // Prints the numbers of frames in which neither foot rested on the ground, a foot was in the ground, and a foot slid
  // over the ground.
  void Report() const;

private:
  FootWatch();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  VWeakPtr<GrannyEntity> m_Figure;
  std::array<hkvVec3, 2> m_LastBalls;
  std::array<bool, 2> m_WereOnGround{};
  int m_Frames = 0;
  int m_UnsupportedFrames = 0;
  int m_SunkenFrames = 0;
  int m_DraggedFrames = 0;
};
