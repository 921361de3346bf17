#pragma once

#include "Engine/Base/Color.h"
#include "Engine/Base/VString.h"

// Numbers for the game's designers, from "constants.xml". Read once; what the file lacks keeps the values below.
struct GameConstants
{
  void Load();

  struct Camera
  {
    float dof_default_focuspoint = 100.0f;
    float dof_default_focusdepth = 5000.0f;
    float dof_default_focusdepthsecond = 20000.0f;
    float dof_default_blurradius = 4.0f;
  } camera;
};
