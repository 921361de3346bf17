#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <map>
#include <memory>
#include <vector>

class CameraMode;
class TiXmlElement;
class TiXmlNode;
class VisBaseEntity_cl;
class VisObject3D_cl;
enum class CameraModeType : int32_t;

// The camera modes that the program uses. "CameraModes.xml" refers to them by these numbers.
enum CameraModeId : int32_t
{
  kCameraMode_None = 0,
  kCameraMode_Walk = 1,
  kCameraMode_Run = 2,
  kCameraMode_CoverLeft = 3,
  kCameraMode_CoverRight = 4,
  kCameraMode_Sneak = 5,
  kCameraMode_Stand = 6,
  kCameraMode_Teleport = 7,  // also used in cutscenes with a target
  kCameraMode_Ledge = 9,
  kCameraMode_Drag = 10,
  kCameraMode_SneakStand = 12,
  kCameraMode_SneakDrag = 13,
  kCameraMode_Death = 14,  // circles its target
  kCameraMode_Circle = 15  // circles its target, like kCameraMode_Death
};

// Smoothing after a switch of modes. Factors below 1 slow down the change of a value. They rise to 1 within the time.
struct CameraBlend
{
  float distance = 1.0f;
  float height = 1.0f;
  float side = 1.0f;
  float time = 0.0f;  // seconds
};

// Depth of field and blur. Distances are in centimetres.
struct DepthOfFieldParams
{
  float nearFocus = 0.0f;
  float focusPoint = 0.0f;
  float focusDepth = 90000000.0f;
  float focusDepthSecond = 90000000.0f;
  float blurRadius = 0.0f;
  float blurScaleX = 1.0f;
  float blurScaleY = 1.0f;
  float blurOffsetX = 0.0f;
  float blurOffsetY = 0.0f;
};

// Depth of field and motion blur of a camera that turns fast.
struct CameraViewParameters
{
  float nearFocus;  // distances in centimetres
  float focusPoint;
  float focusDepth;
  float focusDepthSecond;
  float speedMax;  // degrees per second at which these values apply fully
  float blurScale;
  float blurOffsetScale;
};

// A camera shake: movements along the camera's axes and rotations around them, which fade out. Speeds are shakes per
// second; limits are degrees or centimetres.
struct CameraShake
{
  hkvVec3 axisSpeeds;
  hkvVec3 axisLimits;
  float rollSpeed = 0.0f;
  float duration = 0.0f;  // milliseconds
  float pitchSpeed = 0.0f;
  float rollLimit = 0.0f;
  float pitchLimit = 0.0f;
  float yawSpeed = 0.0f;
  float yawLimit = 0.0f;
  bool isPlayerCameraOnly = false;  // doesn't shake the cameras of cutscenes
};

// The player's camera: its modes, focus, field of view and shakes. VaelGame owns it. Main thread only.
class CameraManager
{
public:
  // Life
  CameraManager();
  ~CameraManager();
  void Init();  // loads the modes
  // Called once a frame, after the entities have moved. The view follows the player's hand, so slow motion doesn't slow
  // it down.
  void Update(float seconds);

  // While this is set, the player's camera moves the main camera. Code that shows something else clears it meanwhile.
  bool m_IsPlayerCameraActive = false;
  void TakeOver();
  void StopHandheldManipulation();
  bool m_StaysBehindTarget = false;

  // Modes. Switching to the current mode and target does nothing. After a switch to an undefined mode, no mode moves
  // the camera.
  void SwitchMode(int modeId, VisObject3D_cl* target, const CameraBlend& blend);
  void SwitchModeWithTarget(VisObject3D_cl* target, int modeId) { SwitchMode(modeId, target, m_SwitchSmoothness); }
  void SwitchModeKeepTarget(int modeId);
  int GetCurrentModeId() const { return m_CurrentModeId; }
  CameraMode* GetCurrentMode() const { return m_CurrentMode; }  // null if there is none
  // Horizontal direction in which the avatar walks when the player pushes forward
  hkvVec3 GetSteeringDirection() const;
  bool IsPlayerAiming() const;  // zooms, or chooses where to leap
  bool IsCircling() const { return m_CurrentModeId == kCameraMode_Death || m_CurrentModeId == kCameraMode_Circle; }
  hkvVec3 GetActiveModePosition() const;  // zero unless the player's camera is active
  bool LoadModesFile(const VString& path, bool reload);
  void ClearModes();

  // Player settings
  void UpdateInvertY();
  void UpdateSensitivity();
  bool IsInvertY() const { return m_IsInvertY; }
  bool IsNotInvertY() const { return !m_IsInvertY; }
  float m_SensitivityX = 1.0f;
  float m_SensitivityY = 1.0f;
  bool m_ScalesSensitivityByZoom = false;
  float m_ZoomFieldOfView = 0.0f;  // degrees; 0 for no zoom

  // Depth of field. Values that aren't finite are ignored.
  void ResetParameters();  // doesn't change the zoom
  void SetModeOverrides(float focusDepth, float focusPoint, float blurRadius);
  CameraViewParameters GetViewParameters() const;
  void CopyViewParameters(const CameraViewParameters& parameters);
  void SyncRenderContext();  // resets all depth-of-field parameters
  // Blurs along the turn; rates are fractions of the full speed.
  void SetHandheldManipulation(float yawRate, float pitchRate);
  bool m_HasMotionDepthOfField = true;

  // Shakes. A new shake is ignored while another one is running. The rumble factor scales the gamepad's vibration.
  void AddCameraShake(const CameraShake& shake, float rumbleFactor);
  void ClearShakes() { m_Shakes.clear(); }

  int GetCollisionProfilingElement() const { return m_FirstProfilingElement + 2; }

private:
  struct RunningShake : CameraShake
  {
    float timeLeft = 0.0f;  // milliseconds
  };
  struct View
  {
    hkvVec3 position;
    hkvMat3 rotation;
    bool operator==(const View&) const = default;
  };

  using ModeKey = std::pair<CameraModeType, int>;

  // CameraModesFile.cpp
  void CreateDefaultModes();
  bool ReadModesFile(const TiXmlNode& document, bool reload, std::vector<VString>& faults);
  void ReadMode(const TiXmlElement& element, bool reload, std::vector<VString>& faults);
  template <typename Mode>
  void LoadMode(const ModeKey& key, const TiXmlElement& element, bool reload, std::vector<VString>& faults);

  // CameraManager.cpp
  CameraMode* FindMode(const ModeKey& key) const;
  bool MovesMainCamera() const;
  void UpdateSwitchBlend(float seconds);
  void UpdateFieldOfView(float seconds);
  void FinishFieldOfView();

  // CameraFading.cpp
  void FadeTarget(float seconds);
  float ChooseTargetOpacity(const VisBaseEntity_cl& target, float before, float seconds);
  bool IsInTheWay(const VisBaseEntity_cl& target, float seconds);
  void FadeObstacles(float seconds);
  void FindObstacles(const hkvVec3& eye, const hkvVec3& seen);

  // CameraEffects.cpp
  static void PushDepthOfField(const DepthOfFieldParams& focus);
  void UpdateDepthOfField(float seconds);
  void UpdateMotionDepthOfField(const hkvVec3& previousDirection, float seconds);
  static void RumblePad(const CameraShake& shake, float factor);
  void UpdateShakes(float seconds);
  void TakeBackShake();
  void ShakeMainCamera();
  void EvaluateShake(const RunningShake& shake, const hkvMat3& rotation, hkvVec3& position, hkvVec3& angles) const;

  std::map<ModeKey, std::unique_ptr<CameraMode>> m_Modes;
  VString m_LoadedFile;                   // "" before the first successful load
  std::vector<VString> m_ReportedFaults;  // each fault is reported once, although the file may be read often
  CameraModeType m_CurrentType;
  int m_CurrentModeId = kCameraMode_None;
  CameraMode* m_CurrentMode = nullptr;
  CameraBlend m_SwitchSmoothness{0.2f, 0.2f, 0.2f, 1.5f};
  CameraBlend m_Blend{1.5f, 1.5f, 1.5f, 0.0f};  // smoothing of the last switch
  bool m_IsInvertY = false;
  struct Obstacle
  {
    VWeakPtr<VisBaseEntity_cl> entity;
    float opacity = 1.0f;  // the value that the camera manager has chosen last
  };
  Obstacle m_FadedTarget;             // the camera's own target, and the opacity that it should have at this distance
  bool m_IsTargetGone = false;        // the picture would show the inside of the target, or hardly more than its head
  float m_SecondsHidden = 0.0f;       // time for which the target has stood before what the player can use
  float m_VigilantSeconds = 0.0f;     // time for which the target stays transparent, because it hid an opponent
  std::vector<Obstacle> m_Obstacles;  // objects that are not fully opaque
  float m_SecondsUntilObstacleSearch = 0.0f;
  float m_LastFrameTime = 0.0f;  // characters move by the duration of the previous frame, so the camera does, too

  // The current values approach the target values. The motion values are blended in while the camera turns.
  DepthOfFieldParams m_DefaultFocus, m_TargetDefaultFocus;
  DepthOfFieldParams m_MotionFocus, m_TargetMotionFocus;
  float m_AngularSpeed = 0.0f;  // speed of the main camera in degrees per second
  float m_MotionWeight = 0.0f;  // 0 to 1
  float m_MotionSpeedMax = 0.0f;
  float m_MotionBlurScale = 0.0f;
  float m_MotionBlurOffsetScale = 0.0f;

  std::vector<RunningShake> m_Shakes;
  View m_StillView;   // view without the shake
  View m_ShakenView;  // view of the main camera after the last frame
  int m_FirstProfilingElement = 0;
};

// Deactivates the player's camera for the lifetime of this object.
class PlayerCameraPause
{
public:
  PlayerCameraPause();
  ~PlayerCameraPause();
  PlayerCameraPause(const PlayerCameraPause&) = delete;
  PlayerCameraPause& operator=(const PlayerCameraPause&) = delete;

private:
  bool m_WasActive;
};

// Returns the parameters of the main view. False if there is none.
bool GetDepthOfFieldParameters(float& focusPoint, float& focusDepth, float& blurRadius);

void RegisterCameraConsole();
