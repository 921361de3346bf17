/*
 * Throws long random sequences of requests at a character and checks that it stays in one piece.
 * For each seed, the ids returned by playback calls are collected next to those reported as
 * finished, and after a calm ending both lists must match. The character must then still be able
 * to walk.
 */
#include "Game/App/MathHelpers.h"
#include "tests/Support/CharacterTest.h"

#include <random>

#include <gmock/gmock.h>

using CharacterUnderStress = CharacterTest;

// The AI, cutscenes and the player may interrupt each other in any order.
TEST_F(CharacterUnderStress, ReportsEveryPlaybackOnceAndCanStillWalk)
{
  m_Scenery.AddSolidBox({-20000, -20000, -50}, {20000, 20000, 0});
  for (unsigned seed = 0; seed < 12; ++seed)
  {
    std::mt19937 random(seed);
    // Odd seeds test a player, even ones an ordinary character, which makes six of each.
    GrannyEntity& character = *(seed % 2 ? SpawnPlayer() : SpawnCharacter());
    FinishNotices notices;
    // The first 0 gives ids.back() a value before anything has been played. It stands for no
    // playback and is erased before the comparison.
    std::vector<int> ids{0};
    const auto coin = [&] { return random() % 2 == 0; };
    const auto direction = [&] { return EulerToDirection(static_cast<float>(random() % 360), 0, 0); };
    const auto request = [&] {
      AnimPlayRequest result(coin() ? "pla_lunge" : "pla_turn_l90");
      result.m_NoBlend = coin();
      result.m_Loop = random() % 5 == 0;
      result.m_fDuration = coin() ? 0.0f : 0.2f;
      result.m_vTargetPosition = coin() ? character.GetPosition() + direction() * 30.0f : hkvVec3::Unset();
      result.m_vTargetDirection = direction();
      return result;
    };
    const std::function<void()> operations[] = {
        [&] { ids.push_back(character.PlayAnimation(request())); },
        [&] { ids.push_back(character.PlayOverlayAnimation(request())); },
        [&] { ids.push_back(character.CreateCutsceneNode(request())); },
        [&] { notices.m_OnNext = [&] { ids.push_back(character.PlayAnimation(request())); }; },
        [&] { notices.m_OnNext = [&] { ids.push_back(character.CreateCutsceneNode(request())); }; },
        [&] { character.UpdateCutsceneAnimation(ids.back()); },
        [&] { character.ReturnToPrevious(); },
        [&] {
          // The modulo picks from the states before Cutscene1, which is itself excluded.
          character.GoToState(
              character.GetState(static_cast<BodyState>(random() % static_cast<unsigned>(BodyState::Cutscene1))));
        },
        [&] { Walk(character, direction() * 0.5f, 0.2f); },
        [&] { character.TurnTowards(direction(), coin()); },
        [&] { coin() ? character.DrawWeapon() : character.HolsterWeapon(); },
        [&] { coin() ? character.Shoot() : character.Reload(); },
        [&] { coin() ? character.AimAt(direction() * 900.0f, 0.0f) : character.StopAiming(coin()); },
        [&] { character.SetMoveType(static_cast<MOVETYPE>(random() % 2)); },
        [&] {
          character.TeleportTo({0, 0, 0}, coin(), true);
        },
        [&] { character.SetRagdollEnabled(random() % 6 == 0); },
        [&] { character.m_IsAlwaysVisible = coin(); },
        [&] {
          character.SetAnimationSet(seed % 2 ? "Avatar" : coin() ? "Enemy" : "PistolEnemy");
        },
    };
    for (int step = 0; step < 300; ++step)
    {
      operations[random() % std::size(operations)]();
      // At least half of the time no frame runs, so that several requests meet within the same
      // frame.
      RunFrames(coin() ? 0 : static_cast<int>(random() % 30));
      // The head is normally about 158 above the position, so 300 leaves room for movement but
      // catches a pose that has come away from its entity.
      ASSERT_LT(character.GetBonePosition(BONE_HEAD).GetDistanceTo(character.GetPosition()), 300.0f)
          << seed << " " << step;
    }

    // A notice must not start another playback now, since that one could still be running when the
    // lists are compared.
    notices.m_OnNext = nullptr;
    character.SetRagdollEnabled(false);
    character.SetMoveType(MOVE_NORMAL);
    character.StopAiming(true);
    ids.push_back(character.PlayAnimationByName("pla_wave"));  // ends any loop
    RunSeconds(3.0f);
    std::erase(ids, 0);
    // Playbacks need not finish in the order they were started. Duplicates survive the sorting, so
    // an id reported twice fails just like a missing one.
    std::ranges::sort(ids);
    std::ranges::sort(notices.m_Ids);
    EXPECT_EQ(notices.m_Ids, ids) << seed;

    // The random requests may have left the character in a state it does not walk from.
    character.RequestChangeTo(character.GetState(BodyState::WalkRunNormal));
    const hkvVec3 start = character.GetPosition();
    Walk(character, {1, 0, 0}, 4.0f);
    EXPECT_GT(character.GetPosition().x - start.x, 800.0f) << seed;
    character.DisposeObject();
  }
}
