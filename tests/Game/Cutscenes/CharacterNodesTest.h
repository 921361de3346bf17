#pragma once

#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "tests/Support/CharacterTest.h"

// A guard named Bill, and some objects that cutscenes can move.
class CharacterNodesTest : public CharacterTest
{
protected:
  CharacterNodesTest()
  {
    WriteClip({"pla_choke", 1.0f, {}, 0.0f, {}, hkvVec3(-60, 0, 0)});
    WriteClip({"foe_choke", 1.0f, {}, 0.0f, {}, hkvVec3()});
    WriteClip({"pla_duck_idle_01"});
    ReloadAnimations();
    LoadObjects(
        "<Object class='VisBaseEntity_cl' id='10' key='stone'/>"
        "<Object class='VisBaseEntity_cl' id='11' key='mark' pos='0/500/0' rot='90/0/0'/>"
        "<Object class='VisPath_cl' id='12' key='rail'><Node pos='0/0/0'/><Node pos='0/1000/0'/></Object>"
        "<Object class='Enemy' id='13' key='bill' model='char_guard.model' pos='300/0/0'/>");
    RunFrames(2);
    for (const char* clip : {"pla_wave", "pla_lunge", "pla_choke", "foe_choke"})
      GrannyFileCache::GetFileInfo(clip);  // otherwise the nodes would load the clip in the background
  }
  Cutscene* Play(const VString& nodes, const VString& properties = "")
  {
    LoadObjects("<Object class='Cutscene' id='1' key='scene'>" + properties + nodes + "</Object>");
    Cutscene* cutscene = Find<Cutscene>("scene");
    cutscene->m_CapturesEnemies = false;
    RunFrames();  // a new cutscene does nothing in its first frame
    cutscene->Start();
    RunFrames();
    Vision::GetThreadManager()->WaitForAllTasks();  // waits for files and paths
    return cutscene;
  }
  const VisBaseEntity_cl& GetStone() { return *Find<VisBaseEntity_cl>("stone"); }
  Enemy& GetBill() { return *Find<Enemy>("bill"); }
};
