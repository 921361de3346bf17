/*
 * Checks how objects in the scene turn, move, hang on each other and end. A change to a parent
 * runs down through its children to the modules connected to them, and disposal takes the same
 * way. EndRecorder and Listener write down what they are told, so the tests can compare the number
 * and order of the calls.
 */
#include "tests/Support/SceneFixture.h"

#include <limits>

namespace
{
class Object3DTest : public SceneFixture
{};

// Records the objects that are destroyed, and which data they still had.
class EndRecorder : public IVisCallbackHandler_cl
{
public:
  // Recording starts here, so a test creates the recorder after its setup and before the disposal
  // that it wants to see.
  EndRecorder() { VisObject3D_cl::OnObject3DDestroyed.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    const VisObject3D_cl* object = static_cast<VisObject3DData*>(data)->m_Object;
    m_Story += object->GetObjectKey().AsChar();
    // The key and the parent are read during the callback, which shows that an object is reported
    // before it loses them.
    m_Story += object->GetParent() ? " (on something) " : " ";
  }
  std::string m_Story;
};

class Listener : public VisModuleSystemChild_cl
{
public:
  void OnParentAltered() override
  {
    // Counted before leaving, so a listener that leaves at once still has one call. Leaving
    // changes the parent's list of listeners while the parent is going through it.
    ++m_CallCount;
    if (m_LeavesAtOnce)
      ConnectToParent(nullptr);
  }
  int m_CallCount = 0;
  bool m_LeavesAtOnce = false;
};
}

TEST_F(Object3DTest, OrientationAndDirectionAgree)
{
  VisObject3D_cl* object = Add<VisObject3D_cl>();
  const struct
  {
    hkvVec3 orientation, direction;
  } cases[] = {
      {{0, 0, 0}, {1, 0, 0}},
      {{90, 0, 0}, {0, 1, 0}},   // left
      {{0, 90, 0}, {0, 0, -1}},  // down
      {{180, -45, 0}, {-0.707f, 0, 0.707f}},
  };
  for (const auto& test : cases)
  {
    // Set and read back, because both forms must describe the same turn.
    object->SetOrientation(test.orientation);
    ExpectNear(object->GetDirection(), test.direction);
    ExpectNear(object->GetOrientation(), test.orientation);
  }
  // The length of a direction does not matter, so 300 units along -y give a yaw of -90 degrees.
  object->SetDirection({0, -300, 0});
  ExpectNear(object->GetOrientation(), {-90, 0, 0});
}

TEST_F(Object3DTest, TurnsOverByManySmallSteps)
{
  VisObject3D_cl* wheel = Add<VisObject3D_cl>();
  // 27 steps of 10 degrees make 270. A pitch of 90 looks down, so 270 looks up. The steps pass 90
  // and 180 on the way and must not get stuck or turn back there.
  for (int i = 0; i < 27; ++i)
    wheel->IncOrientation({0, 10, 0});
  ExpectNear(wheel->GetDirection(), {0, 0, 1});
}

TEST_F(Object3DTest, IgnoresPlacesThatAreNoNumbers)
{
  VisObject3D_cl* object = AddAt({1, 2, 3});
  object->SetDirection({0, 1, 0});
  object->SetPosition(hkvVec3::Unset());
  // One bad component is enough to refuse the whole value.
  object->IncPosition({std::numeric_limits<float>::infinity(), 0, 0});
  object->SetOrientation({0, 0, std::numeric_limits<float>::quiet_NaN()});
  object->SetDirection(hkvVec3::Unset());
  // A vector without length has no direction, so the old one stays.
  object->SetDirection({0, 0, 0});
  ExpectNear(object->GetPosition(), {1, 2, 3});
  ExpectNear(object->GetDirection(), {0, 1, 0});
}

TEST_F(Object3DTest, ChildrenFollowTheirParent)
{
  VisObject3D_cl* hand = AddAt({100, 0, 0});
  VisObject3D_cl* lantern = AddAt({110, 0, 0});
  VisObject3D_cl* flame = AddAt({110, 0, 5});
  lantern->AttachToParent(hand);
  flame->AttachToParent(lantern);
  // Attaching keeps the place in the world.
  ExpectNear(flame->GetPosition(), {110, 0, 5});

  hand->SetOrientation({90, 0, 0});
  // The flame is (10, 0, 5) away from the hand. A turn by 90 degrees makes that (0, 10, 5), seen
  // from the hand at x = 100.
  ExpectNear(flame->GetPosition(), {100, 10, 5});
  ExpectNear(flame->GetDirection(), {0, 1, 0});
  // The step counts along the axes of the world, not along those of the turned hand. The flame is
  // then (0, 20, 5) away from the hand.
  lantern->IncPosition({0, 10, 0});
  hand->SetPosition({0, 0, 0});
  ExpectNear(flame->GetPosition(), {0, 20, 5});

  // The lantern drops to the hand's own place, and the flame keeps its 5 units above the lantern.
  lantern->ResetLocalTransformation();
  ExpectNear(flame->GetPosition(), {0, 0, 5});
  // The flame already hangs on the hand by way of the lantern, so this would close a ring and is
  // refused.
  hand->AttachToParent(flame);
  EXPECT_EQ(hand->GetParent(), nullptr) << "nothing hangs on itself";
  lantern->DetachFromParent();
  hand->SetPosition({500, 0, 0});
  ExpectNear(flame->GetPosition(), {0, 0, 5});
}

TEST_F(Object3DTest, ItsEndTakesItsChildrenAlongAndIsToldOnce)
{
  VisObject3D_cl* guard = Add<VisObject3D_cl>();
  VisObject3D_cl* lamp = Add<VisObject3D_cl>();
  VisObject3D_cl* smoke = Add<VisObject3D_cl>();
  guard->SetObjectKey("guard");
  lamp->SetObjectKey("lamp");
  lamp->AttachToParent(guard);
  smoke->AttachToParent(guard);
  smoke->DetachFromParent();

  EndRecorder recorder;
  guard->DisposeObject();
  // The second call must do nothing, or the story below would name the guard twice.
  guard->DisposeObject();
  // The guard is told first. The lamp follows while it still has its parent. The smoke was
  // detached in time and is missing.
  EXPECT_EQ(recorder.m_Story, "guard lamp (on something) ");
  EXPECT_TRUE(lamp->IsDisposed());
  EXPECT_EQ(guard->GetNumChildren(), 0);
  EXPECT_FALSE(smoke->IsDisposed());
}

TEST_F(Object3DTest, ListenersHearOfEveryChangeOnce)
{
  VisObject3D_cl* lift = Add<VisObject3D_cl>();
  VisObject3D_cl* cabin = Add<VisObject3D_cl>();
  cabin->AttachToParent(lift);
  Listener listeners[3];
  // The first listener leaves in the middle of a round, and the two after it must still get their
  // call.
  listeners[0].m_LeavesAtOnce = true;
  for (Listener& listener : listeners)
    listener.ConnectToParent(cabin);

  lift->SetPosition({0, 0, 100});
  // The same place again is no change and brings no call, so three calls of SetPosition count as
  // two changes.
  lift->SetPosition({0, 0, 100});
  lift->SetPosition({0, 0, 200});
  EXPECT_EQ(listeners[0].m_CallCount, 1);
  EXPECT_EQ(listeners[1].m_CallCount, 2);
  EXPECT_EQ(listeners[2].m_CallCount, 2);

  // The cabin ends with the lift, and its listeners must not keep a pointer to it.
  lift->DisposeObject();
  EXPECT_EQ(listeners[1].GetModuleParent(), nullptr);
}
