/*
 * Measures how good the player's view is, by testing the camera for a fixed set of faults in each
 * frame that is fit to be judged. OnHandleCallback picks these frames and calls the Judge methods,
 * which pass every result to Note, good or bad, so that Report can give shares as well as rates.
 * Faults of motion need the camera's and the avatar's last values, which are kept between frames
 * and unset where a comparison across a gap would mislead. Nothing is counted before Start.
 */
#include "tests/Drive/ViewWatch.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/IAIInstance.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/TeleportEffect.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Camera/CameraMode.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/GameMode.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"
#include "tests/Drive/DriveConsole.h"
#include "tests/Drive/Facts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// Kinds marked true are events, reported per minute; the others are reported as a share of the
// judgements. Each fault needs an entry, because at() throws without one.
const std::map<ViewWatch::Fault, ViewWatch::Kind> ViewWatch::kKinds{
    {Fault::CoversPicture, {"covers"}}, {Fault::Faded, {"faded"}},         {Fault::Gone, {"gone"}},
    {Fault::OutOfPicture, {"unseen"}},  {Fault::OnTheRight, {"right"}},    {Fault::FacesWall, {"wall"}},
    {Fault::HidesAim, {"aim"}},         {Fault::HidesOpponent, {"hides"}}, {Fault::HiddenTakedown, {"kill"}},
    {Fault::InSolid, {"solid", true}},  {Fault::Jump, {"jumps", true}},    {Fault::Dart, {"darts", true}},
    {Fault::Flip, {"flips", true}},     {Fault::Swing, {"swings", true}}};

namespace
{
struct Ball
{
  hkvVec3 centre;
  float radius;
};

struct Limb
{
  BoneIndices from, to;
  float radius;
};

// The avatar's body, coat included, as balls along his bones
std::vector<Ball> GetBody(const Avatar& avatar)
{
  constexpr int kBalls = 5;
  constexpr Limb kLimbs[] = {{BONE_NECK, BONE_HEAD, 10},
                             {BONE_SPINE2, BONE_HIPS, 19},
                             {BONE_LEFT_ARM, BONE_RIGHT_ARM, 10},
                             {BONE_LEFT_ARM, BONE_LEFT_FOREARM, 7},
                             {BONE_RIGHT_ARM, BONE_RIGHT_FOREARM, 7},
                             {BONE_LEFT_FOREARM, BONE_LEFT_HAND, 6},
                             {BONE_RIGHT_FOREARM, BONE_RIGHT_HAND, 6},
                             {BONE_HIPS, BONE_LEFT_LEG, 17},
                             {BONE_HIPS, BONE_RIGHT_LEG, 17},
                             {BONE_LEFT_LEG, BONE_LEFT_FOOT, 11},
                             {BONE_RIGHT_LEG, BONE_RIGHT_FOOT, 11}};
  std::vector<Ball> body;
  for (const Limb& limb : kLimbs)
  {
    const hkvVec3 start = avatar.GetBonePosition(limb.from), way = avatar.GetBonePosition(limb.to) - start;
    // Dividing by kBalls - 1 puts a ball on both ends of the limb, at the shares 0, 0.25, 0.5,
    // 0.75 and 1.
    for (int i = 0; i < kBalls; ++i)
      body.push_back({start + way * (static_cast<float>(i) / (kBalls - 1)), limb.radius});
  }
  body.push_back({avatar.GetBonePosition(BONE_HEAD) + hkvVec3(0, 0, 9), 12});
  return body;
}

// The direction must have length 1, because the dot product serves as the distance along the ray.
// A ball of radius 12 whose centre is 200 ahead and 10 aside is hit, since 100 < 144. Balls with
// their centre behind the eye or beyond the reach don't count.
bool Hits(const Ball& ball, const hkvVec3& eye, const hkvVec3& direction, float reach)
{
  const hkvVec3 way = ball.centre - eye;
  const float ahead = way.Dot(direction);
  return ahead > 0.0f && ahead < reach && (way - direction * ahead).GetLengthSquared() < ball.radius * ball.radius;
}

// Tangents of half the angles of view
hkvVec2 GetHalfPicture()
{
  float width = 0.0f, height = 0.0f;
  GetVaelApp()->GetRenderSetup().GetMainRendererNode()->GetFinalFieldOfView(width, height);
  // The angles are in degrees. A view 90 degrees wide gives 1: at a distance of 100, the picture
  // reaches 100 to each side.
  return {std::tan(width / 2.0f / kDegreesPerRadian), std::tan(height / 2.0f / kDegreesPerRadian)};
}

// Returns whether nothing solid stands between the camera and a point near the avatar.
bool HasFreeView(const hkvVec3& point)
{
  return !vPhysXModule::Get()->GetNxScene()->raycastClosestShape(GetMainCamera()->GetPosition(), point,
                                                                 {.mask = kCollisionMask_Camera});
}

bool Sees(const hkvVec3& point)
{
  // The same line as in HasFreeView, but with another mask: what stops the camera and what hides a
  // person may be different shapes.
  return !vPhysXModule::Get()->GetNxScene()->raycastClosestShape(GetMainCamera()->GetPosition(), point,
                                                                 {.mask = kCollisionMask_Selection});
}

bool IsInPicture(const hkvVec3& point)
{
  const VisContextCamera_cl& camera = *GetMainCamera();
  // The transposed rotation is the inverse one, so the result is in the camera's space: x ahead, y
  // to the left and z up.
  const hkvVec3 way = camera.GetRotationMatrix().GetTransposed() * (point - camera.GetPosition());
  const hkvVec2 half = GetHalfPicture();
  return way.x > 0.0f && std::abs(way.y) < way.x * half.x && std::abs(way.z) < way.x * half.y;
}

// Returns the direction to a point of the picture, which is divided into columns from the left and rows from the top.
hkvVec3 GetRay(const hkvVec2& half, int column, int columns, int row, int rows)
{
  // The added half aims at the middle of a cell. With 12 columns, column 0 is at 0.917 of the half
  // width to the left, and column 11 as far to the right.
  const float left = half.x * (1.0f - 2.0f * (static_cast<float>(column) + 0.5f) / static_cast<float>(columns));
  const float up = half.y * (1.0f - 2.0f * (static_cast<float>(row) + 0.5f) / static_cast<float>(rows));
  return (GetMainCamera()->GetRotationMatrix() * hkvVec3(1.0f, left, up)).GetNormalized();
}

// Returns the share of the picture that the body would cover if there were no walls.
float MeasureCover(const std::vector<Ball>& body)
{
  constexpr int kColumns = 48, kRows = 27;
  constexpr float kFarthest = 1000.0f;
  const VisContextCamera_cl& camera = *GetMainCamera();
  const hkvVec2 half = GetHalfPicture();
  int covered = 0;
  for (int column = 0; column < kColumns; ++column)
    for (int row = 0; row < kRows; ++row)
    {
      const hkvVec3 ray = GetRay(half, column, kColumns, row, kRows);
      // A ray counts once, however many balls it hits, so overlapping balls don't raise the share.
      covered +=
          std::ranges::any_of(body, [&](const Ball& ball) { return Hits(ball, camera.GetPosition(), ray, kFarthest); });
    }
  return static_cast<float>(covered) / (kColumns * kRows);
}
}

static bool IsWorldRunning()
{
  const GameMode* mode = GetCurrentGameMode();
  return mode && mode->RunsWorld();
}

ViewWatch& ViewWatch::Get()
{
  static ViewWatch watch;
  return watch;
}

ViewWatch::ViewWatch()
{
  Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
}

void ViewWatch::Start(bool tells)
{
  m_IsOn = true;
  m_Tells = tells;
  m_Frames = 0;
  m_Seconds = 0.0f;
  m_Counts.clear();
  m_FaultyFrames.clear();
  // No step is measured from a position before the start.
  m_LastOffset = m_LastEye = hkvVec3::Unset();
}

void ViewWatch::Report() const
{
  // At least one second is assumed, so that an early report doesn't divide by zero. 3 jumps in 90
  // seconds make 2 a minute.
  const float minutes = std::max(m_Seconds, 1.0f) / 60.0f;
  VString text = FormatString("views in %d frames:", m_Frames);
  // Only faults that Note has seen are in the map, so the number of judgements is at least 1.
  for (const auto& [fault, count] : m_Counts)
    text += kKinds.at(fault).isEvent
                ? FormatString(" %s %.1f a minute,", kKinds.at(fault).name, count.faults / minutes)
                : FormatString(" %s %.2f %%,", kKinds.at(fault).name, 100.0f * count.faults / count.frames);
  ConsolePrint("%s", text.AsChar());
}

void ViewWatch::Note(Fault fault, bool hasFailed)
{
  // This counts judgements and not frames of the game: with three opponents in view, HidesOpponent
  // is noted three times in a frame.
  ++m_Counts[fault].frames;
  m_Counts[fault].faults += hasFailed;
  int& frames = m_FaultyFrames[fault];
  // The length of the current run of failures. Only its first one is printed, so a lasting fault
  // doesn't flood the console.
  frames = hasFailed ? frames + 1 : 0;
  if (frames != 1 || !m_Tells)
    return;
  const hkvVec3& place = VaelGame::Get()->m_Avatar->GetPosition();
  const hkvVec3 eye = GetMainCamera()->GetPosition() - place;
  ConsolePrint("view %d %s: Ilan at %.0f %.0f %.0f, camera %.0f %.0f %.0f from him, yaw %.0f", m_Frames,
               kKinds.at(fault).name, place.x, place.y, place.z, eye.x, eye.y, eye.z,
               GetYaw(GetMainCamera()->GetDirection()));
}

void ViewWatch::OnHandleCallback(IVisCallbackDataObject_cl*)
{
  const VaelGame* game = VaelGame::Get();
  Avatar* avatar = game ? game->m_Avatar : nullptr;
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  if (!m_IsOn || !avatar || !GetMainCamera() || !IsWorldRunning() || seconds <= 0.0f)
    return;
  const int mode = game->GetCameraManager().GetCurrentModeId();
  const bool isJudged = game->GetCameraManager().m_IsPlayerCameraActive && avatar->IsAlive() &&
                        mode != kCameraMode_Drag && mode != kCameraMode_SneakDrag;
  if (!isJudged)
  {
    // Otherwise the camera's way during the break would count as a jump or as a passage through
    // walls once judging resumes.
    m_LastOffset = m_LastEye = hkvVec3::Unset();
    return;
  }
  avatar->m_IsAlwaysVisible = true;  // an invisible figure has no pose
  ++m_Frames;
  m_Seconds += seconds;
  // This comes before the check for a leap, because it has its own rules for leaps and needs the
  // eye's position from each judged frame.
  JudgePlace(*avatar, seconds);
  if (avatar->IsTeleporting())  // he is invisible, and passes through walls
  {
    // JudgeMotion thus has nothing to compare in the first frame after a leap.
    m_LastOffset = hkvVec3::Unset();
    return;
  }
  JudgeAvatar(*avatar);
  JudgeSide(*avatar);
  JudgeRoom();
  JudgeFight(*avatar);
  JudgeTakedown(*avatar);
  JudgeMotion(*avatar, seconds);
}

// Returns the distance from the camera to the corners of the near plane.
static float GetNearRadius()
{
  float near = 0.0f, far = 0.0f;
  GetVaelApp()->GetRenderSetup().GetMainRendererNode()->GetClipPlanes(near, far);
  const hkvVec2 half = GetHalfPicture();
  // With a near plane at 10 and half tangents of 1 and 0.56, the corners are 15.2 away.
  return near * std::sqrt(1.0f + half.x * half.x + half.y * half.y);
}

// Returns whether the way crosses a surface. A way round a corner may clip its edge.
static bool CrossesSurface(const NxScene& physics, const hkvVec3& start, const hkvVec3& end)
{
  constexpr float kEdge = 5.0f, kSameFace = 0.9f;
  const auto there = physics.raycastClosestShape(start, end, {.mask = kCollisionMask_Camera});
  const auto back = physics.raycastClosestShape(end, start, {.mask = kCollisionMask_Camera});
  // The line is cast from both ends. Hits less than 5 apart, with normals more than about 26
  // degrees apart, are taken for the two sides of a clipped corner.
  const bool isEdge =
      there && back && there->point.GetDistanceTo(back->point) < kEdge && there->normal.Dot(back->normal) < kSameFace;
  return there && !isEdge;
}

// Collision meshes are hollow, so whoever is in one touches nothing. But he has passed its surface. A leap may lead
// through a wall: then the camera is drawn up to Ilan, and passes through it with him.
void ViewWatch::JudgePlace(const Avatar& avatar, float seconds)
{
  constexpr float kWithHim = 30.0f;                      // a little more than he flies in a frame
  constexpr float kFastestStep = 1.2f * kTeleportSpeed;  // a longer one is a cut
  const NxScene& physics = *vPhysXModule::Get()->GetNxScene();
  const hkvVec3 eye = GetMainCamera()->GetPosition();
  const hkvVec3 before = std::exchange(m_LastEye, eye);
  const float step = before.IsValid() ? eye.GetDistanceTo(before) : 0.0f;
  // The limit grows with the frame time, so a slow frame isn't taken for a cut. After a cut the
  // way isn't tested for surfaces, because the camera hasn't travelled along it.
  const bool isCut = step > kFastestStep * seconds;
  const bool hasPassed = step > 0.0f && !isCut && CrossesSurface(physics, before, eye);
  // The sphere reaches the corners of the near plane, so it also finds a surface that would be cut
  // open at the edge of the picture.
  const bool touches = physics.overlapSphereShapes({eye, GetNearRadius()}, {.mask = kCollisionMask_Camera}) > 0;
  const bool fliesWithHim = avatar.IsTeleporting() && Flatten(eye - avatar.GetPosition()).GetLength() < kWithHim;
  Note(Fault::InSolid, (hasPassed || touches) && !fliesWithHim);
  // In other frames JudgeMotion notes jumps. It doesn't run during a leap, so no frame is noted
  // twice.
  if (avatar.IsTeleporting())
    Note(Fault::Jump, isCut);
}

void ViewWatch::JudgeAvatar(const Avatar& avatar)
{
  constexpr float kTooMuch = 1.0f / 6.0f, kLeastOpacity = 0.5f, kFar = 1000.0f;
  constexpr float kLean = 35.0f;  // whoever leans against a wall has his head inside its shape
  const auto isSeen = [&](BoneIndices bone) {
    const hkvVec3 part = avatar.GetBonePosition(bone), way = GetMainCamera()->GetPosition() - part;
    // The line starts up to 35 closer to the camera than the bone, but at most 90 % of the way. At
    // a distance of 350 that is a tenth of the way; at 30 the limit of 0.9 applies, so the start
    // doesn't pass the camera.
    return IsInPicture(part) && HasFreeView(part + way * std::min(kLean / way.GetLength(), 0.9f));
  };
  const std::vector<Ball> body = GetBody(avatar);
  // A fading body counts less: 30 % of the picture at an opacity of 0.5 is 0.15, just below the
  // limit of a sixth.
  Note(Fault::CoversPicture, MeasureCover(body) * avatar.GetOpacity() > kTooMuch);
  Note(Fault::HidesAim, std::ranges::any_of(body, [](const Ball& ball) {
         return Hits(ball, GetMainCamera()->GetPosition(), GetMainCamera()->GetDirection(), kFar);
       }));
  Note(Fault::Gone, std::ranges::none_of(body, [](const Ball& ball) { return IsInPicture(ball.centre); }));
  Note(Fault::Faded, avatar.GetOpacity() < kLeastOpacity);
  // The head must be seen, and with it the chest or one of the arms. A hidden head alone is a
  // fault.
  Note(Fault::OutOfPicture,
       !isSeen(BONE_HEAD) || std::ranges::none_of(std::array{BONE_SPINE2, BONE_LEFT_ARM, BONE_RIGHT_ARM}, isSeen));
}

void ViewWatch::JudgeSide(const Avatar& avatar)
{
  const int mode = VaelGame::Get()->GetCameraManager().GetCurrentModeId();
  const bool isInCover = mode == kCameraMode_CoverLeft || mode == kCameraMode_CoverRight;
  const VisContextCamera_cl& camera = *GetMainCamera();
  const hkvVec3 way = camera.GetRotationMatrix().GetTransposed() * (avatar.GetPosition() - camera.GetPosition());
  // In the camera's space y points to the left, so a negative value puts him in the right half. In
  // cover either side is fine.
  Note(Fault::OnTheRight, !isInCover && way.y < 0.0f);
}

void ViewWatch::JudgeRoom()
{
  constexpr int kColumns = 12, kRows = 7;
  constexpr float kNear = 90.0f, kTooMuch = 0.33f;
  const hkvVec3& eye = GetMainCamera()->GetPosition();
  const hkvVec2 half = GetHalfPicture();
  int near = 0;
  for (int column = 0; column < kColumns; ++column)
    for (int row = 0; row < kRows; ++row)
      near += !HasFreeView(eye + GetRay(half, column, kColumns, row, kRows) * kNear);
  // Of the 84 rays, 28 must meet something within 90 to make this a fault.
  Note(Fault::FacesWall, static_cast<float>(near) / (kColumns * kRows) > kTooMuch);
}

// Returns whether a part of the person is in the picture, and neither behind a wall nor behind the body.
static bool IsShown(const GrannyEntity& person, const std::vector<Ball>& body)
{
  const hkvVec3& eye = GetMainCamera()->GetPosition();
  return std::ranges::any_of(
      std::array{BONE_HEAD, BONE_SPINE2, BONE_HIPS, BONE_LEFT_ARM, BONE_RIGHT_ARM}, [&](BoneIndices bone) {
        const hkvVec3 part = person.GetBonePosition(bone), way = part - eye;
        // The reach ends at the bone, so a part of the body beyond the person doesn't hide him.
        return IsInPicture(part) && Sees(part) && std::ranges::none_of(body, [&](const Ball& ball) {
                 return Hits(ball, eye, way.GetNormalized(), way.GetLength());
               });
      });
}

// Somebody whom the player has turned away from doesn't count.
void ViewWatch::JudgeFight(const Avatar& avatar)
{
  constexpr float kFarthest = 800.0f;
  const std::vector<Ball> body = GetBody(avatar);
  for (const Enemy& enemy : EnemyRange())
  {
    const bool isFighting = enemy.IsActive() && enemy.IsVisible() && enemy.GetAI() && enemy.GetAI()->IsHostile() &&
                            enemy.GetPosition().GetDistanceTo(avatar.GetPosition()) < kFarthest;
    // An empty body leaves walls and the edge of the picture as the reasons why he can't be seen,
    // and then he isn't judged. So a fault below means that the avatar himself is in the way.
    if (!isFighting || GetInstantKillManager().IsRunning() || !IsShown(enemy, {}))
      continue;
    Note(Fault::HidesOpponent, !IsShown(enemy, body));
  }
}

void ViewWatch::JudgeTakedown(const Avatar& avatar)
{
  const InstantKillManager& kills = GetInstantKillManager();
  // The victim may be null even during a takedown; then there is nothing to judge.
  const Enemy* victim = kills.IsRunning() ? kills.m_pVictim.Get() : nullptr;
  if (!victim)
    return;
  Note(Fault::HiddenTakedown, !IsShown(*victim, GetBody(avatar)));
}

// The player's hand and the avatar's movement explain where the camera is: at the same place beside him, turned with
// the view. Shakes are small enough to pass.
void ViewWatch::JudgeMotion(const Avatar& avatar, float seconds)
{
  constexpr float kLongestStep = 15.0f, kFastestStep = 900.0f;  // cm; cm per second
  constexpr float kFastestSwing = 60.0f, kTimeToRest = 0.4f;    // degrees per second; seconds
  constexpr float kFarthestStep = 100.0f;                       // cm; the avatar was placed elsewhere
  const float yaw = GetYaw(GetMainCamera()->GetDirection());
  const hkvVec3 offset = GetMainCamera()->GetPosition() - avatar.GetPosition();
  // The camera follows him a frame later.
  const bool wasPlaced = m_IsPlaced;
  m_IsPlaced = avatar.GetPosition().GetDistanceTo(std::exchange(m_LastPlace, avatar.GetPosition())) > kFarthestStep;
  // The remainder takes the short way round: from 170 to -170 degrees the difference is -340,
  // which becomes a turn of 20.
  const float turn = std::remainder(yaw - std::exchange(m_LastYaw, yaw), 360.0f);
  const hkvVec3 before = std::exchange(m_LastOffset, offset);
  VaelInputMap& input = *GetInputMap();
  const bool isTurning =
      std::ranges::any_of(std::array{kTrigger_MouseX, kTrigger_MouseY, kTrigger_LookX, kTrigger_LookY},
                          [&](auto trigger) { return input.GetTriggerState(trigger) != 0.0f; });
  // Being placed elsewhere also restarts the time of rest, because the camera may turn along with
  // it.
  m_HandRestSeconds = isTurning || m_IsPlaced ? 0.0f : m_HandRestSeconds + seconds;
  // The frame after a placement is skipped as well, since the camera arrives only then. The values
  // exchanged above are already up to date.
  if (!before.IsValid() || m_IsPlaced || wasPlaced)
    return;
  JudgePlaceInPicture(avatar, seconds);
  // The camera may keep its offset in the world, or swing round him with the view. The smaller of
  // the two steps counts, so neither is a jump. In a frame of 0.02 seconds, 15 + 18 = 33 cm are
  // allowed.
  const float step = std::min(offset.GetDistanceTo(before), offset.GetDistanceTo(RotateAroundUpAxis(before, turn)));
  Note(Fault::Jump, step > kLongestStep + kFastestStep * seconds);
  // Turning is a fault only when the player's hand has rested for a while, because the view may
  // still be settling before that.
  Note(Fault::Swing, m_HandRestSeconds > kTimeToRest && std::abs(turn) > kFastestSwing * seconds);
}

// Returns where the point is in the picture: 1 at the left and upper edge, -1 at the others. Points out of it are at
// its edge.
static hkvVec2 GetPlaceInPicture(const hkvVec3& point)
{
  const VisContextCamera_cl& camera = *GetMainCamera();
  const hkvVec3 way = camera.GetRotationMatrix().GetTransposed() * (point - camera.GetPosition());
  const hkvVec2 half = GetHalfPicture();
  // Points beside or behind the camera would divide by zero or change sides, so they are treated
  // as 1 ahead.
  const float ahead = std::max(way.x, 1.0f);
  return {std::clamp(way.y / (ahead * half.x), -1.0f, 1.0f), std::clamp(way.z / (ahead * half.y), -1.0f, 1.0f)};
}

void ViewWatch::JudgePlaceInPicture(const Avatar& avatar, float seconds)
{
  // A fifth of a half per frame at 60 frames per second, which makes 12 per second and doesn't
  // depend on the actual frame rate.
  constexpr float kFastest = 0.2f * 60.0f;  // halves of the picture per second
  constexpr float kMiddle = 0.15f;          // he belongs to neither half there
  const hkvVec2 place = GetPlaceInPicture(avatar.GetBonePosition(BONE_SPINE2));
  const hkvVec2 before = std::exchange(m_LastPlaceInPicture, place);
  Note(Fault::Dart, std::hypot(place.x - before.x, place.y - before.y) > kFastest * seconds);
  // In the middle he keeps his last side, so swaying around the centre isn't a flip. Going from
  // 0.2 to -0.1 changes nothing; going on to -0.2 does.
  const float side = std::abs(place.x) < kMiddle ? m_Side : std::copysign(1.0f, place.x);
  Note(Fault::Flip, side != std::exchange(m_Side, side));
}

void RegisterViewCommands()
{
  // Both starting commands clear the counts, so a report covers the time since the last of them.
  new AvatarCommand("views_watch", "from now on, count what goes wrong in the player's view",
                    [](const ConsoleArgs&) { ViewWatch::Get().Start(false); });
  new AvatarCommand("views_tell", "the same, and print each fault",
                    [](const ConsoleArgs&) { ViewWatch::Get().Start(true); });
  new AvatarCommand("views_report", "print how much", [](const ConsoleArgs&) { ViewWatch::Get().Report(); });
}
