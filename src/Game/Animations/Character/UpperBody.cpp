/*
 * Plays weapon actions on the upper body while the legs go on with their locomotion. An action
 * requests a state below "Normal|Move|UpperBody" and starts lowering the layer parameter, which
 * UpdateLayerBlends then moves a little each frame, together with the weights of the two arms. In
 * cover, most actions use the cover's own states instead. Drawing and holstering also switch the
 * locomotion states between their armed and unarmed variants, so that the whole body agrees about
 * the weapon.
 */
#include "Game/Animations/Character/ActingCharacter.h"
#include "Game/Animations/Character/StateMachines.h"

#include <algorithm>

namespace
{
// A full fade takes a quarter of a second: with a time step of 0.05, each update changes a weight
// by 0.2, and five updates complete it.
constexpr float kLayerFadeRate = 4.0f;  // per second

// Locomotion states that exist in two variants, with and without a raised weapon. Standing is handled separately.
constexpr struct
{
  BodyState unarmed;
  BodyState armed;
} kLocomotionSets[] = {
    {BodyState::WalkRunNormal, BodyState::WalkRunAttack},
    {BodyState::Walk45Normal, BodyState::Walk45Attack},
    {BodyState::Walk90Normal, BodyState::Walk90Attack},
    {BodyState::Walk135Normal, BodyState::Walk135Attack},
    {BodyState::Walk180Normal, BodyState::Walk180Attack},
    {BodyState::Walk225Normal, BodyState::Walk225Attack},
    {BodyState::Walk270Normal, BodyState::Walk270Attack},
    {BodyState::Walk315Normal, BodyState::Walk315Attack},
    {BodyState::TurnLeft90Normal, BodyState::TurnLeft90Attack},
    {BodyState::TurnRight90Normal, BodyState::TurnRight90Attack},
    {BodyState::TurnLeft180Normal, BodyState::TurnLeft180Attack},
    {BodyState::TurnRight180Normal, BodyState::TurnRight180Attack},
};

// The rest of the name must match exactly: with "Left", the bone LeftForeArm gets the weight, but
// a finger such as LeftHandIndex keeps its own. Testing the prefix first also ensures that the
// name is long enough for substr.
void SetArmWeight(GrannyUnboundTrackMask& mask, std::string_view side, float weight)
{
  constexpr std::string_view kArmBones[] = {"Shoulder", "Arm", "ForeArm", "ForeArmRoll", "Hand"};
  for (GrannyUnboundTrackMask::Entry& entry : mask.entries)
  {
    if (entry.name.BeginsWith(side) && std::ranges::count(kArmBones, entry.name.View().substr(side.size())) > 0)
      entry.weight = weight;
  }
}
}

// The layer's weights

bool ArmMask::Step(float change)
{
  // The result tells the caller whether the mask must be written again. It is still true for the
  // step that reaches the end.
  if (state != State::Rising && state != State::Falling)
    return false;
  const bool isRising = state == State::Rising;
  weight = std::clamp(isRising ? weight + change : weight - change, 0.0f, 1.0f);
  // The exact comparison works because clamp returns the limit itself: 0.9 + 0.2 becomes exactly
  // 1.
  if (weight == (isRising ? 1.0f : 0.0f))
    state = isRising ? State::On : State::Off;
  return true;
}

void UpperBodyLayer::StartLowering()
{
  // A layer that is being raised turns round at its present value, so there is no jump.
  if (state != LayerState::HeldLow)
    state = LayerState::Lowering;
}

void UpperBodyLayer::StartRaising()
{
  if (state != LayerState::AtRest)
    state = LayerState::Raising;
  // The arms are handled even if the layer is already at rest, because their weights fade
  // independently of it.
  for (ArmMask* arm : {&leftArm, &rightArm})
  {
    if (arm->state != ArmMask::State::On)
      arm->state = ArmMask::State::Rising;
  }
}

float UpperBodyLayer::Step(float parameter, float change)
{
  // The parameter is changed inside the condition, but only in the matching state, because &&
  // stops before it otherwise.
  if (state == LayerState::Lowering && (parameter -= change) <= 0.0f)
    state = LayerState::HeldLow;
  else if (state == LayerState::Raising && (parameter += change) >= 1.0f)
    state = LayerState::AtRest;
  // The end states return exact values, which removes any overshoot: lowering 0.1 by 0.2 gives 0,
  // not -0.1.
  return state == LayerState::AtRest ? 1.0f : state == LayerState::HeldLow ? 0.0f : parameter;
}

void ActingCharacter::InitStateMachineParameters()
{
  if (!BodyStateTable.IsFilled())
    return;
  // State and parameter must be set together, because each update continues from the value stored
  // in the node.
  m_UpperBody.state = LayerState::AtRest;
  SetNodeParameter(GetState(BodyState::LayerParameters), kParameter_Layer, 1.0f);
}

void ActingCharacter::UpdateLayerBlends()
{
  const float change = kLayerFadeRate * m_fTimeStep;
  gstate::Node* parameters = GetState(BodyState::LayerParameters);
  SetNodeParameter(parameters, kParameter_Layer,
                   m_UpperBody.Step(GetNodeParameter(parameters, kParameter_Layer), change));

  // Both arms must be stepped before the test. With the calls inside the ||, the right arm would
  // stand still while the left one fades.
  const bool hasLeftChanged = m_UpperBody.leftArm.Step(change);
  const bool hasRightChanged = m_UpperBody.rightArm.Step(change);
  if (hasLeftChanged || hasRightChanged)
    SetArmMaskWeights(m_UpperBody.leftArm.weight, m_UpperBody.rightArm.weight);
}

void ActingCharacter::SetArmMaskWeights(float left, float right)
{
  auto* source = gstate::NodeCast<gstate::mask_source>(GetState(BodyState::MaskSource));
  if (!source)
    return;
  // Starts from the present mask, so that all bones outside the arms keep their weights.
  GrannyUnboundTrackMask mask = source->GetTrackMask();
  SetArmWeight(mask, "Left", left);
  SetArmWeight(mask, "Right", right);
  source->SetTrackMask(mask);
}

// Actions

void ActingCharacter::RequestUpperBodyState(std::string_view name, bool force)
{
  const VString path = VString("Normal|Move|UpperBody|") + name;
  RequestStateByPath(path);
  // Forcing affects only the innermost state. The request before it is what enters the states
  // around it.
  if (force)
    ForceStateByPath(path);
  m_UpperBody.StartLowering();
}

void ActingCharacter::DrawWeapon()
{
  if (m_MoveType == MOVE_COVER)
    RequestChangeToByName(GetState(BodyState::WeaponPulled));
  else if (IsWeaponBusy())
    return;
  else if (IsAnyActive(BodyState::HolsterWeapon))
  {
    // The weapon is still at hand while it is being holstered, so the pose is restored at once
    // instead of drawing again.
    ForceState(GetState(BodyState::WeaponPulled));
    m_Aim.m_fAimWeight = 1.0f;
  }
  else
    RequestUpperBodyState("DrawWeapon", false);

  // Covers all directions, not just the one that plays: each request also sets the start state, so
  // a later change of direction begins with the weapon raised.
  for (const auto& states : kLocomotionSets)
    RequestChangeTo(GetState(states.armed));
  if (!IsAnyActive(BodyState::StandSneak))
    RequestChangeTo(GetState(BodyState::StandAttack));
  m_UpperBody.isWeaponDrawn = true;
}

void ActingCharacter::HolsterWeapon()
{
  if (m_MoveType == MOVE_COVER)
    RequestChangeToByName(GetState(BodyState::Weapon));
  else
    RequestUpperBodyState("HolsterWeapon", false);

  RequestChangeTo(GetState(BodyState::StandNormal));
  for (const auto& states : kLocomotionSets)
    RequestChangeTo(GetState(states.unarmed));
  m_UpperBody.isWeaponDrawn = false;
}

void ActingCharacter::Reload()
{
  // The playback speed stays in the source between uses, so an earlier change would otherwise
  // carry over into this reload.
  for (gstate::Node* state : {GetState(CoverState::Reload), GetState(BodyState::Reload)})
  {
    if (auto* source = gstate::NodeCast<gstate::anim_source>(state))
      source->SetSpeed(1.0f);
  }
  if (m_MoveType == MOVE_COVER)
    RequestStateRecursive(GetState(CoverState::Reload), false);  // a clip may have taken him out of the cover's states
  else
    RequestUpperBodyState("Reload", false);
}

// Forces the state, because that restarts the clip, and every call must fire a shot.
void ActingCharacter::Shoot()
{
  if (m_MoveType == MOVE_COVER)
    RequestStateRecursive(GetState(CoverState::Shoot), true);
  else
    RequestUpperBodyState("Shoot", true);
}

void ActingCharacter::ReturnToWeaponPulled()
{
  // Without this test, a late call would cut off a reload or another action that has begun since
  // the shot.
  if (!IsShooting())
    return;
  RequestUpperBodyState("WeaponPulled", false);
  // Comes last, because the request above also enters the states around the upper body, and in
  // cover the cover's idle state must prevail.
  if (m_MoveType == MOVE_COVER)
    GoToState(GetState(CoverState::Idle));
}

// Queries

bool ActingCharacter::IsShooting() const
{
  return IsAnyActive(BodyState::Shoot, CoverState::Shoot);
}

bool ActingCharacter::IsWeaponAnimationBusy() const
{
  if (!GetTraits().canAimWeapon)
    return false;
  // The second test for WeaponPulled looks only at its own machine, so it also holds while the
  // enclosing states are inactive. An enemy in cover counts as busy until Weapon has been reached
  // without a running transition.
  return IsShooting() || IsAnyActive(BodyState::Reload, CoverState::Reload, BodyState::WeaponPulled) ||
         IsActiveElement(GetState(BodyState::WeaponPulled)) ||
         (IsInEnemyCover() && !IsStateCurrent(GetState(BodyState::Weapon)));
}

bool ActingCharacter::IsWeaponBusy() const
{
  return IsWeaponAnimationBusy() || IsAnyActive(BodyState::DrawWeapon);
}

const char* ActingCharacter::GetActiveMoveStateName() const
{
  const auto* machine = gstate::NodeCast<gstate::state_machine>(GetState(BodyState::UpperBody));
  // IsStateActive is false for null, so this test also protects the calls on the machine that
  // follow it.
  if (!IsStateActive(machine) || m_UpperBody.state == LayerState::AtRest || !machine->GetCurrentState())
    return nullptr;
  return machine->GetCurrentState()->GetName().AsChar();
}
