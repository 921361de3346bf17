#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/CharacterController.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/Character/CharacterRagdoll.h"
#include "Game/Animations/Character/CharacterRig.h"
#include "Game/Animations/Character/LoadTask.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Files/AsyncPreCacheJob.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Sounds/AnimationNames.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/Components/ThreeDirLighting.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/Zones/ZoneResource.h"

// Prints a single warning that lists all entries of a table that a file lacks.
template <typename Entry, typename Predicate>
static void WarnAboutMissing(const char* file, const char* kind, Entry count, const char* (*getName)(Entry),
                             Predicate isMissing)
{
  std::vector<const char*> names;
  for (int i = 0; i < static_cast<int>(count); ++i)
  {
    if (isMissing(static_cast<Entry>(i)))
      names.push_back(getName(static_cast<Entry>(i)));
  }
  if (!names.empty())
    VisError_cl::Warning("GrannyEntity::LoadStateMachines: '%s' lacks %zu %s, first '%s'; the model goes without them",
                         file, names.size(), kind, names.front());
}

// Returns the skeleton that nearly all characters have. It replaces a skeleton whose file can't be read.
static const GrannyFileInfo& GetCommonModel()
{
  static const GrannyFileInfo& file = *[] {
    auto* info = new GrannyFileInfo;
    info->models.emplace_back(new GrannyModel(HumanoidRig::MakeSkeleton()));
    return info;
  }();
  return file;
}

// The resumable step

bool GrannyEntity::LoadStateMachines()
{
  if (m_LoadState == LoadProgress::Loaded)
    return false;
  if (m_LoadState == LoadProgress::NotStarted)
    PrepareModel();
  if (!m_LoadTask)
    StartLoadTask();
  if (m_LoadTask && !m_LoadTask->IsFinished())
    return true;

  TakeLoadTaskResults();
  ResolveBoneMaps();
  if (m_IsSimple)
    SetupCutsceneAnimEntity();
  else
    SetupCharacter(false);
  ReportMissingStates();
  m_LoadState = LoadProgress::Loaded;
  return false;
}

void GrannyEntity::PrepareModel()
{
  m_LoadState = LoadProgress::ModelPrepared;
  m_fTimeStep = Vision::GetTimer()->GetTimeDifference();
  if (m_InitialPosition == hkvVec3())  // the character was created by code, not read from a level
    m_InitialPosition = GetPosition();
  if (!GetMesh())
    return;
  SetLightGridSamplePoint(GetMesh()->GetBoundingBox().GetCenter());
  const VString modelName = VPathHelper::GetFilenameNoExt(GetMesh()->GetFilename().AsChar());
  m_IsSimple = !modelName.Contains("char_");
  if (!m_IsSimple)
    ChooseAnimationSet();
  LoadModel(modelName);
}

const AnimationSetEntry* GrannyEntity::FindModelEntry() const
{
  return GetMesh() ? FindAnimationSetEntry(VPathHelper::GetFilename(GetMesh()->GetFilename().AsChar())) : nullptr;
}

// Chooses the animation set that the level has set or, without one, the model's entry in AnimationSets.xml.
void GrannyEntity::ChooseAnimationSet()
{
  const AnimationSetEntry* entry = FindModelEntry();
  m_HasLod = !entry || entry->hasLod;
  if (m_AnimSetId != AnimationSet::Auto)
    m_AnimSetName = GetTraits().name;
  else
    m_AnimSetName =
        entry && !entry->animset.IsEmpty() ? entry->animset : GetAnimationSetTraits(AnimationSet::Avatar).name;
  FindAnimationSet(m_AnimSetName, m_AnimSetId);
}

void GrannyEntity::LoadModel(const VString& name)
{
  const GrannyFileInfo* file = GrannyFileCache::GetFileInfo(name);
  m_Rig->LoadModel(file);
  // The file reader itself reports a damaged file.
  if (!m_Rig->IsModelReady() && (file || !GrannyFileCache::IsListed(name)))
    VisError_cl::Warning("GrannyEntity::LoadModel: '%s' %s; %s", GetAnimationFilePath(name).AsChar(),
                         file ? "holds no skeleton" : "is not listed in GrannyFiles.csv",
                         m_IsSimple ? "the model is not animated" : "the character takes the common skeleton");
  if (!m_Rig->IsModelReady() && !m_IsSimple)
    m_Rig->LoadModel(&GetCommonModel());
  m_Rig->RetargetSkeleton(GetEngineSkeleton());
  ResolveBoneMaps();
  if (m_Rig->IsModelReady() && !m_IsSimple)
    WarnAboutMissing(GetAnimationFilePath(name).AsChar(), "bones", BONE_COUNT, GetBoneName,
                     [this](BoneIndices bone) { return GetGrannyBone(bone) < 0; });
  OnModelLoaded();
}

const char* GrannyEntity::GetBodyMachineFile() const
{
  if (m_IsSimple)
    return kSimpleObjectMachineFile;
  return m_UseSimpleStateMachine ? kCutsceneCharacterMachineFile : kCharacterMachineFile;
}

void GrannyEntity::StartLoadTask()
{
  constexpr int kLoadPriority = 2;
  if (!m_Rig->IsModelReady())
    return;
  const char* headFile = m_IsSimple ? nullptr : kHeadMachineFile;
  m_LoadTask = std::make_unique<GrannyEntityLoadTask>(m_AnimSetName, GetBodyMachineFile(), headFile,
                                                      m_Rig->GetFileModel(), m_Rig->GetModel());
  if (!m_LoadTask->HasBodyFile())
  {
    m_LoadTask.reset();
    return VisError_cl::Warning("GrannyEntity::LoadStateMachines: '%s' is missing or empty; the model is not animated",
                                GetBodyMachineFile());
  }
  if (headFile && !m_LoadTask->HasHeadFile())
    VisError_cl::Warning("GrannyEntity::LoadStateMachines: '%s' is missing or empty; the face is not animated",
                         headFile);
  Vision::GetThreadManager()->ScheduleTask(m_LoadTask.get(), kLoadPriority);
}

void GrannyEntity::WaitForLoadTask() const
{
  if (m_LoadTask)
    Vision::GetThreadManager()->WaitForTask(m_LoadTask.get());
}

void GrannyEntity::TakeLoadTaskResults()
{
  if (!m_LoadTask)
    return;
  m_LoadTask->TakeBody(m_pBodyInstance);
  m_LoadTask->TakeHead(m_pHeadInstance);
  m_LoadTask.reset();
  m_fStateMachineTime = 0.0f;
}

// Characters with one of the two reduced body machines only need the states for one-shots.
void GrannyEntity::ReportMissingStates() const
{
  const bool needsEveryState = !m_IsSimple && !m_UseSimpleStateMachine;
  const auto isMissing = [&](BodyState state) {
    const bool isOneShot =
        state == BodyState::Cutscene1 || state == BodyState::Cutscene2 || state == BodyState::OneShotNoBlend;
    return (needsEveryState || isOneShot) && !GetState(state);
  };
  if (m_pBodyInstance)
    WarnAboutMissing(GetBodyMachineFile(), "states", BodyState::Count, GetStatePath, isMissing);
  if (m_pHeadInstance)
    WarnAboutMissing(kHeadMachineFile, "states", HeadState::Count, GetStatePath,
                     [this](HeadState state) { return !GetState(state); });
}

// Releases the state machines, and first everything that points into them.
bool GrannyEntity::ReleaseStateMachines()
{
  m_LoadTask.reset();
  BodyStateTable = {};
  HeadStateTable = {};
  m_CoverStateTable = {};
  m_Playback = {};
  m_Face.moodNode = m_Face.vocalNode = nullptr;
  m_pBodyInstance.Reset();
  m_pHeadInstance.Reset();
  return false;
}

// Setting up

// Sets up the body's states. Guards keep their upper-body layer on, because it holds their weapon.
void GrannyEntity::SetupBodyStates()
{
  ResolveBodyStates();
  if (GetTraits().isAvatar || GetTraits().isCivilian)
    InitStateMachineParameters();
}

void GrannyEntity::SetupCutsceneAnimEntity()
{
  if (!m_Rig->IsModelReady())
    return;
  SetupBodyStates();
  CreateRigidBody();
  SetRagdollEnabled(false);
  SetFootIkEnabled(false);
  EnableSkinningTexture();
  ForceState(FindState("Idle"));
}

void GrannyEntity::SetupCharacter(bool isSwitching)
{
  m_Ragdoll->TakeCollection();
  SetupBodyStates();
  ResolveHeadStates();
  ResolveCoverStates(m_Cover.size != CoverSize::Small);
  ResetFace();
  SetupPhysics(isSwitching);
  EnableSkinningTexture();
  m_DetailMesh = GetMesh();
  m_Locomotion.facing = GetDirection();
  MeasureMoveSpeeds();
  if (!m_UsePreviewPoseAsStaticPose)
  {
    LeaveSpecialMoveState();
    AddCharacterLighting();
  }
  if (!m_PreviewAnimationPose.IsEmpty() && !IsAvatar())
    PlayAnimationByName(m_PreviewAnimationPose);
}

// Creates the avatar's ragdoll in advance. Other characters get theirs when they first fall.
void GrannyEntity::SetupPhysics(bool isSwitching)
{
  if (IsAvatar())
    CreateRagdollMapping();
  if (!GetPhysicsObject())
    CreateCharacterController();
  if (isSwitching)
    return;
  if (!IsVisible())
    DetachCharacterController();
  if (IsAvatar())
    TeleportTo(GetPosition(), false, true);
}

void GrannyEntity::AddCharacterLighting()
{
  if (!FindComponent<ThreeDirLighting>())
    AddComponent(new ThreeDirLighting("char", !GetTraits().isAvatar));
}

void GrannyEntity::SetAnimationSet(const VString& name)
{
  if (name == m_AnimSetName)
    return;
  PlaybackState interrupted = m_Playback;
  ReleaseStateMachines();
  m_AnimSetName = name;
  FindAnimationSet(name, m_AnimSetId);
  if (m_LoadState != LoadProgress::Loaded)
    return;  // the next loading step starts with the new set

  m_UpperBody = {};
  m_Capsules.m_PrevMoveType = MOVE_NORMAL;  // makes the next think request the states of the move type again
  StartLoadTask();
  WaitForLoadTask();
  TakeLoadTaskResults();
  if (m_IsSimple)
    SetupCutsceneAnimEntity();
  else
    SetupCharacter(true);
  SetHeadVocalBlend();
  SampleAnimations(0.1f);
  ApplyPoseToSkeleton();
  // Must be last, because a listener may play its next clip on the new state machines.
  FlushAnimationFinished(interrupted);
}

// Initialisation

void GrannyEntity::InitFunction()
{
  while (PrepareSome())
    WaitForLoadTask();
  VaelBaseEntity::InitFunction();
  FindSnapshotTextures(nullptr, {this});  // a texture that is first requested when it is drawn starts out black

  m_Rig->BuildHeadTrackMask();
  if (!m_UsePreviewPoseAsStaticPose)
    m_Rig->InitLod(GetVaelApp() ? GetVaelApp()->GetScreenHeight() : 0);
  EnterStartState();
  if (m_UsePreviewPoseAsStaticPose && !m_PreviewAnimationPose.IsEmpty())
    EnterStaticPose();
  ApplyPoseToSkeleton();

  SetControllerCollisionFlag(true);
  SetRagdollCollision(true);
  if (m_Controller)
    SetRigidBodyCollision(true);
  ResetAfterTeleport();
  m_Locomotion.input = hkvVec3();
  SetHeadVocalBlend();
  g_Callbacks.OnAnimationEvent.RegisterCallback(this);
  m_bInitialised = true;
}

void GrannyEntity::EnterStartState()
{
  if (m_IsSimple)
    return ForceStateByPath("Normal");
  ForceStatePathTo(GetState(BodyState::StandStill));
  InitFootIkReference();
  PlaceRagdollAtPose();
}

// Shows a fixed moment of a clip, for characters that never move, such as the drunk and the dead.
void GrannyEntity::EnterStaticPose()
{
  DetachCharacterController();
  if (!PlayAnimationByName(m_PreviewAnimationPose, true))
    return;
  const int slot = GetActiveOneShotSlot();
  HoldOneShot(slot);
  GStateResetTime(*m_pBodyInstance);
  m_fStateMachineTime = 0.0f;
  SampleAnimations(GetSlotSource(slot)->GetDuration() * m_PreviewAnimationTime);
}

void GrannyEntity::SetHeadVocalBlend()
{
  if (const AnimationSetEntry* entry = FindModelEntry())
    SetNodeParameter(GetState(HeadState::Parameters), kParameter_VocalStrength, entry->headVocalBlendAmount * 0.01f);
}

void GrannyEntity::DeInitFunction()
{
  VaelBaseEntity::DeInitFunction();
  m_bInitialised = false;
  g_Callbacks.OnAnimationEvent.DeregisterCallback(this);
  ReleaseSkinningTexture();
  m_Rig->ClearBoneMaps();
  DeleteFootprints();
}

// A character that is deleted while it is still loading has had no InitFunction, so it gets no DeInitFunction.
void GrannyEntity::OnDispose()
{
  VaelBaseEntity::OnDispose();
  if (m_Sync.m_SyncRequested)
    StopAnimationSync();
  m_WeakRefs.Clear();
  ReleaseStateMachines();
  m_Ragdoll->Release();
}

void GrannyEntity::GetDependencies(VResourceSnapshot& snapshot)
{
  VaelBaseEntity::GetDependencies(snapshot);
  if (!GetMesh())
    return;
  const VString& meshFile = GetMesh()->GetFilename();
  snapshot.AddFile(meshFile, GetAnimationFilePath(VPathHelper::GetFilenameNoExt(meshFile.AsChar())));
  if (m_PreviewAnimationPose.IsEmpty())
    return;
  m_PreviewAnimationPose = AdaptAnimationName(m_PreviewAnimationPose, this);
  snapshot.AddFile(meshFile, GetAnimationFilePath(m_PreviewAnimationPose));
}
