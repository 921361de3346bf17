/*
 * Builds box-shaped covers on a navigation mesh and checks the hiding spots that are found around
 * them. A test makes the ground first, then loads the cover, gives it its mesh and has the manager
 * rebuild its list, because the spots depend on both the shape and the ground beside it. The last
 * test looks at lifetime: guards hold spots through links that are cut with the cover, while an
 * index taken earlier stays readable.
 */
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/Entities/Cover/VaelCover.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <cmath>

#include <gmock/gmock.h>

// A cover of 200 x 100 in the middle of a yard. Characters can't come closer than 40 to it.
class CoversTest : public GameTest
{
protected:
  static constexpr float kHalfLength = 100, kHalfWidth = 50, kMargin = 40;
  static constexpr const char* kAllSides =
      "<P n='SidePlusX' v='1'/><P n='SidePlusY' v='1'/><P n='SideMinusY' v='1'/><P n='SideMinusX' v='1'/>";

  // Makes the ground, which ends at a wall at the given x.
  void MakeGround(float wall = 400)
  {
    PhysicsScenery::AddFlatNavMesh(
        {-400, -400, 0}, {400, 400, 0},
        [=](const hkvVec3& point) {
          // Leaves a hole around the cover and cuts the ground off at the wall. The point (130,
          // 80) is in the hole, while (150, 0) is ground. With the wall at 80 there is no ground
          // at the end of the cover at x = 100.
          return point.x < wall &&
                 (std::abs(point.x) > kHalfLength + kMargin || std::abs(point.y) > kHalfWidth + kMargin);
        },
        20);
  }

  const AICover& AddCover(float height, const char* sides = kAllSides)
  {
    LoadObjects(FormatString("<Object class='VaelCover' id='10'>%s</Object>", sides));
    const VSmartPtr<VStaticMesh> mesh = VStaticMesh::CreateFromData(
        "cover", MakeBoxMeshData({-kHalfLength, -kHalfWidth, 0}, {kHalfLength, kHalfWidth, height}));
    Find<VaelCover>("10")->SetMesh(mesh);
    // The rebuild has to follow SetMesh, as the spots are derived from the size of the mesh. A
    // cover without spots can still be found by its ID.
    GetCovers().Rebuild();
    return *GetCovers().FindCoverByUniqueID(10);
  }

  AICoverMgr& GetCovers() { return *m_Zone.GetContext().covers; }
  static int CountSteppingOut(const AICover& cover)
  {
    int count = 0;
    for (int i = 0; i < cover.GetSpotCount(); ++i)
      count += cover.GetSpot(i)->side != kAICoverSide_NoStepOut;
    return count;
  }

  AIZone m_Zone{nullptr};
};

TEST_F(CoversTest, EveryOpenEndOfACoverIsAPlaceToHide)
{
  const struct
  {
    const char* text;
    float height;
    const char* sides;
    float wall;
    int spots, steppingOut;
  } kCases[] = {
      {"low, in the open", 110, kAllSides, 400, 8, 8},      {"high, in the open", 300, kAllSides, 400, 8, 8},
      {"no side is for cover", 110, "", 400, 0, 0},         {"one side", 110, "<P n='SidePlusY' v='1'/>", 400, 2, 2},
      {"low, one end at a wall", 110, kAllSides, 80, 6, 4}, {"high, one end at a wall", 300, kAllSides, 80, 4, 4}};
  // Four sides with two ends each give 8 spots. A wall at one end takes away the 2 spots of that
  // side, which leaves 6. Two of these are at the wall and can't step out: behind a low cover they
  // remain, as one can shoot over it, but a high one loses them and has 4.
  for (const auto& one : kCases)
  {
    SCOPED_TRACE(one.text);
    // The ground of the previous case must be gone, or it would fill the place behind the wall.
    VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
    MakeGround(one.wall);
    const AICover& cover = AddCover(one.height, one.sides);
    EXPECT_EQ(cover.GetSpotCount(), one.spots);
    EXPECT_EQ(CountSteppingOut(cover), one.steppingOut);
    EXPECT_EQ(GetCovers().GetAcceptedCovers().size(), one.spots > 0 ? 1u : 0u);
    EXPECT_EQ(GetCovers().GetRejectedCovers().size(), one.spots > 0 ? 0u : 1u);
    Find<VaelCover>("10")->DisposeObject();
  }
}

TEST_F(CoversTest, ASpotTellsWhereItsGuardStandsLooksAndStepsOut)
{
  MakeGround();
  const AICover& cover = AddCover(110);
  // The box is 110 high, and the navigation mesh lies 10 above its foot.
  EXPECT_NEAR(cover.GetHeight(), 100, 0.1f) << "above the mesh";
  for (int i = 0; i < cover.GetSpotCount(); ++i)
  {
    const AICoverSpot& spot = *cover.GetSpot(i);
    EXPECT_TRUE(spot.IsLow());
    // The middle of the cover is at the origin, so the position of a spot is also the direction
    // from the cover to it.
    EXPECT_GT(spot.position.Dot(spot.direction), 0) << "outside of the cover, with the back to it";
    EXPECT_EQ(spot.stepOut.Dot(spot.direction), 0);
    EXPECT_GT(spot.stepOut.Dot(spot.position), 0) << "past the end that is nearer";
    // The sign of the cross product gives the side. With direction (0, 1) and stepOut (1, 0) its z
    // is -1, which is left.
    EXPECT_EQ(spot.direction.Cross(spot.stepOut).z < 0, spot.side == kAICoverSide_Left);
    std::vector<const AICoverSpot*> onNode;
    GetCovers().GetSpotsOnNode(spot.node, onNode);
    EXPECT_THAT(onNode, testing::Contains(&spot));
  }
}

// The spots must surround a rotated cover, even if its mesh does not begin at its middle.
TEST_F(CoversTest, SpotsFollowATurnedCover)
{
  PhysicsScenery::AddFlatNavMesh({-1000, -1000, 0}, {1000, 1000, 0}, nullptr, 20);
  // The turn maps (x, y) to (-y, x). The mesh then spans x from -100 to 0 and y from 0 to 200, and
  // its plus-X side lies at y = 200 with its middle at x = -50.
  LoadObjects("<Object class='VaelCover' id='10' ori='90/0/0'><P n='SidePlusX' v='1'/></Object>");
  const VSmartPtr<VStaticMesh> mesh =
      VStaticMesh::CreateFromData("corner", MakeBoxMeshData({0, 0, 0}, {200, 100, 100}));
  Find<VaelCover>("10")->SetMesh(mesh);
  GetCovers().Rebuild();
  const AICover& cover = *GetCovers().FindCoverByUniqueID(10);
  for (int i = 0; i < cover.GetSpotCount(); ++i)
  {
    EXPECT_NEAR(cover.GetSpot(i)->position.y, 200, 40);
    EXPECT_NEAR(cover.GetSpot(i)->position.x, -50, 60);
  }
}

// Jobs may still be reading the cover.
TEST_F(CoversTest, WhoHoldsASpotLosesItWithItsCover)
{
  MakeGround();
  AICoverSpot* spot = AddCover(110).GetSpot(3);
  const GlobalNodeID node = spot->node;
  // Held like a running job would hold it, so that this state of the covers outlives the disposal.
  const std::shared_ptr<const AICoverIndex> index = GetCovers().GetIndex();
  IntrusiveListNode link;
  link.LinkTo(&spot->referrers);
  EXPECT_EQ(link.GetOwner<AICoverSpot>(), spot);

  Find<VaelCover>("10")->DisposeObject();
  EXPECT_FALSE(link.IsLinked());
  EXPECT_FALSE(GetCovers().FindCoverByUniqueID(10));
  std::vector<const AICoverSpot*> onNode;
  GetCovers().GetSpotsOnNode(node, onNode);
  EXPECT_TRUE(onNode.empty());
  // The old index still finds the spot, but its pointer to the cover is null by now. Whoever reads
  // from a held index has to check that pointer first.
  index->GetSpotsOnNode(node, onNode);
  ASSERT_FALSE(onNode.empty());
  EXPECT_EQ(onNode.front()->cover, nullptr);
}
