#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Game/App/IntrusiveList.h"
#include "Game/Entities/Physics/RaycastRequest.h"

#include <cstdint>
#include <map>

// The parts of a GrannyEntity's state. Units are centimetres, seconds and degrees unless a comment says otherwise.

class VaelDecal;
namespace gstate
{
class Node;
}

// Determines the capsule, the speeds and the locomotion states.
enum MOVETYPE : int32_t
{
  MOVE_NORMAL = 0,
  MOVE_SNEAK = 1,
  MOVE_CLIMB = 2,
  MOVE_COVER = 3,
  MOVE_HUMAN = 4
};

// How vampire vision shows a character. Designers set it.
enum class HighlightProperty : int32_t
{
  Automatic,
  None,
  Human,  // shown as alive or dead, according to the character's state
  HumanAlive,
  HumanDead,
  Undead
};

enum class VampireVisionKind
{
  None,
  LivingHuman,
  DeadHuman,
  Undead
};

// Body

struct CapsuleRecord
{
  float radius = 0.0f;
  float height = 0.0f;  // height of the cylinder between the two half-spheres
  float step = 0.0f;
  hkvVec3 offset;  // centre of the controller, relative to the entity

  bool operator==(const CapsuleRecord&) const = default;
};

struct ControllerState
{
  static constexpr float kNoHeldHeight = -10000.0f;

  CapsuleRecord m_CapsuleNormal;
  CapsuleRecord m_CapsuleSneak;
  CapsuleRecord m_CapsuleCover;
  CapsuleRecord m_PendingCapsule;
  int m_CapsuleSettleFrames = -1;       // counts 2, 1, 0 while the capsule grows; otherwise -1
  float m_fHeldHeight = kNoHeldHeight;  // height at which the entity is kept while the controller is lifted

  MOVETYPE m_PrevMoveType = MOVE_NORMAL;     // move type at the last think
  MOVETYPE m_PendingMoveType = MOVE_NORMAL;  // is applied when the headroom ray hits nothing
  bool m_HeadroomPending = false;
  RayCastPtr m_HeadroomRay = CreateRayCast();
};

// Movement

// Speeds of the locomotion clips' root motion, per second.
struct MoveSpeeds
{
  static constexpr float kMinimum = 10.0f;

  float m_SneakWalkSpeed = kMinimum;
  float m_SneakRunSpeed = kMinimum;
  float m_MoveType3Speed = kMinimum;  // speed in cover
  float m_WalkSpeed = kMinimum;
  float m_RunSpeed = kMinimum;
};

struct LocomotionState
{
  bool hasMovedThisFrame = false;  // set by Move; without it, a walking character stops
  bool isRunBlendOn = false;       // the last argument of SetRunBlend
  bool isQuickTurning = false;     // the avatar runs straight ahead, so he follows the input without delay
  hkvVec3 input;                   // direction of the next root motion; zero for none
  hkvVec3 desiredDirection;        // direction of the last input, unit length
  hkvVec3 facing{1, 0, 0};         // turns towards desiredDirection at a limited rate
  hkvVec3 m_SlopeRaw;              // slope of the navigation mesh ahead of the character
  hkvVec3 m_SlopeSmoothed;
};

struct RootMotion
{
  hkvVec3 translation;    // translation of this frame, in entity space
  hkvVec3 rotation;       // rotation of this frame: yaw, pitch, roll
  bool isBlended = true;  // if false, a state that is being left adds no motion
  bool isEnabled = true;  // if false, the clips don't move the character
};

// Moves a character to a place within a given time.
struct Slide
{
  float duration = 0.0f;
  float remaining = 0.0f;
  hkvVec3 position;
  hkvVec3 direction;
};

// Aiming, looking and turning

enum class AimMode : int32_t
{
  None,
  AtPoint,
  AlongDirection,
  Stopping
};

enum class LookState : int32_t
{
  Off,
  Looking,
  Returning
};

// Rotations are in aim axes: x forward, z up.
struct AimState
{
  AimMode mode = AimMode::None;
  float m_fAimWeight = 0.0f;     // 0 weapon away .. 1 weapon drawn
  float blend = 0.0f;            // 0 pose of the clip .. 1 fully aimed
  float speed = 0.0f;            // the argument of the last AimAt
  hkvVec3 target;                // zero for none
  hkvVec3 direction;             // horizontal, unit length
  hkvQuat rotation;              // turns towards the target at spineTurnRate
  float spineTurnRate = 180.0f;  // degrees per second
  float bodyYawRate = 0.0f;      // degrees per sixtieth of a second
  hkvVec3 bodyYawTarget;         // yaw, pitch and roll that the body turns to while the character walks and aims
  bool isOnTarget = false;
  bool isAtLimit = false;  // the spine can't bend far enough to reach the target

  bool IsAiming() const { return mode == AimMode::AtPoint || mode == AimMode::AlongDirection; }
  // True if the aim can't get any nearer to the target.
  bool HasSettled() const { return (IsAiming() && isOnTarget) || isAtLimit; }
};

struct LookAtState
{
  LookState m_LookState = LookState::Off;
  hkvVec3 m_LookTarget;
  float m_fLookTimeLeft = 0.0f;      // seconds until the look ends, unless LookAt is called again
  float m_fLookReleaseDelay = 0.0f;  // if above 0, seconds until the look ends in any case
  float weight = 0.0f;               // 0 pose of the clip .. 1 fully turned
  float blendTimer = 0.0f;           // not used, but part of the saved state
  hkvQuat rotation;                  // rotation of the head, in aim axes
  float headTurnRate = 360.0f;       // degrees per second
};

struct TurnState
{
  float maxFacingRate = 3.0f;  // degrees per sixtieth of a second
  // Replaces maxFacingRate while the character walks and the aim still has its old target.
  float orientationRate = 2.0f;
  float initialAngle = 0.0f;  // degrees, positive to the right
  bool isTurning = false;
  bool isFinished = false;  // the turn is complete and only waits for the end of its clip
  bool isPrecise = false;
  hkvVec3 direction;      // horizontal, unit length
  float idleTime = 0.0f;  // seconds since the last movement input
};

enum class ArmIkMode
{
  Off,
  FadeIn,  // the arm stays fully extended afterwards
  FadeOut,
  InAndOut
};

enum class ArmSide
{
  Left,
  Right
};

struct ArmReach
{
  float m_ArmIkDuration = 0.0f;
  float m_ArmIkTime = 0.0f;
  hkvVec3 m_ArmIkTarget;
  hkvVec3 m_ArmIkNormal;  // normal of the surface that the palm touches
  ArmSide m_ArmIkSide = ArmSide::Left;
  ArmIkMode m_ArmIkMode = ArmIkMode::Off;
};

// Upper body, cover and face

// State of parameter 0 of "Normal|Parameters", which is 1 at rest and 0 while an upper-body action plays.
enum class LayerState : int32_t
{
  AtRest,
  Lowering,
  Raising,
  HeldLow
};

// The weight with which the upper-body layer controls one arm.
struct ArmMask
{
  enum class State : int32_t
  {
    Off,
    Rising,
    Falling,
    On
  };
  State state = State::On;
  float weight = 1.0f;

  bool Step(float change);  // returns true if the weight was rising or falling
};

struct UpperBodyLayer
{
  LayerState state = LayerState::HeldLow;
  ArmMask leftArm;
  ArmMask rightArm;
  bool isWeaponDrawn = false;

  bool IsBoundForRest() const { return state == LayerState::AtRest || state == LayerState::Raising; }
  float Step(float parameter, float change);  // returns the parameter's next value
  void StartLowering();
  void StartRaising();  // also returns both arms to the layer
};

enum class CoverSide : int32_t
{
  Left,
  Right
};

enum class CoverSize : int32_t
{
  Small,
  Big
};

struct CoverPlacement
{
  hkvVec3 position;
  hkvVec3 direction;
  CoverSide side = CoverSide::Left;
  CoverSize size = CoverSize::Small;
};

enum class Mood : int32_t
{
  Angry,
  Neutral,
  Happy,
  Sad,
  Surprised,
  Pain,
  Suspicious
};

enum class LipShape : int32_t
{
  A,
  E,
  F,
  L,
  M,
  O,
  R,
  U,
  W,
  S,
  Neutral
};

struct FaceState
{
  Mood m_Mood = Mood::Angry;  // set to neutral when the head has loaded
  gstate::Node* moodNode = nullptr;
  gstate::Node* vocalNode = nullptr;
  float secondsUntilBlink = 0.0f;
};

// Keeps the clips of two characters synchronous. The follower holds this record.
struct AnimationSync
{
  IntrusiveListNode m_SyncLink;  // links to the partner's m_WeakRefs
  bool m_SyncRequested = false;
  bool m_SyncEstablished = false;  // both states have been active at the same time
  float m_fSyncOffset = 0.0f;      // seconds by which the follower should be ahead
  float m_fSyncStrength = 10.0f;
  VString m_SyncState;
  VString m_SyncPartnerState;
};

// The time at which a state was last requested successfully.
struct RequestStamp
{
  float engineTime = 0.0f;
  float instanceTime = 0.0f;
};

// An animation event of the form "cutscene:<reference>:key=value;key=value".
struct CutsceneEvent
{
  VString reference;
  std::map<VString, VString> parameters;  // "Param1" refers to the character
};

struct Footprint
{
  float time = 0.0f;  // engine time of the step
  hkvVec3 position;
  float angle = 0.0f;
  bool isLeft = false;
  VString surface;
  VSmartPtr<VaelDecal> decal;  // null unless footprints are visible
};
