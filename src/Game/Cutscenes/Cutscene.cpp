/*
 * Plays a cutscene: Start prepares a run, ThinkFunction advances it frame by frame, and End cleans
 * up after it. Step waits until no enemy is awaited, then lets the graph take its first step, and
 * in later frames steps the nodes. A run without running nodes goes straight to End, while Cancel
 * aborts the nodes first. Nodes and callbacks may end or restart the cutscene in the middle of
 * this, so methods hold a reference to it and check its state again.
 */
#include "Game/Cutscenes/Cutscene.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Messages.h"
#include "Engine/Scene/Trigger.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/CutsceneProfiling.h"
#include "Game/Cutscenes/Node.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/BenchmarkMode.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(Cutscene, VisBaseEntity_cl, GameModule);
V_REGISTER_VARIABLES(Cutscene, Cutscene_BuildVarList, "Cutscenes Base Class");

static const bool s_IsCutsceneKindRegistered = RegisterObjectKind<Cutscene>({
    .setActive = [](Cutscene& cutscene, bool isActive) { cutscene.SetActive(isActive); },
    .savingOrder = SavingOrder::Cutscenes,
});

static constexpr const char* kStartTarget = "Start Cutscene";
// The first cutscene gets number 1, which leaves 0 free to ask Clone for a new number.
static int32_t g_LastInstanceNumber = 0;
static const Cutscene* g_SteppingCutscene = nullptr;

// Life

Cutscene::Cutscene() : m_InstanceNumber(++g_LastInstanceNumber)
{
  AddComponent(new VisTriggerTargetComponent_cl(kStartTarget));
}

Cutscene::~Cutscene() = default;

// Sets the instance number from a saved game. Later cutscenes get higher numbers.
void Cutscene::TakeInstanceNumber(int32_t number)
{
  // A number that was just given out is returned first. If this cutscene was created as 8, the
  // last number, and saved as 5, the counter drops to 7 and 8 is given out again. If it was saved
  // as 12, the counter rises to 12 and the next cutscene gets 13.
  if (m_InstanceNumber == g_LastInstanceNumber)
    --g_LastInstanceNumber;
  m_InstanceNumber = number;
  g_LastInstanceNumber = std::max(g_LastInstanceNumber, number);
}

void Cutscene::Cutscene_BuildVarList(VARIABLE_LIST& list)
{
  VisBaseEntity_BuildVarList(list);
  list.Add<&Cutscene::m_LockUserInput>("LockUserInput", "FALSE", "Set to lock user input while the cutscene plays");
  list.Add<&Cutscene::m_PlayOnlyOnce>("PlayOnlyOnce", "FALSE", "Never play this cutscene again");
  list.Add<&Cutscene::m_StartWithAvatarEnterZone>(
      "StartWithAvatarEnterZone", "FALSE",
      "If set to true, the cutscene will keep running as long as the avatar is in the zone. The cutscene re-starts "
      "immediately (but not more than once per second) if finished, except PlayOnlyOnce is set. The cutscene is not "
      "canceled if the avatar leaves the zone.");
  list.Add<&Cutscene::m_StartWithZoneLoaded>(
      "StartWithZoneLoaded", "FALSE",
      "If set to true, the cutscene will keep running as long as the zone is loaded. The cutscene re-starts "
      "immediately (but not more than once per second) if finished, except PlayOnlyOnce is set.");
  list.Add<&Cutscene::m_BrainHookType>(
      "BrainHookType", "Idle",
      "Cancel other cutscenes of 'lower' priority. Cancel this cutscene if higher priority state is entered.",
      "Idle/Fight/Dead/InstantKill/SuperCapture");
  for (const char* name : {"Param1", "Param2", "Param3", "Param4", "Param5"})
    list.AddWithoutMember(name, "", "What its nodes call by that name", "VaelReference");
  list.AddWithoutMember("Params", "", "key1=value1;key2=value2;... - separated list of params", "MapParamString");
}

void Cutscene::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  archive.ExchangeVersion(7);
  for (bool* property : {&m_LockUserInput, &m_PlayOnlyOnce, &m_StartWithAvatarEnterZone, &m_StartWithZoneLoaded})
    archive.ExchangeBoolAsInt(*property);
  archive.Exchange(m_BrainHookType);
  for (VString& parameter : m_Params)
    archive.Exchange(parameter);

  std::vector<std::pair<VString, VString>> pairs(m_ParameterMap.begin(), m_ParameterMap.end());
  pairs.resize(static_cast<size_t>(archive.ExchangeCount(static_cast<int32_t>(pairs.size()), 2 * sizeof(int32_t))));
  for (auto& [key, value] : pairs)
    archive.Exchange(key, value);
  m_ParameterMap = {pairs.begin(), pairs.end()};
  m_Graph.ForgetLinks();  // the nodes are read later
}

void Cutscene::OnDispose()
{
  Cancel();
  VisBaseEntity_cl::OnDispose();
}

// Deactivates or activates the cutscene. A running cutscene is cancelled, unless one of its own nodes deactivates it,
// perhaps together with its layer.
void Cutscene::SetActive(bool isActive)
{
  // Set before Cancel, so that a callback at the end of the run can't start the cutscene again.
  m_IsDeactivated = !isActive;
  if (m_IsDeactivated && !IsStepping())
    Cancel();
}

void Cutscene::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    ExchangeState();
  if (id == VAEL_MSG_LOAD_STATE)
    ResumeAfterLoading();
  // Start would restart a running cutscene, so a trigger is ignored during a run. A message for
  // another target component doesn't start it either.
  if (id == VAEL_MSG_TRIGGER && !m_IsRunning)
  {
    const auto* target = reinterpret_cast<const VisTriggerTargetComponent_cl*>(paramB);
    if (target && target->GetComponentIDText() == kStartTarget)
      Start();
  }
  VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
}

// Callbacks, which are registered while the cutscene is running

void Cutscene::RegisterCallbacks()
{
  g_Callbacks.OnBeforeZoneUnloaded.RegisterCallback(this);
  Vision::Callbacks.OnEditorModeChanged.RegisterCallback(this);
  // The acting enemy must be set before Start, because its destruction isn't watched if there is
  // none at this point.
  if (m_Actors.GetActingEnemy())
    VisObject3D_cl::OnObject3DDestroyed.RegisterCallback(this);
}

void Cutscene::DeregisterCallbacks()
{
  g_Callbacks.OnBeforeZoneUnloaded.DeregisterCallback(this);
  Vision::Callbacks.OnEditorModeChanged.DeregisterCallback(this);
  VisObject3D_cl::OnObject3DDestroyed.DeregisterCallback(this);
}

void Cutscene::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  bool endsRun = data->m_pSender == &Vision::Callbacks.OnEditorModeChanged;
  if (data->m_pSender == &g_Callbacks.OnBeforeZoneUnloaded)
    endsRun = static_cast<const ObjectCallbackData&>(*data).m_Object == GetParentZone();
  else if (data->m_pSender == &VisObject3D_cl::OnObject3DDestroyed)
    endsRun = static_cast<const VisObject3DData&>(*data).m_Object == m_Actors.GetActingEnemy();
  if (endsRun)
    Cancel();
}

// Running

static bool IsBenchmarkRunning()
{
  return GetCurrentGameMode<BenchmarkMode>() != nullptr;
}

void Cutscene::Start(bool resetFlags)
{
  const VSmartPtr<Cutscene> self(this);  // because Cancel would delete a copy
  if (m_IsDeactivated || IsDisposed() || IsBenchmarkRunning())
    return;
  if (m_PlayOnlyOnce && m_HasPlayed)
    return;
  // Recorded at the start, so a run that is cancelled counts as played too.
  m_HasPlayed =
      // A SetPlayedBeforeNode sets m_HasPlayed itself.
      m_HasPlayed || (m_PlayOnlyOnce && !m_Graph.HasNodeOfClass("SetPlayedBeforeNode"));
  Cancel();

  m_SelfReference = this;
  m_IsRunning = true;
  m_IsCancelRequested = m_HasBegunAtOnce = false;
  m_Graph.Start();
  if (resetFlags)
    ClearAllFlags();
  if (m_LockUserInput)
    m_Locks.SetInputLocked(true);
  ApplyNodeParams();
  m_Actors.CaptureActors();
  RegisterCallbacks();
}

void Cutscene::BeginAtOnce()
{
  if (!m_IsRunning)
    return;
  m_HasBegunAtOnce = true;
  // A new cutscene would otherwise sit out this call to ThinkFunction. With the awaited enemies
  // captured, Step has nobody to wait for. If the zone is still loading, the nodes start in a
  // later frame nevertheless.
  m_SkipsFirstThink = false;
  m_Actors.CaptureAwaited();
  ThinkFunction();
}

void Cutscene::ResumeNodes()
{
  if (!m_IsRunning)
    return;
  const VSmartPtr<Cutscene> self(this);
  const Cutscene* outer = std::exchange(g_SteppingCutscene, this);
  m_Graph.ResumeNodes();
  g_SteppingCutscene = outer;
}

void Cutscene::Cancel()
{
  if (!m_IsRunning)
    return;
  const VSmartPtr<Cutscene> self(this);
  // The nodes are aborted while the cutscene still runs and holds its actors. If one of them ends
  // the cutscene meanwhile, End finds m_IsRunning false and returns.
  m_Graph.AbortRunningNodes();
  End(true);
}

void Cutscene::End(bool isCancelled)
{
  if (!m_IsRunning)
    return;
  const VSmartPtr<Cutscene> self = std::move(m_SelfReference);
  m_Locks.SetInputLocked(false);
  // From here on, nested calls of Cancel and End return at once, for example from an enemy that is
  // being released.
  m_IsRunning = false;
  m_Actors.ReleaseActors();
  DeregisterCallbacks();
  m_Graph.Clear();
  m_Locks.Reset();
  m_IsCancelRequested = false;
  // Listeners are told last, when the state of the old run is cleared, so one of them may start
  // the cutscene again.
  CutsceneEndedData data(&g_Callbacks.OnCutsceneEnded, this, isCancelled);
  g_Callbacks.OnCutsceneEnded.TriggerCallbacks(&data);
}

void Cutscene::ThinkFunction()
{
  const auto* zone = VCast<ZoneResource>(GetParentZone());
  const bool isLoading = zone && !zone->IsFullyLoaded();
  // The exchange isn't reached while the zone loads, so the think that is skipped is the first one
  // after loading.
  if (isLoading || std::exchange(m_SkipsFirstThink, false))
    return;
  if (!m_IsRunning)
    return StartByItself();

  const VSmartPtr<Cutscene> self(this);
  const VProfilingScope total(g_CutsceneProfiling.total);
  static const int element = GetProfilingElementId(kNoProfilingElement, "Cutscene");
  const VProfilingScope ofClass(element);
  if (!Step())
    return;

  // After a restart the new graph hasn't taken its first step. The checks below could end the new
  // run for having no running nodes.
  const bool wasEndedByNode =
      !m_IsRunning || !m_Graph.IsFirstStepDone();  // a node may have ended the cutscene or restarted it
  if (wasEndedByNode)
    return;
  m_Graph.ForgetEmittedChannels();
  // If the last node has finished, a request to cancel no longer matters: the end is reported as
  // not cancelled.
  if (m_Graph.GetRunningNodes().empty())
    End(false);
  else if (m_IsCancelRequested)
    Cancel();
}

// Returns false while the cutscene waits for enemies.
bool Cutscene::Step()
{
  m_Graph.m_HasNewNodes = false;
  // A node may start another cutscene and step it at once, so the outer one is remembered and put
  // back afterwards.
  const Cutscene* outer = std::exchange(g_SteppingCutscene, this);
  const bool isWaiting = !m_Graph.IsFirstStepDone() && m_Actors.AskAgain();
  if (m_Graph.IsFirstStepDone())
  {
    m_Locks.ForgetPreparation();
    m_IsSkipping = VaelGame::Get()->m_SkipRequest != SkipRequest::None && m_Locks.IsInputLocked();
    m_Graph.StepNodes();
  }
  else if (!isWaiting)
    m_Graph.StepFirstFrame();
  g_SteppingCutscene = outer;
  return !isWaiting;
}

// True while the cutscene's nodes are running, or those of a cutscene that it has started.
bool Cutscene::IsStepping() const
{
  if (!g_SteppingCutscene)
    return false;
  // If A has started B and a node of B is running, the chain is B, A, and both count as stepping.
  // That node can therefore deactivate A without cancelling it.
  const std::vector<const Cutscene*> chain = g_SteppingCutscene->GetChain();
  return std::ranges::find(chain, this) != chain.end();
}

static bool IsAvatarInZone(const VisZoneResource_cl* zone)
{
  const ZoneSceneManager* manager = ZoneSceneManager::Get();
  return zone && manager && manager->GetCurrentZone() == zone;
}

void Cutscene::StartByItself()
{
  constexpr float kRestartDelay = 1.0f;
  if (!m_StartWithZoneLoaded && !(m_StartWithAvatarEnterZone && IsAvatarInZone(GetParentZone())))
    return;
  // ThinkFunction comes here only between runs, so the delay begins when a run has ended, however
  // long it took. At 0.25 seconds per frame, four calls bring the timer from 1 to 0 and the fifth
  // starts the cutscene.
  if (m_RestartTimer > 0.0f)
  {
    m_RestartTimer -= Vision::GetTimer()->GetTimeDifference();
    return;
  }
  Start();
  m_RestartTimer = kRestartDelay;
}

bool Cutscene::HasStartLoadingScreenFadeNode() const
{
  constexpr const char* kClass = "StartLoadingScreenFadeNode";
  // During a run, the question is whether the node is still to come; otherwise, whether another
  // run would include it. m_HasPlayed rules that out for a cutscene that may not play again.
  return IsRunning() ? m_Graph.HasPendingNodeOfClass(kClass) : !m_HasPlayed && m_Graph.HasNodeOfClass(kClass);
}

// Condition flags

bool Cutscene::IsFlagSet(std::string_view name, bool /*normalise*/) const
{
  return m_Flags.Contains(name);
}

void Cutscene::SetFlag(std::string_view name)
{
  // A flag that is already set causes no second notification. ClearAllFlags, which Start calls by
  // default, sends none at all.
  if (m_Flags.Add(name))
    OnFlagChanged("Start", ToLowerCopy(name));
}

void Cutscene::ClearFlag(std::string_view name)
{
  if (m_Flags.Remove(name))
    OnFlagChanged("Delete", ToLowerCopy(name));
}

VString Cutscene::GetDisplayName() const
{
  return FormatString("cutscene '%s'", GetObjectKey().AsChar());
}

// All cutscenes

std::vector<Cutscene*> GetAllCutscenes()
{
  // The pointers hold no references. A caller that cancels cutscenes from this list must take
  // references first, since the end of a run may delete a copy further on.
  std::vector<Cutscene*> cutscenes;
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    if (auto* cutscene = VCast<Cutscene>(VisElementManager_cl::GetElement(i)))
      cutscenes.push_back(cutscene);
  }
  return cutscenes;
}
