/*
 * Checks characters inside a streamed level: whether they animate when out of view, block others
 * while inactive, survive unloading in the middle of a load, and return from a saved game. The
 * fixture writes the scene and its zone files, then loads the scene, so each test begins with five
 * guards per zone. Ids from 10, 20 and 30 belong to hall, porch and cellar.
 */
#include "Engine/Base/Tasks.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

namespace
{
// The player starts in the hall. From there the porch is visible, and the cellar is loaded, but not shown.
class CharacterInLevel : public CharacterTest
{
protected:
  CharacterInLevel()
  {
    m_Data.Write("House/Night.xml", R"(<Scene version="1">
      <Zone name="hall" min="0/0/0" max="1000/1000/300"/>
      <Zone name="porch" min="1000/0/0" max="2000/1000/300"/>
      <Zone name="cellar" min="2000/0/0" max="3000/1000/300"/>
      <ZoneSet name="all"><Member zone="hall"/><Member zone="porch" state="0"/><Member zone="cellar" state="1"/></ZoneSet>
      <Stage name="hall" zoneSet="all"/>
      <Objects><Object class="VisObject3D_cl" id="1" key="avatar" pos="500/500/0"/></Objects>
    </Scene>)");
    WriteZone("hall", 10, 100);
    WriteZone("porch", 20, 1100);
    WriteZone("cellar", 30, 2100);
    GetApp().m_NextScene = "House/Night";
    RunFrames();
  }
  // The scene goes here, while the base fixture and its data still exist, because base classes are
  // destroyed after this body.
  ~CharacterInLevel() override { GetApp().UnloadScene(); }

  // Has to run before the scene is loaded. The five guards get consecutive ids and stand 100 apart
  // in y, so their capsules do not start on the same spot.
  void WriteZone(const std::string& name, int firstId, int x)
  {
    VString objects;
    for (int i = 0; i < 5; ++i)
      objects += FormatString("<Object class='GrannyEntity' id='%d' model='%s' pos='%d/%d/0'/>", firstId + i,
                              kGuardModel, x, 100 * i);
    m_Data.Write("House/" + name + ".zone", VString("<ZoneObjects version='1'>") + objects + "</ZoneObjects>");
  }
  static ZoneResource& GetZone(const char* name) { return *ZoneSceneManager::Get()->FindZoneByName(name); }
  static int CountCharacters()
  {
    int count = 0;
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
      count += VCast<GrannyEntity>(VisElementManager_cl::GetElement(i)) != nullptr;
    return count;
  }
};
}

TEST_F(CharacterInLevel, StandsStillWhereNobodyCanSeeIt)
{
  ZoneSceneManager::Get()->ReloadZones();
  RunFrames(2);  // a scene starts with a camera cut
  GrannyEntity* shown = Find<GrannyEntity>("20");
  GrannyEntity* hidden = Find<GrannyEntity>("30");
  shown->PlayAnimationByName("pla_lunge");
  hidden->PlayAnimationByName("pla_lunge");
  RunSeconds(1.0f);
  // The lunge covers about 100 in its first second, so the visible guard gets from 1100 to 1200.
  // The hidden one is compared exactly, as it must not move at all.
  EXPECT_NEAR(shown->GetPosition().x, 1200.0f, 2.0f);
  EXPECT_EQ(hidden->GetPosition().x, 2100.0f);

  GetApp().m_IsCameraCut = true;
  RunFrames(2);
  EXPECT_GT(hidden->GetPosition().x, 2100.0f) << "after a cut anybody may be in view";
}

TEST_F(CharacterInLevel, BlocksNothingWhileItsLayerIsHidden)
{
  GrannyEntity* character = Find<GrannyEntity>("10");
  const GrannyEntity* neighbour = Find<GrannyEntity>("11");
  for (const bool isActive : {false, true})
  {
    SetObjectActive(character, isActive);
    RunFrames();
    // The neighbour stands 100 away and asks about the spot of the other guard. The frame before
    // it lets the change of activity take effect.
    EXPECT_EQ(neighbour->IsCapsuleFreeAt(character->GetPosition()), !isActive);
  }
}

TEST_F(CharacterInLevel, GoesWithItsSceneAtAnyMomentOfLoading)
{
  for (const bool isLockstep : {true, false})  // lockstep tests every moment, and real worker threads expose races
  {
    Vision::GetThreadManager()->SetLockstep(isLockstep);
    // Each turn unloads what the turn before had loaded for so many frames, from 0 to 11. The
    // first turn unloads the scene of the fixture, and the destructor takes the last one.
    for (int frames = 0; frames < 12; ++frames)
    {
      GetApp().UnloadScene();
      EXPECT_EQ(CountCharacters(), 0);
      ASSERT_TRUE(GetApp().LoadScene("House/Night"));
      RunFrames(frames);
    }
  }
}

TEST_F(CharacterInLevel, ComesBackFromASavedGame)
{
  Find<GrannyEntity>("10")->PlayAnimationByName("pla_lunge");
  Find<GrannyEntity>("11")->SetRagdollEnabled(true);
  Find<GrannyEntity>("12")->IdleToWindow();
  RunSeconds(0.5f);
  // Drops earlier messages, so the check at the end covers only saving and loading.
  m_Errors.Forget();
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  RunSeconds(0.5f);
  // This is the place one second into the lunge, half of it after the save. Half a second after
  // loading, the guard must be there again, which holds only if the clip goes on from its saved
  // time.
  const hkvVec3 lunged = Find<GrannyEntity>("10")->GetPosition();

  ASSERT_TRUE(GetSaves().LoadGame(3));
  RunFrames();
  RunSeconds(0.5f);
  EXPECT_TRUE(IsCloseTo(Find<GrannyEntity>("10")->GetPosition(), lunged, 2.0f));
  EXPECT_TRUE(Find<GrannyEntity>("11")->IsRagdollEnabled());
  EXPECT_EQ(Find<GrannyEntity>("12")->GetCurrentStatePath(), "Normal|Idle|Dialog|YvraWindow");
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}
