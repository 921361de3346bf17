#pragma once

// Registers the console records of all subsystems in a fixed order. Call it once, after the application is initialised
// and before the game object is created.
void RegisterConsoleRecords();
