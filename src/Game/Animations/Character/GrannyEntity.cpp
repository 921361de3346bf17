/*
 * Connects an animated character to the engine through its editor properties, its level data,
 * engine messages and its visibility. Serialize restores the settings that the loading steps later
 * read, such as the animation set and the preview pose. Once the character is running,
 * MessageFunction turns untyped engine messages into calls on the pose, the saved state and the
 * ragdoll. SetLayerActive keeps rigid body and character controller in step with visibility, and
 * must respect the ragdoll and static-pose states that other code sets up.
 */
#include "Game/Animations/GrannyEntity.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Meshes/BoneProxy.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Messages.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/LoadTask.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VaelDecal.h"
#include "Game/Entities/Physics/RaycastRequest.h"
#include "Game/Entities/Physics/RigidBodyState.h"
#include "Game/World/ObjectKinds.h"

V_DEFINE_CLASS(GrannyEntity, VaelBaseEntity, GameModule);
V_REGISTER_VARIABLES(GrannyEntity, BuildVariableList, "Animated character");
// The variable exists for its initialiser, which registers the kind during static initialisation,
// so SetLayerActive is reached through this table.
static const bool s_IsCharacterKindRegistered = RegisterObjectKind<GrannyEntity>(
    {.setActive = &GrannyEntity::SetLayerActive, .savingOrder = SavingOrder::Characters});

GrannyEntity::GrannyEntity() = default;
GrannyEntity::~GrannyEntity() = default;

void GrannyEntity::BuildVariableList(VARIABLE_LIST& list)
{
  VaelBaseEntity_BuildVarList(list);
  list.Add<&GrannyEntity::m_PreviewAnimationPose>("PreviewAnimationPose", "",
                                                  "Set Entity Pose to the beginning of an animation", "Animations");
  // This is a fraction of the clip's duration, not seconds: EnterStaticPose multiplies the two, so
  // 0.1 in a 5-second clip shows the pose at 0.5 seconds.
  list.Add<&GrannyEntity::m_PreviewAnimationTime>("PreviewAnimationTime", "0.1",
                                                  "Time into the preview animation pose.", "SmoothSlider01");
  list.Add<&GrannyEntity::m_AnimSetId>("AnimationSet", "AUTO", "Animationset, the character uses",
                                       "Auto/Avatar/Enemy/Female/Male/Ghoul/PistolEnemy/SniperEnemy");
  list.Add<&GrannyEntity::m_UsePreviewPoseAsStaticPose>("UsePreviewPoseAsStaticPose", "FALSE",
                                                        "If true, this entity will permanently stay in the Pose set in "
                                                        "PreviewAnimationPose ( for drunken and dead poses )");
  list.Add<&GrannyEntity::m_NeverChangePosition>("NeverChangePosition", "FALSE",
                                                 "If true, this entity will permanently stay on it's initial position");
  list.Add<&GrannyEntity::m_UseSimpleStateMachine>(
      "UseSimpleStateMachine", "FALSE",
      "If true, a simple statemachine that only can play cutscene animations will be loaded ( safes memory ), so this "
      "entity cant walk/run/turn, it only can play cutscene animations");
  list.Add<&GrannyEntity::m_VampireVisionHighlight>(
      "VampireVisionHighlight", "Automatic", "What highlighting type should be used in vampire vision?",
      "Automatic/None/Human (alive or dead)/Human (always alive)/Human (always dead)/Undead (Vampire or Ghoul)");
  list.Add<&GrannyEntity::m_VoiceOverride>("VoiceOverride", "",
                                           "Manual changes will be overwritten! Filled by vforge, sets voice for the "
                                           "deleted light02 and medium02 models. Yep, it sucks, but it's a quick fix.");
}

void GrannyEntity::Serialize(VArchive& archive)
{
  VaelBaseEntity::Serialize(archive);
  // Saving writes 2, and loading replaces it with the stored number. An archive of version 1
  // therefore supplies the highlight but no voice, and m_VoiceOverride keeps its value. The order
  // of the exchanges is the file format, so new fields belong at the end behind a higher version.
  char version = 2;
  archive.Exchange(version, m_AnimSetId, m_PreviewAnimationPose);
  archive.ExchangeBoolAsInt(m_UsePreviewPoseAsStaticPose);
  archive.ExchangeBoolAsInt(m_NeverChangePosition);
  archive.ExchangeBoolAsInt(m_UseSimpleStateMachine);
  archive.Exchange(m_PreviewAnimationTime);
  if (version >= 1)
    archive.Exchange(m_VampireVisionHighlight);
  if (version >= 2)
    archive.Exchange(m_VoiceOverride);

  // A static pose implies a fixed position, whatever the level stored for that flag.
  if (archive.IsLoading() && m_UsePreviewPoseAsStaticPose)
    m_NeverChangePosition = true;
  // Must follow the base class call, which comes first so that the position is already restored.
  // PrepareModel replaces this value only if it is zero.
  m_InitialPosition = GetPosition();
}

// Messages

void GrannyEntity::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  switch (id)
  {
    case VAEL_MSG_SAVE_STATE:
      SaveState();
      break;
    case VAEL_MSG_LOAD_STATE:
      LoadState();
      break;
    case VAEL_MSG_BONE_PROXY_BINDING:
      BindBoneProxy(*reinterpret_cast<VSkeletalBoneProxyObject*>(paramA), static_cast<int>(paramB));
      break;
    case VAEL_MSG_BONE_MATRIX:
      // The sender's buffer must have room for the whole matrix. It stays untouched if the bone
      // has no pose matrix.
      if (hkvMat4 matrix; GetPoseBoneMatrix(static_cast<int>(paramA), matrix))
        std::ranges::copy(matrix.m, reinterpret_cast<float*>(paramB));
      break;
    case VAEL_MSG_CONTACT:
      if (IsEnemy())
        OnRagdollContact(*reinterpret_cast<const vPhysXContactReport*>(paramA));
      break;
  }
  // The base class receives handled messages too, after this class has acted on them.
  VaelBaseEntity::MessageFunction(id, paramA, paramB);
}

void GrannyEntity::BindBoneProxy(VSkeletalBoneProxyObject& proxy, int engineBone) const
{
  // The engine and the animation runtime number bones differently. A negative result means that
  // the bone has no counterpart, and the proxy then keeps its previous binding.
  const int bone = m_Rig->ToGrannyBone(engineBone);
  if (bone < 0)
    return;
  hkvVec3 position = GetPosition();
  hkvMat3 rotation = GetRotationMatrix();
  GetBoneWorldPosition(bone, position, rotation);
  proxy.UpdateBoneBinding(position, rotation);
}

// Visibility

VampireVisionKind GrannyEntity::GetVampireVisionHighlight() const
{
  // This class has no automatic highlight of its own, so Automatic gives None here. An enabled
  // ragdoll counts as dead, so Human gives DeadHuman for a fallen character.
  return ApplyHighlightProperty(VampireVisionKind::None, IsRagdollEnabled());
}

VampireVisionKind GrannyEntity::ApplyHighlightProperty(VampireVisionKind automatic, bool isDead) const
{
  switch (m_VampireVisionHighlight)
  {
    case HighlightProperty::Automatic:
      return automatic;
    case HighlightProperty::Human:
      return isDead ? VampireVisionKind::DeadHuman : VampireVisionKind::LivingHuman;
    case HighlightProperty::HumanAlive:
      return VampireVisionKind::LivingHuman;
    case HighlightProperty::HumanDead:
      return VampireVisionKind::DeadHuman;
    case HighlightProperty::Undead:
      return VampireVisionKind::Undead;
    // Leaves the switch to share the final return with values that match no enumerator.
    case HighlightProperty::None:
      break;
  }
  return VampireVisionKind::None;
}

void GrannyEntity::SetLayerActive(bool active)
{
  VaelBaseEntity::SetVisible(active);
  SetRigidBodyEnabled(*this, active);
  // An inactive character gives up its controller. It gets it back only if nothing else rules the
  // controller out: a ragdoll moves the body itself, and EnterStaticPose has detached the
  // controller for good.
  if (!active)
    DetachCharacterController();
  else if (!IsRagdollEnabled() && !m_UsePreviewPoseAsStaticPose)
    AttachCharacterController();
}
