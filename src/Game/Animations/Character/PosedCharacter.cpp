/*
 * Builds a character's pose from its state machines and answers whether it needs one.
 * SampleAnimations advances the body's machine, samples it into the rig and then lets MergeFace
 * lay the face over the result, at a level of detail that follows from the main camera. The rest
 * reports the state of the ragdoll and clears what the feet remember after a teleport.
 */
#include "Game/Animations/Character/PosedCharacter.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/App/Program/VaelApp.h"

PosedCharacter::PosedCharacter()
    : m_Rig(std::make_unique<CharacterRig>(*this)),
      m_Ragdoll(std::make_unique<CharacterRagdoll>())
{}

// Defined here because the header only declares CharacterRig and CharacterRagdoll, and unique_ptr
// needs the complete types to delete them.
PosedCharacter::~PosedCharacter() = default;

bool PosedCharacter::IsCameraCut()
{
  return GetVaelApp() && GetVaelApp()->m_IsCameraCut;
}

bool PosedCharacter::NeedsPose() const
{
  return m_bWasVisible || (IsCameraCut() && !m_IsVisibilityRestored);
}

float PosedCharacter::GetLodValue() const
{
  const VisRenderContext_cl* view = VisRenderContext_cl::GetMainContext();
  if (!view)
    return 0.0f;
  float horizontalFov = 0.0f;
  float verticalFov = 0.0f;
  view->GetFOV(horizontalFov, verticalFov);
  return m_Rig->GetLodValue(view->GetCamera()->GetPosition().GetDistanceTo(GetPosition()), horizontalFov);
}

void PosedCharacter::SampleAnimations(float seconds)
{
  if (!m_pBodyInstance)
    return;
  const VProfilingScope profiling(g_CharacterProfiling.sampling);
  const float lod = GetLodValue();
  GStateAdvanceTime(*m_pBodyInstance, seconds);
  m_Rig->Sample(*m_pBodyInstance, lod);
  // Has to follow the sampling of the body, whose pose the face is merged into. Out of range, the
  // face's machine isn't advanced either.
  if (m_pHeadInstance && m_Rig->IsFaceWithinLod(lod))
    MergeFace(seconds, lod);
}

// Adds the face to the pose. In a neutral mood, brows and lids keep the pose of the body's clip, except during a blink.
void PosedCharacter::MergeFace(float seconds, float lod)
{
  constexpr BoneIndices kEyeBones[] = {BONE_RIGHT_EYEBROW,  BONE_LEFT_EYEBROW,    BONE_RIGHT_LOWER_LID,
                                       BONE_LEFT_LOWER_LID, BONE_RIGHT_UPPER_LID, BONE_LEFT_UPPER_LID};
  // The upper lids come last in the array, so the first four entries leave them out. A neutral
  // blink thus keeps brows and lower lids, while the face moves the upper lids.
  constexpr size_t kWithoutUpperLids = 4;
  GStateAdvanceTime(*m_pHeadInstance, seconds);
  const size_t keptCount = m_Face.m_Mood != Mood::Neutral ? 0
                           : AreEyesOpen()                ? std::size(kEyeBones)
                                                          : kWithoutUpperLids;
  m_Rig->MergeFace(*m_pHeadInstance, lod, std::span(kEyeBones, keptCount));
}

bool PosedCharacter::IsRagdollEnabled() const
{
  return m_Ragdoll->m_IsEnabled;
}

bool PosedCharacter::IsRagdollAsleep() const
{
  return IsRagdollEnabled() && m_Ragdoll->AreActorsAsleep();
}

void PosedCharacter::ResetAfterTeleport()
{
  ResetFootStepTargets();
  m_Rig->FinishTurn();
  m_Feet.stride = {};
  m_Feet.m_GroundProbes = {};
  m_Feet.m_HipOffset = 0.0f;
  m_Feet.m_GroundProbeSlot = kProbe_None;
}
