#pragma once

#include "Engine/Base/Profiling.h"

// Profiling elements of the tone mapper in the group "Graphics".
struct ToneMappingProfiling
{
  int whole = kNoProfilingElement;
  int toneMap = kNoProfilingElement;
};
extern ToneMappingProfiling g_ToneMappingProfiling;

void RegisterToneMappingProfiling();  // call this once, at start-up
