#pragma once

#include "Engine/Base/Profiling.h"

struct hkvVec2;
struct hkvVec3;

// Calculations in the player's view. Positions are in pixels.
bool ProjectToScreen(const hkvVec3& point, float& x, float& y, float& depth);  // false for points behind the camera
hkvVec2 GetPictureSize();
float GetSquaredDistanceToScreenCenter(float x, float y);
bool IsOnScreen(float x, float y, float border);  // the border is a fraction of the picture's size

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
