/*
 * Drives triggers, stage portals and paths through messages, frames and save streams. Triggers are
 * built from level XML and fired by hand, while portals compare where the scene manager's
 * reference object was and is, and report a crossing through a global callback. The portal tests
 * therefore install a scene manager and a listener first, and then run frames after moving the
 * walker.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/Trigger.h"
#include "Game/Entities/VaelPath.h"
#include "Game/Entities/VaelStagePortal.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"

namespace
{
TEST(TriggerTextures, SwitchOnlyTheirEnding)
{
  const struct
  {
    const char* name;
    bool on;
    const char* result;
    bool isSwitched;
  } kNames[] = {
      {"lamp_on_diff.zct", false, "lamp_off_diff.zct", true},
      {"lamp_off_diff.zct", true, "lamp_on_diff.zct", true},
      {"lamp_on_diff.zct", true, "lamp_on_diff.zct", false},
      {"lamp_on_diff.jpeg", false, "lamp_on_diff.jpeg", false},
      {"lamp.zct", false, "lamp.zct", false},
      {"", true, "", false},
  };
  for (const auto& [name, on, result, isSwitched] : kNames)
  {
    char buffer[kTextureNameSize];
    EXPECT_EQ(SwitchOnOffTextureName(buffer, name, on), isSwitched) << name;
    EXPECT_STREQ(buffer, result);
  }
}

using TriggerTest = GameTest;

// A lever must relay triggers even if players can't use it, and a ring of triggers must end.
TEST_F(TriggerTest, RelaysWhatReachesItsTriggerTarget)
{
  LoadObjects(
      "<Object class='VaelTrigger' id='1'><P n='VaelTriggerEnabled' v='FALSE'/>"
      "<Trigger source='OnTriggered' to='2' target='Trigger'/></Object>"
      "<Object class='VaelTrigger' id='2'><Trigger source='OnTriggered' to='3' target='Switch'/>"
      "<Trigger source='OnTriggered' to='1' target='Trigger'/></Object>"
      "<Object class='VisLightSource_cl' id='3'/>");
  auto* first = Find<VaelTrigger>("1");
  EXPECT_FALSE(first->IsEnabled());
  auto* source = Find<VaelTrigger>("2")->GetTriggerSource();
  ASSERT_EQ(source->GetTargetCount(), 2);

  int count = 0;
  struct Counter : VisBaseEntity_cl
  {
    void MessageFunction(int id, intptr_t, intptr_t) override { *m_Count += id == 65537; }
    int* m_Count;
  };
  auto* counter = Add<Counter>();
  counter->m_Count = &count;
  auto* target = new VisTriggerTargetComponent_cl("Any");
  counter->AddComponent(target);
  source->LinkTo(target);
  // Goes from 1 to 2 and from there to the light, back to 1 and to the counter. A second round
  // through 2 would raise the count to 2, so the ring has to be cut before that.
  FireTriggerTargets(first->GetTriggerSource());
  EXPECT_EQ(count, 1);
  FireTriggerTargets(nullptr);
}

class CrossingListener : public IVisCallbackHandler_cl
{
public:
  CrossingListener() { g_Callbacks.OnStagePortalCrossed.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    const auto* crossing = static_cast<StagePortalCrossedData*>(data);
    m_Story += crossing->m_Left + ">" + crossing->m_Entered + " ";
  }
  VString m_Story;
};

// Is the scene manager for as long as it lives, and names the walker as the object whose way the
// portals watch.
class TinyScene : public IVisSceneManager_cl
{
public:
  TinyScene() { Vision::SetSceneManager(this); }
  ~TinyScene() override { Vision::SetSceneManager(nullptr); }
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return m_Walker; }
  VisObject3D_cl* m_Walker = nullptr;
};

TEST_F(TriggerTest, StagePortalsReportWhoComesOutOnWhichSide)
{
  TinyScene scene;
  scene.m_Walker = Add<VisObject3D_cl>();
  CrossingListener listener;
  // The box reaches from -75 to 75 in x and from -100 to 100 in y. Whoever comes out at negative x
  // enters the second stage, yard, and at positive x the first, wherever they went in.
  Spawn<VaelStagePortal>({0, 0, 125}, "Size=150/200/250;FirstStage=foyer;SecondStage=yard");

  const struct
  {
    hkvVec3 position;
    const char* story;
    const char* why;
  } kWalk[] = {
      {{-200, 0, 0}, "", "the first sample only counts from now on"},
      {{0, 0, 0}, "", "inside"},
      {{-200, 0, 0}, "foyer>yard ", "back out on the same side"},
      {{0, 0, 0}, "", "inside"},
      {{200, 0, 0}, "yard>foyer ", "through"},
      {{-300, 0, 0}, "foyer>yard ", "through in one frame"},
      {{-85, -85, 0}, "", "beside it"},
      {{-60, -110, 0}, "foyer>yard ", "over its corner in one frame, on the same side"},
      {{-300, -110, 0}, "", "away from it"},
      {{-300, 500, 0}, "", "along the wall"},
      {{300, 500, 0}, "", "past the portal"},
  };
  // Each step is one straight line between two samples. From (-85, -85) to (-60, -110) both ends
  // are outside, but at x = -75 the line is at y = -95 and so touches the box.
  for (const auto& [position, story, why] : kWalk)
  {
    listener.m_Story = "";
    scene.m_Walker->SetPosition(position);
    RunFrames(1);
    EXPECT_EQ(listener.m_Story, story) << why;
  }
}

TEST_F(TriggerTest, StagePortalsSeeNoWayThatWasNotWalked)
{
  TinyScene scene;
  scene.m_Walker = Add<VisObject3D_cl>();
  CrossingListener listener;
  Spawn<VaelStagePortal>({0, 900, 125}, "FirstStage=foyer;SecondStage=yard;Excluded=1");
  auto* portal = Spawn<VaelStagePortal>({0, 0, 125}, "Size=150/200/250;FirstStage=foyer;SecondStage=yard");
  // The names work in either order, and the excluded portal between the same stages is passed
  // over.
  EXPECT_EQ(VaelStagePortal::FindBetween("yard", "foyer"), portal);
  EXPECT_EQ(VaelStagePortal::FindBetween("yard", "garden"), nullptr);
  RunFrames();  // the walker is inside

  scene.m_Walker->SetPosition({-200, 0, 0});
  // Without this the walker would seem to come out at negative x, and foyer>yard would be
  // reported.
  VaelStagePortal::OnReferenceTeleported();
  RunFrames();

  // The trigger's zone is unloaded, and loaded again when the walker is somewhere else.
  VaelSaveGame saved;
  ExchangeOwnState(saved, *portal);
  scene.m_Walker->SetPosition({200, 0, 0});
  VaelSaveGame restored(saved.TakeData());
  // Loading must forget the old sample as well: a line from x = -200 to 200 would go through the
  // whole portal.
  ExchangeOwnState(restored, *portal);
  RunFrames();
  EXPECT_EQ(listener.m_Story, "");
}

TEST_F(TriggerTest, PathsKeepWhatHappensAtTheirNodes)
{
  LoadObjects(
      "<Object class='VaelPath' id='5'><Node pos='0/0/0'/>"
      "<Node pos='400/0/0' wait='3' cutscene='look_out' p2='door' pairs='who=a%3Bb' first='1/2/3'/></Object>");
  auto* path = Find<VaelPath>("5");
  ASSERT_EQ(path->GetPathNodeCount(), 2);
  const VaelPathNodeData* first = VaelPath::GetNodeData(*path->GetPathNode(0));
  const VaelPathNodeData* second = VaelPath::GetNodeData(*path->GetPathNode(1));
  ASSERT_TRUE(first && second);
  EXPECT_TRUE(first->m_FirstPosition.IsUnset() && first->m_SecondPosition.IsUnset());
  EXPECT_EQ(second->m_WaitTime, 3.0f);
  EXPECT_EQ(second->m_FirstPosition, hkvVec3(1, 2, 3));
  const std::map<VString, VString> expected = {{"Param2", "door"}, {"who", "a;b"}};
  // %3B becomes a semicolon inside the value. The whole map is compared, so parameters that were
  // not given must not appear as empty entries.
  EXPECT_EQ(second->BuildCutsceneParameters(), expected);

  // A node that code has added has no record, so an empty one is written.
  path->AddPathNode(std::make_unique<VisPathNode_cl>());
  VClipboard memory("test");
  const VOutStreamPtr stream = memory.OpenForWriting("path");
  VArchive archive("path", stream.get());
  // Serializing must also attach the record to the node, as the next line reads it from there.
  path->Serialize(archive);
  EXPECT_EQ(VaelPath::GetNodeData(*path->GetPathNode(2))->m_WaitTime, 0.0f);
}
}
