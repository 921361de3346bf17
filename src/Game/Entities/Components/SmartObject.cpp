/*
 * Runs a scripted interaction as a cycle of three states, driven by ThinkFunction. In Idle, the
 * stimulus collects observers and GatherActors picks guards among them; StartRequested leads to
 * StartCutscene; in Running, ReportEvents passes events to the cutscene until it ends, and
 * FinishInteraction starts the cooldown and returns to Idle. The actors stay in m_Actors after the
 * end, until the next interaction replaces them.
 */
#include "Game/Entities/Components/SmartObject.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Enemy/EnemyAIData.h"
#include "Game/AI/Senses/AIStimulus.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/AI/Weapons/WeaponDefs.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

V_DEFINE_CLASS(SmartObject, VisBaseEntity_cl, GameModule);
V_REGISTER_VARIABLES(SmartObject, SmartObject_BuildVarList, "Offers guards a scripted interaction");

// The think status is the only record of whether the object is offered. Going through SetOffered
// on loading also withdraws the stimulus if needed; on saving, the same value is just set again.
static void ExchangeOffer(VaelSaveGame& stream, SmartObject& object)
{
  bool isOffered = object.GetThinkFunctionStatus();
  stream.Exchange(isOffered);
  object.SetOffered(isOffered);
}

// The constant exists so that the registration runs during static initialization.
static const bool s_IsSmartObjectKindRegistered =
    RegisterObjectKind<SmartObject>({&SmartObject::SetOffered, ExchangeOffer});

// Parameters of VAEL_MSG_SMART_OBJECT_EVENT
static constexpr int kEventFinished = 0;
static constexpr int kEventNewSequence = 2;

SmartObject::SmartObject() : m_Stimulus(std::make_unique<AIStimulusWrapper>(kAIStimulus_SmartObject)) {}

// Defined here because the header only declares AIStimulusWrapper, and the unique_ptr needs the
// complete type to delete it.
SmartObject::~SmartObject() = default;

void SmartObject::SmartObject_BuildVarList(VARIABLE_LIST& list)
{
  VisBaseEntity_BuildVarList(list);
  list.Add<&SmartObject::NumRequiredActors>("NumRequiredActors", "1",
                                            "no. of required actors to start interaction with the smart object");
  list.Add<&SmartObject::ContextKind>(
      "ContextKind", "Idle", "filter to allow interaction only if the AI is in the according state", "Idle,Combat");
  list.Add<&SmartObject::Cooldown>("Cooldown", "10",
                                   "Cooldown in seconds that this smart object is blocked after it has been used");
}

void SmartObject::InitFunction()
{
  VisBaseEntity_cl::InitFunction();
  SetVisibleBitmask(0);
}

// Holds the settings and the link only. The progress of an interaction is stored by ExchangeState.
void SmartObject::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  int32_t version = 5;
  archive.Exchange(version, NumRequiredActors);
  archive.ExchangeReference(m_Cutscene);
  archive.Exchange(ContextKind, Cooldown);
}

void SmartObject::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  switch (id)
  {
    // The meaning of paramA depends on the message: here it is a list to append to, in the link
    // messages below a single ObjectLink.
    case VAEL_MSG_LIST_LINKS:
      reinterpret_cast<std::vector<ObjectLink>*>(paramA)->push_back({.name = "cut scene", .id = "cutscene"});
      break;
    case VAEL_MSG_MAY_LINK:
    {
      auto& link = *reinterpret_cast<ObjectLink*>(paramA);
      link.isAllowed = VCast<Cutscene>(link.target);
      break;
    }
    case VAEL_MSG_LINKED:
      m_Cutscene = VCast<Cutscene>(reinterpret_cast<const ObjectLink*>(paramA)->target);
      break;
    case VAEL_MSG_UNLINKED:
      m_Cutscene = nullptr;
      break;
    case VAEL_MSG_SAVE_STATE:
    case VAEL_MSG_LOAD_STATE:
      ExchangeState();
      break;
    default:
      break;
  }
  VisBaseEntity_cl::MessageFunction(id, paramA, paramB);
}

void SmartObject::ExchangeState()
{
  VaelSaveGame& stream = *GetSaveStream();
  SaveGameExchangeEnum(m_Interaction);
  SaveGameExchangeFloat(m_CooldownTimer);
  ExchangeEntityWeakRefs(stream, m_Actors);
  // On loading, this makes room for the stored number of names, which the next line fills. On
  // saving, the size doesn't change.
  m_EventNames.resize(static_cast<size_t>(stream.ExchangeCount(m_EventNames.size(), 1)));
  std::ranges::for_each(m_EventNames, SaveGameExchangeString);
}

void SmartObject::ThinkFunction()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "SmartObject");
  const VProfilingScope profiling(element);
  // While input is blocked, the cooldown stands still as well, and a running interaction isn't
  // checked.
  if (VaelGame::Get()->IsBlocked(BlockKind::Input))
    return;
  UpdateStimulus();
  if (m_Interaction == Interaction::Idle)
    GatherActors();
  // The state is tested anew, so a cutscene can start in the same frame in which GatherActors
  // found the guards.
  if (m_Interaction == Interaction::StartRequested && m_Cutscene)
    StartCutscene();
  else if (m_Interaction == Interaction::Running)
    ReportEvents();
}

void SmartObject::SetOffered(bool isOffered)
{
  SetThinkFunctionStatus(isOffered);
  // ThinkFunction no longer runs from here on, so UpdateStimulus couldn't withdraw the stimulus.
  // When the object is offered again, the next frame's UpdateStimulus takes care of it.
  if (!isOffered)
    m_Stimulus->Withdraw();
}

void SmartObject::UpdateStimulus()
{
  // The timer may end below zero: 0.01 s left and a frame of 0.03 s give -0.02, and the object can
  // be noticed again in that same frame.
  if (m_CooldownTimer > 0.0f)
    m_CooldownTimer -= Vision::GetTimer()->GetTimeDifference();
  if (m_Cutscene && m_CooldownTimer <= 0.0f)
    m_Stimulus->Update(nullptr, GetPosition(), &m_Observers);
  else
    m_Stimulus->Withdraw();
}

// Guards

// Finds guards for the next interaction among those that have noticed the object. Notices during the cooldown don't
// count.
void SmartObject::GatherActors()
{
  if (m_CooldownTimer > 0.0f)
    return m_Observers.clear();
  std::vector<VWeakPtr<VisBaseEntity_cl>> actors;
  // Takes the first free guards in the order of the list. With NumRequiredActors = 2 and three
  // free guards, the third is left out.
  for (const AIInstance* ai : AIInstance::GetAll())
    if (static_cast<int>(actors.size()) < NumRequiredActors && IsFree(*ai))
      actors.emplace_back(ai->GetContext().enemy);
  // In Idle, the set starts empty each frame, so guards who notice the object in different frames
  // aren't added up.
  m_Observers.clear();
  // The test for an empty list matters if NumRequiredActors is 0 or less; the comparison alone
  // would then start a cutscene without guards.
  if (actors.empty() || static_cast<int>(actors.size()) < NumRequiredActors)
    return;
  m_Actors = std::move(actors);
  m_Interaction = Interaction::StartRequested;
}

bool SmartObject::IsFree(const AIInstance& ai) const
{
  const AIContext& context = ai.GetContext();
  const EnemyCutsceneLinks& cutscenes = context.enemyData->cutsceneLinks;
  return m_Observers.contains(context.enemy) && IsInContext(*context.enemy) && cutscenes.IsPendingEmpty() &&
         cutscenes.IsAcceptedEmpty();
}

bool SmartObject::IsInContext(const Enemy& enemy) const
{
  const IAIInstance* ai = enemy.GetAI();
  if (!ai || enemy.GetState() != kEnemyState_Normal)
    return false;
  // A guard who is suspicious but not hostile fits neither context.
  return ContextKind == Context::Combat ? ai->IsHostile() : !ai->IsHostile() && !ai->IsSuspicious();
}

// The interaction

void SmartObject::StartCutscene()
{
  // Parameters are numbered from 1. Actors beyond kCutsceneParamCount get none, but still receive
  // the messages and count for the events.
  const int count = std::min(static_cast<int>(m_Actors.size()), kCutsceneParamCount);
  for (int i = 0; i < count; ++i)
    m_Cutscene->SetParam(i + 1, UniqueIDToString(m_Actors[static_cast<size_t>(i)].Get()));
  m_Cutscene->Start();
  m_Interaction = Interaction::Running;
}

void SmartObject::ReportEvents()
{
  // Also covers a cutscene that has been destroyed, so the actors are told of the end in either
  // case.
  if (!m_Cutscene || !m_Cutscene->IsRunning())
  {
    FinishInteraction();
    return;
  }
  for (const VString& name : m_EventNames)
  {
    // Cuts off everything up to the first underscore: in "idle_exit" it is at 4, so the flag
    // starts at 5. Without an underscore, find returns npos, npos + 1 wraps to 0, and the whole
    // name is the flag.
    const VString flag = name.View().substr(name.View().find('_') + 1);
    if (!HasHappened(flag))
      continue;
    m_Cutscene->SetFlag(flag);
    // Invalidates the loop's iterators, so the return has to follow.
    m_EventNames.clear();  // the cutscene continues and sets new events
    return;
  }
}

// Tests whether the event has happened to one of the actors. An actor that no longer exists counts as having left.
bool SmartObject::HasHappened(std::string_view event) const
{
  return std::ranges::any_of(m_Actors, [&](const VWeakPtr<VisBaseEntity_cl>& actor) {
    const auto* enemy = VCast<Enemy>(actor.Get());
    const bool isInContext = enemy && IsInContext(*enemy);
    const Weapon* weapon = isInContext ? enemy->GetWeapon() : nullptr;
    const bool isEmpty = weapon && weapon->GetDef().clipSizeMax > 0 && weapon->GetClip() == 0;
    // With a clip size of 12, a clip of 0 means "reload" and a clip of 3 means "shoot". A weapon
    // whose clip size is 0 never counts as empty. A guard who is out of context can only cause
    // "exit", and one without a weapon causes nothing while he is in context.
    return event == "exit" ? !isInContext : event == "reload" ? isEmpty : event == "shoot" && weapon && !isEmpty;
  });
}

void SmartObject::FinishInteraction()
{
  SendToActors(kEventFinished);
  m_EventNames.clear();
  m_CooldownTimer = Cooldown;
  m_Interaction = Interaction::Idle;
}

void SmartObject::SetEventSequence(std::vector<VString> names)
{
  m_EventNames = std::move(names);
  SendToActors(kEventNewSequence);
}

void SmartObject::SendToActors(int event)
{
  // The message carries the address of the local parameter, so a receiver must read the event at
  // once and not keep the pointer.
  for (const VWeakPtr<VisBaseEntity_cl>& actor : m_Actors)
    if (actor)
      VisGame_cl::SendMsg(actor.Get(), VAEL_MSG_SMART_OBJECT_EVENT, reinterpret_cast<intptr_t>(&event));
}

void SmartObject::GetStateEvents(std::vector<VString>& names) const
{
  if (ContextKind == Context::Combat)
    names.insert(names.end(), {"shoot", "reload"});
  names.push_back("exit");
}
