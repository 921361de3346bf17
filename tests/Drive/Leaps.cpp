#include "Engine/Media/Input/Input.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Drive/Driver.h"

#include <random>

namespace
{
class LeapTour
{
public:
  explicit LeapTour(unsigned int seed) : m_Random(seed) {}

  // Returns a walkable place in the player's zone. Other zones may be unloaded at any time.
  hkvVec3 ChoosePlace()
  {
    const auto nodes = GetSceneNavMesh()->GetNodes();
    for (;;)
    {
      const hkvVec3& place = nodes[m_Random() % nodes.size()].middle;
      // Also excludes places with doors.
      const bool isFree = VaelGame::Get()->m_Avatar->IsCapsuleFreeAt(place + hkvVec3(0, 0, 26));
      if (isFree && ZoneSceneManager::Get()->FindZoneAtPosition(place) == m_Zone)
        return place;
    }
  }
  float ChooseBetween(float low, float high) { return std::uniform_real_distribution(low, high)(m_Random); }

private:
  std::mt19937 m_Random;
  const ZoneResource* m_Zone = ZoneSceneManager::Get()->GetCurrentZone();
};

// Returns true while the player leaps or climbs over a railing.
bool IsMoving(const Avatar& avatar)
{
  return VaelGame::Get()->IsBlocked(BlockKind::Input) ||
         (avatar.m_eMoveState != AvatarMoveState::Normal && avatar.m_eMoveState != AvatarMoveState::InCover);
}

const char* FindFaultOfLanding(const Avatar& avatar, const hkvVec3& target)
{
  constexpr hkvVec3 kClearance(0, 0, 5);
  constexpr float kFall = 150.0f;
  const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
  const hkvVec3& position = avatar.GetPosition();
  if (!ZoneSceneManager::Get()->FindZoneAtPosition(position))
    return "outside the level";
  if (IsMoving(avatar))
    return "without end";
  if (std::abs(position.z - target.z) > kFall)
    return "into a fall";
  if (!finder.IsInsideAllowedArea(position))
    return "into a forbidden place";
  return finder.TestCapsule(position + kClearance, false, false, 0.7f) > 0 ? "into something solid" : nullptr;
}
}

// Leaps from random places in random directions, using the controls.
void Driver::LeapAround(const VString& text)
{
  constexpr int kFramesToAim = 8;
  constexpr int kFramesToTrustMark = 3;  // the view is still turning
  constexpr int kLongestLeap = 400;      // frames
  constexpr int kFramesToSettle = 20;
  int count = 0;
  if (!ReadFrameCount(text, count))
    return;
  LeapTour tour(1);
  int places[3] = {};  // counts of leaps onto free ground, into cover, and onto a ledge
  while (count > 0 && !m_HasGameEnded)
  {
    Avatar& avatar = *VaelGame::Get()->m_Avatar;
    const hkvVec3 start = tour.ChoosePlace();
    avatar.PlaceAt(start);
    RunFrame();
    VInput::InjectMouseMove(tour.ChooseBetween(-1500, 1500), tour.ChooseBetween(-150, 150));
    SetControl("CT_MOUSE_RIGHT_BUTTON", 1.0f);
    int framesWithMark = 0;
    for (int i = 0; i < kFramesToAim; ++i)
    {
      RunFrame();
      framesWithMark = GetSelectionManager()->GetTeleportTarget() ? framesWithMark + 1 : 0;
    }
    const CoverCandidate* aim = GetSelectionManager()->GetTeleportTarget();
    const CoverCandidate target = aim ? *aim : CoverCandidate();
    SetControl("CT_MOUSE_LEFT_BUTTON", 1.0f);
    RunFrame();
    SetControl("CT_MOUSE_LEFT_BUTTON", 0.0f);
    SetControl("CT_MOUSE_RIGHT_BUTTON", 0.0f);
    if (!avatar.IsTeleporting() && avatar.m_eMoveState == AvatarMoveState::Normal)
    {
      if (framesWithMark >= kFramesToTrustMark && GetSelectionManager()->GetTeleportTarget())
        Fail(FormatString("no leap from %.0f %.0f %.0f to the mark at %.0f %.0f %.0f", start.x, start.y, start.z,
                          target.target.x, target.target.y, target.target.z));
      continue;
    }
    --count;
    const bool isOntoLedge = avatar.IsUsingLedge();
    ++places[isOntoLedge ? 2 : target.kind == CoverKind::Cover ? 1 : 0];
    for (int i = 0; i < kLongestLeap && IsMoving(avatar); ++i)
      RunFrame();
    for (int i = 0; i < kFramesToSettle; ++i)
      RunFrame();
    if (const char* fault = FindFaultOfLanding(avatar, isOntoLedge ? avatar.GetPosition() : target.target))
      Fail(FormatString("a leap from %.0f %.0f %.0f to %.0f %.0f %.0f went %s, to %.0f %.0f %.0f", start.x, start.y,
                        start.z, target.target.x, target.target.y, target.target.z, fault, avatar.GetPosition().x,
                        avatar.GetPosition().y, avatar.GetPosition().z));
    avatar.EnterCutsceneMode(true);  // leaves the cover
    RunFrame();
  }
  ConsolePrint("leaps: %i to free ground, %i into cover, %i onto ledges", places[0], places[1], places[2]);
}
