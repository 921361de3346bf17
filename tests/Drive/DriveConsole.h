#pragma once

#include "Game/Console/ConsoleRecord.h"

// A command that needs a scene. Without one, for example at the title, it only tells so.
class SceneCommand : public ConsoleCommand
{
public:
  using ConsoleCommand::ConsoleCommand;
  void Execute(const ConsoleArgs& args) override;
};

// A command that needs a scene with an avatar
class AvatarCommand : public SceneCommand
{
public:
  using SceneCommand::SceneCommand;
  void Execute(const ConsoleArgs& args) override;
};

// Registers the console commands that only exist for scripts, such as "drive_camera". "help drive_" describes them.
void RegisterDriveConsole();
void RegisterHudCommands();
