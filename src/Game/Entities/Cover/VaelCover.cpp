#include "Game/Entities/Cover/VaelCover.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/ProgramCallbacks.h"

V_DEFINE_CLASS(VaelCover, VaelDockingObject, GameModule);
V_REGISTER_VARIABLES(VaelCover, VaelDockingObject_BuildVarList, "A place where guards take cover");

static bool g_showVaelCovers = false;

void RegisterCoverConsole()
{
  new ConsoleBoolVariable(g_showVaelCovers, "g_showVaelCovers",
                          "visualize all surfaces of the static VaelCover objects");
}

static void AnnounceCover(VisCallback_cl& callback, VaelCover& cover)
{
  ObjectCallbackData data(&callback, &cover);
  callback.TriggerCallbacks(&data);
}

void VaelCover::OnLoaded()
{
  VaelDockingObject::OnLoaded();
  AnnounceCover(g_Callbacks.OnCoverAdded, *this);
  m_IsRegistered = true;
}

void VaelCover::OnDispose()
{
  if (m_IsRegistered)
    AnnounceCover(g_Callbacks.OnCoverRemoved, *this);
  m_IsRegistered = false;
  VaelDockingObject::OnDispose();
}

void UpdateCoverVisibility()
{
  static bool isShown = false;
  if (isShown == g_showVaelCovers)
    return;
  isShown = g_showVaelCovers;
  int count = 0;
  for (VisStaticMeshInstance_cl* instance : VisStaticMeshInstance_cl::GetInstances())
  {
    auto* cover = dynamic_cast<VaelCover*>(instance);
    if (!cover)
      continue;
    cover->SetShown(isShown);
    ++count;
  }
  DebugPrint("%i covers found\n", count);
}
