/*
 * Opens and closes doors over simulated time and checks where they stand and what they report.
 * Toggle, Open and Close only start a movement; the frames that run afterwards carry it out, so a
 * wait is a little longer than the opening time where the end is to be reached. Further tests
 * follow what a door passes on: its movement to a linked wing, its lock to that wing and to the
 * trigger aimed at it, and its shut state to the portal it fills.
 */
#include "Engine/Physics/RigidBody.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/SceneManager.h"
#include "Engine/Scene/Trigger.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

namespace
{
class VaelDoorTest : public GameTest
{
protected:
  VaelDoorTest()
  {
    VMeshData wing = MakeBoxMeshData({0, -2, 0}, {100, 2, 200});  // the hinge is at the origin
    const std::vector<uint8_t> file = MakeMeshFile(wing);
    m_Data.Write("wing.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  }

  VaelDoor* Swing(const char* more = "")
  {
    return MakeDoor(VString("DoorType=DOOR_ROTATING;EndPosRel=90/0/0;OpenTime=1;") + more);
  }
  VaelDoor* MakeDoor(const VString& variables)
  {
    return static_cast<VaelDoor*>(GetGame().SpawnEntity("VaelDoor", "wing.model", {}, variables.AsChar()).Get());
  }
};

TEST_F(VaelDoorTest, SlidesAlongItsOwnAxes)
{
  // The door is turned by 90 degrees, so 160 along its own x becomes 160 along the world's y, and
  // x stays at 100.
  LoadObjects(
      "<Object class='VaelDoor' id='1' model='wing.model' pos='100/0/0' ori='90/0/0'>"
      "<P n='EndPosRel' v='160/0/0'/><P n='OpenTime' v='2'/><P n='MoveCurve' v='0,0,0,0,0,0,1,1,0,0,0,0'/></Object>");
  auto* door = Find<VaelDoor>("1");
  door->Toggle(nullptr);
  // Half of the 2 seconds gives half of 160. At 80 units a second, the tolerance of 5 covers about
  // 0.06 seconds.
  RunSeconds(1.0f);
  EXPECT_NEAR(door->GetPosition().y, 80.0f, 5.0f);
  EXPECT_EQ(door->GetState(), DoorState::Opening);
  EXPECT_FALSE(door->IsOpen);

  door->Toggle(nullptr);  // turns back from its current angle
  // It goes back at the same speed: 80 - 0.5 * 80 = 40. The 0.6 seconds below cover the 0.5 that
  // are left.
  RunSeconds(0.5f);
  EXPECT_NEAR(door->GetPosition().y, 40.0f, 5.0f);
  RunSeconds(0.6f);
  EXPECT_EQ(door->GetState(), DoorState::Closed);
  EXPECT_NEAR(door->GetPosition().y, 0.0f, 0.01f);

  door->Toggle(nullptr);
  RunSeconds(2.1f);
  EXPECT_TRUE(door->IsOpen);
  EXPECT_NEAR(door->GetPosition().y, 160.0f, 0.01f);
  EXPECT_NEAR(door->GetPosition().x, 100.0f, 0.01f);
}

TEST_F(VaelDoorTest, OpensAtOnceWhenItNeedsNoTime)
{
  VaelDoor* door = MakeDoor("EndPosRel=0/160/0;OpenTime=0");
  for (const bool isOpen : {true, false})
  {
    door->Toggle(nullptr);
    RunSeconds(0.1f);
    EXPECT_EQ(door->IsOpen, isOpen);
    EXPECT_NEAR(door->GetPosition().y, isOpen ? 160.0f : 0.0f, 0.01f);
  }
}

// The closed door reaches along x from its hinge.
TEST_F(VaelDoorTest, SwingsAwayFromWhoeverOpensIt)
{
  VaelDoor* door = Swing();
  // A yaw of 90 turns the wing from x towards +y, away from an opener at y = -80; one at y = 80
  // needs -90.
  const struct
  {
    hkvVec3 opener;
    float yaw;
  } kOpeners[] = {{{50, -80, 90}, 90.0f}, {{50, 80, 90}, -90.0f}};
  for (const auto& [opener, yaw] : kOpeners)
  {
    door->Open(false, &opener);
    RunSeconds(1.1f);
    EXPECT_NEAR(door->GetOrientation().x, yaw, 0.01f);
    door->Close(false);
    RunSeconds(1.1f);
    EXPECT_NEAR(door->GetOrientation().x, 0.0f, 0.01f);
  }
  door->Open(false, nullptr);  // opens to the same side as before
  RunSeconds(0.5f);
  door->Open(false, &kOpeners[0].opener);  // if somebody comes from the other side, the door must not jump
  RunSeconds(0.6f);
  EXPECT_NEAR(door->GetOrientation().x, -90.0f, 0.01f);
}

TEST_F(VaelDoorTest, LinkedDoorsMoveAndLockTogether)
{
  const char* const kWings =
      "<Object class='VaelDoor' id='1'><P n='EndPosRel' v='100/0/0'/><Link id='ChildDoor' to='2'/></Object>"
      "<Object class='VaelDoor' id='2'><P n='EndPosRel' v='-100/0/0'/><Link id='ParentDoor' to='1'/></Object>"
      "<Object class='VaelTrigger' id='3'><Trigger source='OnTriggered' to='1' target='Trigger Door'/></Object>";
  LoadObjects(kWings);
  auto* left = Find<VaelDoor>("1");
  auto* right = Find<VaelDoor>("2");
  auto* button = Find<VaelTrigger>("3");
  ASSERT_EQ(left->GetChildDoor(), right);
  ASSERT_EQ(right->GetParentDoor(), left);

  // The lock passes from the child to its parent and on to the trigger aimed at that parent.
  // Enabling the parent below goes the other way.
  right->Disable();
  EXPECT_FALSE(left->Enabled || button->VaelTriggerEnabled);
  FireTriggerTargets(button->GetTriggerSource());
  EXPECT_EQ(left->GetState(), DoorState::Closed) << "it is locked";
  left->Enable();
  EXPECT_TRUE(right->Enabled && button->VaelTriggerEnabled);

  FireTriggerTargets(button->GetTriggerSource());
  RunSeconds(1.1f);
  EXPECT_TRUE(left->IsOpen && right->IsOpen);
  // The parent must drop its pointer to the child here, or closing would reach a disposed door.
  right->DisposeObject();
  left->Close(false);
  RunSeconds(1.1f);
  EXPECT_FALSE(left->IsOpen) << "it also works without the other wing";
}

TEST_F(VaelDoorTest, HidesTheRoomBehindItWhileItIsShut)
{
  // The opening runs from x = -1 to 201 and the shut wings together from 0 to 200, so a gap of one
  // unit at an edge must still count as covered.
  m_Data.Write("Test/House.xml", R"(<Scene version="1">
    <VisZone id="1" min="-500/-500/0" max="500/0/300"/><VisZone id="2" min="-500/0/0" max="500/500/300"/>
    <Portal from="1" to="2" points="-1/0/0 201/0/0 201/0/201 -1/0/201"/></Scene>)");
  GetApp().m_NextScene = "Test/House";
  RunFrames();
  const VisPortal_cl& opening = *Vision::GetSceneManager()->GetPortals()[0];
  LoadObjects(
      "<Object class='VaelDoor' id='1' model='wing.model'><P n='EndPosRel' v='-100/0/0'/>"
      "<Link id='ChildDoor' to='2'/></Object>"
      "<Object class='VaelDoor' id='2' model='wing.model' pos='100/0/0'><P n='EndPosRel' v='100/0/0'/>"
      "<Link id='ParentDoor' to='1'/></Object>");
  auto* left = Find<VaelDoor>("1");
  RunFrames(2);
  EXPECT_TRUE(opening.m_IsCovered);

  left->Open(false, nullptr);
  RunFrames();
  EXPECT_FALSE(opening.m_IsCovered);
  RunSeconds(1.1f);
  left->Close(false);
  RunSeconds(0.5f);
  EXPECT_FALSE(opening.m_IsCovered);
  RunSeconds(0.6f);
  EXPECT_TRUE(opening.m_IsCovered);

  // A wing that is not drawn hides nothing. The mask is restored before the other wing goes, so
  // that the last check depends on the missing wing.
  left->SetVisibleBitmask(0);
  RunFrames();
  EXPECT_FALSE(opening.m_IsCovered);
  left->SetVisibleBitmask(~0u);
  RunFrames();
  Find<VaelDoor>("2")->DisposeObject();
  RunFrames();
  EXPECT_FALSE(opening.m_IsCovered);
}

TEST_F(VaelDoorTest, StartsOpenInItsFirstFrameUnlessItIsLocked)
{
  VaelDoor* open = Swing("IsOpen=TRUE");
  VaelDoor* locked = Swing("IsOpen=TRUE;Enabled=FALSE");
  // Two frames are far less than the OpenTime of 1 second, so the door must start at its end and
  // not swing there.
  RunFrames(2);
  EXPECT_EQ(open->GetState(), DoorState::Open);
  EXPECT_NEAR(open->GetOrientation().x, 90.0f, 0.01f);
  EXPECT_EQ(locked->GetState(), DoorState::Closed);
}

TEST_F(VaelDoorTest, IsRestoredWhereItWasHeading)
{
  // An opener here makes the wing turn to -90 although EndPosRel says 90, so the side has to be
  // saved too.
  const hkvVec3 behind(50, 80, 90);
  const struct
  {
    const char* name;
    float secondsOpening, secondsClosing;
    float yaw;
  } kDoors[] = {{"closed", 0.0f, 0.0f, 0.0f},
                {"opening", 0.5f, 0.0f, -90.0f},
                {"open", 1.1f, 0.0f, -90.0f},
                {"closing", 1.1f, 0.5f, 0.0f}};
  for (const auto& [name, secondsOpening, secondsClosing, yaw] : kDoors)
  {
    VaelDoor* door = Swing();
    if (secondsOpening > 0.0f)
      door->Open(false, &behind);
    RunSeconds(secondsOpening);
    if (secondsClosing > 0.0f)
      door->Close(false);
    RunSeconds(secondsClosing);
    VaelSaveGame saved;
    ExchangeTransform(saved, *door);
    ExchangeOwnState(saved, *door);

    VaelDoor* restored = Swing();
    VaelSaveGame stream(saved.TakeData());
    ExchangeTransform(stream, *restored);
    ExchangeOwnState(stream, *restored);
    // A door saved halfway is put at the end it was heading for, without time to finish the
    // movement: opening gives -90 and closing 0.
    RunFrames(2);
    EXPECT_NEAR(restored->GetOrientation().x, yaw, 0.01f) << name;
    EXPECT_EQ(restored->IsOpen, yaw != 0.0f) << name;
  }
}

TEST_F(VaelDoorTest, StandsStillWithABodyFromTheLevel)
{
  LoadObjects(
      "<Object class='VaelDoor' id='1'><P n='EndPosRel' v='100/0/0'/><Component class='vPhysXRigidBody'/></Object>");
  auto* door = Find<VaelDoor>("1");
  door->Toggle(nullptr);
  RunSeconds(1.1f);
  // The comparison is exact because a door with this component must not move at all.
  EXPECT_EQ(door->GetPosition(), hkvVec3());
}
}
