#pragma once

#include "Game/GUI/GameMode.h"

// Entered when shutdown begins, so that the last mode is left properly and nothing updates any more.
class QuitGameMode : public GameMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override {}
  void Update() override {}
};
