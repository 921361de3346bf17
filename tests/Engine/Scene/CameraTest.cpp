/*
 * Flies and turns the camera entity with injected input and compares what the main context's view
 * does. The fixture fixes the timer at half a second per step, so flown distances repeat, and puts
 * the global timer and context back afterwards. Distances are measured against one step flown in
 * the same test, so no speed is written down.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Game.h"
#include "tests/Support/SceneFixture.h"

namespace
{
class FreeCameraTest : public SceneFixture
{
protected:
  FreeCameraTest()
  {
    VisRenderContext_cl::SetMainContext(new VisRenderContext_cl);
    // The view belongs to the context set one line above, so that order matters.
    m_View = VisRenderContext_cl::GetMainContext()->GetCamera();
    m_Camera = VisGame_cl::CreateEntity("VisMouseCamera_cl", {0, 0, 100});
    Vision::GetTimer()->SetFixedStep(0.5f);
  }
  ~FreeCameraTest() override
  {
    Vision::GetTimer()->SetFixedStep(0.0f);
    Vision::GetTimer()->SetSlowMotion(false);
    m_Camera->DisposeObject();
    VisRenderContext_cl::SetMainContext(nullptr);
  }

  // Holds the keys for half a second, and returns how far the camera has flown.
  hkvVec3 Fly(std::initializer_list<int> keys)
  {
    const hkvVec3 start = m_View->GetPosition();
    HoldKeys(keys, 1.0f);
    VInput::Update();
    Vision::GetTimer()->Update();
    RunFrame();
    // Letting go and updating once more keeps these keys from counting in the next call.
    HoldKeys(keys, 0.0f);
    VInput::Update();
    return m_View->GetPosition() - start;
  }
  static void HoldKeys(std::initializer_list<int> keys, float value)
  {
    for (int key : keys)
      VInput::InjectControl(key + kControl_KeyboardOffset, value);
  }

  VSmartPtr<VisBaseEntity_cl> m_Camera;
  VSmartPtr<VisContextCamera_cl> m_View;
};
}

TEST_F(FreeCameraTest, FliesWhereItLooksAndTakesTheViewAlong)
{
  ExpectNear(m_View->GetPosition(), {0, 0, 100});
  const float step = Fly({'W'}).x;
  EXPECT_GT(step, 0.0f);
  // Back and right in equal parts give 1/sqrt(2), about 0.707, on each axis once normalized.
  ExpectNear(Fly({'S', 'D'}).GetNormalized(), {-0.707f, -0.707f, 0});
  ExpectNear(Fly({'E'}), {0, 0, step});
  EXPECT_GT(Fly({'W', kKey_LShift}).x, 2 * step);
  ExpectNear(Fly({'W', 'S'}), {0, 0, 0});

  m_Camera->SetDirection({0, 1, 0});
  ExpectNear(m_View->GetDirection(), {0, 1, 0});
  ExpectNear(Fly({'W'}), {0, step, 0});
  // At scale 0 slowed time would stand still, so the same step as before shows that the camera
  // flies in unslowed time.
  Vision::GetTimer()->SetSlowMotionScale(0.0f);
  Vision::GetTimer()->SetSlowMotion(true);
  ExpectNear(Fly({'W'}), {0, step, 0});
}

TEST_F(FreeCameraTest, LooksAroundWithTheMouse)
{
  const auto move = [&](float right, float down) {
    VInput::InjectMouseMove(right, down);
    VInput::Update();
    RunFrame();
    return m_View->GetOrientation();
  };
  EXPECT_LT(move(10, 0).x, 0.0f) << "right";
  EXPECT_GT(move(0, 10).y, 0.0f) << "down";
  // A huge move upwards has to stop short of tipping over: the pitch passes -80 degrees, yet the
  // up axis still has a positive z.
  EXPECT_LT(move(0, -100000).y, -80.0f);
  EXPECT_GT(m_View->GetRotationMatrix().GetColumn(2).z, 0.0f) << "never upside down";
}

TEST_F(FreeCameraTest, LeavesTheViewWhereItEnds)
{
  Fly({'W'});
  const hkvVec3 end = m_View->GetPosition();
  VisGame_cl::RemoveEntity(m_Camera);
  RunFrame();
  EXPECT_TRUE(m_Camera->IsDisposed());
  EXPECT_FALSE(m_View->IsDisposed());
  EXPECT_EQ(m_View->GetParent(), nullptr);
  ExpectNear(m_View->GetPosition(), end);
}
