/*
 * Provides console commands that spawn an entity and try out animations on it, and a switch that
 * prints its animation states. The commands share one weak pointer to the entity spawned last. It
 * can be of any class, so the animation commands go through GetTestCharacter, which checks the
 * type and explains a refusal. The class TestEntity adds the printing in each frame through the
 * engine's update callback. RegisterTestEntityConsole must run before the commands exist.
 */
#include "Game/Animations/TestEntity.h"

#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Game.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"

V_DEFINE_CLASS(TestEntity, GrannyEntity, GameModule);

namespace
{
VWeakPtr<VisBaseEntity_cl> g_TestEntity;  // the entity that was spawned last, of any class
bool g_PrintsAnimStates = false;

// Returns the test entity if it is a character. Otherwise prints a warning that the caller can't do the action, and
// returns null.
GrannyEntity* GetTestCharacter(const char* caller, const char* action)
{
  // The pointer is weak, so an entity that was deleted elsewhere reads as null and gives the same
  // warning as one that was never spawned.
  VisBaseEntity_cl* entity = g_TestEntity.Get();
  auto* character = VCast<GrannyEntity>(entity);
  if (!entity)
    DebugWarning("%s: a test-entity must be spawned prior via TE_SpawnTestEntity\n", caller);
  else if (!character)
    DebugWarning("%s: the test-entity is not of type GrannyEntity or derived (its type is %s), cannot %s\n", caller,
                 entity->GetTypeId()->GetClassName(), action);
  return character;
}

void SpawnTestEntity(const ConsoleArgs& args)
{
  constexpr float kDistance = 50.0f;
  // The count includes the command's own name at index 0, so two arguments make 3.
  if (args.GetCount() < 3)
    return DebugPrint("usage: %s <entity class name> <model file>\n", args.GetString(0));
  const VisRenderContext_cl* view = VisRenderContext_cl::GetMainContext();
  // Without a main render context there is no camera to start from, and a default position is
  // used.
  const hkvVec3 position =
      view ? view->GetCamera()->GetPosition() + view->GetCamera()->GetDirection() * kDistance : hkvVec3();
  VisBaseEntity_cl* entity = VisGame_cl::CreateEntity(args.GetString(1), position, args.GetString(2));
  if (!entity)
    return DebugWarning("%s: could not create entity '%s' with model '%s'\n", args.GetString(0), args.GetString(1),
                        args.GetString(2));
  // The old entity is removed only after the new one exists, so a mistyped class or model leaves
  // the current test entity in place.
  VisGame_cl::RemoveEntity(g_TestEntity.Get());
  g_TestEntity = entity;
}

void PlayTestAnimation(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
    return DebugPrint("usage: %s <anim name>\n", args.GetString(0));
  GrannyEntity* character = GetTestCharacter(args.GetString(0), "play back the desired animation");
  // Without a character GetTestCharacter has already printed the reason, so this warning is kept
  // for refused state paths.
  if (character && !character->RequestChangeToByPath(args.GetString(1)))
    DebugWarning("changing anim to '%s' failed\n", args.GetString(1));
}

void SetTestMoveType(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
  {
    DebugPrint("usage: %s <move type number>\n", args.GetString(0));
    return DebugPrint(
        "  move type number must be 0..2 for MOVE_NORMAL, MOVE_SNEAK, MOVE_CLIMB respectively (c. f. enum MOVETYPE in "
        "GrannyEntity)\n");
  }
  GrannyEntity* character = GetTestCharacter(args.GetString(0), "set the anim move type");
  if (!character)
    return;
  const int type = args.GetInt(1);
  // The number is typed by hand and must be checked before the cast, which would accept any value.
  if (type < MOVE_NORMAL || type > MOVE_CLIMB)
    return DebugWarning("anim move type must be 0..2\n");
  character->SetMoveType(static_cast<MOVETYPE>(type));
}

void PrintAnimStates()
{
  // Prints the entity spawned last, which need not be the object whose callback led here. The
  // printing itself needs a living TestEntity, since only that class calls this.
  if (const GrannyEntity* character = GetTestCharacter("TestEntity::OnHandleCallback", "deal with animations"))
    DebugPrint("TestEntity current anim: %s\nTestEntity source anim: %s\nTestEntity target anim: %s\n",
               character->GetCurrentStatePath().AsChar(), character->GetRootTransitionSourceName().AsChar(),
               character->GetRootTransitionTargetName().AsChar());
}
}

void RegisterTestEntityConsole()
{
  g_PrintsAnimStates = false;
  new ConsoleCommand("TE_SpawnTestEntity", "creates an entity of a class, with a model, in front of the camera",
                     SpawnTestEntity);
  new ConsoleCommand("TE_PlayAnim", "requests a state path on the test entity", PlayTestAnimation);
  new ConsoleCommand("TE_SetAnimMoveType", "sets the move type of the test entity", SetTestMoveType);
  new ConsoleBoolVariable(g_PrintsAnimStates, "te_printAnimStates",
                          "prints the states of the test entity in every frame");
}

TestEntity::TestEntity()
{
  Vision::Callbacks.OnPerFrameUpdate.RegisterCallback(this);
}

void TestEntity::InitFunction()
{
  // The base class comes first, so that its setup can't undo the two calls that follow.
  GrannyEntity::InitFunction();
  DetachCharacterController();
  SetFootIkEnabled(false);
}

void TestEntity::OnDispose()
{
  // Ends the updates before the base class disposes of the entity, so that no frame callback
  // reaches it half taken down.
  Vision::Callbacks.OnPerFrameUpdate.DeregisterCallback(this);
  GrannyEntity::OnDispose();
}

void TestEntity::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The base class gets each callback, whoever sent it. The sender is compared afterwards, because
  // the same handler may be registered with several callbacks.
  GrannyEntity::OnHandleCallback(data);
  if (data->m_pSender == &Vision::Callbacks.OnPerFrameUpdate && g_PrintsAnimStates)
    PrintAnimStates();
}
