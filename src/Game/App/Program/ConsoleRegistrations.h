#pragma once

// Registers the console records of all subsystems, in their fixed order. Once, after the application has been
// initialised and before the game object is made.
void RegisterConsoleRecords();
