#include "tests/Drive/DriveConsole.h"

#include "Engine/Scene/Camera.h"
#include "Game/App/FreeCamera.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugPrimitiveManager.h"
#include "Game/World/ZoneSceneManager.h"

namespace
{
// So that scripts can look at debug shapes while no part of the game draws any.
void DrawSampleShapes(const ConsoleArgs& args)
{
  const float seconds = args.GetFloat(1);
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  shapes.AddAxes(hkvMat3(), {300, 0, 0}, seconds);
  shapes.AddSphere({400, 150, 0}, 60, {240, 208, 140}, seconds);
  shapes.AddObjectAABB({400, -150, 0}, {50, 50, 50}, {134, 184, 120}, false, seconds);
  shapes.AddArrow({400, -80, 100}, {400, 80, 100}, {214, 96, 90}, seconds);
  shapes.AddText("sample shapes", {255, 255, 255}, seconds, {400, 0, 130});
}

// Pictures need not wait for the streaming.
void PlaceCamera(const ConsoleArgs& args)
{
  ZoneSceneManager& manager = *ZoneSceneManager::Get();
  const hkvVec3 position(args.GetFloat(1), args.GetFloat(2), args.GetFloat(3));
  TeleportFreeCamera(position);
  if (VisMouseCamera_cl* camera = GetFreeCamera())
    camera->SetOrientation({args.GetFloat(4), args.GetFloat(5), 0.0f});
  manager.EnterZone(manager.FindZoneAtPosition(position));
  manager.ReloadZones();
}

constexpr struct
{
  const char* name;
  void (*run)(const ConsoleArgs& args);
  const char* helpText;
} kSceneCommands[] = {
    {"drive_camera", PlaceCamera,
     "X Y Z YAW PITCH: put the free camera there, with its zone and the neighbours loaded"},
};
}

void RegisterDriveConsole()
{
  new ConsoleCommand("drive_shapes", "SECONDS: draw some debug shapes", DrawSampleShapes);
  for (const auto& command : kSceneCommands)
  {
    new ConsoleCommand(command.name, command.helpText, [run = command.run](const ConsoleArgs& args) {
      if (ZoneSceneManager::Get())
        run(args);
      else
        ConsolePrint("%s: there is no scene; the first frame loads it", args.GetString(0));
    });
  }
}
