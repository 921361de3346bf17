/*
 * Writes an AI database, a behaviour tree and a scene of two zones into the test's data folder,
 * then has the app load them, so that guards run the tree the test passes in. LoadHouse must come
 * first: it restarts the AI on the new files and runs frames to bring in the scene. The accessors
 * then look up guards and zones by name and dereference the result, so the name must exist in the
 * loaded house.
 */
#pragma once

#include "Game/AI/AIInstance.h"
#include "Game/AI/AIModule.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/CharacterTest.h"

// A house with a hall and a porch, in which guards live. The test defines their behaviour.
//
//   LoadHouse("<Sequence>...</Sequence>", "<Object class='Enemy' id='10' key='bill' model='char_guard.model'/>");
//   RunSeconds(1.0f);
//   EXPECT_TRUE(GetGuard("bill").GetAI()->IsHostile());
class GuardTest : public CharacterTest
{
protected:
  // The model name links this definition to kBill. The alias mind leads through BTLib.xml and
  // mind.xml to the test's tree in mind/main.xml.
  static constexpr const char* kDefinition = R"(<CharacterDef model="char_guard.model" subID="">
      <BTAlias>mind</BTAlias><SensorConfigSet>guard</SensorConfigSet><HitPoints>2</HitPoints><AnimSet>Enemy</AnimSet>
      <CharacterType>kAICharacterType_Default</CharacterType></CharacterDef>)";
  static constexpr const char* kBill =
      "<Object class='Enemy' id='10' key='bill' model='char_guard.model' pos='200/500/0'/>";

  // Loads the house. The tree is the guards' only subtree. The objects belong to the hall.
  void LoadHouse(const VString& tree, const VString& objects = kBill)
  {
    m_Data.Write("AIDB/AICharacterDefs.xml", VString("<CharacterDefs>") + kDefinition + "</CharacterDefs>");
    m_Data.Write("AIBT/BTLib.xml",
                 "<BTLib><BT alias='mind' fileName='mind.xml'/><Regulator name='one' maxEntities='1'/>"
                 "<Gate name='busy'/></BTLib>");
    m_Data.Write("AIBT/mind.xml", "<BT root='main'><Subtree alias='main' fileName='mind/main.xml'/></BT>");
    m_Data.Write("AIBT/mind/main.xml", tree);
    // The AI files are complete before this restart, and the restart comes before the scene whose
    // guards need them.
    AIModule::DeInit();
    AIModule::Init();

    // The zones meet at x = 1000. kBill at 200/500/0 and the avatar at 500/500/0 both start in the
    // hall, 300 units apart.
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="0/0/0" max="1000/1000/300"/>
      <Zone name="porch" min="1000/0/0" max="2000/1000/300"/>
      <ZoneSet name="all"><Member zone="hall"/><Member zone="porch" state="0"/></ZoneSet>
      <Stage name="hall" zoneSet="all"/><Stage name="porch" zoneSet="all"/>
      <Objects><Object class="VisObject3D_cl" id="1" key="avatar" pos="500/500/0"/></Objects>
    </Scene>)");
    m_Data.Write("House/hall.zone", VString("<ZoneObjects version='1'>") + objects + "</ZoneObjects>");
    m_Data.Write("House/porch.zone", "<ZoneObjects version='1'/>");
    GetApp().m_NextScene = "House/Night";
    RunFrames();
    ZoneSceneManager::Get()->ReloadZones();
    RunFrames(2);  // a scene starts with a camera cut
  }
  // Runs before the base class is destroyed, so the scene goes while the inherited m_Data still
  // exists.
  ~GuardTest() override { GetApp().UnloadScene(); }

  Enemy& GetGuard(const char* key)
  {
    Enemy* guard = Find<Enemy>(key);
    guard->m_IsAlwaysVisible = true;  // necessary, because tests draw nothing
    return *guard;
  }
  static AIKnowledge& GetKnowledge(const Enemy& guard) { return *guard.GetAI()->GetContext().knowledge; }
  static AIZoneContext& GetAIZone(const char* name) { return AIZoneMgr::Get()->FindZone(name)->GetContext(); }
  static ZoneResource& GetZone(const char* name) { return *ZoneSceneManager::Get()->FindZoneByName(name); }
};
