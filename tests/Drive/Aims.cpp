#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/Entities/Cover/CoverQueries.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/Driver.h"
#include "tests/Drive/OddPlaces.h"
#include "tests/Drive/PlayerHands.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float kRange = 900.0f;  // of a leap

const VisContextCamera_cl& GetEye()
{
  return *VisRenderContext_cl::GetMainContext()->GetCamera();
}

// True for ground that guards and the player can walk on, in contrast to the tops of furniture, walls and chimneys.
bool IsFloor(const hkvVec3& point)
{
  constexpr float kReach = 100.0f, kStep = 35.0f;
  const NavMeshContainer& mesh = *GetSceneNavMesh();
  const NavMeshPoint nearest = mesh.searchNearestPoint(point, kReach);
  return nearest.node.IsValid() && std::abs(mesh.GetFloorBelow(nearest.position).z - point.z) < kStep;
}

bool IsRailing(const CoverCandidate& mark)
{
  return mark.kind == CoverKind::Cover && mark.coverPoint.IsZero();
}

float GetDistanceToView(const hkvVec3& point)
{
  const hkvVec3 way = point - GetEye().GetPosition();
  return (way - GetEye().GetDirection() * way.Dot(GetEye().GetDirection())).GetLength();
}

// Returns by how many degrees the player would have to turn the view to the left or right to look at the point.
float GetAngleAside(const hkvVec3& point)
{
  return std::abs(GetYawBetween(point - GetEye().GetPosition(), GetEye().GetDirection()));
}

// What the crosshair shows. Nothing beyond the range of a leap counts.
struct View
{
  std::optional<hkvVec3> hit;
  std::optional<hkvVec3> floor;  // the hit, if the player can leap there
};

// True for floor to which he could leap if he looked there.
bool CanLeapTo(const hkvVec3& place)
{
  constexpr float kShortest = 150.0f;
  const CoverFinder& finder = VaelGame::Get()->GetCoverFinder();
  return IsFloor(place) && finder.IsInsideAllowedArea(place) && finder.IsFree(place + hkvVec3(0, 0, 1)) &&
         place.GetDistanceTo(VaelGame::Get()->m_Avatar->GetPosition()) > kShortest;
}

// Returns the first thing that the player sees on the way to the point.
std::optional<VisPhysicsHit_t> LookAt(const hkvVec3& point)
{
  return CastViewRay(VaelGame::Get()->GetCameraManager().GetSightStart(point), point);
}

View GetView()
{
  constexpr hkvVec3 kChest(0, 0, 100);
  constexpr float kFar = 2000.0f, kFlat = 0.7f;
  const auto hit = LookAt(GetEye().GetPosition() + GetEye().GetDirection() * kFar);
  View view;
  if (!hit || hit->point.GetDistanceTo(VaelGame::Get()->m_Avatar->GetPosition() + kChest) > kRange)
    return view;
  view.hit = hit->point;
  if (hit->normal.z > kFlat && CanLeapTo(hit->point))
    view.floor = hit->point;
  return view;
}

// True if there is open floor a little to the left or right of the crosshair.
bool SeesOpenFloorNearby()
{
  constexpr float kWidest = 20.0f, kTurn = 5.0f;  // degrees
  constexpr float kNearest = 300.0f, kFarthest = 700.0f, kStep = 80.0f;
  constexpr hkvVec3 kKnee(0, 0, 50);
  const hkvVec3& feet = VaelGame::Get()->m_Avatar->GetPosition();
  const hkvVec3 eye(GetEye().GetPosition().x, GetEye().GetPosition().y, feet.z);
  const hkvVec3 ahead = Flatten(GetEye().GetDirection()).GetNormalized();
  for (float angle = -kWidest; angle <= kWidest; angle += kTurn)
    for (float distance = kNearest; distance < kFarthest; distance += kStep)
    {
      hkvVec3 place = eye + RotateAroundUpAxis(ahead, angle) * distance;
      if (OddPlaces::FindFloor(place) && CanLeapTo(place) && !LookAt(place + kKnee) &&
          !CastViewRay(feet + kKnee, place + kKnee))
        return true;
    }
  return false;
}

// Returns null if the mark is where the player looks. Without open floor in view there needn't be a mark.
const char* FindFaultOfMark(const View& view, const CoverCandidate* mark)
{
  constexpr float kFarFromFloor = 60.0f, kFarFromRailing = 120.0f, kHop = 100.0f;
  constexpr float kFarAside = 8.0f, kFarAsideAtWall = 30.0f;  // degrees
  constexpr float kBeforeWall = 250.0f;
  constexpr hkvVec3 kHeightOfEmbers(0, 0, 90);
  const Skill* leap = VaelGame::Get()->m_Avatar->GetSkillManager().GetSkill("shadow_leap");
  if (!mark)
    return (view.floor || SeesOpenFloorNearby()) && leap->IsUsableNow() ? "missing" : nullptr;
  if (VaelGame::Get()->GetCoverFinder().GetPerson())  // leaps at people have a test of their own
    return nullptr;
  if (IsRailing(*mark))
    return GetDistanceToView(mark->target) > kFarFromRailing ? "at a railing beside the view" : nullptr;
  if (!IsFloor(mark->target))
    return "on furniture";
  if (view.floor && mark->target.GetDistanceTo(*view.floor) > kFarFromFloor)
    return "far from the floor in view";
  if (LookAt(mark->groundPoint + kHeightOfEmbers))
    return "hidden";
  const hkvVec3& feet = VaelGame::Get()->m_Avatar->GetPosition();
  const bool isAtWall = !view.hit || Flatten(*view.hit - feet).GetLength() < kBeforeWall;  // or at the edge of a roof
  if (GetAngleAside(mark->target) > (isAtWall ? kFarAsideAtWall : kFarAside) &&
      GetDistanceToView(mark->target) > kFarFromRailing)
    return "to the side of the view";
  return mark->target.GetDistanceTo(feet) < kHop ? "beside Ilan" : nullptr;
}
}

void Driver::LookAnywhere(OddPlaces& tour)
{
  constexpr float kWay = 600.0f, kLowest = -100.0f, kHighest = 250.0f;
  constexpr int kFramesToTurn = 60;
  const float angle = tour.ChooseBetween(0.0f, 6.28f);
  const hkvVec3 seen = VaelGame::Get()->m_Avatar->GetPosition() +
                       hkvVec3(std::cos(angle) * kWay, std::sin(angle) * kWay, tour.ChooseBetween(kLowest, kHighest));
  for (int frame = 0; frame < kFramesToTurn && !PlayerHands::LookAt(seen); ++frame)
    RunFrame();
  PlayerHands::StopLooking();
}

// Returns true if the mark jumps to another place, or vanishes, although the player still looks at the same point.
bool Driver::JumpsWhenHandTrembles()
{
  constexpr float kSamePoint = 40.0f, kJump = 120.0f;
  constexpr int kSteps = 4, kFramesPerStep = 2;
  const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
  const hkvVec3 start = mark ? mark->target : hkvVec3();
  const View before = GetView();
  for (int step = 0; step < kSteps && mark; ++step)
  {
    VInput::InjectMouseMove(step % 2 == 0 ? 2.0f : -2.0f, 0.0f);
    for (int i = 0; i < kFramesPerStep; ++i)
      RunFrame();
    mark = GetSelectionManager()->GetTeleportTarget();
    const View now = GetView();
    const bool isSamePoint =
        before.hit.has_value() == now.hit.has_value() && (!now.hit || now.hit->GetDistanceTo(*before.hit) < kSamePoint);
    if (isSamePoint && (!mark || mark->target.GetDistanceTo(start) > kJump))
      return true;
  }
  return false;
}

// Sweeps the view over the room while the player aims. RunFrame checks the marks on the way.
void Driver::SweepView(OddPlaces& tour)
{
  constexpr float kSweepTime = 0.8f;  // seconds
  const float right = tour.ChooseBetween(-1.0f, 1.0f), down = right * tour.ChooseBetween(-0.2f, 0.2f);
  for (float time = 0.0f; time < kSweepTime; time += Vision::GetTimer()->GetTimeDifference())
  {
    PlayerHands::Turn(right, down);
    RunFrame();
  }
}

// Returns true if the view turns although the player touches nothing. His next aim would be wrong.
bool Driver::TurnsByItself()
{
  constexpr float kTime = 0.7f;       // seconds
  constexpr float kLeastTurn = 3.0f;  // degrees
  const hkvVec3 before = GetEye().GetDirection();
  RunSeconds(kTime);
  return std::abs(GetYawBetween(before, GetEye().GetDirection())) > kLeastTurn;
}

// Leaps, if there is a mark, and waits until he has landed. With the pad, he leaps when the control is released.
bool Driver::LeapToMark(bool usesPad)
{
  constexpr float kClick = 0.03f, kLongestLeap = 4.0f;  // seconds
  const Avatar& avatar = *VaelGame::Get()->m_Avatar;
  const hkvVec3 start = avatar.GetPosition();
  const bool canLeap = GetSelectionManager()->GetTeleportTarget() != nullptr;
  if (canLeap)
  {
    if (usesPad)
      PlayerHands::Release(PlayerHands::Command::Leap);
    else
      PlayerHands::Press(PlayerHands::Command::Use);
    RunSeconds(kClick);
    if (!avatar.IsTeleporting())
      Fail(FormatString("there was a mark, but no leap from %.0f %.0f %.0f", start.x, start.y, start.z));
  }
  for (const auto command : {PlayerHands::Command::Use, PlayerHands::Command::Leap})
    PlayerHands::Release(command);
  PlayerHands::StopLooking();
  for (float time = 0.0f; time < kLongestLeap && (avatar.IsTeleporting() || avatar.IsUsingLedge());
       time += Vision::GetTimer()->GetTimeDifference())
    RunFrame();
  return canLeap;
}

// Aims leaps from random places in random directions, in turn with the mouse and the pad, and compares the marks with
// what the crosshair shows.
void Driver::AimAround(const VString& countAndPictures)
{
  constexpr float kTimeToSettle = 0.4f, kTimeToAim = 0.5f;  // seconds
  constexpr int kViewsPerFault = 8;  // usually about one of 30, but any change leads to other places
  const auto [countText, pictures] = SplitFirstWord(countAndPictures.View());
  int count = 0;
  if (!ReadFrameCount(countText, count))
    return;
  OddPlaces tour(EngineRand());
  int faults = 0, withoutMark = 0;
  float degreesAside = 0.0f;
  for (int i = 0; i < count && !m_HasGameEnded; ++i)
  {
    const bool usesPad = i % 2 == 1;
    PlayerHands::Take(usesPad ? PlayerHands::Device::Pad : PlayerHands::Device::KeysAndMouse);
    tour.PlacePlayer(tour.ChooseStart());
    RunSeconds(kTimeToSettle);
    LookAnywhere(tour);
    PlayerHands::Press(PlayerHands::Command::Leap);
    RunSeconds(kTimeToAim);
    const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
    const hkvVec3 start = VaelGame::Get()->m_Avatar->GetPosition(), target = mark ? mark->target : hkvVec3();
    const char* fault = FindFaultOfMark(GetView(), mark);
    withoutMark += mark ? 0 : 1;
    degreesAside += mark ? GetAngleAside(target) : 0.0f;
    if (!pictures.IsEmpty())
      DrawAndSavePicture(FormatString("%s%03i.png", pictures.AsChar(), i));
    if (!fault && !usesPad && JumpsWhenHandTrembles())
      fault = "jumping";
    SweepView(tour);
    const bool hasLeapt = LeapToMark(usesPad);
    if (!fault && hasLeapt && TurnsByItself())
      fault = "followed by a turn of the view";
    if (!fault)
      continue;
    ++faults;
    ConsolePrint("view %i: the mark is %s: from %.0f %.0f %.0f to %.0f %.0f %.0f", i, fault, start.x, start.y, start.z,
                 target.x, target.y, target.z);
  }
  ConsolePrint("%i of %i marks are not where the player looks, and %i views have none", faults, count, withoutMark);
  ConsolePrint("on average, marks are %.1f degrees beside the crosshair",
               degreesAside / static_cast<float>(std::max(count - withoutMark, 1)));
  if (faults > count / kViewsPerFault)
    Fail("the marks don't follow the view");
}

// Aims a leap at a point of the scene, and tells where the mark is and where the player lands.
void Driver::LeapAt(const VString& pointAndPictures)
{
  constexpr float kTimeToAim = 1.2f, kTimeToLand = 1.0f;  // seconds
  const std::vector<VString> words = SplitString(pointAndPictures, ' ', true);
  hkvVec3 point;
  if (!ReadPlace(words, point))
    return Fail("\"" + pointAndPictures + "\" is no place");
  const auto takePicture = [&](const char* moment) {
    if (words.size() > 3)
      DrawAndSavePicture(words[3] + moment);
  };
  PlayerHands::Take(PlayerHands::Device::KeysAndMouse);
  PlayerHands::Press(PlayerHands::Command::Leap);
  for (float time = 0.0f; time < kTimeToAim && !m_HasGameEnded; time += Vision::GetTimer()->GetTimeDifference())
  {
    PlayerHands::LookAt(point);
    RunFrame();
  }
  takePicture("-aim.png");
  const CoverCandidate* mark = GetSelectionManager()->GetTeleportTarget();
  if (mark)
    ConsolePrint("the mark is at %.0f %.0f %.0f", mark->target.x, mark->target.y, mark->target.z);
  else
    ConsolePrint("there is no mark");
  LeapToMark(false);
  RunSeconds(kTimeToLand);
  const hkvVec3& end = VaelGame::Get()->m_Avatar->GetPosition();
  ConsolePrint("he is at %.0f %.0f %.0f", end.x, end.y, end.z);
  takePicture("-landed.png");
}
