/*
 * Checks what the renderer regards as visible: the frustum by itself, then whole worlds with
 * rooms, doors, backdrops, highlight boxes and occlusion queries. Most world tests place objects,
 * draw the world and ask the collector afterwards, because its answers describe the frame drawn
 * last. After every change of position or state they therefore draw again before asking. Rooms
 * builds zones and portals by hand in place of a loaded scene.
 */
#include "Engine/Base/Tasks.h"
#include "Engine/Scene/Light.h"
#include "tests/Support/WorldFixture.h"

#include <set>

namespace
{
// Rooms in a row along x, which are connected by doors.
class Rooms : public IVisSceneManager_cl
{
public:
  Rooms() { Vision::SetSceneManager(this); }
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return nullptr; }

  // The scene manager owns the room through a unique pointer, so the returned address stays valid
  // when more rooms are added.
  VisVisibilityZone_cl* AddRoom(const hkvVec3& low, const hkvVec3& high)
  {
    VisVisibilityZone_cl* room = m_VisibilityZones.emplace_back(std::make_unique<VisVisibilityZone_cl>()).get();
    room->m_BoundingBox = {low, high};
    return room;
  }
  void AddDoor(VisVisibilityZone_cl* from, VisVisibilityZone_cl* to, float x, float left, float right)
  {
    // A door is an upright rectangle at one x, from left to right along y and 200 high. Both rooms
    // must list it, so that it can be looked through from either side.
    VisPortal_cl* door = m_Portals.emplace_back(std::make_unique<VisPortal_cl>()).get();
    door->m_Vertices = {{x, left, -100}, {x, left, 100}, {x, right, 100}, {x, right, -100}};
    door->m_Zones[0] = from;
    door->m_Zones[1] = to;
    from->m_Portals.push_back(door);
    to->m_Portals.push_back(door);
  }
};
}

TEST(FrustumTest, TellsInsideFromOutside)
{
  VisFrustum_cl frustum;
  EXPECT_TRUE(frustum.Contains({-1, -1, -1}));                                                 // without planes
  // At a distance of 500 the view reaches 500 * tan(45) = 500 to each side, so x runs from -400 to
  // 600, and 500 * tan(30) = 289 up and down. The cases lie just inside and just outside of these
  // limits and of the clip planes at 10 and 1000.
  frustum.Set({100, 0, 0}, hkvEulerUtil::ConvertEulerToMat3_Deg(90, 0, 0), 90, 60, 10, 1000);  // looks along y
  const struct
  {
    hkvVec3 point;
    bool isInside;
  } cases[] = {
      {{100, 500, 0}, true},    {{100, 5, 0}, false},     {{100, 1001, 0}, false},   {{590, 500, 0}, true},
      {{610, 500, 0}, false},   {{-390, 500, 0}, true},   {{-410, 500, 0}, false},   {{100, 500, 280}, true},
      {{100, 500, 295}, false}, {{100, 500, -280}, true}, {{100, 500, -295}, false}, {{100, -500, 0}, false},
  };
  // A context with the same camera, angles and planes must come to the same answers.
  VisRenderContext_cl context;
  context.GetCamera()->SetPosition({100, 0, 0});
  context.GetCamera()->SetOrientation({90, 0, 0});
  context.SetFOV(90, 60);
  context.SetClipPlanes(10, 1000);
  for (const auto& test : cases)
  {
    EXPECT_EQ(frustum.Contains(test.point), test.isInside)
        << test.point.x << " " << test.point.y << " " << test.point.z;
    EXPECT_EQ(context.GetViewFrustum().Contains(test.point), test.isInside);
  }
  // The box runs from x = 550 to 900 and crosses the border at 600, so a part inside is enough.
  EXPECT_TRUE(frustum.Overlaps({{550, 490, -10}, {900, 510, 10}}));
}

class VisibilityTest : public WorldFixture
{
protected:
  bool IsSeen(const VisBaseEntity_cl* entity)
  {
    DrawWorld();
    return GetCollector().WasVisible(entity);
  }
};

TEST_F(VisibilityTest, FindsWhatTheViewSees)
{
  VisBaseEntity_cl* front = AddEntity(kRed, {200, 0, 0});
  VisBaseEntity_cl* back = AddEntity(kRed, {-200, 0, 0});
  // The centre lies behind the camera, but the radius of 100 reaches x = 50, into the view.
  const VSmartPtr<VisLightSource_cl> light = new VisLightSource_cl(VisLightType::Point, {-50, 0, 0}, 100);
  DrawWorld();
  EXPECT_TRUE(GetCollector().WasVisible(front));
  EXPECT_FALSE(GetCollector().WasVisible(back));
  EXPECT_TRUE(GetCollector().WasVisible(light));
  // A mark made by hand counts until the next frame is drawn.
  GetCollector().SetEntityWasVisible(back);
  EXPECT_TRUE(GetCollector().WasVisible(back));
  light->SetStatus(0);
  DrawWorld();
  EXPECT_FALSE(GetCollector().WasVisible(back));
  EXPECT_FALSE(GetCollector().WasVisible(light));
  light->DisposeObject();
}

TEST_F(VisibilityTest, WallsHideWhatNoDoorShows)
{
  Rooms rooms;
  auto* first = rooms.AddRoom({-100, -500, -100}, {300, 500, 100});
  auto* second = rooms.AddRoom({300, -500, -100}, {800, 500, 100});
  auto* third = rooms.AddRoom({800, -500, -100}, {1500, 500, 100});
  // Seen from the origin, the first door lets the view spread to y = 133 at most at x = 800. The
  // second door starts at y = 300, so the third room stays hidden and two zones are visible.
  rooms.AddDoor(first, second, 300, -50, 50);
  rooms.AddDoor(second, third, 800, 300, 400);
  VisBaseEntity_cl* ahead = AddEntity(kRed, {500, 0, 0});
  // The line from the origin to this entity meets the wall at x = 300 at y = 225, far beside the
  // door, which ends at 50.
  VisBaseEntity_cl* besideDoor = AddEntity(kRed, {400, 300, 0});
  VisBaseEntity_cl* third1 = AddEntity(kRed, {1000, 400, 0});
  VisBaseEntity_cl* outdoors = AddEntity(kRed, {2000, 0, 0});

  EXPECT_TRUE(IsSeen(ahead));
  EXPECT_FALSE(IsSeen(besideDoor));
  EXPECT_FALSE(IsSeen(third1));
  EXPECT_TRUE(IsSeen(outdoors));  // outside of all rooms, nothing hides the object
  EXPECT_EQ(GetCollector().GetVisibleZones().size(), 2u);
  // A covered door must hide what lies behind it, as a wall does.
  rooms.GetPortals()[0]->m_IsCovered = true;
  EXPECT_FALSE(IsSeen(ahead));
  rooms.GetPortals()[0]->m_IsCovered = false;

  // From here the line to besideDoor crosses x = 300 at y = 27, within the door.
  m_Main->GetCamera()->SetPosition({290, 0, 0});  // in the doorway
  m_Main->GetCamera()->SetOrientation({45, 0, 0});
  EXPECT_TRUE(IsSeen(besideDoor));
  m_Main->GetCamera()->SetOrientation({0, 0, 0});
  // The line to third1 crosses x = 800 at y = 360, between 300 and 400.
  m_Main->GetCamera()->SetPosition({500, 300, 0});
  EXPECT_TRUE(IsSeen(third1));                     // through the second door, at an angle
  m_Main->GetCamera()->SetPosition({-300, 0, 0});  // outside of all rooms
  EXPECT_TRUE(IsSeen(third1));
}

TEST_F(VisibilityTest, NoRoomHidesABackdrop)
{
  Rooms rooms;
  rooms.AddRoom({-100, -500, -100}, {300, 500, 100});
  rooms.AddRoom({300, -500, -100}, {800, 500, 100});
  // The mesh lies in the second room, and no door leads there from the first, where the camera is.
  VisStaticMeshInstance_cl* roof = AddStatic(kRed, {{{400, -50, 50}, {500, 50, 150}}});
  DrawWorld();
  EXPECT_EQ(GetCollector().GetVisibleStaticGeometry(2).GetCount(), 0);
  roof->SetVariable("Backdrop", "TRUE");
  DrawWorld();
  EXPECT_EQ(GetCollector().GetVisibleStaticGeometry(2).GetCount(), 1);
}

TEST_F(VisibilityTest, BoxesAreReportedWhileTheyAreActiveAndInSight)
{
  using Box = VisVisibilityObjectAABox_cl;
  const VSmartPtr<Box> box = new Box(Box::kTest_Frustum | Box::kTest_FarClip);
  box->SetLocalBoundingBox({{-10, -10, -10}, {10, 10, 10}});
  box->SetPosition({300, 0, 0});
  box->m_TypeBits = 0x10000;
  // Draws a frame first, and demands that the box is the only one in the list.
  const auto isReported = [&] {
    DrawWorld();
    return GetCollector().m_Highlights.GetCount() == 1 && GetCollector().m_Highlights.Get(0) == box;
  };
  EXPECT_FALSE(isReported());
  box->SetActive(true);
  EXPECT_TRUE(isReported());
  // The box is about 300 away, beyond this limit. A distance of 0 means that there is no limit.
  box->m_FarClipDistance = 200;
  EXPECT_FALSE(isReported());
  box->m_FarClipDistance = 0;
  VisBaseEntity_cl* owner = AddEntity(kRed, {300, 0, 0});
  // From here on the box moves with its owner: behind the camera at x = -300, then back into view.
  box->AttachToParent(owner);
  owner->SetPosition({-300, 0, 0});
  EXPECT_FALSE(isReported());
  owner->SetPosition({300, 50, 0});
  EXPECT_TRUE(isReported());
  box->DisposeObject();
  EXPECT_FALSE(isReported());
}

TEST_F(VisibilityTest, QueriesTellWhatIsHidden)
{
  VisBaseEntity_cl* hidden = AddEntity(kRed, {400, 0, 0});
  VisBaseEntity_cl* open = AddEntity(kRed, {400, 200, 0});
  VisBaseEntity_cl* around = AddEntity(kRed, {0, 0, 0});  // with the camera inside
  around->SetVisibleBitmask(0);
  // The wall is 50 wide to each side at a distance of 200, so at 400 it covers 100 to each side.
  // That hides the entity at y = 0 but not the one at y = 200.
  AddStatic(kGreen, {{{200, -50, -50}, {210, 50, 50}}});
  EXPECT_TRUE(GetCollector().PassedOcclusionQuery(hidden));  // always true before the first answer
  Vision::GetThreadManager()->SetLockstep(true);             // makes answers arrive in a fixed frame
  for (const bool isDrawing : {true, false})                 // the GPU answers, then rays
  {
    SCOPED_TRACE(isDrawing);
    VVideoDevice::SetDrawing(isDrawing);
    // Answers arrive some frames after the request, so the same requests are repeated for three
    // frames before they are checked.
    for (int frame = 0; frame < 3; ++frame)
    {
      VVideoDevice::BeginFrame();
      VisRenderer_cl::RenderContextsOfNoNode();
      for (VisBaseEntity_cl* entity : {hidden, open, around})
        GetCollector().RequestOcclusionQuery(entity);
      GetCollector().PerformOcclusionQueries();
      VVideoDevice::Present();
    }
    EXPECT_FALSE(GetCollector().PassedOcclusionQuery(hidden));
    EXPECT_TRUE(GetCollector().PassedOcclusionQuery(open));
    EXPECT_TRUE(GetCollector().PassedOcclusionQuery(around));
    // The entities change places for the second round, so an answer left over from the first would
    // be wrong for both.
    std::swap(hidden, open);
    hidden->SetPosition({400, 0, 0});
    open->SetPosition({400, 200, 0});
  }
}
