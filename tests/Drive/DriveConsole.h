#pragma once

// Registers the console commands that only exist for scripts, such as "drive_camera". "help drive_" describes them.
void RegisterDriveConsole();
void RegisterHudCommands();
