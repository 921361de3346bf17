/*
 * Moves a door between its closed and its open pose and keeps linked doors, sounds, displays,
 * triggers and portals in step. Open and Close choose the target state; ThinkFunction then
 * advances a timer, turns it into progress along the curve and gives the body the difference from
 * the current pose. SetUpPose must run while the door stands closed, because motion is measured
 * from the pose recorded there. Changes are passed on to linked doors, but not to those that
 * already have the new state, which ends the recursion.
 */
#include "Game/Entities/VaelDoor.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/Trigger.h"
#include "Engine/Scene/ZoneResource.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/SoundEvents.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Effects/Components/DisplayComponent.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>

V_DEFINE_CLASS(VaelDoor, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(VaelDoor, VaelDoor_BuildVarList, "A door that slides or swings");

void VaelDoor::VaelDoor_BuildVarList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  list.Add<&VaelDoor::IsOpen>("IsOpen", "FALSE", "Is Door Open on Start?");
  list.Add<&VaelDoor::PlayerCanOpen>("PlayerCanOpen", "TRUE", "Is the player able to open this door");
  list.Add<&VaelDoor::EnemyCanOpen>("EnemyCanOpen", "TRUE", "Are enemies able to open this door");
  list.Add<&VaelDoor::EndPosRel>("EndPosRel", "0/0/0", "Relative End Position");
  list.Add<&VaelDoor::OpenTime>("OpenTime", "1", "Time it takes to open the door");
  list.Add<&VaelDoor::Enabled>("Enabled", "TRUE", "Enable/Disable Door");
  list.Add<&VaelDoor::m_DoorType>("DoorType", "DOOR_MOVING", "Type of Door", "DOOR_MOVING/DOOR_ROTATING");
  list.AddWithoutMember("MoveCurve", "", "Movement/Rotation Curve", "Curve");
  list.Add<&VaelDoor::SoundEventNamePrefix>(
      "SoundEventNamePrefix", "vael/sfx/office/office_door",
      R"(sound event name without the "_open" or "_close" (example: "vael/sfx/office/office_door"))");
  list.Add<&VaelDoor::AffectParentTriggers>(
      "AffectParentTriggers", "TRUE",
      "If True, the state of the linked VaelTriggers to this door is changed when the DoorState changes");
}

// Life

VaelDoor::VaelDoor()
{
  AddComponent(new VisTriggerTargetComponent_cl("Trigger Door"));
}

void VaelDoor::InitFunction()
{
  VaelBaseEntity::InitFunction();
  g_Callbacks.OnAfterZoneLoaded.RegisterCallback(this);
  if (SelectionManager* selection = GetSelectionManager())
    selection->RegisterEntity(this);
  CreateParts();
  SetUpPose();
  SetTraceAccuracy(kTrace_Mesh);
}

void VaelDoor::DeInitFunction()
{
  if (SelectionManager* selection = GetSelectionManager())
    selection->UnregisterEntity(this);
  // A door that goes away must not keep the room behind it hidden, so its portals are uncovered
  // first.
  m_HidesRoom = false;
  CoverPortals();
  VaelBaseEntity::DeInitFunction();
}

void VaelDoor::CreateParts()
{
  // If the level has added a body, m_Body stays null and ThinkFunction returns before it steps the
  // timer or moves anything.
  if (!FindComponent<vPhysXRigidBody>())
  {
    m_Body = new vPhysXRigidBody;
    m_Body->m_MotionType = PhysicsMode::Kinematic;
    m_Body->SetMadeByCode(true);
    AddComponent(m_Body);
    SetPhysicsObject(m_Body);
  }
  if (!FindComponent<DisplayComponent>())
  {
    auto* display = new DisplayComponent;
    display->SetMadeByCode(true);
    AddComponent(display);
  }
  m_Source = FindComponent<VisTriggerSourceComponent_cl>();
  if (m_Source)
    return;
  m_Source = new VisTriggerSourceComponent_cl("OnTriggered");
  AddComponent(m_Source);
}

// Replaces the editor's default curve. It is flat, so the door would always be open.
static void TurnFlatCurveIntoRamp(VCurve2DBase& curve)
{
  // Matches only two points at exactly (0, 1) and (1, 1); a curve that was drawn differently stays
  // as it is.
  const auto isAt = [&](int index, float x) { return curve.GetPoint(index).position == hkvVec2(x, 1.0f); };
  if (curve.GetPointCount() != 2 || !isAt(0, 0.0f) || !isAt(1, 1.0f))
    return;
  curve.SetPoint(0, {{0.0f, 0.0f}, {}, {}});
  curve.SetPoint(1, {{1.0f, 1.0f}, {}, {}});
  curve.UpdateCurve();
}

void VaelDoor::SetUpPose()
{
  // A sliding door's offset is given in its own axes, so it is turned into world axes here. A
  // swinging door's offset consists of angles that are added to the start orientation, so it is
  // used directly.
  m_OpeningOffset = m_DoorType == DOOR_MOVING ? GetRotationMatrix() * EndPosRel : EndPosRel;
  m_StartPosition = GetPosition();
  m_StartOrientation = GetOrientation();
  m_ClosedBox = GetBoundingBox();
  if (m_MoveCurve)
    TurnFlatCurveIntoRamp(*m_MoveCurve);

  // Begins as closed even if IsOpen is set, so that the call of Open below also reaches the linked
  // doors. Without an opener, a swinging door turns by EndPosRel.
  m_State = DoorState::Closed;
  m_MotionTimer = 0.0f;
  if (!IsOpen)
    return;
  Open(false, nullptr);
  if (m_State != DoorState::Closed)  // the state is still closed if the door is disabled
    m_MotionTimer = OpenTime;        // skips the motion; the door is open in the first frame
}

void VaelDoor::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  archive.ExchangeVersion(0);
  // The calls carry no names, so reading relies on the same order as writing.
  archive.ExchangeBoolAsInt(IsOpen);
  archive.ExchangeBoolAsInt(PlayerCanOpen);
  archive.ExchangeBoolAsInt(EnemyCanOpen);
  archive.Exchange(EndPosRel, OpenTime);
  for (VWeakPtr<VaelDoor>& door : m_LinkedDoors)
    archive.ExchangeReference(door);
  archive.ExchangeBoolAsInt(Enabled);
  archive.Exchange(m_DoorType);
  ExchangeCurve(archive, m_MoveCurve);
  archive.Exchange(SoundEventNamePrefix);
  archive.ExchangeBoolAsInt(AffectParentTriggers);
}

void VaelDoor::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VaelBaseEntity::OnVariableValueChanged(variable, text);
  // The variable list has no member for the curve, so its text is parsed here.
  if (std::string_view(variable->GetName()) == "MoveCurve")
    m_MoveCurve = ParseCurve(text);
}

void VaelDoor::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  // There is no opener in this message, so a swinging door keeps the direction it had last.
  if (id == VAEL_MSG_TRIGGER && paramB != 0)
    Toggle(nullptr);
  else if (id == VAEL_MSG_LIST_LINKS)
  {
    auto& links = *reinterpret_cast<std::vector<ObjectLink>*>(paramA);
    // The index is the slot in m_LinkedDoors that is filled or cleared when the link is made or
    // cut.
    links.push_back({.name = "ParentDoor", .id = "ParentDoor", .type = 0, .index = 0});
    links.push_back({.name = "ChildDoor", .id = "ChildDoor", .type = 1, .index = 1});
  }
  else if (id == VAEL_MSG_MAY_LINK)
  {
    auto* link = reinterpret_cast<ObjectLink*>(paramA);
    link->isAllowed = VCast<VaelDoor>(link->target);
  }
  else if (id == VAEL_MSG_LINKED || id == VAEL_MSG_UNLINKED)
  {
    const auto* link = reinterpret_cast<const ObjectLink*>(paramA);
    m_LinkedDoors[link->index] = id == VAEL_MSG_LINKED ? VCast<VaelDoor>(link->target) : nullptr;
  }
  else if (id == VAEL_MSG_SAVE_STATE)
    ExchangeState();
  else if (id == VAEL_MSG_LOAD_STATE)
    RestoreState();
  VaelBaseEntity::MessageFunction(id, paramA, paramB);
}

// Saves or loads the state. A moving door is saved in the state that it is moving to.
void VaelDoor::ExchangeState()
{
  // StepTimer changes IsOpen only at the end of a motion. An opening door therefore gives 1 while
  // IsOpen is still false, and a closing one gives 0 while IsOpen is still true.
  int32_t isOpen = m_State == DoorState::Opening || (IsOpen && m_State != DoorState::Closing);
  int32_t isEnabled = Enabled;
  SaveGameExchangeInt(isOpen);
  SaveGameExchangeInt(isEnabled);
  // Saving leaves IsOpen alone, so that a moving door isn't declared to have arrived; only loading
  // takes over the target state.
  IsOpen = GetSaveStream()->IsWriting() ? IsOpen : isOpen != 0;
  Enabled = isEnabled != 0;
}

// The saved rotation, which has been restored already, tells to which side a swinging door was opened. The door reaches
// its end position in the next frame, without a sound. Linked doors restore their own state.
void VaelDoor::RestoreState()
{
  ExchangeState();
  // The sign of the dot product tells the side. With a start yaw of 0, EndPosRel 90/0/0 and a
  // restored yaw of -90, it is -8100, so the offset becomes -90/0/0.
  if (m_DoorType == DOOR_ROTATING && IsOpen)
    m_OpeningOffset = (GetOrientation() - m_StartOrientation).Dot(EndPosRel) < 0.0f ? -EndPosRel : EndPosRel;
  // With the timer at its end and the state still a moving one, the next StepTimer settles on Open
  // or Closed.
  m_MotionTimer = IsOpen ? OpenTime : 0.0f;
  // Puts the body where the restored door is, because ThinkFunction works out the remaining way
  // from the door's position.
  if (m_Body)
    m_Body->SetPosition(GetPosition());
  m_State = IsOpen ? DoorState::Opening : DoorState::Closing;
}

// Updates displays and triggers, because they may be loaded after the door.
void VaelDoor::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // A door without a zone reacts to every loaded zone, others only to their own. Setting the same
  // value again still updates displays and triggers.
  if (!GetParentZone() || GetParentZone() == static_cast<ObjectCallbackData*>(data)->m_Object)
    SetEnabled(Enabled);
}

// Use

void VaelDoor::Open(bool force, const hkvVec3* opener)
{
  if (!Enabled && !force)
    return;
  // A door that is already open would jump to the other side.
  if (m_DoorType == DOOR_ROTATING && opener && m_MotionTimer == 0.0f)
    SwingAwayFrom(*opener);
  // A door that turns round while closing makes no new sound.
  if (m_State == DoorState::Closed)
    PlayMoveSound("_open");
  // Must be set before the linked doors are called, because a door that links back would otherwise
  // call this one again without end. If the door was open already, the next StepTimer returns it
  // to Open.
  m_State = DoorState::Opening;
  for (const VWeakPtr<VaelDoor>& door : m_LinkedDoors)
  {
    if (door && door->m_State != DoorState::Opening)
      door->Open(force, opener);
  }
}

void VaelDoor::Close(bool force)
{
  if (!Enabled && !force)
    return;
  if (m_State == DoorState::Open)
    PlayMoveSound("_close");
  // Set before the loop for the same reason as in Open. The timer keeps its value, so a door that
  // has opened for 0.4 seconds needs 0.4 seconds to close.
  m_State = DoorState::Closing;
  for (const VWeakPtr<VaelDoor>& door : m_LinkedDoors)
  {
    if (door && door->m_State != DoorState::Closing)
      door->Close(force);
  }
}

void VaelDoor::Toggle(const hkvVec3* opener)
{
  // A moving door reverses: a closing one opens again and an opening one closes.
  if (m_State == DoorState::Closed || m_State == DoorState::Closing)
    Open(false, opener);
  else
    Close(false);
  FireTriggerTargets(m_Source);
}

// Chooses the direction in which the door swings away from the opener.
void VaelDoor::SwingAwayFrom(const hkvVec3& opener)
{
  hkvAlignedBBox box;
  // Without collision bounds, the door keeps its last direction.
  if (!GetCollisionBoundingBox(box, false))
    return;
  const hkvVec3 center = box.GetCenter();
  // Turned by the closed yaw, this is the direction from the door's origin to the middle of its
  // leaf. The height is dropped, since the swing is judged around the up axis.
  const hkvVec3 middle = RotateAroundUpAxis({center.x, center.y, 0.0f}, m_StartOrientation.x);
  const hkvVec3 toOpener = opener - GetPosition();
  // Compares where the leaf would point after each swing and takes the one with the larger angle
  // to the opener. If swinging forwards leads straight to the opener, that angle is 0 and the
  // other is larger, so the offset is negated. At equal angles, it is -EndPosRel.
  const float forwards = RotateAroundUpAxis(middle, EndPosRel.x).GetAngleBetween(toOpener);
  const float backwards = RotateAroundUpAxis(middle, -EndPosRel.x).GetAngleBetween(toOpener);
  m_OpeningOffset = forwards > backwards ? EndPosRel : -EndPosRel;
}

void VaelDoor::PlayMoveSound(const char* ending) const
{
  PlaySoundEvent(GetBoundingBox().GetCenter(), (SoundEventNamePrefix + ending).View());
}

// Enabling

void VaelDoor::SetEnabled(bool enabled)
{
  // Set before the loop, so that doors that link back find no difference and the calls end.
  Enabled = enabled;
  for (const VWeakPtr<VaelDoor>& door : m_LinkedDoors)
  {
    if (door && door->Enabled != enabled)
      door->SetEnabled(enabled);
  }
  SwitchDisplay(*this, enabled);
  // Compares the exact type, so a parent of a derived class, such as another door, is left alone.
  if (VisObject3D_cl* parent = GetParent(); parent && parent->GetTypeId() == &VisBaseEntity_cl::s_Type)
    SwitchDisplay(*parent, enabled);
  if (AffectParentTriggers)
    SwitchLinkedTriggers(enabled);
}

void VaelDoor::SwitchLinkedTriggers(bool enabled)
{
  // Triggers are found backwards along their links: from the door's target components to the
  // sources linked to them, and from there to the owners. Owners that aren't a VaelTrigger are
  // skipped.
  for (IVObjectComponent* component : GetComponents())
  {
    const auto* target = VCast<VisTriggerTargetComponent_cl>(component);
    if (!target)
      continue;
    for (const VisTriggerSourceComponent_cl* source : target->GetSources())
    {
      auto* trigger = VCast<VaelTrigger>(source->GetOwner());
      if (!trigger)
        continue;
      trigger->VaelTriggerEnabled = enabled;
      trigger->SetDisplayState(enabled);
    }
  }
}

// Motion

void VaelDoor::ThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "\tVaelDoor");
  const VProfilingScope profiling(element);
  // Judged before the timer is stepped. A door told to open thus uncovers its portals before it
  // moves, and a door that has just closed covers them one frame later.
  const bool hidesRoom =
      m_State == DoorState::Closed && GetVisibleBitmask() != 0 && GetOpacity() >= 1.0f && !HasGlass();
  // CoverPortals goes through all portals of the scene, so it runs only when the result changes.
  if (std::exchange(m_HidesRoom, hidesRoom) != hidesRoom)
    CoverPortals();
  if (!m_Body)
    return;
  StepTimer(Vision::GetTimer()->GetTimeDifference());
  // The way to go is the target minus the actual pose, so a remainder from the last frame is made
  // up for. If the target is 50 units from the start and the door has reached 40, it moves by 10.
  const hkvVec3 offset = m_OpeningOffset * GetProgress();
  if (m_DoorType == DOOR_MOVING)
    m_Body->IncMotionDelta(m_StartPosition + offset - GetPosition());
  else
    SetRotationDelta(m_StartOrientation + offset - GetOrientation());
}

void VaelDoor::StepTimer(float seconds)
{
  if (m_State == DoorState::Opening)
  {
    // Stops exactly at OpenTime. If OpenTime is 0, the door is open after a single step.
    m_MotionTimer = std::min(m_MotionTimer + seconds, OpenTime);
    if (m_MotionTimer < OpenTime)
      return;
    m_State = DoorState::Open;
    IsOpen = true;
  }
  else if (m_State == DoorState::Closing)
  {
    // Stops at exactly 0, which Open compares with before it lets a swinging door choose a new
    // side.
    m_MotionTimer = std::max(m_MotionTimer - seconds, 0.0f);
    if (m_MotionTimer > 0.0f)
      return;
    m_State = DoorState::Closed;
    IsOpen = false;
  }
}

bool VaelDoor::HasGlass() const
{
  return GetMesh() && std::ranges::any_of(GetMesh()->GetSurfaces(),
                                          [](const auto& surface) { return surface->m_State.transparency != 0; });
}

// Tells the renderer which portals are covered by closed doors, so that it can skip the room behind. Two linked doors
// can cover an opening together.
void VaelDoor::CoverPortals() const
{
  constexpr float kGap = 5.0f;  // distance between door and frame
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  if (!scene)
    return;
  hkvAlignedBBox box = m_ClosedBox;
  bool hidesRoom = m_HidesRoom;
  for (const VWeakPtr<VaelDoor>& door : m_LinkedDoors)
  {
    if (!door)
      continue;
    // Uses the boxes of the closed doors, because an open leaf no longer spans the opening, and
    // its portal must still be found to be uncovered.
    box.ExpandToInclude(door->m_ClosedBox);
    // One leaf that doesn't hide the room is enough to leave the shared portal uncovered.
    hidesRoom &= door->m_HidesRoom;
  }
  box.AddBoundary(kGap);
  // A portal belongs to the door only if all its corners lie in the widened box; others keep their
  // state.
  for (const std::unique_ptr<VisPortal_cl>& portal : scene->GetPortals())
    if (std::ranges::all_of(portal->m_Vertices, [&](const hkvVec3& corner) { return box.Contains(corner); }))
      portal->m_IsCovered = hidesRoom;
}

float VaelDoor::GetProgress() const
{
  const float endProgress = IsOpen ? 1.0f : 0.0f;  // used if the opening time is 0
  // With an OpenTime of 2, a timer of 0.5 gives 0.25. The test also avoids a division by 0.
  const float progress = OpenTime > 0.0f ? std::clamp(m_MotionTimer / OpenTime, 0.0f, 1.0f) : endProgress;
  // The curve's value isn't clamped here, so a curve that rises above 1 carries the door past its
  // end position.
  return m_MoveCurve && m_MoveCurve->HasPoints() ? m_MoveCurve->GetValue(progress) : progress;
}
