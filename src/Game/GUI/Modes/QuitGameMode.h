#pragma once

#include "Game/GUI/GameMode.h"

// The mode during shutdown. It makes sure that the previous mode is left properly and that nothing is updated any more.
class QuitGameMode : public GameMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override {}
  void Update() override {}
};
