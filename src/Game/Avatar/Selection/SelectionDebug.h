/*
 * Shares the ids under which the selection code's profiling scopes run and the console switch that
 * SelectionCandidates.cpp tests; the ids stay kNoProfilingElement until RegisterSelectionProfiling
 * has filled them in.
 */
#pragma once

#include "Engine/Base/Profiling.h"

// Profiling elements
struct SelectionProfiling
{
  int all = kNoProfilingElement;
  int resetHighlight = kNoProfilingElement;
  int lastFrameResults = kNoProfilingElement;
  int possibleEntities = kNoProfilingElement;
  int usableActionType = kNoProfilingElement;
  int boxDistance = kNoProfilingElement;
  int project = kNoProfilingElement;
  int objectPosition = kNoProfilingElement;
  int highlight = kNoProfilingElement;
  int cover = kNoProfilingElement;
  int addChosen = kNoProfilingElement;
  int updateChosen = kNoProfilingElement;
};
extern SelectionProfiling g_SelectionProfiling;
void RegisterSelectionProfiling();

extern bool selectionManager_showUnusable;
void RegisterSelectionConsole();
