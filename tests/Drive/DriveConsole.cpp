/*
 * Gives scripts console commands to place the camera and the avatar, inspect and change objects
 * and zones, and save, load or compare the state of the game. Each command is a free function that
 * gets its ConsoleArgs, in which argument 0 is the command's own name and the parameters begin at
 * 1. RegisterDriveConsole binds these functions to their names. Those that also work without a
 * scene become plain ConsoleCommands, while those in kSceneCommands become SceneCommands, whose
 * Execute turns them away as long as there is no ZoneSceneManager. The functions in that table
 * therefore use the manager without a check of their own.
 */
#include "tests/Drive/DriveConsole.h"

#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Gui/Context.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/AIUtil.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Effects/Visions/BaseVision.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/WordWatch.h"
#include "tests/Support/SoundRecording.h"
#include "tests/Support/WorldDescription.h"

#include <cmath>
#include <csignal>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <sstream>

#include <malloc.h>

namespace
{
// Draws some shapes, so that scripts can test them without a part of the game that draws any.
void DrawSampleShapes(const ConsoleArgs& args)
{
  const float seconds = args.GetFloat(1);
  // The shapes stand 300 to 400 units from the origin along the x axis, so a free camera at the
  // origin with yaw 0 looks towards them.
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  shapes.AddAxes(hkvMat3(), {300, 0, 0}, seconds);
  shapes.AddSphere({400, 150, 0}, 60, {240, 208, 140}, seconds);
  shapes.AddObjectAABB({400, -150, 0}, {50, 50, 50}, {134, 184, 120}, false, seconds);
  shapes.AddArrow({400, -80, 100}, {400, 80, 100}, {214, 96, 90}, seconds);
  shapes.AddText("sample shapes", {255, 255, 255}, seconds, {400, 0, 130});
}

void SkipLoadingScreenFade()
{
  // The loop ends with the first match, so the list of dialogs isn't read any further after one of
  // them has been closed.
  for (VDialog* dialog : GetVaelApp()->GetGUIContext()->GetDialogs())
    if (dialog->GetFileName().Contains("LoadingScreen"))
      return dialog->Close();
}

// Places the free camera, and loads the zone and its neighbours. The next picture does not have to wait for streaming,
// the loading screen or a change of colour grading.
void LookFrom(const hkvVec3& position, float yaw, float pitch)
{
  SkipLoadingScreenFade();
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  PlaceFreeCamera(position, {yaw, pitch, 0.0f});
  // The zone is looked up from the new position and entered before the reload, so that the reload
  // and the grading below start from the camera's zone and not from the one where the avatar is.
  manager.EnterZone(manager.FindZoneAtPosition(position));
  manager.ReloadZones();
  ZoneSceneManager::ApplyGradingTexture(&manager, manager.GetGradingTexture().AsChar(), 0.0f);
}

void PlaceCamera(const ConsoleArgs& args)
{
  LookFrom({args.GetFloat(1), args.GetFloat(2), args.GetFloat(3)}, args.GetFloat(4), args.GetFloat(5));
}

// Places the free camera in front of an object, or closer if there is a wall. The loaded zones are still those around
// the avatar, so the guards don't react.
void PlaceCameraBefore(const ConsoleArgs& args)
{
  constexpr float kHeight = 150.0f, kPitch = 8.0f, kDistanceToWall = 20.0f;
  constexpr uint32_t kWallMask = 0x1EFFFE;
  // The cast also gives null for an object that has no position in the scene, so that case gets
  // the same message as an unknown name.
  const auto* object = VCast<VisObject3D_cl>(ResolveObjectReference(args.GetString(1)));
  if (!object)
    return ConsolePrint("%s: there is no %s", args.GetString(0), args.GetString(1));
  const hkvVec3 face = object->GetPosition() + hkvVec3(0.0f, 0.0f, kHeight);
  // An angle of 0 is straight before the object, and other angles go around it at the same height.
  const hkvVec3 offset = RotateAroundUpAxis(object->GetDirection(), args.GetFloat(2));
  hkvVec3 end;
  // The trace is longer than the wanted distance by the gap that is kept to a wall. For a distance
  // of 200 it is 220 long: with a free way the camera stands at 200, and with a wall at 100 it
  // stands at 80.
  AITraceLine(face, face + offset * (args.GetFloat(3) + kDistanceToWall), &end, kWallMask);
  SkipLoadingScreenFade();
  // The yaw looks back along the offset to the face. For an offset of (0, 1), atan2(-1, 0) gives
  // -90 degrees.
  PlaceFreeCamera(end - offset * kDistanceToWall, {std::atan2(-offset.y, -offset.x) * kDegreesPerRadian, kPitch, 0.0f});
}

// Prints the playing events, and on which side the last frame's mix is louder.
void PrintSounds(const ConsoleArgs&)
{
  VString events;
  for (const VString& path : VSoundManager::GlobalManager().GetPlayingEvents())
    events += " " + path;
  SoundRecording mix;
  mix.AddLastMix();
  // Positive balance is louder on the left. Up to 3 either way still counts as the centre, so 4 is
  // left, -4 is right and 2 is centre.
  const char* side = mix.GetBalance() > 3 ? "left" : mix.GetBalance() < -3 ? "right" : "centre";
  // Below -80 dB the side is replaced by "silent", because the balance of such a faint mix tells
  // nothing.
  ConsolePrint("playing:%s; %s (%.0f dB)", events.AsChar(), mix.GetLevel() < -80 ? "silent" : side, mix.GetLevel());
}

void PrintMode(const ConsoleArgs& args)
{
  if (args.GetCount() > 1)
    GetGameModeManager()->SwitchMode(static_cast<GameModeIndex>(args.GetInt(1)));
  // Read only after a switch was asked for, so the output refers to the state after it. There may
  // be no mode at all, which prints "none".
  const GameMode* mode = GetCurrentGameMode();
  ConsolePrint("mode %s", mode ? mode->GetTypeId()->GetClassName() : "none");
}

// Prints the memory of the whole process. The C library keeps some freed memory for later use.
void PrintMemory(const ConsoleArgs& args)
{
  // The fields of mallinfo2 are size_t, so they don't overflow at 2 GB as the int fields of
  // mallinfo do.
  const struct mallinfo2 info = mallinfo2();
  VString resources;
  for (const IVResourceManager* manager : IVResourceManager::GetManagers())
    for (int i = 0; args.GetCount() > 1 && i < manager->GetResourceCount(); ++i)
      ConsolePrint("%s: %s", manager->GetName(), manager->GetResourceByIndex(i)->GetFilename().AsChar());
  for (const IVResourceManager* manager : IVResourceManager::GetManagers())
    resources += FormatString(", %i %s", manager->GetResourceCount(), manager->GetName());
  // Large blocks that the C library maps separately are only in hblkhd, not in uordblks, so the
  // memory in use is the sum of both.
  ConsolePrint("memory in use: %zu kb, kept for later: %zu kb, %i entities%s", (info.uordblks + info.hblkhd) / 1024,
               info.fordblks / 1024, VisElementManager_cl::GetElementCount(), resources.AsChar());
}

// Changes the scene in the next frame, like the list of levels or the way back to the title.
void ChangeScene(const ConsoleArgs& args)
{
  const bool isTitle = args.GetCount() < 2;
  GetVaelApp()->RequestScene(isTitle ? VaelApp::kNoScene : args.GetString(1),
                             isTitle ? kGameMode_MainMenu : kGameMode_Play);
}

// Walking

// Moves the avatar in one straight step, which the stage portals detect in the next frame.
void StepTo(const ConsoleArgs& args)
{
  Avatar* avatar = VaelGame::Get()->m_Avatar;
  // SceneCommand only makes sure that there is a scene, so the avatar has to be checked here.
  if (!avatar)
    return ConsolePrint("%s: nobody is there to walk", args.GetString(0));
  avatar->TeleportTo({args.GetFloat(1), args.GetFloat(2), args.GetFloat(3)}, false, false);
}

// Collects pointers only, so that callers can use range loops and algorithms on zones that the
// manager offers by index. The zones themselves are not copied.
std::vector<ZoneResource*> GetZones()
{
  std::vector<ZoneResource*> zones;
  for (int i = 0; i < ZoneSceneManager::Get()->GetZoneCount(); ++i)
    zones.push_back(ZoneSceneManager::Get()->GetZoneAt(i));
  return zones;
}

// Brings the zones to the state that they would have after some seconds, without drawing.
void LetZonesSettle(const ConsoleArgs&)
{
  constexpr float kLongEnough = 60.0f;  // seconds
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  const std::vector<ZoneResource*> zones = GetZones();
  // Moving the last use 60 seconds into the past has the same effect as waiting that long: zones
  // that are no longer needed become old enough to go.
  for (ZoneResource* zone : zones)
    zone->m_LastUseTime -= kLongEnough;
  // Finishing the held tasks completes loads in the background, and the update then takes up their
  // results and may start new ones, so one round is often not enough. The first round must always
  // run, because only an update notices the changed times.
  do
  {
    Vision::GetThreadManager()->RunHeldTasks();
    manager.UpdateStreaming();
  } while (std::ranges::any_of(zones, [](const ZoneResource* zone) {
    // A zone that is still active or loading in the background can change in the next round, so
    // the loop goes on until there is none.
    return IsZoneActive(zone) || zone->m_StreamingState == ZoneResource::StreamingState::Background;
  }));

  VString names;
  for (const ZoneResource* zone : zones)
    names += zone->IsFullyLoaded() ? " " + zone->GetZoneName() : VString();
  ConsolePrint("in %s, loaded:%s.", manager.GetCurrentZone()->GetZoneName().AsChar(), names.AsChar());
}

void ChangeZoneSet(const ConsoleArgs& args)
{
  ZoneSceneManager::Get()->ChangeZoneSet(args.GetString(1), args.GetString(2));
}

// Objects

void PrintObject(const ConsoleArgs& args)
{
  const VisTypedEngineObject_cl* object = ResolveObjectReference(args.GetString(1));
  // The temporary strings live until the call has ended, so the pointers from AsChar are valid
  // while it prints.
  ConsolePrint("%s", object ? DescribeObject(*object).AsChar() : FormatString("no %s", args.GetString(1)).AsChar());
}

void SetVariable(const ConsoleArgs& args)
{
  VisTypedEngineObject_cl* object = ResolveObjectReference(args.GetString(1));
  // An unknown object and a variable that refuses the value share one message. Success prints
  // nothing.
  if (!object || !object->SetVariable(args.GetString(2), args.GetString(3)))
    ConsolePrint("%s: that can't be set", args.GetString(0));
}

void SpawnEntity(const ConsoleArgs& args)
{
  const hkvVec3 position(args.GetFloat(4), args.GetFloat(5), args.GetFloat(6));
  VisBaseEntity_cl* entity = VaelGame::Get()->SpawnEntity(args.GetString(2), args.GetString(3), position);
  if (!entity)
    return ConsolePrint("%s: that can't be created", args.GetString(0));
  // SpawnEntity gets neither the key nor the yaw, so whatever runs during the spawn doesn't see
  // them yet.
  entity->SetObjectKey(args.GetString(1));
  entity->SetOrientation({args.GetFloat(7), 0.0f, 0.0f});
}

void UseDoor(const ConsoleArgs& args)
{
  auto* door = VCast<VaelDoor>(ResolveObjectReference(args.GetString(1)));
  if (!door)
    return ConsolePrint("%s: there is no such door", args.GetString(0));
  const hkvVec3 opener(args.GetFloat(2), args.GetFloat(3), args.GetFloat(4));
  // A count above 4 means that all three coordinates were given: name, door, X, Y and Z make 5.
  // With fewer, the door gets no opener and acts as if a switch had moved it.
  door->Toggle(args.GetCount() > 4 ? &opener : nullptr);
}

void RemoveObject(const ConsoleArgs& args)
{
  // A missing object is passed over without a message.
  if (VisTypedEngineObject_cl* object = ResolveObjectReference(args.GetString(1)))
    object->DisposeObject();
}

// The whole state

// Loads the other zones for a moment, because the objects that they remember are a part of the world, too.
VString DescribeEverything()
{
  // Taken before any other zone is loaded, so this part shows the scene as it is now.
  VString text = DescribeWorld();
  for (ZoneResource* zone : GetZones())
  {
    // The objects of loaded zones belong to the description above, and unloading such a zone below
    // would change the scene that is being described.
    if (zone->IsFullyLoaded())
      continue;
    zone->Reload();
    // The text must be made between the reload and the unload, while the zone's objects are there.
    // The heading tells them from objects in loaded zones.
    text += "away in " + zone->GetZoneName() + "\n" + DescribeObjects(zone->GetContent());
    zone->GetContent().Unload();
  }
  return text;
}

std::filesystem::path GetStateFile(const ConsoleArgs& args)
{
  // Writing and comparing both get their path here, so the same NAME leads to the same file.
  return std::filesystem::path(GetUserFolder().AsChar()) / args.GetString(1);
}

void RememberState(const ConsoleArgs& args)
{
  // The stream is a temporary, so the file is closed at the end of this statement and a
  // drive_compare later in the same console line can read all of it.
  std::ofstream(GetStateFile(args)) << DescribeEverything().View();
}

void CompareState(const ConsoleArgs& args)
{
  std::ifstream remembered(GetStateFile(args));
  std::istringstream present(DescribeEverything().AsChar());
  // Goes on until both texts have ended, so a text that merely stops early is noticed, too. If one
  // has "a", "b" and the other only "a", the second round compares "b" with an empty line. A file
  // that can't be opened reads as empty and differs at the first line.
  while (remembered || present)
  {
    std::string was, is;
    std::getline(remembered, was);
    std::getline(present, is);
    if (was != is)
      return ConsolePrint("the state differs from %s:\nwas %s\nis  %s", args.GetString(1), was.c_str(), is.c_str());
  }
  // Driver::SaveAndLoad expects exactly these words with the name "now", so they can't be changed
  // here alone.
  ConsolePrint("the state is exactly %s", args.GetString(1));
}

// Saved games, without a frame

void Save(const ConsoleArgs& args)
{
  ConsolePrint(VaelGame::Get()->GetSaves().SaveToSlot(args.GetInt(1)) ? "saved" : "the save has failed");
}

void ListSaves(const ConsoleArgs& /*args*/)
{
  for (const auto& [slot, info] : VaelGame::Get()->GetSaves().GetSaveSlots())
    ConsolePrint("slot %i: %s after %.0f s", slot, info.stageTextId.AsChar(), info.playTime);
}

void Load(const ConsoleArgs& args)
{
  // The scene changes at once and not in the next frame, so the commands that follow in the same
  // console line already meet the loaded game. If loading fails, the present scene stays.
  if (VaelGame::Get()->GetSaves().LoadGame(args.GetInt(1)))
    GetVaelApp()->PerformSceneChange();
}

// Lets the kernel kill the process after a time in which it does nothing but save.
void DieWhileSaving(const ConsoleArgs& args)
{
  SaveGames& saves = VaelGame::Get()->GetSaves();
  const int slot = args.GetInt(1);
  // The trial saves go to the next slot, so the slot under test is first written when the timer is
  // already running.
  saves.SaveToSlot(slot + 1);  // the first save is slower, so it is not counted
  const double start = VGetClock();
  saves.SaveToSlot(slot + 1);
  // If a save takes 0.02 s and the share is 0.5, this gives 10000001 ns. The added 1 matters for a
  // share of 0, because a delay of zero would disarm the timer instead of firing it.
  const auto nanoseconds = static_cast<long>((VGetClock() - start) * args.GetFloat(2) * 1e9) + 1;

  sigevent event{};
  event.sigev_notify = SIGEV_SIGNAL;
  // SIGKILL can't be caught, so no handler and no destructor gets to finish or tidy up the file
  // that is being written.
  event.sigev_signo = SIGKILL;
  // The empty first part makes the timer fire only once. The nanoseconds must stay below one
  // second, so 1500000001 is split into 1 s and 500000001 ns.
  const itimerspec delay{{}, {nanoseconds / 1000000000, nanoseconds % 1000000000}};
  timer_t timer{};
  if (timer_create(CLOCK_MONOTONIC, &event, &timer) != 0 || timer_settime(timer, 0, &delay, nullptr) != 0)
    return ConsolePrint("%s: there is no timer", args.GetString(0));
  // Saves without a pause, so that the signal arrives during a save. A share above 1 hits a later
  // round. The loop itself only ends if a save fails.
  while (saves.SaveToSlot(slot))
  {}
}

void ShowLayer(const ConsoleArgs& args)
{
  VaelStageState* stage = GetStageTable().GetStage(args.GetString(1));
  if (!stage)
    return ConsolePrint("%s: there is no stage '%s'", args.GetString(0), args.GetString(1));
  stage->SetChildLayer(args.GetString(2));
  stage->ApplyLayer();
}

// Shows one vision instead of all others. The view distance of vampiric vision is that of the avatar's skills.
void ShowVision(const ConsoleArgs& args)
{
  // Comes before the class is looked up, so a missing or unknown class leaves all visions off.
  RemoveAllVisions();
  const VType* type = Vision::FindType(args.GetString(1));
  // FindType knows classes of every kind, so the check keeps AddVision from getting one that is no
  // vision.
  if (type && type->IsDerivedFrom(BaseVision::s_Type))
    AddVision(*type);
}

// A function in this table can count on a scene but not on an avatar, so one that needs him must
// check for him itself or be registered as an AvatarCommand.
constexpr struct
{
  const char* name;
  void (*run)(const ConsoleArgs& args);
  const char* helpText;
} kSceneCommands[] = {
    {"drive_camera", PlaceCamera,
     "X Y Z YAW PITCH: put the free camera there, with its zone and the neighbours loaded"},
    {"drive_portrait", PlaceCameraBefore, "OBJECT ANGLE DISTANCE: put the free camera there, before the object's face"},
    {"drive_step", StepTo, "X Y Z: put the avatar there as if he had walked in a straight line"},
    {"drive_settle", LetZonesSettle, "let zones come and go until nothing changes any more, and list the loaded ones"},
    {"drive_zoneset", ChangeZoneSet, "SOURCE TARGET: give the stages another zone set"},
    {"drive_layer", ShowLayer, "STAGE LAYER: show that child layer of the stage"},
    {"drive_show", PrintObject, "OBJECT: print its state"},
    {"drive_set", SetVariable, "OBJECT VARIABLE VALUE: set one of its variables"},
    {"drive_spawn", SpawnEntity, "KEY CLASS MODEL X Y Z YAW: create an entity"},
    {"drive_door", UseDoor, "DOOR [X Y Z]: open or close it, as somebody who stands there or as a switch"},
    {"drive_remove", RemoveObject, "OBJECT: take it out of the scene for good"},
    {"drive_vision", ShowVision, "[CLASS]: turn on that vision and no other; without a class turn them off"},
    {"drive_remember", RememberState, "NAME: describe the whole scene in that file of the user folder"},
    {"drive_compare", CompareState, "NAME: tell whether the scene is as it was remembered"},
    {"drive_save", Save, "SLOT: save the game now"},
    {"drive_saves", ListSaves, "list the saved games"},
    {"drive_die_saving", DieWhileSaving, "SLOT SHARE: get killed after that share of the time that a save takes"},
};
}

void SceneCommand::Execute(const ConsoleArgs& args)
{
  // Checked at each call and not at registration, because the commands outlive the scenes, which
  // come and go.
  if (!ZoneSceneManager::Get())
    return ConsolePrint("%s: there is no scene; the first frame loads it", args.GetString(0));
  ConsoleCommand::Execute(args);
}

void AvatarCommand::Execute(const ConsoleArgs& args)
{
  // Without a scene this check is passed over, so that SceneCommand::Execute below reports the
  // missing scene, which is the real reason.
  if (ZoneSceneManager::Get() && !VaelGame::Get()->m_Avatar)
    return ConsolePrint("%s: there is no avatar", args.GetString(0));
  SceneCommand::Execute(args);
}

void RegisterDriveConsole()
{
  RegisterHudCommands();
  RegisterWordCommands();
  // The commands are never deleted here and stay registered, so this function is meant to run
  // once; a second call would create them all again. Those made directly here must cope without a
  // scene, as at the title.
  new ConsoleCommand("drive_shapes", "SECONDS: draw some debug shapes", DrawSampleShapes);
  new ConsoleCommand("drive_mode", "[NUMBER]: print the class of the current game mode, or switch to another",
                     PrintMode);
  new ConsoleCommand(
      "drive_memory",
      "[names]: print how much memory the program has allocated, and how many things, or which, are loaded",
      PrintMemory);
  new ConsoleCommand("drive_scene", "[SCENE]: go to that scene, or to the title, in the next frame", ChangeScene);
  new ConsoleCommand("drive_load", "SLOT: load a saved game now, also without a scene", Load);
  new ConsoleCommand("drive_sounds", "print what is to be heard", PrintSounds);
  for (const auto& command : kSceneCommands)
    new SceneCommand(command.name, command.helpText, command.run);
}
