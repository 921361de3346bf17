#pragma once

#include <memory>

class AIBTLib;
class AISoundPropagationGraph;
class AIZoneMgr;

// The root of the guards' AI: it loads the definition files, owns what all guards share, and updates it once a frame.
// The game object calls it.
class AIModule
{
public:
  static void Init();  // after the weapons' definitions; a broken definition file ends the program
  static void DeInit();
  static void Update();  // the stimuli, then the zones
  static void RegisterConsoleCommands();
};
