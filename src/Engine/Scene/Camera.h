#pragma once

#include "Engine/Scene/Entity.h"

class VisContextCamera_cl;

// Returns the camera that the game moves, or null without a window. With a head-mounted display, the main context uses
// a head camera that is attached to it.
VisContextCamera_cl* GetMainCamera();

// A free-flying camera that carries the main camera and ignores slow motion. W A S D moves, E rises, Q sinks, Shift is
// faster, and the mouse turns.
class VisMouseCamera_cl : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void InitFunction() override;
  void DeInitFunction() override;  // releases the main camera, which stays where it is
  void ThinkFunction() override;

private:
  void Turn();
  void Fly();
};

// A camera position that scripts can cut to. It looks along its x axis.
class CameraPositionEntity : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  CameraPositionEntity();
  static void CameraPositionEntity_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  float m_FovX = 0.0f;  // degrees; 0 means 90
  // Depth of field; if either value is 0, the current setting is kept.
  float m_FocusPoint = 0.0f;
  float m_FocusDepth = 0.0f;
};
