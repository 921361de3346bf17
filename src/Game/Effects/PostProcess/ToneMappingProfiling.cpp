/*
 * Reserves two profiling elements, stores their numbers in a global and lists them in the group
 * "Graphics".
 */
#include "Game/Effects/PostProcess/ToneMappingProfiling.h"

ToneMappingProfiling g_ToneMappingProfiling;

void RegisterToneMappingProfiling()
{
  const int first = VisProfiling_cl::AllocateElements(2);
  g_ToneMappingProfiling = {first, first + 1};
  VisProfiling_cl::AddGroup("Graphics", {{"VaelToneMapping", first}, {"ToneMap", first + 1, first}});
}
