#pragma once

#include "Engine/Base/Profiling.h"

// The elements of the group "Graphics" that tone mapping is measured by.
struct ToneMappingProfiling
{
  int whole = kNoProfilingElement;
  int toneMap = kNoProfilingElement;
};
extern ToneMappingProfiling g_ToneMappingProfiling;

void RegisterToneMappingProfiling();  // once, at start-up
