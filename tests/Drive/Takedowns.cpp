#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <cstdio>

namespace
{
// Returns how far the player is from the place where the running takedown wants him. The height doesn't count: from a
// crate, a drink lowers his body, and not his position.
float GetDistanceToPlace()
{
  constexpr int kAvatarPlace = 2;
  const InstantKillManager& kills = GetInstantKillManager();
  const VString& text = kills.m_pCurrentKill->m_pCutscene.Get()->GetParam(kAvatarPlace);
  hkvVec3 place;
  if (std::sscanf(text.AsChar(), "Marker:%f,%f,%f", &place.x, &place.y, &place.z) != 3)
    return 0.0f;
  return Flatten(kills.m_pAvatar->GetPosition() - place).GetLength();
}

// Moves the place to the top of what stands there, such as a crate, or to the floor.
bool FindTop(hkvVec3& place)
{
  constexpr hkvVec3 kAbove(0, 0, 160), kDown(0, 0, -190);
  const std::optional<hkvVec3> top = VaelGame::Get()->m_Avatar->FindGroundBelow(place + kAbove, kDown);
  place.z = top ? top->z : place.z;
  return top.has_value();
}

bool IsSitting(const Enemy& guard)
{
  constexpr float kSittingHeight = 35.0f;  // of the head above the hips
  return guard.IsRagdollEnabled() &&
         guard.GetBonePosition(BONE_HEAD).z - guard.GetBonePosition(BONE_HIPS).z > kSittingHeight;
}

// Puts the guard at an odd place and the player within reach of him, maybe above him. The guard looks away, because his
// shots would end a drain.
void PlacePair(OddPlaces& tour, Enemy& guard)
{
  constexpr float kNearest = 80.0f, kFarthest = 230.0f;
  hkvVec3 post, place;
  do
  {
    post = tour.ChooseStart();
    const float angle = tour.ChooseBetween(0.0f, 6.28f);
    place = post + hkvVec3(std::cos(angle), std::sin(angle), 0) * tour.ChooseBetween(kNearest, kFarthest);
  } while (!FindTop(place) || !tour.CanStandAt(place));
  guard.SetPatrolPath(nullptr);
  guard.StopSteerer();
  guard.TeleportTo(post, true, true);
  guard.SetOrientation({GetYaw(post - place) + tour.ChooseBetween(-70.0f, 70.0f), 0.0f, 0.0f});
  guard.SetGuardPosition(guard.GetPosition(), guard.GetDirection(), false);
  tour.PlacePlayer(place);
}
}

// Strikes the guard or drinks his blood, and fails when something is wrong with the takedown.
void Driver::CheckTakedown(const Enemy& guard, bool drains, const VString& where)
{
  constexpr float kTimeToAlign = 0.35f, kTimeToDrain = 0.7f, kTimeToStrike = 0.1f, kTimeToFall = 5.0f;  // seconds
  constexpr float kTolerance = 50.0f;  // the clip moves him, too
  PlayerHands::Press(PlayerHands::Command::Use);
  RunSeconds(drains ? kTimeToDrain : kTimeToStrike);
  if (!drains)
    PlayerHands::Release(PlayerHands::Command::Use);
  RunSeconds(kTimeToAlign);
  // The camera still settles. If that hides the guard while the control is held, the prompt vanishes.
  const bool isOffered = GetSelectionManager()->IsOffered(UsableActionType::Kill);
  if (!GetInstantKillManager().IsRunning() && !isOffered)
    return PlayerHands::Release(PlayerHands::Command::Use);
  if (!GetInstantKillManager().IsRunning())
    Fail(FormatString("nothing comes of %s ", drains ? "drinking" : "a blow") + where);
  else if (GetDistanceToPlace() > kTolerance)
    Fail(FormatString("he is %.0f cm away from his place in the takedown ", GetDistanceToPlace()) + where);
  if (VaelGame::Get()->m_Avatar->IsBurningInUvLight())
    Fail("he is in violet light after the takedown " + where);
  if (!drains && GetInstantKillManager().IsRunning())
  {
    const VString kill = GetInstantKillManager().m_pCurrentKill->m_sName;
    RunSeconds(kTimeToFall);
    if (guard.IsRagdollEnabled() && OddPlaces::IsPierced(guard))
      Fail(kill + " leaves the guard in something " + where);
    if (IsSitting(guard))
      Fail(kill + " leaves the guard sitting " + where);
  }
  PlayerHands::Release(PlayerHands::Command::Use);
}

// Takes the guard down again and again at odd places, in turn with a blow and by drinking his blood.
void Driver::TakeDownAround(const VString& countAndGuard)
{
  constexpr float kTimeToLook = 0.5f;  // seconds
  const std::vector<VString> words = SplitString(countAndGuard, ' ', true);
  int count = 0, offers = 0;
  if (words.size() != 2 || !ReadFrameCount(words[0], count))
    return Fail("takedowns of whom?");
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  if (!VaelGame::Get()->GetSaves().SaveToSlot(5))
    return Fail("the game can't be saved before the takedowns");
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    RunLine("console drive_load 5; ai_btDisabled 1");
    RunFrames("3");
    auto* guard = VCast<Enemy>(ResolveObjectReference(words[1].AsChar()));
    if (!guard)
      return Fail("there is no guard " + words[1]);
    OddPlaces tour(EngineRand());
    PlacePair(tour, *guard);
    const hkvVec3 place = VaelGame::Get()->m_Avatar->GetPosition(), post = guard->GetPosition();
    for (float time = 0.0f; time < kTimeToLook; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::LookAt(post + hkvVec3(0, 0, 120));
      RunFrame();
    }
    PlayerHands::StopLooking();
    const VString where =
        FormatString("from %.0f %.0f %.0f at %.0f %.0f %.0f", place.x, place.y, place.z, post.x, post.y, post.z);
    if (!GetSelectionManager()->IsOffered(UsableActionType::Kill))
      continue;
    ++offers;
    const bool drains = i % 2 == 0 && GetSelectionManager()->IsOffered(UsableActionType::Drain);
    ExecuteConsoleLine("ai_btDisabled 0");  // a guard without AI can't be taken down
    CheckTakedown(*guard, drains, where);
  }
  RunLine("console drive_load 5");  // ends the last takedown, so that the game can be saved again
  ConsolePrint("takedowns: %i of %i places offered one", offers, count);
  if (offers < count / 2)
    Fail("most places offer no takedown");
}
