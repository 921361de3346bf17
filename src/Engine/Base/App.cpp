/*
 * Holds the program's single application object by a counted reference; setting another releases
 * it.
 */
#include "Engine/Base/App.h"

namespace Vision
{
static VSmartPtr<VisionApp_cl> g_Application;

VisionApp_cl* GetApplication()
{
  return g_Application;
}

void SetApplication(VisionApp_cl* application)
{
  g_Application = application;
}
}
