#pragma once

#include "Engine/Base/Profiling.h"

// The elements of the profiling group "Cutscenes"
struct CutsceneProfiling
{
  int total = kNoProfilingElement;
  int trackerCreation = kNoProfilingElement;
  int checkPredecessors = kNoProfilingElement;
  int execEachFrame = kNoProfilingElement;

  int idToObject = kNoProfilingElement;  // all lookups by reference text
  int specialNames = kNoProfilingElement;
  int parameters = kNoProfilingElement;
  int uniqueIDs = kNoProfilingElement;
};
extern CutsceneProfiling g_CutsceneProfiling;
