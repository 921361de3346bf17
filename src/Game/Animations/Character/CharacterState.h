#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"
#include "Game/App/IntrusiveList.h"
#include "Game/Entities/Physics/RaycastRequest.h"

#include <cstdint>
#include <map>

// The small records that make up a GrannyEntity. Centimetres, seconds and degrees unless noted.

class VaelDecal;
namespace gstate
{
class Node;
}

// Selects the capsule, the speeds and the locomotion states.
enum MOVETYPE : int32_t
{
  MOVE_NORMAL = 0,
  MOVE_SNEAK = 1,
  MOVE_CLIMB = 2,
  MOVE_COVER = 3,
  MOVE_HUMAN = 4
};

// The designer's choice of how vampire vision shows a character.
enum class HighlightProperty : int32_t
{
  Automatic,
  None,
  Human,  // alive or dead, as the character is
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
  float height = 0.0f;  // of the cylinder between the two caps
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
  int m_CapsuleSettleFrames = -1;       // counts 2, 1, 0 while the capsule grows; -1 otherwise
  float m_fHeldHeight = kNoHeldHeight;  // the entity stays at this height while the controller is lifted

  MOVETYPE m_PrevMoveType = MOVE_NORMAL;     // at the last think
  MOVETYPE m_PendingMoveType = MOVE_NORMAL;  // applies when the headroom ray hits nothing
  bool m_HeadroomPending = false;
  RayCastPtr m_HeadroomRay = CreateRayCast();
};

// Movement

// Root-motion speeds of the locomotion clips, per second.
struct MoveSpeeds
{
  static constexpr float kMinimum = 10.0f;

  float m_SneakWalkSpeed = kMinimum;
  float m_SneakRunSpeed = kMinimum;
  float m_MoveType3Speed = kMinimum;  // in cover
  float m_WalkSpeed = kMinimum;
  float m_RunSpeed = kMinimum;
};

struct LocomotionState
{
  bool hasMovedThisFrame = false;  // a walking character stops when Move is not called
  bool isRunBlendOn = false;       // the last argument of SetRunBlend
  bool isQuickTurning = false;     // the avatar runs straight ahead and follows the input closely
  hkvVec3 input;                   // gives the next root motion its direction; zero for none
  hkvVec3 desiredDirection;        // of the last input, unit length
  hkvVec3 facing{1, 0, 0};         // follows the desired direction at a limited rate
  hkvVec3 m_SlopeRaw;              // along the navigation mesh ahead
  hkvVec3 m_SlopeSmoothed;
};

struct RootMotion
{
  hkvVec3 translation;    // of this frame, in entity space
  hkvVec3 rotation;       // of this frame: yaw, pitch, roll
  bool isBlended = true;  // false: a state that is being left contributes nothing
  bool isEnabled = true;  // false: the clips don't move the character
};

// Carries a character to a place in a given time.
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
  float blend = 0.0f;            // 0 as animated .. 1 fully aimed
  float speed = 0.0f;            // the argument of the last AimAt
  hkvVec3 target;                // zero for none
  hkvVec3 direction;             // horizontal, unit length
  hkvQuat rotation;              // follows the target at the spine's rate
  float spineTurnRate = 180.0f;  // per second
  float bodyYawRate = 0.0f;      // per sixtieth of a second
  hkvVec3 bodyYawTarget;         // yaw, pitch, roll: the facing while the character walks and aims
  bool isOnTarget = false;
  bool isAtLimit = false;  // the spine cannot bend as far as the target needs

  bool IsAiming() const { return mode == AimMode::AtPoint || mode == AimMode::AlongDirection; }
  bool HasSettled() const { return (IsAiming() && isOnTarget) || isAtLimit; }  // it comes no nearer to the target
};

struct LookAtState
{
  LookState m_LookState = LookState::Off;
  hkvVec3 m_LookTarget;
  float m_fLookTimeLeft = 0.0f;      // the look ends unless LookAt renews it
  float m_fLookReleaseDelay = 0.0f;  // above 0: the look ends after this time
  float weight = 0.0f;               // 0 as animated .. 1 fully turned
  float blendTimer = 0.0f;           // only saved
  hkvQuat rotation;                  // of the head, in aim axes
  float headTurnRate = 360.0f;       // per second
};

struct TurnState
{
  float maxFacingRate = 3.0f;    // per sixtieth of a second
  float orientationRate = 2.0f;  // the same while the character walks with an old aim target
  float initialAngle = 0.0f;     // positive to the right
  bool isTurning = false;
  bool isFinished = false;  // the turn only waits for its clip to end
  bool isPrecise = false;
  hkvVec3 direction;      // horizontal, unit length
  float idleTime = 0.0f;  // since the last movement input
};

enum class ArmIkMode
{
  Off,
  FadeIn,  // holds the full reach afterwards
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
  hkvVec3 m_ArmIkNormal;  // of the surface that the palm touches
  ArmSide m_ArmIkSide = ArmSide::Left;
  ArmIkMode m_ArmIkMode = ArmIkMode::Off;
};

// Upper body, cover and face

// Drives parameter 0 of "Normal|Parameters": 1 at rest, 0 while an upper-body action plays.
enum class LayerState : int32_t
{
  AtRest,
  Lowering,
  Raising,
  HeldLow
};

// How much of one arm the upper-body layer covers.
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

  bool Step(float change);  // returns whether it was rising or falling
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
  void StartRaising();  // both arms return into the layer too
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
  Mood m_Mood = Mood::Angry;  // becomes neutral when the head has loaded
  gstate::Node* moodNode = nullptr;
  gstate::Node* vocalNode = nullptr;
  float secondsUntilBlink = 0.0f;
};

// Keeps the clip of a follower in step with that of its partner.
struct AnimationSync
{
  IntrusiveListNode m_SyncLink;  // into the partner's m_WeakRefs
  bool m_SyncRequested = false;
  bool m_SyncEstablished = false;  // both states have been active together
  float m_fSyncOffset = 0.0f;      // how far the follower should be ahead
  float m_fSyncStrength = 10.0f;
  VString m_SyncState;
  VString m_SyncPartnerState;
};

// When the last state request succeeded.
struct RequestStamp
{
  float engineTime = 0.0f;
  float instanceTime = 0.0f;
};

// An animation event of the form "cutscene:<reference>:key=value;key=value".
struct CutsceneEvent
{
  VString reference;
  std::map<VString, VString> parameters;  // "Param1" is the character
};

struct Footprint
{
  float time = 0.0f;  // engine time of the step
  hkvVec3 position;
  float angle = 0.0f;
  bool isLeft = false;
  VString surface;
  VSmartPtr<VaelDecal> decal;  // only while footprints are visible
};
