/*
 * Registers the profiling elements of cutscenes as a tree and keeps their numbers in one global,
 * whose members are kNoProfilingElement until then.
 */
#include "Game/Cutscenes/CutsceneProfiling.h"

#include "Game/Cutscenes/Cutscene.h"

CutsceneProfiling g_CutsceneProfiling;

void RegisterCutsceneProfiling()
{
  const auto add = [](const char* name, int parent) {
    return VisProfiling_cl::FindOrAddElement("Cutscenes", name, parent);
  };
  // Parents have to be added before their children, which need the parent's number: total comes
  // first, and idToObject precedes its three lookup steps.
  const int total = add("Total", kNoProfilingElement);
  g_CutsceneProfiling.total = total;
  g_CutsceneProfiling.trackerCreation = add("CutscenePointTrackerCreate", total);
  g_CutsceneProfiling.checkPredecessors = add("CheckPredecessors", total);
  const int idToObject = add("VaelIdToObject", total);
  g_CutsceneProfiling.idToObject = idToObject;
  g_CutsceneProfiling.specialNames = add("C1", idToObject);
  g_CutsceneProfiling.parameters = add("C2", idToObject);
  g_CutsceneProfiling.uniqueIDs = add("C3", idToObject);
  g_CutsceneProfiling.execEachFrame = add("ExecEachFrame", total);
}
