#pragma once

#include "Engine/Base/Profiling.h"

// The tone mapper's profiling elements in the group "Graphics".
struct ToneMappingProfiling
{
  int whole = kNoProfilingElement;
  int toneMap = kNoProfilingElement;
};
extern ToneMappingProfiling g_ToneMappingProfiling;

void RegisterToneMappingProfiling();  // once, at start-up
