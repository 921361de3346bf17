/*
 * Gives an invisible mesh a collision group that follows from its three flags, and lets it be
 * switched on and off. Loading a level, restoring a saved game and the registered setActive
 * callback all end in ApplyCollisionFilter or DisableCollision, which keep m_IsCollisionEnabled in
 * step. A blocker enters a shared list when it is constructed and leaves it when it is destroyed;
 * DebugDrawAll walks that list.
 */
#include "Game/Entities/Physics/VaelPhysicBlocker.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/Actor.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"

V_DEFINE_CLASS(VaelPhysicBlocker, VisStaticMeshInstance_cl, GameModule);
V_REGISTER_VARIABLES(VaelPhysicBlocker, VaelPhysicBlocker_BuildVarList, "Blocker");

static bool vaelPhysicBlocker_debug = false;

static std::list<VaelPhysicBlocker*>& GetAllBlockers()
{
  // Created on first use and never deleted, so the list exists for blockers that are built during
  // static initialisation or destroyed at exit.
  static auto& blockers = *new std::list<VaelPhysicBlocker*>;
  return blockers;
}

static void SetBlockerActive(VaelPhysicBlocker& blocker, bool active)
{
  if (active)
    blocker.ApplyCollisionFilter();
  else
    blocker.DisableCollision();
}

// The constant exists for the sake of its initialiser, which registers the kind during static
// initialisation.
static const bool s_IsBlockerKindRegistered = RegisterObjectKind<VaelPhysicBlocker>({.setActive = SetBlockerActive});

void RegisterVaelPhysicBlockerConsole()
{
  new ConsoleBoolVariable(vaelPhysicBlocker_debug, "vaelPhysicBlocker_debug",
                          "draw boxes around all VaelPhysicBlockers and show information about their various flags");
}

// Levels set the flags through these variables.
void VaelPhysicBlocker::VaelPhysicBlocker_BuildVarList(VARIABLE_LIST& list)
{
  VisStaticMeshInstance_BuildVarList(list);
  list.Add<&VaelPhysicBlocker::PhysicBlocker>("PhysicBlocker", "FALSE", "Stops characters and bodies");
  list.Add<&VaelPhysicBlocker::LineOfSightBlocker>("LineOfSightBlocker", "FALSE", "Blocks the line of sight");
  list.Add<&VaelPhysicBlocker::Coverable>("Coverable", "FALSE", "May be used as cover");
}

// Life

VaelPhysicBlocker::VaelPhysicBlocker() : m_PlaceInList(GetAllBlockers().insert(GetAllBlockers().end(), this)) {}

VaelPhysicBlocker::~VaelPhysicBlocker()
{
  // A list iterator stays valid while other blockers are added or removed, so no search is needed.
  GetAllBlockers().erase(m_PlaceInList);
}

void VaelPhysicBlocker::Serialize(VArchive& archive)
{
  VisStaticMeshInstance_cl::Serialize(archive);
  uint8_t version = 1;
  archive.Exchange(version, PhysicBlocker, LineOfSightBlocker, Coverable);
}

void VaelPhysicBlocker::OnLoaded()
{
  ApplyCollisionFilter();
  SetVisibleBitmask(0);
}

void VaelPhysicBlocker::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
  // The flags have been read by now, so the group is chosen from the restored values, and a
  // blocker that was saved while switched off is switched off again.
  if (id == VAEL_MSG_LOAD_STATE)
    SetBlockerActive(*this, m_IsCollisionEnabled);
  VisStaticMeshInstance_cl::MessageFunction(id, paramA, paramB);
}

void VaelPhysicBlocker::ExchangeState()
{
  // The values are passed without names, so saving and loading depend on this order.
  for (bool* flag : {&m_IsCollisionEnabled, &PhysicBlocker, &Coverable, &LineOfSightBlocker})
    SaveGameExchangeBool(*flag);
}

// Collision

int VaelPhysicBlocker::ChooseCollisionGroup() const
{
  // The eight combinations of the flags give eight different groups. With all flags off the offset
  // is 4 + 2 = 6, with only LineOfSightBlocker on it is 4 + 2 + 1 = 7, and with only PhysicBlocker
  // and Coverable on it is 0.
  return kCollisionGroup_FirstBlocker + (PhysicBlocker ? 0 : 4) + (Coverable ? 0 : 2) + (LineOfSightBlocker ? 1 : 0);
}

void VaelPhysicBlocker::ApplyCollisionFilter()
{
  m_IsCollisionEnabled = true;
  SetCollisionBitmask(0xFFFF);
  vPhysXModule* physics = vPhysXModule::Get();
  if (NxActor* actor = physics ? physics->GetStaticActor(*this) : nullptr)
    actor->SetGroup(ChooseCollisionGroup());
}

// Does nothing for a mesh without collision, because that has no physics actor.
void VaelPhysicBlocker::DisableCollision()
{
  m_IsCollisionEnabled = false;
  SetCollisionBitmask(0);
}

// Debugging

void VaelPhysicBlocker::DebugDrawAll()
{
  if (!vaelPhysicBlocker_debug)
    return;
  for (const VaelPhysicBlocker* blocker : GetAllBlockers())
  {
    // A disposed blocker stays in the list until its destructor runs.
    if (!blocker->IsDisposed())
      blocker->DebugDraw();
  }
}

void VaelPhysicBlocker::DebugDraw() const
{
  constexpr float kLineSpacing = 16.0f;
  const std::pair<const char*, bool> flags[] = {
      {"PhysicBlocker", PhysicBlocker}, {"LineOfSightBlocker", LineOfSightBlocker}, {"Coverable", Coverable}};
  GetDebugPrimitives().AddAABB(GetBoundingBox().m_vMin, GetBoundingBox().m_vMax, kDebugWhite);
  hkvVec3 position = GetBoundingBox().GetCenter();
  for (const auto& [name, isSet] : flags)
  {
    GetDebugPrimitives().AddText(FormatString("%s: %s", name, isSet ? "YES" : "NO"),
                                 isSet ? VColorRef(0, 255, 0) : VColorRef(255, 0, 0), 0.0f, position);
    position.z -= kLineSpacing;
  }
}
