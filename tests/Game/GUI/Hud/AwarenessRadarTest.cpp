/*
 * Tests the awareness radar by playing single frames to it: observers report how aware they are
 * between the two scene callbacks, and the resulting screen masks are then counted by colour. The
 * radar belongs to the game and keeps its state from one report to the next, so the order of the
 * frames within a test matters.
 */
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Game/App/GameConstants.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "tests/Support/GameTest.h"

class AwarenessRadarTest : public GameTest
{
protected:
  // Green and blue fall as awareness rises: 255 * (1 - 0.3) is 178.5, rounded to 179, and 255 * (1
  // - 0.8) is 51.
  static constexpr VColorRef kThirdAware{255, 179, 179};
  static constexpr VColorRef kMostlyAware{255, 51, 51};

  // Runs a frame in which the observers report the values.
  void Report(const std::vector<std::pair<VisObject3D_cl*, float>>& reports)
  {
    Vision::Callbacks.OnUpdateSceneBegin.TriggerCallbacks();
    for (const auto& [observer, awareness] : reports)
      m_Radar.ReportAwareness(awareness, observer);
    Vision::Callbacks.OnUpdateSceneFinished.TriggerCallbacks();
  }
  VisObject3D_cl* AddObserver(const hkvVec3& position)
  {
    auto* observer = Add<VisObject3D_cl>();
    observer->SetPosition(position);
    return observer;
  }
  static int CountMasks(VColorRef color)
  {
    return static_cast<int>(std::ranges::count(VisScreenMask_cl::GetScreenMasks(), color, &VisScreenMask_cl::GetColor));
  }

  AwarenessRadar& m_Radar = *GetAwarenessRadar();
};

TEST_F(AwarenessRadarTest, AnArrowPointsAtEachObserverAndTheRingShowsTheMostAware)
{
  VisObject3D_cl* ahead = AddObserver({500, 0, 300});
  VisObject3D_cl* behind = AddObserver({-500, 0, -100});
  // The third observer reports 0 and must not add a mask.
  Report({{ahead, 0.3f}, {behind, 0.8f}, {AddObserver({0, 9, 0}), 0.0f}});
  EXPECT_EQ(1, CountMasks(kThirdAware));
  EXPECT_EQ(2, CountMasks(kMostlyAware)) << "arrow and ring";
  const auto arrow = std::ranges::find(VisScreenMask_cl::GetScreenMasks(), kThirdAware, &VisScreenMask_cl::GetColor);
  EXPECT_LT((*arrow)->GetPos().y, 0.0f) << "above the middle, which is at 0 without a window";

  // The one behind is missing from this frame, so its arrow goes and the ring takes the colour of
  // 0.3, which makes two masks. The last maximum is still the 0.8 of the frame before.
  Report({{ahead, 0.3f}});
  EXPECT_FLOAT_EQ(0.8f, m_Radar.GetLastMaximum());
  EXPECT_EQ(2, CountMasks(kThirdAware));
  EXPECT_EQ(0, CountMasks(kMostlyAware));
  Report({});
  EXPECT_EQ(0, CountMasks(kThirdAware));
}

TEST_F(AwarenessRadarTest, BeingSeenCostsTimeOncePerObserverInAChallenge)
{
  const float penalty = static_cast<float>(m_Globals->GetConstants().challenge.penalty);
  GetGame().m_ChallengeMode = true;
  VisObject3D_cl* camera = AddObserver({500, 0, 0});
  Report({{camera, 0.99f}});
  EXPECT_EQ(0.0f, m_Globals->m_LevelTime);
  // 0.99 was not yet seen. The full 1.0 costs the penalty, and the second frame with it costs
  // nothing more.
  Report({{camera, 1.0f}});
  Report({{camera, 1.0f}});
  EXPECT_EQ(penalty, m_Globals->m_LevelTime);
}
