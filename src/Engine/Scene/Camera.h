#pragma once

#include "Engine/Scene/Entity.h"

class VisContextCamera_cl;

// The camera that the game moves; null without a window. In a head-mounted display the main context looks through a
// head camera below it.
VisContextCamera_cl* GetMainCamera();

// Takes the main camera along and flies through the level, also where time runs slowly: W A S D, E up and Q down,
// faster with shift, turned by the mouse.
class VisMouseCamera_cl : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void InitFunction() override;
  void DeInitFunction() override;  // lets go of the main camera, which stays where it is
  void ThinkFunction() override;

private:
  void Turn();
  void Fly();
};

// A view that scripts cut to: it looks along its x axis.
class CameraPositionEntity : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  CameraPositionEntity();
  static void CameraPositionEntity_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  float m_FovX = 0.0f;  // degrees; 0 for 90
  // Depth of field; 0 in either leaves it as it is.
  float m_FocusPoint = 0.0f;
  float m_FocusDepth = 0.0f;
};
