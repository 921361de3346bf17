#include "Engine/Scene/Path.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "tests/Support/CharacterTest.h"

namespace
{
class CharacterNodesTest : public CharacterTest
{
protected:
  CharacterNodesTest()
  {
    LoadObjects(
        "<Object class='VisBaseEntity_cl' id='10' key='stone'/>"
        "<Object class='VisBaseEntity_cl' id='11' key='mark' pos='0/500/0' rot='90/0/0'/>"
        "<Object class='VisPath_cl' id='12' key='rail'><Node pos='0/0/0'/><Node pos='0/1000/0'/></Object>"
        "<Object class='Enemy' id='13' key='bill' model='char_guard.model' pos='300/0/0'/>");
    RunFrames(2);
  }
  Cutscene* Play(const VString& nodes)
  {
    LoadObjects("<Object class='Cutscene' id='1' key='scene'>" + nodes + "</Object>");
    Cutscene* cutscene = Find<Cutscene>("scene");
    cutscene->m_CapturesEnemies = false;
    RunFrames();  // a new one sleeps through its first frame
    cutscene->Start();
    return cutscene;
  }
  const VisBaseEntity_cl& GetStone() { return *Find<VisBaseEntity_cl>("stone"); }
  Enemy& GetBill() { return *Find<Enemy>("bill"); }
};
}

TEST_F(CharacterNodesTest, ObjectsTurnDuringTheNode)
{
  const struct
  {
    const char* node;
    hkvVec3 half;
    hkvVec3 end;
  } cases[] = {
      {"AimAtNode Target='mark'", {0.7f, 0.7f, 0}, {0, 1, 0}},
      {"LookAtNode Target='Marker:0,0,-100'", {0.7f, 0, -0.7f}, {0, 0, -1}},
      {"LookAtNode Offset='-90/0/0'", {0.7f, -0.7f, 0}, {0, -1, 0}},
  };
  for (const auto& test : cases)
  {
    Find<VisBaseEntity_cl>("stone")->SetDirection({1, 0, 0});
    Cutscene* cutscene = Play(VString("<") + test.node + " nodeId='1' engineObjectID='stone' Length='1'/>");
    RunSeconds(0.5f);
    EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), test.half, 0.1f)) << test.node;
    RunSeconds(0.6f);
    EXPECT_TRUE(IsCloseTo(GetStone().GetDirection(), test.end, 0.1f)) << test.node;
    cutscene->DisposeObject();
  }
}

TEST_F(CharacterNodesTest, APathCarriesAnObjectAndTurnsItOnlyIfToldSo)
{
  Cutscene* cutscene = Play("<MovePathNode nodeId='1' engineObjectID='stone' Path='rail' Length='1'/>");
  RunSeconds(0.5f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 500, 0}, 50.0f));
  EXPECT_EQ(GetStone().GetDirection(), hkvVec3(1, 0, 0));
  cutscene->DisposeObject();

  Play(
      "<MovePathNode nodeId='1' engineObjectID='stone' Path='rail' FirstBubble='rail,1' Length='1'/>"
      "<LookAlongPathNode nodeId='2' engineObjectID='stone' start='1' Length='0.3'/>");
  RunSeconds(0.25f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {0, 750, 0}, 50.0f)) << "back from the last bubble";
  EXPECT_GT(GetStone().GetDirection().y, 0.5f);
  RunSeconds(1.0f);
  EXPECT_TRUE(IsCloseTo(GetStone().GetPosition(), {}, 1.0f));
}

TEST_F(CharacterNodesTest, ACharacterIsPlacedUprightAndGetsItsMovementTypeBack)
{
  Find<VisBaseEntity_cl>("mark")->SetDirection({0, 1, 1});
  Play(
      "<SetPositionAndOrientationNode nodeId='1' engineObjectID='bill' Target='mark'/>"
      "<SetMovementTypeNode nodeId='2' engineObjectID='bill' MovementType='Sneak' MovementTypeEnd='Restore' "
      "Length='0.5'/>");
  RunFrames(5);
  EXPECT_TRUE(IsCloseTo(Flatten(GetBill().GetPosition()), {0, 500, 0}, 5.0f));
  EXPECT_TRUE(IsCloseTo(GetBill().GetDirection(), {0, 1, 0}, 0.01f));
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_SNEAK);
  RunSeconds(0.6f);
  EXPECT_EQ(GetBill().GetMoveType(), MOVE_NORMAL);
}

TEST_F(CharacterNodesTest, AnExtraIsShownWithoutItsBrain)
{
  Play("<ShowHideNode nodeId='1' engineObjectID='bill' Mode='HIDE'/>");
  RunFrames(3);
  EXPECT_TRUE(GetBill().IsDeactivatedAndHidden());
  Find<Cutscene>("scene")->DisposeObject();
  Play("<ShowHideNode nodeId='1' engineObjectID='bill' Mode='SHOW_NOBRAIN'/>");
  RunFrames(3);
  EXPECT_TRUE(GetBill().IsVisible());
  EXPECT_EQ(GetBill().GetState(), kEnemyState_Deactivated);
}
