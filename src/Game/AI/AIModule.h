#pragma once

#include <memory>

class AIBTLib;
class AISoundPropagationGraph;
class AIZoneMgr;

// The root of the guards' AI. It loads the definition files, owns what all guards share, and updates that once a frame.
// VaelGame calls it.
class AIModule
{
public:
  static void Init();  // called after the weapon definitions are loaded; a broken definition file ends the program
  static void DeInit();
  static void Update();  // updates the stimuli, then the zones
  static void RegisterConsoleCommands();
};
