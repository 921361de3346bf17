/*
 * Tests the player's movement by playing: three tours put him at randomly chosen places, work the
 * controls through PlayerHands and let the game advance with RunFrame. The tours of leaps and of
 * cover wait until he is at rest, judge the place with FindFaultOfLanding and then let CanWalkAway
 * try to leave it. That order matters, because CanWalkAway moves him, so his position is read
 * first. Faults go to Fail, while the tour of obstacles only prints what it finds. CheckLeapMark
 * stands apart: it judges the present frame and keeps a count between calls.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Media/Input/Input.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>

namespace
{
Avatar& GetPlayer()
{
  return *VaelGame::Get()->m_Avatar;
}

// Returns true while the player leaps or climbs over a railing.
bool IsMoving()
{
  // Being in cover counts as rest, like the normal state. Otherwise, each wait for a leap into
  // cover would last until its time limit.
  return VaelGame::Get()->IsBlocked(BlockKind::Input) ||
         (GetPlayer().m_eMoveState != AvatarMoveState::Normal && GetPlayer().m_eMoveState != AvatarMoveState::InCover);
}

// Returns null if the avatar can stand where he is. The mark is null after a leap onto a ledge, from which he has
// climbed on.
const char* FindFaultOfLanding(const hkvVec3* mark)
{
  constexpr float kTolerance = 30.0f, kStair = 50.0f, kStep = 25.0f;
  constexpr hkvVec3 kClearance(0, 0, 5);
  const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
  const hkvVec3& position = GetPlayer().GetPosition();
  // The first fault found is the one reported, so the gravest come first: a dead player is also
  // likely to miss his mark, but the death is what matters.
  if (!GetPlayer().IsAlive())
    return "into death";
  if (GetPlayer().IsBurningInUvLight())
    return "into violet light";
  if (!ZoneSceneManager::Get()->FindZoneAtPosition(position))
    return "outside the level";
  // The callers have already waited for the end of the movement, up to a limit of some seconds. A
  // player who still moves here has exceeded it.
  if (IsMoving())
    return "without end";
  // Sideways and vertical errors have separate limits. A landing 20 units aside and 40 higher
  // passes, as on a stair, but one 35 aside fails even at the right height.
  if (mark && (Flatten(position - *mark).GetLength() > kTolerance || std::abs(position.z - mark->z) > kStair))
    return "beside its mark";
  if (!finder.IsInsideAllowedArea(position))
    return "into a forbidden place";
  // FindFloor changes its argument, so it gets a copy. The position itself is still needed for the
  // comparison of heights and for the capsule.
  hkvVec3 floor = position;
  if (!OddPlaces::FindFloor(floor) || position.z - floor.z > kStep)
    return "onto an edge, where he hangs";
  return finder.TestCapsule(position + kClearance, false, false, 0.7f) > 0 ? "into something solid" : nullptr;
}
}

void Driver::RunSeconds(float seconds)
{
  // Counts the game's own time, as the timer reports it after each frame. The last frame may
  // therefore exceed the given time a little.
  for (float time = 0.0f; time < seconds && !m_HasGameEnded; time += Vision::GetTimer()->GetTimeDifference())
    RunFrame();
}

// Tries all directions.
bool Driver::CanWalkAway()
{
  constexpr float kWay = 60.0f, kPatience = 0.8f;
  const hkvVec3 start = GetPlayer().GetPosition();
  // The distance is measured from the first position, not from where each direction begins. Ways
  // in several directions add up or cancel out, and the search ends as soon as he is more than 60
  // units away.
  const auto isAway = [&start] { return Flatten(GetPlayer().GetPosition() - start).GetLength() > kWay; };
  for (int direction = 0; direction < 8 && !isAway() && !m_HasGameEnded; ++direction)
  {
    // 0.785 is about an eighth of a full turn, so the eight directions cover the circle. If he is
    // stuck, the whole search takes about 6.4 seconds of game time.
    const float angle = static_cast<float>(direction) * 0.785f;
    for (float time = 0.0f; time < kPatience && !isAway(); time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push({std::cos(angle), std::sin(angle), 0}, 1.0f);
      RunFrame();
    }
  }
  PlayerHands::Push({}, 0.0f);
  return isAway();
}

// While the player sees the mark of a leap, his press must lead there. One that is just vanishing doesn't count.
void Driver::CheckLeapMark()
{
  constexpr int kVanishing = 3;  // short frames
  // Must come before the first use of GetPlayer, which dereferences the avatar without a check.
  if (!GetCurrentGameMode<PlayGameMode>() || !VaelGame::Get()->m_Avatar)
    return;
  const Skill* leap = GetPlayer().GetSkillManager().GetSkill("shadow_leap");
  const SelectionManager& selection = *GetSelectionManager();
  const bool isMarkShown = GetPlayer().CanAct() && GetPlayer().IsAimingLeap() && selection.IsLeapMarkShown();
  const bool leadsThere = selection.IsOffered(kTeleportActions) && leap->IsUsableNow();
  // Only consecutive frames count, and one good frame resets the number. Three bad frames are
  // tolerated, and the fourth is a failure.
  m_IdleMarkFrames = isMarkShown && !leadsThere ? m_IdleMarkFrames + 1 : 0;
  if (m_IdleMarkFrames > kVanishing)
    Fail("a mark is shown, but a leap would be refused");
}

// Leaps from random places in random directions, using the controls. After each leap, the player runs until something
// stops him, and gets away from there.
void Driver::LeapAround(const VString& text)
{
  constexpr float kTimeToAim = 0.4f, kLongestLeap = 6.0f, kTimeToSettle = 0.5f, kLongestRun = 1.5f;  // seconds
  constexpr int kFramesToTrustMark = 3;  // the view is still turning
  constexpr int kTriesPerLeap = 10;
  constexpr unsigned int kFromCover = 4;  // he takes cover before one leap in so many
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  int places[3] = {};  // counts of leaps onto free ground, into cover, and onto a ledge
  int leaps = 0;
  // Tries without a leap don't count as leaps, so the number of tries needs its own limit. For 20
  // leaps, he gives up after 200 tries, which is reported at the end.
  for (int tries = 0; leaps < count && tries < count * kTriesPerLeap && !m_HasGameEnded; ++tries)
  {
    const hkvVec3 start = tour.ChooseStart();
    tour.PlacePlayer(start);
    // Cover stays pressed while he settles and aims, and is released only after the press of Use.
    // The leap thus begins while he is in cover or on his way there.
    if (tries % kFromCover == 0)
      PlayerHands::Press(PlayerHands::Command::Cover);
    RunSeconds(kTimeToSettle);
    VInput::InjectMouseMove(tour.ChooseBetween(-1500, 1500), tour.ChooseBetween(-150, 150));
    // Must be read before the leap, because it is compared with his posture after the landing.
    const bool wasLow = GetPlayer().WantsToSneak() || GetPlayer().IsTakingCover();
    PlayerHands::Press(PlayerHands::Command::Leap);
    RunSeconds(kTimeToAim);
    int framesWithMark = 0;
    for (int i = 0; i < kFramesToTrustMark; ++i)
    {
      RunFrame();
      framesWithMark += GetSelectionManager()->GetTeleportTarget() ? 1 : 0;
    }
    const CoverCandidate* aim = GetSelectionManager()->GetTeleportTarget();
    // A copy, because the selection may choose another target in the frames that follow, while the
    // landing is judged by this one.
    const CoverCandidate target = aim ? *aim : CoverCandidate();
    if (aim)  // otherwise, the leap is refused
      PlayerHands::Press(PlayerHands::Command::Use);
    RunFrame();
    // Alternates with successful leaps, not with tries: the first leap lets go at once, the second
    // holds on, and a refused try changes nothing.
    const bool holdsOn = leaps % 2 == 1;  // until he has landed; this must not start another leap
    for (const auto command : {PlayerHands::Command::Use, PlayerHands::Command::Cover})
      PlayerHands::Release(command);
    if (!holdsOn || !GetPlayer().IsTeleporting())
      PlayerHands::Release(PlayerHands::Command::Leap);
    const VString way = FormatString("from %.0f %.0f %.0f to %.0f %.0f %.0f", start.x, start.y, start.z,
                                     target.target.x, target.target.y, target.target.z);
    if (!GetPlayer().IsTeleporting())
    {
      // A missing leap is a fault only if the mark was there in all three frames and is still
      // there now. A mark that has just come or gone proves nothing.
      if (framesWithMark == kFramesToTrustMark && GetSelectionManager()->GetTeleportTarget())
        Fail("there was a mark, but no leap " + way);
      RunFrame();
      continue;
    }
    ++leaps;
    const bool isOntoLedge = GetPlayer().IsUsingLedge();
    // The ledge takes precedence over the kind of the target, so each leap is counted once.
    ++places[isOntoLedge ? 2 : target.kind == CoverKind::Cover ? 1 : 0];
    for (float time = 0.0f; time < kLongestLeap && IsMoving(); time += Vision::GetTimer()->GetTimeDifference())
      RunFrame();
    RunSeconds(kTimeToSettle);
    PlayerHands::Release(PlayerHands::Command::Leap);
    const hkvVec3 end = GetPlayer().GetPosition();
    const char* fault = FindFaultOfLanding(isOntoLedge ? nullptr : &target.target);
    // Crouching is a fault only if nothing explains it: he neither sneaked nor was in cover
    // before, and the target was free ground.
    if (!fault && !isOntoLedge && target.kind == CoverKind::Position && !wasLow && GetPlayer().WantsToSneak())
      fault = "to free ground, where he crouches,";
    if (!fault && !CanWalkAway())
      fault = "where he can't walk";
    if (fault)
      Fail("a leap " + way + FormatString(" went %s, to %.0f %.0f %.0f", fault, end.x, end.y, end.z));
    const float angle = tour.ChooseBetween(0.0f, 6.28f);
    for (float time = 0.0f; time < kLongestRun && !fault; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push({std::cos(angle), std::sin(angle), 0}, 1.0f);
      RunFrame();
    }
    const hkvVec3 stop = GetPlayer().GetPosition();
    // If the run has led him into another movement, such as a climb, he isn't stuck, and the test
    // is skipped.
    if (!fault && !IsMoving() && !CanWalkAway())
      Fail(FormatString("he is stuck at %.0f %.0f %.0f", stop.x, stop.y, stop.z));
  }
  if (leaps < count)
    Fail(FormatString("only %i leaps were possible", leaps));
  ConsolePrint("leaps: %i to free ground, %i into cover, %i onto ledges", places[0], places[1], places[2]);
}

// Runs into whatever stands near random places, and tells where the player is held although a step aside would free him.
void Driver::RunIntoThings(const VString& text)
{
  constexpr float kTimeToStop = 0.8f, kTimeHeld = 0.4f;  // seconds
  constexpr float kLeastWay = 12.0f, kRunUp = 60.0f, kWayAhead = 70.0f;
  constexpr float kStepsAside[] = {25.0f, -25.0f, 45.0f, -45.0f};
  constexpr float kWidestAngle = 0.6f;  // between the run and the straight way to the obstacle
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::Pad);
  int stops = 0, held = 0;
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    hkvVec3 ahead;
    hkvVec3 start = tour.ChooseObstacle(ahead);
    start -= ahead * kRunUp;
    if (!OddPlaces::FindFloor(start) || !tour.CanStandAt(start))
      continue;
    tour.PlacePlayer(start);
    const float angle = tour.ChooseBetween(-kWidestAngle, kWidestAngle);
    // Turns the direction by the angle and keeps its length. For example, (1, 0) turned by 0.5
    // becomes about (0.88, 0.48). He thus meets obstacles at a slant, too.
    ahead = {ahead.x * std::cos(angle) - ahead.y * std::sin(angle),
             ahead.x * std::sin(angle) + ahead.y * std::cos(angle), 0};
    const auto run = [&](float seconds) {
      for (float time = 0.0f; time < seconds; time += Vision::GetTimer()->GetTimeDifference())
      {
        PlayerHands::Push(ahead, 1.0f);
        RunFrame();
      }
    };
    run(kTimeToStop);
    const hkvVec3 stop = GetPlayer().GetPosition();
    run(kTimeHeld);
    PlayerHands::Push({}, 0.0f);
    const auto isFreeBeside = [&](float side) {
      // The offset is at a right angle to the run. With a stop at (100, 0), the direction (1, 0)
      // and a side of 25, he must be able to stand at (100, 25), (135, 25) and (170, 25).
      const hkvVec3 aside = stop + hkvVec3(-ahead.y, ahead.x, 0) * side;
      return tour.CanStandAt(aside) && tour.CanStandAt(aside + ahead * (kWayAhead / 2)) &&
             tour.CanStandAt(aside + ahead * kWayAhead);
    };
    // He has gone on by more than 12 units in the second part of the run, perhaps by sliding along
    // the obstacle, so nothing holds him.
    if (GetPlayer().GetPosition().GetDistanceTo(stop) > kLeastWay)
      continue;
    ++stops;
    tour.PlacePlayer(tour.ChooseStart());  // out of the way
    // Without a free way beside him, the obstacle is simply wide, and the stop is rightful.
    if (std::ranges::none_of(kStepsAside, isFreeBeside))
      continue;
    ++held;
    ConsolePrint("he is held at %.0f %.0f %.0f on his way to %.0f %.0f", stop.x, stop.y, stop.z,
                 stop.x + 100 * ahead.x, stop.y + 100 * ahead.y);
  }
  ConsolePrint("runs: %i of %i ended, %i of them beside a free way", stops, count, held);
}

// Takes cover from random places and lets go again, mostly in the middle of the way there. Then the player must stand
// free and be able to walk away.
void Driver::TakeCoverAround(const VString& text)
{
  constexpr float kLongestRun = 1.0f, kLongestHold = 0.8f, kLongestLeap = 3.0f, kTimeToSettle = 0.6f;  // seconds
  constexpr float kLongestRunUp = 200.0f;
  constexpr int kTriesPerCover = 10;
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  OddPlaces tour(EngineRand());
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  int covers = 0;
  for (int tries = 0; covers < count && tries < count * kTriesPerCover && !m_HasGameEnded; ++tries)
  {
    hkvVec3 ahead;
    hkvVec3 start = tour.ChooseObstacle(ahead);
    start -= ahead * tour.ChooseBetween(0.0f, kLongestRunUp);
    if (!OddPlaces::FindFloor(start) || !tour.CanStandAt(start))
      continue;
    tour.PlacePlayer(start);
    RunSeconds(kTimeToSettle);
    const float runTime = tour.ChooseBetween(0.0f, kLongestRun);
    for (float time = 0.0f; time < runTime; time += Vision::GetTimer()->GetTimeDifference())
    {
      PlayerHands::Push(ahead, 1.0f);
      RunFrame();
    }
    PlayerHands::Press(PlayerHands::Command::Cover);
    bool hasMoved = false, isInWall = false;
    const float hold = tour.ChooseBetween(0.0f, kLongestHold);
    // The comparison includes equality, so that even a hold of zero seconds lasts one frame and
    // the press can take effect.
    for (float time = 0.0f; time <= hold; time += Vision::GetTimer()->GetTimeDifference())
    {
      RunFrame();
      hasMoved |= GetPlayer().m_eMoveState != AvatarMoveState::Normal;
      // Collected in each frame, because he may pass through a wall and stand free again at the
      // end.
      isInWall |= IsAvatarInWall();
    }
    PlayerHands::Release(PlayerHands::Command::Cover);
    PlayerHands::Push({}, 0.0f);
    covers += hasMoved;
    for (float time = 0.0f; time < kLongestLeap && IsMoving(); time += Vision::GetTimer()->GetTimeDifference())
      RunFrame();
    RunSeconds(kTimeToSettle);
    const hkvVec3 end = GetPlayer().GetPosition();
    // A wall counts even if he never left the normal state. The other faults are examined only if
    // he has moved, and without a mark, because no target was noted.
    const char* fault = isInWall ? "through a wall" : hasMoved ? FindFaultOfLanding(nullptr) : nullptr;
    if (hasMoved && !fault && GetPlayer().IsPlayingOneShotNamed("pla_dash_pose"))
      fault = "into a pose that doesn't end";
    if (hasMoved && !fault && !CanWalkAway())
      fault = "where he can't walk";
    if (fault)
      Fail(FormatString("the way into cover from %.0f %.0f %.0f led %s, to %.0f %.0f %.0f", start.x, start.y, start.z,
                        fault, end.x, end.y, end.z));
  }
  if (covers < count)
    Fail(FormatString("he has taken cover only %i times", covers));
}
