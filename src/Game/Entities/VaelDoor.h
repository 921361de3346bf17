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

// A door that the player, guards, triggers and cutscenes open. Its two linked doors always follow it.
class VaelDoor : public VaelBaseEntity, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  VaelDoor();
  ~VaelDoor() override;
  static void VaelDoor_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  void DeInitFunction() override;
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void OnVariableValueChanged(VisVariable_cl* variable, const char* text) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Use. A disabled door only moves when it is forced. The opener is a position or null.
  void Open(bool force, const hkvVec3* opener);
  void Close(bool force);
  void Toggle(const hkvVec3* opener);  // also fires the door's trigger, even if the door is disabled
  void Enable();
  void Disable();
  DoorState GetState() const { return m_State; }
  VaelDoor* GetParentDoor() const { return m_ParentDoor.Get(); }
  VaelDoor* GetChildDoor() const { return m_ChildDoor.Get(); }

  bool IsOpen = false;
  bool PlayerCanOpen = true;
  bool EnemyCanOpen = true;
  hkvVec3 EndPosRel;      // a slide in the door's axes, or yaw, pitch and roll in degrees
  float OpenTime = 1.0f;  // seconds
  bool Enabled = true;
  DoorType m_DoorType = DOOR_MOVING;
  VString SoundEventNamePrefix = "vael/sfx/office/office_door";  // "_open" and "_close" are appended
  bool AffectParentTriggers = true;  // the triggers linked to the door are enabled and disabled with it

private:
  DoorState m_State = DoorState::Closed;
  VWeakPtr<VaelDoor> m_ParentDoor;
  VWeakPtr<VaelDoor> m_ChildDoor;
};
