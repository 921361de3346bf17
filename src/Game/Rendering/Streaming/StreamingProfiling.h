/*
 * Holds the ids of the streaming profiling elements, which stay at kNoProfilingElement until
 * RegisterStreamingProfiling has filled them in.
 */
#pragma once

#include "Engine/Base/Profiling.h"

// Profiling elements of the group "Streaming".
struct StreamingProfiling
{
  int textures = kNoProfilingElement;
  int requestLoad = kNoProfilingElement;
  int handleLoad = kNoProfilingElement;
  int handleLoadFinish = kNoProfilingElement;
  int discReader = kNoProfilingElement;
};

const StreamingProfiling& GetStreamingProfiling();
void RegisterStreamingProfiling();
