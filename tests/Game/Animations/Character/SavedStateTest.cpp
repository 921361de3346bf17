/*
 * Checks that a character saved in the middle of something carries on from there after loading.
 * Save writes the guard to bytes, and Load replaces it with a fresh one that reads them back. The
 * tests then compare states, positions and finish notices, or let time run to see whether an
 * action ends when it should have. Damaged data is loaded too, and must leave the character with
 * valid positions.
 */
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/CharacterTest.h"

#include <gmock/gmock.h>

namespace
{
class SavedCharacter : public CharacterTest
{
protected:
  SavedCharacter() { m_Scenery.AddFloor(); }

  // Load has to exchange the same two parts in the same order, since the stream is read in the
  // order in which it was written.
  std::vector<uint8_t> Save()
  {
    VaelSaveGame stream;
    ExchangeTransform(stream, *m_Guard);
    ExchangeOwnState(stream, *m_Guard);
    return stream.TakeData();
  }
  // Loads the data into a new character, like a level that has been loaded again.
  VaelSaveGame Load(const std::vector<uint8_t>& data)
  {
    m_Guard->DisposeObject();
    // Spawned well away from the saved place, so a correct position later on must come from the
    // data. Pointers to the previous guard are no longer valid after this.
    m_Guard = SpawnCharacter({500, 500, 0});
    VaelSaveGame stream(data);
    ExchangeTransform(stream, *m_Guard);
    ExchangeOwnState(stream, *m_Guard);
    return stream;
  }
  void SaveAndLoad()
  {
    const VaelSaveGame stream = Load(Save());
    // Nothing left over and nothing read past the end: loading consumes exactly the bytes that
    // saving produced.
    EXPECT_TRUE(stream.GetRemaining() == 0 && !stream.HasOverrun());
  }

  GrannyEntity* m_Guard = SpawnCharacter();
  FinishNotices m_Notices;
};
}

TEST_F(SavedCharacter, KeepsItsStatesStanceAndAim)
{
  m_Guard->SetMoveType(MOVE_SNEAK);
  RunSeconds(0.5f);
  m_Guard->DrawWeapon();
  m_Guard->AimAt({500, 100, 150}, 0.0f);
  RunSeconds(2.0f);
  m_Guard->Reload();
  RunSeconds(0.3f);
  const std::vector<VString> paths = m_Guard->GetCurrentStatePaths();
  const std::vector<uint8_t> saved = Save();

  SaveAndLoad();
  EXPECT_EQ(m_Guard->GetCurrentStatePaths(), paths);
  EXPECT_EQ(m_Guard->GetCapsule().height, 1.0f);
  // No frame has run since loading, so a second save must give the same bytes.
  EXPECT_EQ(Save(), saved);
  RunSeconds(0.1f);
  EXPECT_TRUE(m_Guard->IsSneaking() && m_Guard->m_Aim.isOnTarget);
}

TEST_F(SavedCharacter, StaysInItsCover)
{
  m_Guard->EnterCover({50, 20, 0}, {0, 1, 0}, {1, 0}, CoverSize::Big);
  RunSeconds(1.0f);
  SaveAndLoad();
  m_Guard->StartCoverLeanOut();
  RunSeconds(1.5f);
  EXPECT_EQ(m_Guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverBig|Idle|Left");
  EXPECT_TRUE(IsCloseTo(m_Guard->GetPosition(), {50, 20, 0}, 0.01f));
}

// The character ends in the pose of that side, and its clip continues at the saved time.
TEST_F(SavedCharacter, EndsALeanThatWasSavedOnItsWay)
{
  m_Guard->EnterCover({50, 20, 0}, {0, 1, 0}, {1, 0}, CoverSize::Big);
  RunSeconds(1.0f);
  m_Guard->StartCoverLeanOut();
  // Runs frames until the lean is complete and returns the time taken, 3 seconds at most. It uses
  // m_Guard anew on each call and so also works after Load has replaced it.
  const auto getSecondsUntilOut = [this] {
    float seconds = 0.0f;
    for (; !m_Guard->IsCoverLeanOutActive() && seconds < 3.0f; seconds += kFrameTime)
      RunFrames();
    return seconds;
  };
  RunSeconds(0.3f);
  const std::vector<uint8_t> leaning = Save();
  // The original finishes its lean first, then the saved moment is loaded and timed again. If both
  // ran into the limit the times would agree as well, which is why the state is checked too.
  const float remaining = getSecondsUntilOut();
  Load(leaning);
  EXPECT_NEAR(getSecondsUntilOut(), remaining, 2.5f * kFrameTime);
  EXPECT_EQ(m_Guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverBig|Idle|Left");
  m_Guard->Shoot();
  RunFrames(2);
  EXPECT_TRUE(m_Guard->IsInStateByPath("Normal|EnemyCover|CoverBig|Shoot|Left"));
}

TEST_F(SavedCharacter, KeepsItsStatesThroughATransitionOrAOneShot)
{
  m_Guard->EnterCover({50, 20, 0}, {0, 1, 0}, {1, 0}, CoverSize::Big);
  RunFrames(2);
  SaveAndLoad();
  RunSeconds(1.0f);
  EXPECT_EQ(m_Guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverBig|Idle|Normal");

  m_Guard->PlayAnimation(AnimPlayRequest("pla_wave"));
  RunSeconds(1.0f);
  SaveAndLoad();
  EXPECT_TRUE(m_Guard->IsPlayingOneShotNamed("pla_wave"));
  RunSeconds(2.0f);
  EXPECT_EQ(m_Guard->GetCurrentStatePath(), "Normal|EnemyCover|CoverBig|Idle|Normal");
}

TEST_F(SavedCharacter, ResumesItsClipAndReportsItOnce)
{
  for (const bool isOverlay : {false, true})
  {
    m_Guard->PlayAnimationByName("pla_wave");  // makes the next one-shot play in the second slot
    const int id = isOverlay ? m_Guard->PlayOverlayAnimationByName("pla_wave")
                             : m_Guard->PlayAnimation(AnimPlayRequest("pla_wave"));
    // The clip ends between 1.6 and 2.1 seconds. Saved after 1 second, it must still be running
    // 0.6 later and be over after another 0.5; a clip started afresh would not finish in time.
    RunSeconds(1.0f);
    m_Notices.m_Ids.clear();
    SaveAndLoad();
    RunSeconds(0.6f);
    EXPECT_THAT(m_Notices.m_Ids, testing::IsEmpty());
    RunSeconds(0.5f);
    EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
    // A playback that has already been reported must not be reported again after loading.
    SaveAndLoad();
    RunSeconds(3.0f);
    EXPECT_EQ(m_Notices.m_Ids, std::vector{id});
  }
}

TEST_F(SavedCharacter, LiesAgainAsItLay)
{
  m_Guard->HitRagdollActor({40000, 0, 0}, "Spine2");
  RunSeconds(10.0f);
  const hkvVec3 hand = m_Guard->GetBonePosition(BONE_LEFT_HAND);
  SaveAndLoad();
  SaveAndLoad();  // at this time the ragdoll has not been restored yet
  // The ragdoll comes back in the third frame after loading, not before.
  RunFrames(2);
  EXPECT_FALSE(m_Guard->IsRagdollEnabled());
  RunFrames();
  EXPECT_TRUE(m_Guard->IsRagdollAsleep());

  RunSeconds(1.0f);
  hkvVec3 drawnHand;
  hkvQuat rotation;
  m_Guard->GetBoneCurrentWorldSpaceTransformation(m_Guard->GetEngineBone(BONE_LEFT_HAND), drawnHand, rotation);
  EXPECT_TRUE(IsCloseTo(drawnHand, hand, 1.0f));

  SaveAndLoad();
  // This comes before the delayed restoration, which it must cancel.
  m_Guard->SetRagdollEnabled(false);
  RunFrames(5);
  EXPECT_FALSE(m_Guard->IsRagdollEnabled()) << "somebody has let him stand up meanwhile";
}

TEST_F(SavedCharacter, FallsOnOnlyWhenItWasFalling)
{
  m_Guard->ActivateRagdollOnCollision();
  RunFrames(2);
  SaveAndLoad();
  RunSeconds(0.5f);
  EXPECT_FALSE(m_Guard->IsRagdollEnabled());
  // Placed relative to the guard, 60 units in front of him, so that the lunge runs into it.
  m_Scenery.AddSolidBox(m_Guard->GetPosition() + hkvVec3(60, -200, 0), m_Guard->GetPosition() + hkvVec3(100, 200, 300));
  m_Guard->PlayAnimationByName("pla_lunge");
  RunSeconds(3.0f);
  EXPECT_TRUE(m_Guard->IsRagdollEnabled()) << "he was armed to fall at the first contact";
}

TEST_F(SavedCharacter, SurvivesDamagedRecords)
{
  m_Guard->AimAt({500, 100, 150}, 0.0f);
  m_Guard->PlayAnimationByName("pla_lunge");
  RunSeconds(0.5f);
  const std::vector<uint8_t> playing = Save();
  m_Guard->SetRagdollEnabled(true);
  // Both records are made before the loop starts: one with a clip playing, one with the ragdoll
  // enabled. Load may therefore replace the guard inside the loop.
  for (const std::vector<uint8_t>& saved : {playing, Save()})
  {
    for (size_t start = 0; start < std::min<size_t>(saved.size(), 900); start += 13)
    {
      std::vector<uint8_t> damaged = saved;
      // Overwrites 13 bytes at a time within the first 900. Four bytes of 0xff read as a float are
      // not a number, and as a signed integer they are -1.
      std::fill(damaged.begin() + static_cast<ptrdiff_t>(start),
                damaged.begin() + static_cast<ptrdiff_t>(std::min(start + 13, saved.size())), 0xff);
      Load(damaged);
      Walk(*m_Guard, {1, 0, 0}, 5.0f * kFrameTime);
      EXPECT_TRUE(m_Guard->GetPosition().IsValid() && m_Guard->GetBonePosition(BONE_HEAD).IsValid()) << start;
    }
  }
}
