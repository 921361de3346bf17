/*
 * Places one emitter in the level, moves the camera or the owner, and judges the sound by the
 * mixed output as well as by the component's own state. The component reacts while frames run, so
 * a test changes something, runs frames and then asks. The events come from a small project with
 * known stage lengths, so the elapsed time tells what should be playing.
 */
#include "Game/Avatar/Avatar.h"
#include "Game/Entities/VaelSoundComp.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/SoundProject.h"
#include "tests/Support/SoundRecording.h"

namespace
{
class VaelSoundCompTest : public GameTest
{
protected:
  // Adds a sound component to an entity at (1000, 0, 0) that faces +y.
  VaelSoundComp* AddEmitter(const char* event, const char* properties = "")
  {
    LoadObjects(
        FormatString("<Object class='VaelBaseEntity' id='1' key='emitter' pos='1000/0/0' ori='90/0/0'>"
                     "<Component class='VaelSoundComp'><P n='SoundEventName' v='%s'/>%s</Component></Object>",
                     event, properties));
    return VCast<VaelSoundComp>(*Find<VisBaseEntity_cl>("emitter")->GetComponents().begin());
  }
  void MoveCamera(const hkvVec3& position)
  {
    VisRenderContext_cl::GetMainContext()->GetCamera()->SetPosition(position);
    RunFrames(2);
  }
  SoundRecording Listen()
  {
    // These frames are not recorded, so that the mix can settle after a change.
    RunFrames(8);
    SoundRecording recording;
    for (int i = 0; i < 8; ++i)
    {
      RunFrames();
      recording.AddLastMix();
    }
    return recording;
  }

  TestSoundProject m_Project{R"(
    <event name="hum"><stage hold="true"><sound wave="sine" seconds="1"/></stage></event>
    <event name="song"><stage><sound wave="sine" seconds="1"/></stage><stage><sound seconds="1"/></stage></event>
    <event name="beep"><stage><sound wave="sine" seconds="0.25"/></stage></event>
    <event name="winch_keyoff"><stage hold="true"><sound/></stage><stage><sound seconds="0.5"/></stage></event>)"};
};

TEST_F(VaelSoundCompTest, StartsNearTheCameraAndStopsOnlyFarFromIt)
{
  const VaelSoundComp* emitter = AddEmitter("hum");
  // The order matters, as starting and stopping have different limits: 510 starts it, 5500 keeps
  // it going although that would be too far to start, and 5520 stops it.
  for (const auto& [distance, plays] : {std::pair(520.0f, false), {510.0f, true}, {5500.0f, true}, {5520.0f, false}})
  {
    MoveCamera({1000 - distance, 0, 0});
    EXPECT_EQ(emitter->IsPlaying(), plays) << distance;
  }
}

TEST_F(VaelSoundCompTest, FollowsItsOwnerAndEndsWithIt)
{
  // The owner faces +y, so the offset puts the sound at y = 200. Moving the owner to y = -400 puts
  // it at -200, on the other side of the camera.
  AddEmitter("hum", "<P n='PositionOffset' v='200/0/0'/>");
  MoveCamera({1000, 0, 0});
  EXPECT_GT(Listen().GetBalance(), 10);
  Find<VisBaseEntity_cl>("emitter")->SetPosition({1000, -400, 0});
  EXPECT_LT(Listen().GetBalance(), -10);

  Find<VisBaseEntity_cl>("emitter")->DisposeObject();
  RunFrames(2);
  EXPECT_TRUE(VSoundManager::GlobalManager().GetPlayingEvents().empty());
}

TEST_F(VaelSoundCompTest, APlaneSoundsFromItsNearestPoint)
{
  const VaelSoundComp* emitter = AddEmitter("hum", "<P n='IsPlane' v='TRUE'/>");
  // The plane lies at y = 0 and spans x from 500 to 1000 and z from 0 to 200. The camera's
  // position is clamped to it: 1200 becomes 1000 and -80 becomes 0.
  const std::pair<hkvVec3, hkvVec3> cases[] = {
      {{800, 300, 50}, {800, 0, 50}}, {{1200, 0, -80}, {1000, 0, 0}}, {{300, -100, 900}, {500, 0, 200}}};
  for (const auto& [camera, nearest] : cases)
  {
    MoveCamera(camera);
    EXPECT_LT(emitter->GetSoundPosition().GetDistanceTo(nearest), 0.01f);
  }
  MoveCamera({600, 200, 50});
  EXPECT_LT(Listen().GetBalance(), -10);
}

TEST_F(VaelSoundCompTest, RestartsByItselfUnlessItIsInactive)
{
  VaelSoundComp* emitter = AddEmitter("beep");
  MoveCamera({900, 0, 0});
  RunSeconds(1);
  EXPECT_GT(Listen().GetLevel(), -40);
  SetObjectActive(emitter, false);
  EXPECT_LT(Listen().GetLevel(), -90);
  SetObjectActive(emitter, true);
  RunSeconds(1);
  EXPECT_GT(Listen().GetLevel(), -40);
}

TEST_F(VaelSoundCompTest, ScriptsStartItAndKeyItOff)
{
  VaelSoundComp* emitter = AddEmitter("winch_keyoff", "<P n='AutoRestart' v='FALSE'/>");
  MoveCamera({900, 0, 0});
  EXPECT_FALSE(emitter->IsPlaying());
  EXPECT_TRUE(emitter->Start(false, nullptr, nullptr, 0));
  EXPECT_FALSE(emitter->Start(false, nullptr, nullptr, 0));
  // Only true lets a playing sound start over, and the single event shows that the old one was
  // replaced.
  EXPECT_TRUE(emitter->Start(true, nullptr, nullptr, 0));
  EXPECT_EQ(VSoundManager::GlobalManager().GetPlayingEvents().size(), 1u);

  emitter->StopOrKeyOff();
  // The stage after the key-off lasts 0.5 seconds, so it still runs at 0.4 and is over at 0.6.
  RunSeconds(0.4f);
  EXPECT_TRUE(emitter->IsPlaying());
  RunSeconds(0.2f);
  EXPECT_FALSE(emitter->IsPlaying());
}

TEST_F(VaelSoundCompTest, ALoadedSoundGoesOnWhereItWas)
{
  VaelSoundComp* emitter = AddEmitter("song", "<P n='AutoRestart' v='FALSE'/>");
  MoveCamera({900, 0, 0});
  emitter->Start(false, nullptr, nullptr, 0);
  RunSeconds(1.5f);
  // The song lasts 2 seconds. The first pass saves it at 1.5, and the second after its end, when
  // loading must not start it.
  for (const bool isPlaying : {true, false})
  {
    VaelSaveGame saved;
    ExchangeOwnState(saved, *emitter);
    emitter->Stop();
    VaelSaveGame restored(saved.TakeData());
    ExchangeOwnState(restored, *emitter);
    RunFrames(2);
    ASSERT_EQ(emitter->IsPlaying(), isPlaying);
    if (isPlaying)
    {
      EXPECT_NEAR(emitter->GetInstance()->GetPosition(), 1500, 100);
    }
    RunSeconds(1.0f);
  }
}

TEST_F(VaelSoundCompTest, ADialogueHoldsTheListenerAtTheAvatar)
{
  AddEmitter("hum");
  MoveCamera({1000, 300, 0});
  GetGame().m_Avatar = Spawn<Avatar>({1000, -300, -150});
  GetGame().SyncSoundListener();
  EXPECT_GT(Listen().GetBalance(), 10);
  GetGame().m_Avatar->SetPosition({1000, 300, -150});
  EXPECT_LT(Listen().GetBalance(), -10) << "it goes with him";
  GetGame().m_Avatar->SetPosition({1000, -300, -150});
  // No further sync comes, so the listener goes back to the camera at y = 300 and no longer
  // follows the avatar.
  RunSeconds(2);
  EXPECT_LT(Listen().GetBalance(), -10);
  GetGame().m_Avatar = nullptr;
}
}
