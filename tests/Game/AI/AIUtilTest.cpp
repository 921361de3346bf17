#include "Engine/Physics/CollisionGroups.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/World/Search/AICovers.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

class AIUtilTest : public GameTest
{
protected:
  PhysicsScenery m_Scenery;
};

TEST_F(AIUtilTest, APointIsNearASegmentOnlyBetweenItsEnds)
{
  const hkvVec3 a(0, 0, 0), b(100, 0, 0);
  EXPECT_TRUE(IsPointNearSegment({50, 10, 0}, a, b, 10));
  EXPECT_FALSE(IsPointNearSegment({50, 11, 0}, a, b, 10));
  EXPECT_TRUE(IsPointNearSegment({100, 5, 0}, a, b, 10));
  EXPECT_FALSE(IsPointNearSegment({101, 0, 0}, a, b, 10));
  EXPECT_TRUE(IsPointNearSegment({0, 5, 0}, a, a, 10));
}

TEST_F(AIUtilTest, TheLastNodeOfAClosedPathDoesNotCount)
{
  auto* path = Add<VisPath_cl>();
  for (const float x : {0.0f, 100.0f, 200.0f, 0.0f})
    path->AddPathNode(std::make_unique<VisPathNode_cl>(hkvVec3(x, 0, 0)));
  EXPECT_EQ(path->GetPathNode(2), FindNearestPathNode({190, 0, 0}, path));
  EXPECT_EQ(path->GetPathNode(0), FindNearestPathNode({-10, 0, 0}, path));
  path->SetClosed(true);
  EXPECT_EQ(path->GetPathNode(0), FindNearestPathNode({-10, 0, 0}, path));
  EXPECT_FALSE(FindNearestPathNode({}, nullptr));
}

TEST_F(AIUtilTest, RaysFindWhatOfABodyCanBeShotAt)
{
  m_Scenery.AddSolidBox({100, -200, 0}, {110, 200, 110});
  hkvVec3 hit;
  EXPECT_FALSE(AITraceLine({0, 0, 50}, {200, 0, 50}, &hit, kCollisionMask_Geometry));
  EXPECT_NEAR(100.0f, hit.x, 0.1f);
  EXPECT_TRUE(TraceLineAtBodyHeights({200, 0, 0}, {0, 0, 133}, 180));
  EXPECT_FALSE(TraceLineAtBodyHeights({200, 0, 0}, {0, 0, 20}, 100));

  AICoverSpot spot;  // a spot behind the wall
  spot.position = {80, 0, 0};
  spot.direction = {-1, 0, 0};
  spot.coverHeight = 110;
  EXPECT_EQ(1, AITraceToTargetBody(spot, {300, 0, 0}, 180)) << "over the cover";
  EXPECT_EQ(0, AITraceToTargetBody(spot, {80, 300, 0}, 180)) << "the cover does not face it";
  spot.side = kAICoverSide_Left;
  spot.stepOut = {0, 1, 0};
  EXPECT_EQ(3, AITraceToTargetBody(spot, {300, 0, 0}, 180));
  spot.coverHeight = 200;
  EXPECT_EQ(2, AITraceToTargetBody(spot, {300, 0, 0}, 180));
}

TEST_F(AIUtilTest, APathIsSavedByItsNodes)
{
  VSmartPtr<VisPath_cl> path = Add<VisPath_cl>();
  path->AddPathNode(std::make_unique<VisPathNode_cl>(hkvVec3(1, 2, 3)));
  VSmartPtr<VisPath_cl> none;
  VaelSaveGame written;
  {
    const SaveStreamScope scope(written);
    AISerializePath(path);
    AISerializePath(none);
  }
  VaelSaveGame read(written.TakeData());
  const SaveStreamScope scope(read);
  none = path;
  AISerializePath(path);
  AISerializePath(none);
  ASSERT_EQ(1, path->GetPathNodeCount());
  EXPECT_EQ(hkvVec3(1, 2, 3), path->GetPathNode(0)->GetPosition());
  EXPECT_FALSE(none);
}
