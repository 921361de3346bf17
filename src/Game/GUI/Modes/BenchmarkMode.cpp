/*
 * Flies the camera along the path "BenchmarkPath", takes the avatar along if there is one, and
 * writes position and frame times to a CSV log. OnEnter finds the path, creates the log and
 * prepares the game. Update then advances by a fixed distance per frame, and at the end of the
 * path it closes the log and quits the application. OnLeave closes the log if the mode ends
 * earlier.
 */
#include "Game/GUI/Modes/BenchmarkMode.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Path.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/AvatarSwitches.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

V_DEFINE_ABSTRACT_CLASS(BenchmarkMode, GameMode, GameModule);

static VString GetBenchmarkLogName(const VString& sceneName)
{
  // The name is the part before the first backslash or, if there is none, before the first slash.
  // "Docks/main" gives "Bench_Docks.csv", and a name without a separator gives
  // "Bench_undefined.csv".
  const int backslash = sceneName.Find("\\");
  const int separator = backslash >= 0 ? backslash : sceneName.Find("/");
  return "Bench_" + (separator >= 0 ? sceneName.Mid(0, separator) : VString("undefined")) + ".csv";
}

static void EnterBenchmarkZone(const hkvVec3& position)
{
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetCurrentZone(zones->FindZoneAtPosition(position));
}

// The step is constant and PlaceCamera applies it once per frame, so the camera turns equally far
// in each run, whatever the frame rate.
BenchmarkMode::BenchmarkMode() : m_TurnStep(RotationBetweenVectors(RotateAroundUpAxis({1, 0, 0}, 1.0f), {1, 0, 0})) {}

void BenchmarkMode::OnEnter()
{
  m_Path = VisGame_cl::SearchPath("BenchmarkPath");
  m_Log = Vision::File.Create(GetBenchmarkLogName(VaelGame::Get()->m_SceneName).AsChar());

  hkvVec3 start;
  // Without a path the game is left as it is, and Update does nothing but run it.
  if (!m_Path || !m_Path->EvalPointSmooth(0.0f, start))
    return;
  CloseFreeCamera();
  g_AvatarSwitches.godMode = true;  // guards must not end the benchmark
  VaelGame::Get()->GetCameraManager().StopHandheldManipulation();
  EnterBenchmarkZone(start);
}

void BenchmarkMode::OnLeave(GameMode* /*next*/)
{
  CloseLog();
}

// Moves the avatar along the path and ignores obstacles.
static void MoveAvatar(Avatar& avatar, const hkvVec3& position, const hkvVec3& direction)
{
  avatar.SetPosition(position);
  avatar.Move(direction.x, direction.y);
  // Without collision and gravity, the avatar stays at the point of the path where it was put.
  avatar.SetRigidBodyCollision(false);
  avatar.SetFootIkEnabled(false);
  if (avatar.GetController())
    avatar.GetController()->SetControllerGravityEnabled(false);
}

void BenchmarkMode::Update()
{
  constexpr float kDistancePerFrame = 250.0f / 60.0f;  // centimetres
  VaelGame& game = *VaelGame::Get();
  // Comes first, so that camera and avatar are placed after the game's own update.
  game.Update();
  if (!m_Path)
    return;

  // The parameter runs from 0 to 1. A path of 1000 centimetres takes about 240 frames at any frame
  // rate, so slow machines take longer but show the same views.
  m_PathParameter += kDistancePerFrame / m_Path->CalcLen();
  hkvVec3 point;
  hkvVec3 direction;
  m_Path->EvalPointSmooth(m_PathParameter, point, &direction);
  PlaceCamera(point);
  if (game.m_Avatar)
  {
    MoveAvatar(*game.m_Avatar, point, direction);
    UpdateLog(game.m_Avatar->GetPosition());
  }
  else
  {
    EnterBenchmarkZone(point);  // the camera may fly above the stage portals, so the zone is set here
  }

  if (m_PathParameter <= 1.0f)
    return;
  CloseLog();
  VisError_cl::SystemMessage("Shutdown requested: BenchmarkMode::Think");
  GetVaelApp()->Quit();
}

void BenchmarkMode::PlaceCamera(const hkvVec3& point)
{
  constexpr hkvVec3 kHeight(0.0f, 0.0f, 120.0f);
  constexpr float kDistance = 100.0f;
  // The camera circles a point 120 above the path at a distance of 100 and looks at it. For the
  // direction (1, 0, 0) and a path point at the origin, it is at (-100, 0, 120).
  m_ViewDirection = hkvMat3(m_TurnStep) * m_ViewDirection;
  const hkvMat3 rotation(RotationBetweenVectors({1, 0, 0}, m_ViewDirection));
  GetMainCamera()->Set(rotation, point + kHeight - m_ViewDirection * kDistance);
}

// Log

static VString FormatBenchmarkLine(const hkvVec3& position, float frameSeconds)
{
  const ZoneSceneManager* zones = ZoneSceneManager::Get();
  const ZoneResource* zone = zones ? zones->GetCurrentZone() : nullptr;
  // The last column is the frame rate: an average frame time of 20 gives 50.
  return FormatString("%s, %f, %f, %f, %f, %f\n", zone ? zone->GetZoneName().AsChar() : "", position.x, position.y,
                      position.z, frameSeconds, 1000.0f / GetVaelApp()->GetAverageFrameTime());
}

void BenchmarkMode::UpdateLog(const hkvVec3& avatarPosition)
{
  constexpr int kFramesPerLine = 11;
  if (!m_Log)
    return;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  // Each 11th frame writes a line with its own duration, not with the sum of the eleven.
  if (++m_FramesSinceLine >= kFramesPerLine)
  {
    m_Log->WriteText(FormatBenchmarkLine(avatarPosition, seconds));
    m_FramesSinceLine = 0;
  }
  m_SecondsSinceFlush += seconds;
  // Flushing about once per second limits what is lost if the program ends unexpectedly, without
  // writing to the disk in each frame.
  if (m_SecondsSinceFlush > 1.0f)
  {
    m_Log->Flush();
    m_SecondsSinceFlush = 0.0f;
  }
}

void BenchmarkMode::CloseLog()
{
  if (m_Log && !m_Log->Close())
    VisError_cl::Warning("BenchmarkMode: the log could not be written completely");
  // Makes a second call harmless, as when OnLeave follows the end of the path, and stops
  // UpdateLog.
  m_Log = nullptr;
}
