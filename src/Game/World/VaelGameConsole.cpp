/*
 * Gives the developer console its commands for a running game: making objects, asking for a zone,
 * showing a text and setting condition flags. The two Register functions bind names to handlers,
 * which later receive the typed words, with the command itself at index 0. The handlers here check
 * those words and what they need from the scene, print a line if something is missing, and
 * otherwise hand the work to the game object or a manager.
 */
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

bool g_homoSuperior = false;
bool g_drawPhonemDebug = false;

namespace
{
hkvVec3 GetPlaceBeforeCamera()
{
  constexpr float kDistance = 300.0f;
  const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext();
  return context ? context->GetCamera()->GetPosition() + context->GetCamera()->GetDirection() * kDistance : hkvVec3();
}

void Spawn(const ConsoleArgs& args)
{
  VaelGame* game = VaelGame::Get();
  if (!game || args.GetCount() < 2)
    return ConsolePrint("usage: spawn <class> [<model>] [<x> <y> <z>]");
  const hkvVec3 place(args.GetFloat(3), args.GetFloat(4), args.GetFloat(5));
  // A typed place counts only if all three coordinates follow the class and the model. "spawn Lamp
  // x.model 10 20 30" has six words and uses them; "spawn Lamp 10 20 30" has five, so 10 is taken
  // as the model and the object goes before the camera.
  const VisBaseEntity_cl* entity =
      game->SpawnEntity(args.GetString(1), args.GetString(2), args.GetCount() > 5 ? place : GetPlaceBeforeCamera());
  if (entity)
    ConsolePrint("%s at %s", args.GetString(1), FormatVec3(entity->GetPosition()).AsChar());
  else
    ConsolePrint("No %s can be made.", args.GetString(1));
}

void PrintZone(const ConsoleArgs& args)
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  const VisObject3D_cl* object = FindObject3DByKey(args.GetString(1));
  // Without a key, a null object is fine and leads to the current zone. With a key, it means that
  // nothing was found, and the current zone would be a misleading answer.
  if (!manager || (args.GetCount() > 1 && !object))
    return ConsolePrint("There is no %s.", manager ? args.GetString(1) : "scene");
  const auto* zone = object ? static_cast<ZoneResource*>(object->GetParentZone()) : manager->GetCurrentZone();
  ConsolePrint("%s", zone ? zone->GetZoneName().AsChar() : "no zone");
}
}

void VaelGame::PdaCommand(const ConsoleArgs& args)
{
  if (!ZoneSceneManager::Get() || args.GetCount() < 2)
    return ConsolePrint("usage, in a level: pda <text id>");
  OpenPdaMode(args.GetString(1));
}

void RegisterGameConsole()
{
  RegisterZoneConsole();
  new ConsoleBoolVariable(g_homoSuperior, "g_homoSuperior", "the avatar takes no damage");
  new ConsoleBoolVariable(g_drawPhonemDebug, "g_drawPhonemDebug", "show phomen debug info on screen...");
  new ConsoleCommand("SetCubemap", "scenename", SetCubemapCommand);
  new ConsoleCommand("pda", "show a letter or note by its text id", VaelGame::PdaCommand);
  new ConsoleCommand("spawn", "make an object: its class, its model or \"\", and its place", Spawn);
  new ConsoleCommand("zone", "tell which zone an object belongs to; without its key, the current one", PrintZone);
}

// Condition flags

static ConditionFlags* FindConditions(std::string_view scope)
{
  // The globals are compared first, so their display name wins over a scope of the same name in
  // the manager.
  if (scope == GetGameGlobals()->GetDisplayName())
    return GetGameGlobals();
  return scope.empty() ? ConditionManager::GetSceneConditionManager() : ConditionManager::Find(scope);
}

static void SetCondition(const ConsoleArgs& args)
{
  ConditionFlags* conditions = FindConditions(args.GetString(2));
  // The pointer is also null for an unknown scope, which therefore gets the same usage line as a
  // missing flag.
  if (!conditions || args.GetCount() < 2)
    return ConsolePrint("usage: cm_set <flag> [<zone> or _global]");
  conditions->SetFlag(args.GetString(1));
}

void RegisterConditionConsole()
{
  new ConsoleCommand("cm_set", "set a condition flag of the scene, or of another scope by its name", SetCondition);
}
