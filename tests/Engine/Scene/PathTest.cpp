/*
 * Builds small paths in a scene and checks the points, directions and lengths they report. A path
 * can be walked in two ways: EvalPoint gives every segment an equal share of the parameter, while
 * EvalPointSmooth spreads the parameter by distance along the path. The tests compare both on
 * straight lines, curves and paths with coinciding nodes, and then turn, archive and dispose
 * paths. AddPath and AddArc fill the paths node by node after adding them to the scene.
 */
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Path.h"
#include "tests/Support/SceneFixture.h"

#include <limits>

namespace
{
class PathTest : public SceneFixture
{
protected:
  VisPath_cl* AddPath(std::initializer_list<hkvVec3> positions)
  {
    VisPath_cl* path = Add<VisPath_cl>();
    for (const hkvVec3& position : positions)
      path->AddPathNode(std::make_unique<VisPathNode_cl>(position));
    return path;
  }

  // Adds a quarter of a circle with a radius of 100, from +x to +y.
  VisPath_cl* AddArc()
  {
    // A cubic curve comes close to a quarter circle when its control points lie about 0.552 times
    // the radius from the ends, hence 55.2 for a radius of 100.
    constexpr float kPull = 55.2f;
    VisPath_cl* path = AddPath({{100, 0, 0}, {0, 100, 0}});
    path->GetPathNode(0)->SetType(VPathNodeType::Curved);
    path->GetPathNode(0)->SetControlVectors({}, {0, kPull, 0});
    path->GetPathNode(1)->SetControlVectors({kPull, 0, 0}, {});
    return path;
  }
};
}

TEST_F(PathTest, IsWalkedBySegmentsOrByLength)
{
  const VisPath_cl* path = AddPath({{0, 0, 0}, {300, 0, 0}, {300, 100, 0}});
  // With two segments, t = 0.25 is the middle of the first one, x = 150, but a quarter of the
  // whole length of 400 is only x = 100. At t = 0.5 the walk by segments stands on the corner and
  // already reports the direction of the next segment. Values below 0 or above 1 stop at the ends,
  // and a NaN counts as the start.
  const struct
  {
    float t;
    hkvVec3 bySegments, direction, byLength;
  } cases[] = {
      {-1.0f, {0, 0, 0}, {1, 0, 0}, {0, 0, 0}},
      {0.25f, {150, 0, 0}, {1, 0, 0}, {100, 0, 0}},
      {0.5f, {300, 0, 0}, {0, 1, 0}, {200, 0, 0}},
      {0.75f, {300, 50, 0}, {0, 1, 0}, {300, 0, 0}},
      {1.0f, {300, 100, 0}, {0, 1, 0}, {300, 100, 0}},
      {7.0f, {300, 100, 0}, {0, 1, 0}, {300, 100, 0}},
      {std::numeric_limits<float>::quiet_NaN(), {0, 0, 0}, {1, 0, 0}, {0, 0, 0}},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.t);
    hkvVec3 point;
    hkvVec3 direction;
    ASSERT_TRUE(path->EvalPoint(test.t, point, &direction));
    ExpectNear(point, test.bySegments);
    ExpectNear(direction.GetNormalized(), test.direction);
    ASSERT_TRUE(path->EvalPointSmooth(test.t, point));
    ExpectNear(point, test.byLength);
  }
  EXPECT_NEAR(path->CalcLen(), 400, 0.01f);
  EXPECT_EQ(path->GetNodeParameterSmooth(0), 0.0f);
  // The corner lies 300 of 400 units along the path.
  EXPECT_NEAR(path->GetNodeParameterSmooth(1), 0.75f, 1e-4f);
  EXPECT_EQ(path->GetNodeParameterSmooth(2), 1.0f);

  // The segments are now 100 and 300 long instead of 300 and 100. The total stays at 400, so only
  // the parameter of the middle node, 100 / 400, can reveal lengths kept from the first
  // measurement.
  path->GetPathNode(1)->SetPosition({0, 100, 0});
  EXPECT_NEAR(path->CalcLen(), 400, 0.01f);
  EXPECT_NEAR(path->GetNodeParameterSmooth(1), 0.25f, 1e-4f) << "measured again";
}

TEST_F(PathTest, KeepsItsSpeedOnCurves)
{
  const VisPath_cl* arc = AddArc();
  // A quarter of the circumference is 100 * pi / 2, or about 157.08.
  EXPECT_NEAR(arc->CalcLen(), 157.08f, 0.2f);
  constexpr int kSteps = 100;
  hkvVec3 last(100, 0, 0);
  for (int i = 1; i <= kSteps; ++i)
  {
    hkvVec3 point;
    hkvVec3 direction;
    arc->EvalPointSmooth(static_cast<float>(i) / kSteps, point, &direction);
    // The circle is centred on the origin, so the length of each point is the radius, the distance
    // between neighbours is about 1.57, and the direction stands at a right angle to the point
    // itself.
    EXPECT_NEAR(point.GetLength(), 100, 0.1f);
    EXPECT_NEAR(point.GetDistanceTo(last), arc->CalcLen() / kSteps, 0.02f);
    EXPECT_NEAR(direction.GetAngleBetween(point), 90, 0.5f);
    last = point;
  }
}

TEST_F(PathTest, AlwaysHasADirection)
{
  // The sevens show that a path without nodes returns false and leaves the output as it was.
  hkvVec3 point(7, 7, 7);
  hkvVec3 direction;
  EXPECT_FALSE(AddPath({})->EvalPointSmooth(0.5f, point));
  EXPECT_EQ(point.x, 7.0f);
  EXPECT_TRUE(AddPath({{1, 2, 3}})->EvalPointSmooth(0.5f, point, &direction));
  ExpectNear(point, {1, 2, 3});
  // A single node has no segment to take a direction from, so +x is the fallback.
  ExpectNear(direction, {1, 0, 0});

  // Two nodes share a position, and the control points of the curve are at its ends.
  VisPath_cl* path = AddPath({{0, 0, 0}, {0, 0, 0}, {0, 50, 0}, {0, 50, 0}});
  path->GetPathNode(1)->SetType(VPathNodeType::Curved);
  for (int i = 0; i < 4; ++i)
    path->GetPathNode(i)->SetControlVectors({}, {});
  // Only the middle one of the three segments has any length, from t = 1/3 to 2/3. The other
  // values fall into the segments of zero length, which have to borrow its direction.
  for (float t : {0.0f, 0.2f, 1.0f / 3.0f, 0.5f, 0.9f, 1.0f})
  {
    path->EvalPoint(t, point, &direction);
    ExpectNear(direction.GetNormalized(), {0, 1, 0});
    path->EvalPointSmooth(t, point, &direction);
    ExpectNear(direction.GetNormalized(), {0, 1, 0});
  }
}

TEST_F(PathTest, TakesItsNodesAlong)
{
  VisPath_cl* path = AddArc();
  // The quarter turn takes the start from (100, 0, 0) to (0, 100, 0), and the middle of the arc
  // from 45 to 135 degrees.
  path->SetPosition({0, 0, 50});
  path->SetOrientation({90, 0, 0});
  hkvVec3 point;
  path->EvalPointSmooth(0.0f, point);
  ExpectNear(point, {0, 100, 50});
  path->EvalPointSmooth(0.5f, point);
  ExpectNear(point, {-70.7f, 70.7f, 50}, 0.1f);
}

TEST_F(PathTest, ComesBackFromAnArchiveWithItsLoopClosed)
{
  VisPath_cl* path = AddPath({{0, 0, 0}, {100, 0, 0}, {0, 100, 0}});
  path->SetPosition({0, 0, 10});
  path->GetPathNode(1)->SetType(VPathNodeType::Curved);
  EXPECT_TRUE(path->SetVariable("closed", "1"));
  // The closing node is a fourth one at the place of the first. Copying twice would give a fifth
  // if loading added one to a path that already has it.
  const VisPath_cl* copy = Copy(Copy(path));
  ASSERT_EQ(copy->GetPathNodeCount(), 4) << "closed once";
  EXPECT_TRUE(copy->IsClosed());
  ExpectNear(copy->GetPathNode(3)->GetPosition(), {0, 0, 10});
  EXPECT_EQ(copy->GetPathNode(1)->GetType(), VPathNodeType::Curved);
  EXPECT_EQ(copy->GetPathNode(2)->GetIndex(), 2);
  EXPECT_EQ(copy->GetPathNode(2)->GetPath(), copy);
  EXPECT_EQ(copy->GetPathNode(4), nullptr);
}

TEST_F(PathTest, IsFoundByKeyWhileItIsInTheScene)
{
  // This object has the same key but is no path, so the search must pass over it. The search
  // ignores case, and the earlier of the two paths wins.
  Add<VisObject3D_cl>()->SetObjectKey("benchmarkpath");
  VisPath_cl* first = AddPath({{0, 0, 0}});
  first->SetObjectKey("BenchmarkPath");
  AddPath({{1, 0, 0}})->SetObjectKey("BenchmarkPath");
  EXPECT_EQ(VisGame_cl::SearchPath("BENCHMARKPATH"), first);
  EXPECT_EQ(VisGame_cl::SearchPath(""), nullptr);

  first->DisposeObject();
  // The second path still has this key, so the result need not be null; it only must not be the
  // disposed path.
  EXPECT_NE(VisGame_cl::SearchPath("BenchmarkPath"), first);
  hkvVec3 point;
  EXPECT_TRUE(first->EvalPointSmooth(0.5f, point)) << "who still walks it goes on";
}
