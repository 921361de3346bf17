#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Curve.h"
#include "Game/Entities/VaelBaseEntity.h"

class VisTriggerSourceComponent_cl;
class vPhysXRigidBody;

enum class DoorState : int32_t
{
  Open = 0,
  Opening = 1,
  Closed = 2,
  Closing = 3
};

enum DoorType : int32_t
{
  DOOR_MOVING = 0,   // slides
  DOOR_ROTATING = 1  // swings away from its opener
};

// A door that the player, guards, triggers and cutscenes can open. Its two linked doors always follow it. At the start
// of the level, its position is the closed one.
class VaelDoor : public VaelBaseEntity, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  VaelDoor();
  static void VaelDoor_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void DeInitFunction() override;
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;  // called when a zone was loaded

  // Use. A disabled door only moves if force is set. The opener is a position, or null.
  void Open(bool force, const hkvVec3* opener);
  void Close(bool force);
  void Toggle(const hkvVec3* opener);  // also fires the door's trigger, even if the door is disabled
  void Enable() { SetEnabled(true); }
  void Disable() { SetEnabled(false); }
  DoorState GetState() const { return m_State; }
  VaelDoor* GetParentDoor() const { return m_LinkedDoors[0].Get(); }
  VaelDoor* GetChildDoor() const { return m_LinkedDoors[1].Get(); }

  bool IsOpen = false;
  bool PlayerCanOpen = true;
  bool EnemyCanOpen = true;
  hkvVec3 EndPosRel;      // movement in the door's local axes or, for a rotating door, yaw, pitch and roll in degrees
  float OpenTime = 1.0f;  // seconds
  bool Enabled = true;
  DoorType m_DoorType = DOOR_MOVING;
  VString SoundEventNamePrefix = "vael/sfx/office/office_door";  // "_open" and "_close" are appended
  bool AffectParentTriggers = true;  // if set, triggers linked to the door are enabled and disabled together with it

private:
  void SetEnabled(bool enabled);
  void SwitchLinkedTriggers(bool enabled);
  void SwingAwayFrom(const hkvVec3& opener);
  void SetUpPose();
  void CreateParts();
  bool HasGlass() const;
  void CoverPortals() const;
  void StepTimer(float seconds);
  float GetProgress() const;
  void PlayMoveSound(const char* ending) const;
  void ExchangeState();
  void RestoreState();

  DoorState m_State = DoorState::Closed;
  hkvVec3 m_OpeningOffset;  // from the closed to the open position or rotation
  hkvVec3 m_StartPosition;  // position of the closed door
  hkvVec3 m_StartOrientation;
  hkvAlignedBBox m_ClosedBox;
  bool m_HidesRoom = false;    // the closed door fills its opening and is not transparent
  float m_MotionTimer = 0.0f;  // seconds; 0 when closed, OpenTime when open
  VSmartPtr<Curve2D> m_MoveCurve;
  VWeakPtr<VaelDoor> m_LinkedDoors[2];               // parent door and child door
  VSmartPtr<vPhysXRigidBody> m_Body;                 // null if the level adds its own body; that body doesn't move
  VSmartPtr<VisTriggerSourceComponent_cl> m_Source;  // fired whenever the door is used
};
