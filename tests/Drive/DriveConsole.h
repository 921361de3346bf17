#pragma once

// Console commands that only scripts have: "drive_camera" and its like. "help drive_" describes them.
void RegisterDriveConsole();
void RegisterHudCommands();
