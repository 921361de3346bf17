/*
 * Announces covers to listeners and draws them on demand. Loading, a change of usability and
 * disposal all end in SetRegistered, which compares the new state with m_IsRegistered, so
 * additions and removals alternate for a cover. The console flag takes effect in
 * UpdateCoverVisibility, which passes it on to the existing covers when it has changed.
 */
#include "Game/Entities/Cover/VaelCover.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/World/ProgramCallbacks.h"

#include <utility>

V_DEFINE_CLASS(VaelCover, VaelDockingObject, GameModule);
V_REGISTER_VARIABLES(VaelCover, VaelDockingObject_BuildVarList, "A place where guards take cover");

static bool g_showVaelCovers = false;

void RegisterCoverConsole()
{
  new ConsoleBoolVariable(g_showVaelCovers, "g_showVaelCovers",
                          "visualize all surfaces of the static VaelCover objects");
}

void VaelCover::SetRegistered(bool isRegistered)
{
  if (std::exchange(m_IsRegistered, isRegistered) == isRegistered)
    return;
  VisCallback_cl& callback = isRegistered ? g_Callbacks.OnCoverAdded : g_Callbacks.OnCoverRemoved;
  ObjectCallbackData data(&callback, this);
  callback.TriggerCallbacks(&data);
}

void VaelCover::OnLoaded()
{
  VaelDockingObject::OnLoaded();
  m_IsLoaded = true;
  SetRegistered(IsUsable());
}

void VaelCover::OnUsableChanged()
{
  // A change before OnLoaded isn't announced; OnLoaded then reads the current state.
  SetRegistered(m_IsLoaded && IsUsable());
}

void VaelCover::OnDispose()
{
  // Comes before the base class disposes of the object, so listeners still receive an intact
  // cover.
  SetRegistered(false);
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
