#include "Engine/Scene/Camera.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/OrbitCameraMode.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/PhysicsScenery.h"

#include <algorithm>
#include <cmath>

// A camera that follows a point on an empty plane.
class CameraTest : public GameTest
{
protected:
  CameraTest()
  {
    GetManager().SwitchModeWithTarget(m_Target, kCameraMode_Walk);
    GetManager().GetCurrentMode()->ResetBehindTarget(0.0f, true);
    GetManager().TakeOver();
  }

  CameraManager& GetManager() { return GetGame().GetCameraManager(); }
  VisContextCamera_cl& GetCamera() { return *GetMainCamera(); }

  static void UsePad()
  {
    VInput::InjectControl(CT_PAD_START, 1.0f);
    VInput::Update();
    VInput::InjectControl(CT_PAD_START, 0.0f);
  }

  VisBaseEntity_cl* m_Target = Spawn("VisBaseEntity_cl");
};

// The target runs sideways through the picture, where the eye sees the slightest shiver: a pixel is about a millimetre.
// Like a character, it moves by the time of the frame before.
TEST_F(CameraTest, FollowsWithoutShiveringAtAnyFrameRate)
{
  constexpr float kSpeed = 450.0f;
  const std::vector<float> kFrameTimes[] = {{1 / 20.0f}, {1 / 60.0f}, {1 / 240.0f}, {0.016f, 0.018f, 0.009f, 0.033f}};
  for (const bool usesPad : {false, true})
  {
    for (const std::vector<float>& frameTimes : kFrameTimes)
    {
      if (usesPad)
        UsePad();
      float lastLag = 0.0f, shiver = 0.0f, lastSeconds = 0.0f, time = 0.0f;
      for (size_t frame = 0; time < 4.0f; ++frame)
      {
        const float seconds = Vision::GetTimer()->GetTimeDifference();
        Vision::GetTimer()->SetFixedStep(frameTimes[frame % frameTimes.size()]);  // of the next frame
        m_Target->IncPosition({0.0f, kSpeed * lastSeconds, 0.0f});
        RunFrames();
        const float lag = m_Target->GetPosition().y - GetCamera().GetPosition().y;
        if (time > 3.0f)
          shiver = std::max(shiver, std::abs(lag - lastLag));
        lastLag = lag;
        lastSeconds = seconds;
        time += seconds;
      }
      EXPECT_LT(shiver, 0.05f) << (usesPad ? "pad, " : "mouse, ") << frameTimes.size() << " x " << frameTimes[0];
    }
  }
}
