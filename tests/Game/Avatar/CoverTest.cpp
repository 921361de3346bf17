/*
 * Tests how the avatar takes cover at walls and climbs over railings. The fixture puts him at the
 * origin of an empty floor, looking along y; the tests place solid boxes in front of him, inject
 * control values, let the game run for a while and then compare his position and move state. The
 * cover tests mostly go through the controls, while the ledge tests compute the climb positions
 * and start the leap directly. Distances are worked out from the faces of the boxes, so moving a
 * box means adapting the expected numbers.
 */
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Physics/CharacterController.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Entities/Cover/VaelLedge.h"
#include "Game/Entities/VaelAnnotationBox.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

// The avatar on a wide floor, with a camera that looks along y. The test uses the player's controls.
class CoverTest : public CharacterTest
{
protected:
  // The clips are written and reloaded before the avatar is spawned, so that they exist when he
  // needs them.
  CoverTest()
  {
    for (const char* clip : {"pla_cover_walk_l", "pla_cover_walk_r"})
      WriteClip({clip, 1.0f, {90, 0, 0}});
    WriteClip({"pla_climb_over_railing", 1.0f, {84, 0, 0}});
    ReloadAnimations();
    m_Scenery.AddFloor();
    m_Scenery.AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0});
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({}, kPlayerModel));
    m_Avatar->SetDirection({0, 1, 0});
    GetGame().AttachPlayerCamera();
    RunFrames(2);
  }
  // The input state is static and outlives the fixture. Some tests end with controls still held,
  // and the next test would start with them pressed.
  ~CoverTest() override { VInput::Reset(); }

  static void Hold(const char* control) { VInput::InjectControl(GetControlCode(control), 1.0f); }
  static void Release(const char* control) { VInput::InjectControl(GetControlCode(control), 0.0f); }

  // Makes the avatar take cover. He dashes as soon as the way is found. If this takes too long, for example on a busy
  // machine, he teleports.
  void TakeCover()
  {
    Hold("CT_KB_SPACE");
    // Waits for background tasks after each step, so that the search for a way does not depend on
    // how fast the worker threads are.
    for (int i = 0; i < 5; ++i)
    {
      RunFrames();
      Vision::GetThreadManager()->WaitForAllTasks();
    }
    // The cover control is still held on return. The caller has to release it if he is to leave
    // the cover.
    RunSeconds(1.0f);
  }

  Avatar* m_Avatar = nullptr;
};

TEST_F(CoverTest, TheCoverControlHoldsHimAtAWall)
{
  m_Scenery.AddSolidBox({-110, 100, 0}, {110, 190, 110});
  TakeCover();
  EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::InCover);
  // The front face is at y = 100 and he stands 31 before it, so y is about 69.
  EXPECT_NEAR(m_Avatar->GetPosition().y, 100 - 31, 2);

  // Moves along the wall, around its corner, and along the next side.
  Hold("CT_KB_D");
  RunSeconds(3.0f);
  // Now he is beside the face at x = 110, again 31 away from it, which gives 141.
  EXPECT_NEAR(m_Avatar->GetPosition().x, 110 + 31, 12);
  Release("CT_KB_D");
  // The camera looks along y, so on this side of the box W leads along the wall.
  Hold("CT_KB_W");
  RunSeconds(1.0f);
  EXPECT_GT(m_Avatar->GetPosition().y, 115);
  Release("CT_KB_W");

  Release("CT_KB_SPACE");
  RunSeconds(0.2f);
  EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::Normal);
  // Leaving the cover does not make him stand up.
  EXPECT_TRUE(m_Avatar->WantsToSneak());
}

// D leads along the front and round the corner. From there S points back along the side towards
// that corner, so a naive reading of the input could send him round it again and again.
TEST_F(CoverTest, TheInputThatLeadsRoundACornerDoesNotLeadBack)
{
  m_Scenery.AddSolidBox({-110, 100, 0}, {110, 190, 110});
  TakeCover();
  Hold("CT_KB_D");
  Hold("CT_KB_S");
  RunSeconds(3.0f);
  // Ten samples over two seconds, because a single one could miss him while he swings back and
  // forth.
  for (int i = 0; i < 10; ++i)
  {
    RunSeconds(0.2f);
    EXPECT_NEAR(m_Avatar->GetPosition().x, 110 + 31, 12);
  }
}

TEST_F(CoverTest, AGameLoadedInCoverShowsItLikeBefore)
{
  m_Scenery.AddSolidBox({-110, 100, 0}, {110, 190, 110});
  TakeCover();
  // Remembered before the camera is attached anew, so that the mode at the end can be compared
  // with the one he had in cover.
  const int cameraMode = GetGame().GetCameraManager().GetCurrentModeId();
  VaelSaveGame saved;
  ExchangeOwnState(saved, *m_Avatar);
  GetGame().AttachPlayerCamera();  // as in a new scene
  // The same function saves and restores. The empty stream collects the state, and this one, made
  // from the collected bytes, gives it back.
  VaelSaveGame restored(saved.TakeData());
  ExchangeOwnState(restored, *m_Avatar);
  RunFrames(2);
  EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::InCover);
  EXPECT_EQ(GetGame().GetCameraManager().GetCurrentModeId(), cameraMode);
}

// This wall is 30 deep instead of 90. He has to stop before the corner at x = 110, between 60 and
// 95, and y must still be about 69, which shows that he did not go round.
TEST_F(CoverTest, AThinWallEndsAtItsCorner)
{
  m_Scenery.AddSolidBox({-110, 100, 0}, {110, 130, 110});
  TakeCover();
  Hold("CT_KB_D");
  RunSeconds(3.0f);
  EXPECT_THAT(m_Avatar->GetPosition().x, testing::AllOf(testing::Gt(60), testing::Lt(95)));
  EXPECT_NEAR(m_Avatar->GetPosition().y, 100 - 31, 8);
}

// The way is too long for a dash, so the avatar teleports the rest.
TEST_F(CoverTest, AfterADistantDashOnlyTheHeldControlKeepsHimInCover)
{
  // The candidate is made by hand, without the cover finder and without a wall in the scene. The
  // normal points back towards the avatar, who starts at the origin.
  CoverCandidate target;
  target.isValid = true;
  target.wallNormal = {0, -1, 0};
  target.target = {0, 900, 0};
  target.side = {-1, 0, 0};
  for (const bool isHeld : {true, false})
  {
    m_Avatar->PlaceAt({});
    if (isHeld)
      Hold("CT_KB_SPACE");
    RunFrames(2);
    ASSERT_TRUE(m_Avatar->StartCoverMove(target, true));
    RunSeconds(3.0f);
    EXPECT_EQ(m_Avatar->m_eMoveState, isHeld ? AvatarMoveState::InCover : AvatarMoveState::Normal);
    EXPECT_NEAR(m_Avatar->GetPosition().y, 900, 5);
    // Ends the cover of the first pass before the next one puts him back at the origin.
    Release("CT_KB_SPACE");
    RunFrames(2);
  }
}

// Tests several obstacles in front of the avatar, and whether they are a cover.
TEST_F(CoverTest, FindsOnlyWhatHides)
{
  // The result is only read after the game has run, since the request itself returns nothing.
  const auto findsCover = [this] {
    GetGame().GetCoverFinder().RequestCoverDash();
    RunFrames();
    return GetGame().GetCoverFinder().GetCoverDashTarget().isValid;
  };
  // The avatar stays at the origin and looks along y. A wall 80 high is enough, but a kerb of 30
  // is too low, a post 40 wide is too narrow, the table top leaves a gap of 70 below it, and the
  // last wall is 300 away.
  const struct
  {
    const char* name;
    hkvVec3 low, high;
    bool isCover;
  } kThings[] = {
      {"wall", {-100, 100, 0}, {100, 130, 200}, true},          {"low wall", {-100, 100, 0}, {100, 130, 80}, true},
      {"kerb", {-100, 100, 0}, {100, 130, 30}, false},          {"post", {-20, 100, 0}, {20, 140, 200}, false},
      {"corner of a crate", {35, 50, 0}, {180, 125, 90}, true}, {"table top", {-100, 100, 70}, {100, 180, 80}, false},
      {"distant wall", {-100, 300, 0}, {100, 330, 200}, false}};
  EXPECT_FALSE(findsCover());
  for (const auto& thing : kThings)
  {
    VisStaticMeshInstance_cl* box = m_Scenery.AddSolidBox(thing.low, thing.high);
    EXPECT_EQ(findsCover(), thing.isCover) << thing.name;
    // The box stays in the scene but no longer counts, so the next thing is judged alone.
    box->SetSolid(false);
  }

  m_Scenery.AddSolidBox(kThings[0].low, kThings[0].high);
  const auto addBox = [this](AnnotationBoxType type) {
    auto* box = Add<VaelAnnotationBox>();
    box->SetPosition({-200, -200, -50});
    box->m_vSize = {400, 400, 200};
    box->m_eBoxType = type;
    box->Register();
    return box;
  };
  // The wall found above is still a cover with an including box. An excluding box of the same size
  // wins over it until it is disposed of.
  addBox(kAnnotationBox_Include);
  EXPECT_TRUE(findsCover());
  VaelAnnotationBox* forbidden = addBox(kAnnotationBox_Exclude);
  EXPECT_FALSE(findsCover());
  forbidden->DisposeObject();
  EXPECT_TRUE(findsCover());
}

// Ledges

class LedgeTest : public CoverTest
{
protected:
  // Adds a railing that the avatar can use from his side.
  LedgeTest()
  {
    // The solid box and the mesh of the ledge have the same extents, so what blocks him is also
    // what he climbs. Mesh and variable are set before OnLoaded is called by hand.
    m_Scenery.AddSolidBox({-200, 100, 0}, {200, 108, 95});
    m_Ledge->SetMesh(VStaticMesh::CreateFromData("ledge", MakeBoxMeshData({-200, 100, 0}, {200, 108, 95})));
    m_Ledge->SetVariable("SideMinusY", "TRUE");
    m_Ledge->OnLoaded();
  }

  // Starts the leap without the controls. A failed assertion leaves only this helper, and the test
  // goes on without a leap.
  void LeapToLedge()
  {
    VaelLedge::ClimbPositions positions;
    ASSERT_TRUE(m_Ledge->ComputeClimbPositions(m_Avatar->GetPosition(), positions, true, {.farDistance = 100}));
    m_Avatar->StartRailingJump(m_Ledge, positions.teleport);
  }

  // Created after the base fixture has set up the scene and before the constructor body configures
  // it.
  VaelLedge* m_Ledge = Add<VaelLedge>();
};

TEST_F(LedgeTest, HeClimbsOverToTheOtherSide)
{
  LeapToLedge();
  EXPECT_TRUE(m_Avatar->IsUsingLedge()) << "so he can't save";
  RunSeconds(3.0f);
  EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::Normal);
  // The back face is at y = 108, and he lands 40 behind it.
  EXPECT_NEAR(m_Avatar->GetPosition().y, 148, 3);
  EXPECT_NEAR(m_Avatar->GetPosition().z, 0, 3);
  EXPECT_TRUE(m_Avatar->GetController()->IsGravityEnabled());
  EXPECT_FALSE(m_Avatar->IsUsingLedge());

  VaelLedge::ClimbPositions positions;
  EXPECT_FALSE(m_Ledge->ComputeClimbPositions(m_Avatar->GetPosition(), positions, false, {})) << "from behind";
}

// Behind the railing stands a crate, and the nearest free place is behind that.
TEST_F(LedgeTest, ABlockedSideIsReachedByAnotherLeapButNotThroughAWall)
{
  // The mesh of the base fixture covers the whole floor and would offer places close behind the
  // railing. The new one begins at y = 200, beyond the crate.
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
  m_Scenery.AddFlatNavMesh({-1000, 200, 0}, {1000, 1000, 0});
  m_Scenery.AddSolidBox({-60, 110, 0}, {60, 160, 200});
  // The wall is never removed, so the pass without it must come first. With it he ends at about y
  // = 65, on his own side of the railing.
  for (const bool hasWall : {false, true})
  {
    if (hasWall)
      m_Scenery.AddSolidBox({-1000, 170, 0}, {1000, 180, 500});
    m_Avatar->PlaceAt({});
    LeapToLedge();
    RunSeconds(4.0f);
    EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::Normal);
    EXPECT_NEAR(m_Avatar->GetPosition().y, hasWall ? 65 : 200, 10);
  }
}

// The zone of the ledge is unloaded while the avatar uses it.
TEST_F(LedgeTest, HeLetsGoOfALedgeThatVanishes)
{
  LeapToLedge();
  RunSeconds(0.1f);
  // The leap is still under way here. From now on m_Ledge must not be used.
  m_Ledge->DisposeObject();
  RunSeconds(3.0f);
  EXPECT_EQ(m_Avatar->m_eMoveState, AvatarMoveState::Normal);
  EXPECT_TRUE(m_Avatar->GetController()->IsGravityEnabled());
  EXPECT_FALSE(m_Avatar->IsUsingLedge());
}
