/*
 * Adapts the legs of an animated character to uneven ground. While the body stands, UpdateFootIk
 * works before physics: queued rays measure the ground one at a time, the hips sink until the
 * lower foot can reach it, and FootStepper keeps the feet planted until the animation moves too
 * far away. While the body moves, RecordAnimatedFeet stores the feet of the clip, and
 * FitStrideToGround puts them on the ground after physics. m_FootIkBlend fades between the two:
 * the stride gets the share that the standing solution leaves. InitFootIkReference has to measure
 * the standing pose first, because bone heights are set relative to it.
 */
#include "Game/Animations/Character/FootPlacement.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Character/SteppingCharacter.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/VaelSoundTrap.h"

#include <algorithm>
#include <numbers>

namespace
{
// Indexed by GroundProbeSlot.
constexpr BoneIndices kProbeBones[] = {BONE_LEFT_FOOT, BONE_RIGHT_FOOT, BONE_LEFT_TOE, BONE_RIGHT_TOE};

// An offset of 11 becomes 10 in the next frame, so the hips rise gradually instead of jumping.
constexpr float kHipRelaxation = 1.0f / 1.1f;  // factor per frame

// The ground heights under the ankle and the toe of one foot.
struct GroundHeights
{
  float foot;
  float toe;
};

// If one of the rays has hit nothing, it gets the height of the other one.
GroundHeights GetGroundHeights(const GroundProbe& foot, const GroundProbe& toe, float fallback)
{
  // If both rays have missed, ankle and toe get the same fallback, which leaves the foot level.
  const float footHeight = foot.hit ? foot.point.z : toe.hit ? toe.point.z : fallback;
  return {footHeight, toe.hit ? toe.point.z : footHeight};
}
}

// Stepping

FootStepper::Targets FootStepper::Update(const Targets& desired, float seconds)
{
  auto& [left, right] = m_Feet;
  // Time advances before a step can begin, because StartStepIfNeeded already credits a new step
  // with the current frame.
  for (Foot& foot : m_Feet)
    foot.time += foot.isStepping ? seconds : 0.0f;
  // Both feet are set together, so a test of the left one is enough. They start exactly at their
  // desired positions, so no step follows in this frame.
  if (!left.current.IsSet())
  {
    left.current = desired[0];
    right.current = desired[1];
  }
  // If both feet are too far away, the left one goes first. The right one can start in the update
  // after the left has landed, because Advance ends a step only after these two calls.
  StartStepIfNeeded(left, right, desired[0], seconds);
  StartStepIfNeeded(right, left, desired[1], seconds);
  return {Advance(left, desired[0]), Advance(right, desired[1])};
}

void FootStepper::StartStepIfNeeded(Foot& foot, const Foot& other, const FootTarget& desired, float seconds)
{
  constexpr float kStepDistance = 20.0f;
  // Only the horizontal distance counts: a new ground height alone doesn't make a planted foot
  // step. The other foot must stand, so that the body keeps one support.
  if (foot.isStepping || other.isStepping || Flatten(desired.foot - foot.current.foot).GetLength() <= kStepDistance)
    return;
  foot.isStepping = true;
  foot.time = seconds;
  // Between 0.3 and 0.45 seconds, so that steps don't look alike. One duration for both feet is
  // enough, since they take turns.
  m_StepDuration = 0.3f + 0.15f * static_cast<float>(EngineRand()) / kEngineRandMax;
}

// During a step, foot.current remains the starting point while the end follows the latest desired
// position, so the foot lands in the right place even if the body has moved on in the meantime.
FootTarget FootStepper::Advance(Foot& foot, const FootTarget& desired) const
{
  constexpr float kStepHeight = 15.0f;
  // The assignment also clears isStepping and the time, which plants the foot at the desired
  // position. A planted foot has time 0 and doesn't get here.
  if (foot.time >= m_StepDuration)
    foot = {desired};
  if (!foot.isStepping)
    return foot.current;
  const float progress = foot.time / m_StepDuration;
  // Half a sine wave: the lift is 0 at both ends and 15 in the middle of the step, so the foot
  // leaves and meets the ground without a jump.
  const hkvVec3 lift(0.0f, 0.0f, kStepHeight * std::sin(progress * std::numbers::pi_v<float>));
  return {Interpolate(foot.current.foot, desired.foot, progress) + lift,
          Interpolate(foot.current.toe, desired.toe, progress) + lift};
}

// Life

// Stores the positions of ankles and toes, relative to the root, of the standing character.
void SteppingCharacter::InitFootIkReference()
{
  if (!m_pBodyInstance || !GetEngineSkeleton())
    return;
  // The state machine is restarted and run for one second before the pose is sampled. Its clock
  // has changed by that, so m_fStateMachineTime must be read again.
  GStateResetTime(*m_pBodyInstance);
  GStateAdvanceTime(*m_pBodyInstance, 1.0f);
  m_fStateMachineTime = GStateInstanceTime(*m_pBodyInstance);
  m_Rig->Sample(*m_pBodyInstance, 0.0f);
  ApplyPoseToSkeleton();
  for (size_t slot = 0; slot < std::size(kProbeBones); ++slot)
    m_Feet.m_FootRefOffset[slot] = GetBonePosition(kProbeBones[slot]) - GetBonePosition(BONE_ROOT);
}

// Fading

void SteppingCharacter::UpdateFootIk()
{
  if (m_IsSimple)
    return;
  // A ragdoll moves its own feet. The return leaves the blend as it is, and no feet are recorded
  // for the stride.
  if (IsRagdollEnabled() && !m_Feet.m_FootIkHold)
    return SetRigidBodyCollision(false);
  // The order matters: the recorded feet include the lift of a turn, but not yet the inverse
  // kinematics that UpdateFootIkBlend applies.
  LiftTurningFeet();
  RecordAnimatedFeet();
  UpdateFootIkBlend(m_Feet.m_FootIkHold || !(IsAnyActive(BodyState::Locomotion) || IsTurnClipActive()));
}

// Returns the change of the blend per second.
float SteppingCharacter::GetFootIkBlendRate(bool enable)
{
  const bool isHeld = m_Feet.m_FootIkHold;
  // Without a complete probe cycle some ground heights would still date from the time before the
  // character stood. With the default maximum of 0.2, a rate of 1 means a full fade in 0.2
  // seconds.
  if (!isHeld && (!m_Feet.m_FootIkAllowed || (IsPlayingOneShot() && m_Playback.isFootIkOff) ||
                  m_Feet.m_GroundProbeCycle != FootPlacement::Cycle::Complete))
    return -1.0f;
  // This test applies even while placement is held: a clip that is being aligned moves the body,
  // so the feet are released twice as fast.
  const int slot = GetActiveOneShotSlot();
  if ((slot >= 0 && m_Playback.slots[static_cast<size_t>(slot)].alignment.IsRunning()) ||
      IsAnyActive(BodyState::EnemyPanicFromAbortedDrain))
    return -2.0f;
  const bool isCrouching = m_MoveType == MOVE_SNEAK || m_MoveType == MOVE_COVER || IsAnyActive(BodyState::StandSneak);
  return isHeld || (enable && !isCrouching) ? 1.0f : -1.0f;
}

// Lifts the feet while the body turns within a few frames, so that they don't slide over the ground.
void SteppingCharacter::LiftTurningFeet()
{
  constexpr float kLift = 12.0f;
  const float turn = std::abs(m_Rig->GetMissingTurn());
  if (turn == 0.0f || !m_Rig->HasPose())
    return;
  // The turn is in degrees: 30 degrees still missing lift the feet by 6, 90 degrees by the full
  // 12. The feet come down as the turn runs out.
  const hkvVec3 lift(0.0f, 0.0f, kLift * std::sin(turn / kDegreesPerRadian));
  for (const auto& [foot, toe] : {std::pair(BONE_LEFT_FOOT, BONE_LEFT_TOE), std::pair(BONE_RIGHT_FOOT, BONE_RIGHT_TOE)})
    PlaceFoot(foot, toe, {GetBonePosition(foot) + lift, GetBonePosition(toe) + lift}, 1.0f);
}

void SteppingCharacter::UpdateFootIkBlend(bool enable)
{
  if (!m_Rig->HasPose())
    return;
  const VProfilingScope profiling(g_CharacterProfiling.footIk);
  // Only the change from off to on restarts the probe cycle. The fade-in then waits until all four
  // foot rays have been cast from the standing pose.
  if (std::exchange(m_Feet.m_FootIkLastEnable, enable) != enable && enable)
    m_Feet.m_GroundProbeCycle = FootPlacement::Cycle::NotStarted;
  m_Feet.m_FootIkBlend =
      std::clamp(m_Feet.m_FootIkBlend + GetFootIkBlendRate(enable) * m_fTimeStep, 0.0f, m_Feet.m_FootIkBlendMax);
  if (g_CharacterSwitches.showFootIk)
    ShowTextAbove(*this, 120.0f, FormatString("FootIkBlend: %f", m_Feet.m_FootIkBlend), CharacterColors::kWhite);

  // A positive blend is solved even when placement is switched off, because the feet have to fade
  // back to the animation.
  if (m_Feet.m_FootIkBlend > 0.0f)
    return SolveFootIk();
  ResetFootStepTargets();
  // Civilians stop here as long as the blend is 0. Without rays their probe cycle can't complete,
  // so the blend doesn't rise unless m_FootIkHold is set.
  if (!m_Feet.m_FootIkAllowed || GetTraits().isCivilian)
    return;
  // The weight is still 0 here. The call is needed nevertheless, because it casts the rays that
  // complete the cycle and so allow the blend to rise.
  if (enable)
    SolveFootIk();
  else
    ProbeGroundWhileMoving();
}

// Ground rays

void SteppingCharacter::CycleGroundProbes(bool isStanding)
{
  constexpr float kRayStartHeight = 50.0f;
  constexpr float kStandingRayDepth = 80.0f;
  constexpr float kMovingRayDepth = 100.0f;
  RaycastRequest& ray = *m_GroundProbeRay;
  vPhysXModule* physics = vPhysXModule::Get();
  // One request object serves all slots, so it must not be aimed again before its result has
  // arrived. Until then, the solver works with the probes stored earlier.
  if (!physics || !ray.m_IsDone)
    return;
  // The result belongs to the current slot, so it must be stored before the slot moves on.
  if (m_Feet.m_GroundProbeSlot != kProbe_None)
    StoreGroundProbe(isStanding);

  // From kProbe_None, which is -1, this leads to slot 0; after kProbe_Origin it wraps around to 0
  // as well.
  const int slot = m_Feet.m_GroundProbeSlot = (m_Feet.m_GroundProbeSlot + 1) % kProbe_Count;
  // A cycle can begin only with slot 0. If it began in the middle, it would be complete before the
  // first slots had been cast again.
  if (isStanding && slot == kProbe_LeftFoot && m_Feet.m_GroundProbeCycle == FootPlacement::Cycle::NotStarted)
    m_Feet.m_GroundProbeCycle = FootPlacement::Cycle::Started;
  const hkvVec3 position = slot == kProbe_Origin ? GetPosition() : GetBonePosition(kProbeBones[slot]);
  const float depth = isStanding || slot == kProbe_Origin ? kStandingRayDepth : kMovingRayDepth;
  // The ray starts above the bone, so it also finds a step that the foot is currently stuck in. A
  // standing foot is probed from 50 above to 80 below.
  ray.Aim(position + hkvVec3(0.0f, 0.0f, kRayStartHeight), position - hkvVec3(0.0f, 0.0f, depth), this);
  physics->EnqueueRaycast(&ray, kCollisionMask_Ground);
}

// A step trap stands in for a missing surface name. The text "NULL" isn't empty, so AddFootprint
// can tell nameless ground from ground that no ray has reported.
static VString GetGroundName(const VisPhysicsHit_t& hit)
{
  if (!hit.surfaceName.IsEmpty())
    return hit.surfaceName;
  const auto* trap = VCast<VaelSoundTrap>(hit.object);
  return trap && trap->IsStepTrap ? trap->m_SoundName : VString("NULL");
}

void SteppingCharacter::StoreGroundProbe(bool isStanding)
{
  const RaycastRequest& ray = *m_GroundProbeRay;
  const int slot = m_Feet.m_GroundProbeSlot;
  // The right toe is the last of the four foot slots, so the cycle is complete with its result.
  // The step targets are reset at that moment to start from fresh heights.
  if (isStanding && slot == kProbe_RightToe && m_Feet.m_GroundProbeCycle == FootPlacement::Cycle::Started)
  {
    m_Feet.m_GroundProbeCycle = FootPlacement::Cycle::Complete;
    ResetFootStepTargets();
  }
  // A miss overwrites the old probe, too. The surfaces below differ: they keep the last ground
  // that was hit.
  m_Feet.m_GroundProbes[static_cast<size_t>(slot)] = {ray.m_HasHit, ray.m_Hit.point};

  if (GroundSurface* surface = m_Feet.GetSurface(slot); surface && !isStanding && ray.m_HasHit)
    *surface = {GetGroundName(ray.m_Hit), ray.m_Hit.point};
  if (slot == kProbe_Origin && isStanding && ray.m_HasHit && IsAvatar())
    SelectAcousticEnvironment(GetGroundName(ray.m_Hit));  // he may have come here without a step

  if (!g_CharacterSwitches.showFootIk)
    return;
  GetDebugPrimitives().AddLine(ray.m_Start, ray.m_End, ray.m_HasHit ? CharacterColors::kGreen : CharacterColors::kBlue);
  if (ray.m_HasHit)
    GetDebugPrimitives().AddPoint(ray.m_Hit.point, CharacterColors::kRed);
}

GroundSurface* FootPlacement::GetSurface(int slot)
{
  return slot == kProbe_LeftFoot    ? &underLeftFoot
         : slot == kProbe_RightFoot ? &underRightFoot
         : slot == kProbe_Origin    ? &underOrigin
                                    : nullptr;
}

// Solving

void SteppingCharacter::RelaxHips()
{
  constexpr float kNegligibleOffset = 0.001f;
  if (!NeedsPose())
    return;
  // Tiny offsets are cut to exactly 0, which repeated division alone would take very long to
  // reach.
  m_Feet.m_HipOffset = std::abs(m_Feet.m_HipOffset) > kNegligibleOffset ? m_Feet.m_HipOffset * kHipRelaxation : 0.0f;
  m_Rig->LowerHips(m_Feet.m_HipOffset);
}

void SteppingCharacter::ProbeGroundWhileMoving()
{
  CycleGroundProbes(false);
  const auto& probes = m_Feet.m_GroundProbes;
  if (m_MoveType != MOVE_SNEAK && (probes[kProbe_LeftFoot].hit || probes[kProbe_RightFoot].hit))
    RelaxHips();
}

// Measures, lowers the hips, then places the feet. The hips come first, because the legs are
// solved from their new position.
void SteppingCharacter::SolveFootIk()
{
  CycleGroundProbes(true);
  const auto& probes = m_Feet.m_GroundProbes;
  // One hit per foot is enough, since GetGroundHeights fills in the other height.
  const bool hasGround = (probes[kProbe_LeftFoot].hit || probes[kProbe_LeftToe].hit) &&
                         (probes[kProbe_RightFoot].hit || probes[kProbe_RightToe].hit) &&
                         m_Feet.m_GroundProbeCycle == FootPlacement::Cycle::Complete;
  // While placement is held, solving goes on even without ground; missing heights are then
  // replaced by that of the entity.
  if (!m_Feet.m_FootIkHold && !(hasGround && NeedsPose()))
    return RelaxHips();

  // With the entity at height 100 and ground at 90 and 100 under the feet, the hips sink by 10 at
  // full weight. The lower foot reaches its ground, and the other leg bends. A held offset stays
  // unchanged.
  if (!m_Feet.m_FootIkHold)
    m_Feet.m_HipOffset = m_Feet.GetWeight() * (GetPosition().z - GetLowerGroundHeight());
  m_Rig->LowerHips(m_Feet.m_HipOffset);
  // This must precede the stepper's update, so that feet left behind are set anew in the same
  // frame.
  TakeFeetAlong();
  const FootStepper::Targets targets = m_Feet.stepper.Update(
      {GetDesiredFootTarget(kProbe_LeftFoot, kProbe_LeftToe), GetDesiredFootTarget(kProbe_RightFoot, kProbe_RightToe)},
      m_fTimeStep);
  PlaceFoot(BONE_LEFT_FOOT, BONE_LEFT_TOE, targets[0], m_Feet.GetWeight() * GetShareOnGround(0));
  PlaceFoot(BONE_RIGHT_FOOT, BONE_RIGHT_TOE, targets[1], m_Feet.GetWeight() * GetShareOnGround(1));
}

// Steps can't follow a body that glides to its place in a takedown: the feet would stay behind, and the legs with them.
void SteppingCharacter::TakeFeetAlong()
{
  constexpr float kFastestSteps = 150.0f;  // cm/s
  // The position is replaced on each call, so the distance below covers just the time since the
  // last one. At 0.02 seconds per frame, more than 3 cm counts as gliding.
  const hkvVec3 start = std::exchange(m_Feet.steppingPosition, GetPosition());
  if (m_Feet.m_FootIkHold && start.IsValid() &&
      Flatten(GetPosition() - start).GetLength() > kFastestSteps * m_fTimeStep)
    ResetFootStepTargets();
}

// Returns 0 for a foot that the clip has lifted high, for example in a somersault: it must not be pulled to the ground.
// The feet of a body that lies there don't carry it either: turned to where it stood, they would break the ankles.
float SteppingCharacter::GetShareOnGround(size_t side) const
{
  constexpr float kLifted = 15.0f, kInAir = 35.0f;     // heights of the ankle above that of the standing character
  constexpr float kLying = 20.0f, kCrouching = 40.0f;  // heights of the hips above the ankle
  // Without feet recorded in this frame, the height in the clip is unknown, and the foot keeps its
  // full weight.
  if (!m_Feet.animatedFeet)
    return 1.0f;
  const float height = (*m_Feet.animatedFeet)[side].foot.z - m_Feet.m_FootRefOffset[kProbe_LeftFoot + side].z;
  const float hipHeight = GetBonePosition(BONE_HIPS).z - GetBonePosition(kProbeBones[kProbe_LeftFoot + side]).z;
  // An ankle 25 above its standing height gives 0.5, and hips 30 above the ankle give 0.5, so this
  // foot gets a quarter of the weight.
  return std::clamp((kInAir - height) / (kInAir - kLifted), 0.0f, 1.0f) *
         std::clamp((hipHeight - kLying) / (kCrouching - kLying), 0.0f, 1.0f);
}

// A foot counts only if its own ray has hit the ground, not just that of its toe, unless this applies to neither foot.
float SteppingCharacter::GetLowerGroundHeight() const
{
  const auto& probes = m_Feet.m_GroundProbes;
  const float left = GetGroundHeights(probes[kProbe_LeftFoot], probes[kProbe_LeftToe], GetPosition().z).foot;
  const float right = GetGroundHeights(probes[kProbe_RightFoot], probes[kProbe_RightToe], GetPosition().z).foot;
  // This also covers the case that neither ankle ray has hit: left then holds the height under the
  // left toe or, failing that, the entity's own.
  if (!probes[kProbe_RightFoot].hit)
    return left;
  return probes[kProbe_LeftFoot].hit ? std::min(left, right) : right;
}

// Limits how far toe and heel hang down at the edge of a step: the toe a little, the heel hardly at all.
FootTarget SteppingCharacter::GetDesiredFootTarget(GroundProbeSlot footSlot, GroundProbeSlot toeSlot) const
{
  constexpr float kDeepestToe = 20.0f;
  constexpr float kDeepestHeel = 5.0f;
  GroundHeights ground =
      GetGroundHeights(m_Feet.m_GroundProbes[footSlot], m_Feet.m_GroundProbes[toeSlot], GetPosition().z);
  // With ground at 100 under the ankle and 60 under the toe, the toe is raised to 80. With 60
  // under the ankle and 100 under the toe, the heel is raised to 95. The second limit can't
  // violate the first, as it leaves the ankle below the toe.
  ground.toe = std::max(ground.toe, ground.foot - kDeepestToe);
  ground.foot = std::max(ground.foot, ground.toe - kDeepestHeel);

  FootTarget target{GetBonePosition(kProbeBones[footSlot]), GetBonePosition(kProbeBones[toeSlot])};
  // The animation decides where the foot is horizontally, the ground how high. The offset is
  // needed because the bones lie above the sole.
  target.foot.z = ground.foot + m_Feet.m_FootRefOffset[footSlot].z;
  target.toe.z = ground.toe + m_Feet.m_FootRefOffset[toeSlot].z;
  return target;
}

void SteppingCharacter::PlaceFoot(BoneIndices foot, BoneIndices toe, const FootTarget& target, float weight)
{
  constexpr float kLeastDistanceBelowHips = 10.0f;
  // A target close to the hips or above them would fold the leg too far, so only the toe is solved
  // then.
  if (target.foot.z < GetBonePosition(BONE_HIPS).z - kLeastDistanceBelowHips)
    SolveLegIk(GetBoneName(foot), target.foot, weight);
  SolveToeIk(GetBoneName(toe), target.toe, weight);
  if (!g_CharacterSwitches.showFootIk)
    return;
  GetDebugPrimitives().AddPoint(target.foot, CharacterColors::kBlue);
  GetDebugPrimitives().AddPoint(target.toe, CharacterColors::kBlue);
}

// Stairs and slopes

void SteppingCharacter::RecordAnimatedFeet()
{
  if (!NeedsPose() || !m_Rig->HasPose())
    return;
  // The transposed rotation is the inverse one. In entity space the feet stay valid when physics
  // moves the body before FitStrideToGround uses them.
  const hkvMat3 toEntity = GetRotationMatrix().GetTransposed();
  const auto locate = [&](BoneIndices bone) { return toEntity * (GetBonePosition(bone) - GetPosition()); };
  m_Feet.animatedFeet = {
      {{locate(BONE_LEFT_FOOT), locate(BONE_LEFT_TOE)}, {locate(BONE_RIGHT_FOOT), locate(BONE_RIGHT_TOE)}}};
}

// Runs after the physics step, because that lifts the body over each edge by an unpredictable amount.
void SteppingCharacter::FitStrideToGround()
{
  // Taking the feet out ensures that a frame without a new pose doesn't fit an old one again.
  std::optional<FootStepper::Targets> animated = std::exchange(m_Feet.animatedFeet, std::nullopt);
  if (!animated || !m_Rig->HasPose() || IsRagdollEnabled())
  {
    m_Feet.stride = {};
    return;
  }
  const VProfilingScope profiling(g_CharacterProfiling.footIk);
  // Back to world space, with the position that the body has after physics.
  for (FootTarget& foot : *animated)
    foot = {GetPosition() + GetRotationMatrix() * foot.foot, GetPosition() + GetRotationMatrix() * foot.toe};
  UpdateStride(*animated);
  // If standing placement has a weight of 0.25, the stride gets at most 0.75 of its own. The
  // stride is updated even when nothing is left for it.
  if (const float weight = m_Feet.stride.GetWeight() * (1.0f - m_Feet.GetWeight()); weight > 0.0f)
    SolveStride(*animated, weight);
}

// Places both feet of a running stride. If it spans more steps than the legs can reach, the leading foot has priority
// and the other one leaves the ground early.
void SteppingCharacter::SolveStride(const FootStepper::Targets& animated, float weight)
{
  constexpr float kFoldedLeg = 22.0f;  // smallest height of the hips above an ankle
  FootStepper::Targets targets;
  std::array<float, 2> neededDrops;
  for (size_t side = 0; side < targets.size(); ++side)
  {
    const auto& [foot, toe] = animated[side];
    const hkvVec3 offset = m_Feet.stride.GetOffset(side);
    targets[side] = {Interpolate(GetBonePosition(kProbeBones[kProbe_LeftFoot + side]), foot + offset, weight),
                     Interpolate(GetBonePosition(kProbeBones[kProbe_LeftToe + side]), toe + offset, weight)};
    // The drop is computed for the full offset; the weight is applied once, when the hips are
    // lowered.
    neededDrops[side] = GetHipDropToReach(kProbeBones[kProbe_LeftFoot + side], foot, foot + offset);
  }
  // With hips at 95 and the higher ankle target at 40, the hips may sink by 33 before that leg is
  // folded to its limit.
  const float largestDrop = GetBonePosition(BONE_HIPS).z - kFoldedLeg - std::max(targets[0].foot.z, targets[1].foot.z);
  m_Rig->LowerHips(m_Feet.m_HipOffset + weight * m_Feet.stride.UpdateHipDrop(neededDrops, largestDrop, m_fTimeStep));
  // The hips have moved, so the targets are checked against their new height. This also keeps both
  // ankles low enough for PlaceFoot to solve the legs.
  for (FootTarget& target : targets)
    target.foot.z = std::min(target.foot.z, GetBonePosition(BONE_HIPS).z - kFoldedLeg);
  // The full weight is right here, because the targets have already been blended.
  PlaceFoot(BONE_LEFT_FOOT, BONE_LEFT_TOE, targets[0], 1.0f);
  PlaceFoot(BONE_RIGHT_FOOT, BONE_RIGHT_TOE, targets[1], 1.0f);
  // The pose was handed to the skeleton before physics, so the changed legs must be handed over
  // again.
  ApplyPoseToSkeleton();
}

void SteppingCharacter::UpdateStride(const FootStepper::Targets& animated)
{
  StrideFitter::AnimatedFeet feet;
  for (size_t side = 0; side < feet.size(); ++side)
  {
    const auto& [foot, toe] = animated[side];
    // The lower of both parts counts: a heel raised by 20 with the toe raised by 2 gives a sole
    // height of 2.
    const float soleHeight = std::min(foot.z - m_Feet.m_FootRefOffset[kProbe_LeftFoot + side].z,
                                      toe.z - m_Feet.m_FootRefOffset[kProbe_LeftToe + side].z);
    feet[side] = {toe, GetDirection(), soleHeight - GetPosition().z};
  }
  const vPhysXModule* physics = vPhysXModule::Get();
  const bool isAllowed = physics && m_Feet.m_FootIkAllowed && !m_Feet.m_FootIkHold && !m_Playback.IsAnyOneShotPlaying();
  // Unlike the queued probes, this ray returns its result at once, because the stride needs the
  // ground of the current frame. The character's own shapes are ignored.
  m_Feet.stride.Update(GetPosition(), feet, isAllowed, m_fTimeStep, [&](const hkvVec3& start, float depth) {
    const NxQueryFilter filter{.mask = kCollisionMask_Ground, .ignoredObjects = {this, nullptr}};
    const auto hit = physics->GetNxScene()->raycastClosestShape(start, start - hkvVec3(0.0f, 0.0f, depth), filter);
    return hit ? std::optional(hit->point.z) : std::nullopt;
  });
}

// Returns how far the hips must sink below their animated height for the foot to reach the target. The leg is never
// stretched further than in the clip.
float SteppingCharacter::GetHipDropToReach(BoneIndices foot, const hkvVec3& animated, const hkvVec3& target) const
{
  constexpr float kLongestReach = 0.98f;  // fraction of the length of the straight leg
  const int ankle = GetGrannyBone(foot);
  const int knee = ankle >= 0 ? m_Rig->GetSkeleton().GetBone(ankle).parent : -1;
  const int hip = knee >= 0 ? m_Rig->GetSkeleton().GetBone(knee).parent : -1;
  // A skeleton without this chain of parents needs no drop.
  if (hip < 0)
    return 0.0f;
  const auto locate = [this](int bone) { return m_Rig->GetBoneMatrix(bone)->GetTranslation(); };
  const float legLength = locate(hip).GetDistanceTo(locate(knee)) + locate(knee).GetDistanceTo(locate(ankle));
  // Adding the offset undoes the lowering that the pose already contains, so the drop counts from
  // the animated height.
  const hkvVec3 joint = locate(hip) + hkvVec3(0.0f, 0.0f, m_Feet.m_HipOffset);
  const float reach = std::max(kLongestReach * legLength, joint.GetDistanceTo(animated));
  // With a reach of 80 and a horizontal distance of 48, the hip joint may be 64 above the target.
  // If it is 80 above, the result is 16. A negative result means that the leg reaches without
  // sinking. The limit of 0 avoids the root of a negative number when the target is too far away.
  const float height = std::sqrt(std::max(reach * reach - Flatten(target - joint).GetLengthSquared(), 0.0f));
  return joint.z - target.z - height;
}
