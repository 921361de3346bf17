#include "Game/Avatar/Avatar.h"
#include "tests/Support/CharacterTest.h"

namespace
{
class AvatarMovementTest : public CharacterTest
{
protected:
  AvatarMovementTest()
  {
    m_Scenery.AddFloor();
    m_Avatar = static_cast<Avatar*>(SpawnCharacter<Avatar>({}, kPlayerModel));
    GetGame().AttachPlayerCamera();
    RunFrames(2);
  }

  Avatar* m_Avatar;
};

// Ten seconds of running, resting, walking and sneaking into all directions.
TEST_F(AvatarMovementTest, GoesTheSameWayAtEveryFrameRate)
{
  struct Leg
  {
    int seconds;
    std::vector<const char*> keys;
  };
  const Leg kLegs[] = {
      {3, {"CT_KB_W", "CT_KB_LSHIFT"}}, {1, {}}, {2, {"CT_KB_D"}}, {2, {"CT_KB_LCTRL", "CT_KB_S", "CT_KB_LSHIFT"}},
      {1, {"CT_KB_W", "CT_KB_A"}},      {1, {}}};
  std::vector<hkvVec3> ends;
  for (const int rate : {60, 20, 240})
  {
    m_Avatar->PlaceAt({});
    m_Avatar->SetDirection({1, 0, 0});
    Vision::GetTimer()->SetFixedStep(1.0f / static_cast<float>(rate));
    RunFrames(rate);
    for (const Leg& leg : kLegs)
    {
      for (const char* key : leg.keys)
        VInput::InjectControl(GetControlCode(key), 1.0f);
      RunFrames(rate * leg.seconds);
      for (const char* key : leg.keys)
        VInput::InjectControl(GetControlCode(key), 0.0f);
    }
    ends.push_back(m_Avatar->GetPosition());
    EXPECT_TRUE(IsCloseTo(ends.back(), ends.front(), 0.05f * ends.front().GetLength())) << rate << " frames a second";
    m_Avatar->OnSneakTogglePressed();
  }
  EXPECT_GT(ends.front().GetLength(), 500.0f);
}

TEST_F(AvatarMovementTest, AnswersInTheFrameOfTheInput)
{
  RunSeconds(1.0f);
  const hkvVec3 before = m_Avatar->GetDirection();
  VInput::InjectControl(GetControlCode("CT_KB_D"), 1.0f);
  RunFrames();
  EXPECT_GT(m_Avatar->GetDirection().GetAngleBetween(before), 5.0f);
  RunSeconds(0.1f);
  EXPECT_GT(m_Avatar->GetPosition().GetLength(), 1.0f);
}
}
