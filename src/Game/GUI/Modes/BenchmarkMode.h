#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Matrix.h"
#include "Game/GUI/GameMode.h"

class VisPath_cl;

// An automatic performance test. The camera moves along the level's "BenchmarkPath" together with the avatar, and the
// frame rate is written to "Bench_<scene folder>.csv" in the user folder. The program ends at the end of the path. The
// camera moves by a fixed distance in each frame, so that every run renders the same pictures.
class BenchmarkMode : public GameMode
{
  V_DECLARE_CLASS

public:
  BenchmarkMode();

  void ProcessInput() override {}
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  bool RunsWorld() const override { return true; }

private:
  void PlaceCamera(const hkvVec3& point);
  void UpdateLog(const hkvVec3& avatarPosition);
  void CloseLog();

  VWeakPtr<VisPath_cl> m_Path;
  float m_PathParameter = 0.0f;  // 0 to 1
  hkvVec3 m_ViewDirection{1.0f, 0.0f, 0.0f};
  hkvQuat m_TurnStep;  // rotation of the view direction in each frame

  VOutStreamPtr m_Log;  // null if the file could not be created
  int m_FramesSinceLine = 0;
  float m_SecondsSinceFlush = 0.0f;
};
