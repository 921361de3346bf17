/*
 * Turns the state of the running level into lines of text that can be compared between frames.
 * ListFacts passes one list by reference through the Add functions: the game first, then the scene
 * with its zones, the running cutscenes, the guards and the avatar. It sorts the list at the end.
 * The lines hold names, states and counts but no positions, so that mere walking doesn't change
 * them; ListPlaces returns positions separately and names the guards in the same way.
 */
#include "tests/Drive/Facts.h"

#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/AI/AIInstance.h"
#include "Game/AI/BehaviorTree/AIBTNode.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/AI/Weapons/Weapon.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/Node.h"
#include "Game/Entities/VaelDoor.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <iterator>

// Descends recursively into children that run and joins their leaves, so several actions that run
// side by side are all returned. The result is never empty: a node without a running child returns
// itself, which also holds for the root.
std::vector<AIBTNode*> GetRunningLeaves(AIBTNode& node)
{
  std::vector<AIBTNode*> leaves;
  for (int i = 0; i < node.GetChildCount(); ++i)
  {
    AIBTNode& child = node.GetChild(i);
    // A status of RUNNING can be left over from an earlier frame in which the child was last
    // visited. If the parent last ran in frame 500, a child that ran in 500 is followed, and one
    // that still says RUNNING from frame 480 is not.
    if (child.GetLastStatus() == AIBTNodeStatus::RUNNING && child.GetLastFrame() == node.GetLastFrame())
      std::ranges::copy(GetRunningLeaves(child), std::back_inserter(leaves));
  }
  if (leaves.empty())
    leaves.push_back(&node);
  return leaves;
}

namespace
{
using Facts = std::vector<std::string>;

void Add(Facts& facts, const VString& fact)
{
  // Stores a std::string of its own, so the fact may be a temporary.
  facts.emplace_back(fact.View());
}

VString GetName(const VisTypedEngineObject_cl& object)
{
  // Objects without a key get their class name and unique id, such as the class name followed by
  // 42, so that two of the same class remain distinct. Objects that share a key also share a name,
  // and their facts can't be told apart.
  const VString& key = object.GetObjectKey();
  return key.IsEmpty()
             ? FormatString("%s %lli", object.GetTypeId()->GetClassName(), static_cast<long long>(object.GetUniqueID()))
             : key;
}

// Cutscenes

void AddNodes(Facts& facts, const Cutscene& cutscene)
{
  // Expects a cutscene that is running, since the first fact says so without a check. ListFacts
  // filters them.
  const VString name = "cutscene " + GetName(cutscene);
  Add(facts, name + " plays");
  for (const Node* node : cutscene.GetGraph().GetRunningNodes())
    Add(facts, name + ": " + node->GetDisplayName() + " runs");
  // The channel is part of the fact because a node can end in different ways, and a comparison
  // should show which one was taken.
  for (const Node* node : cutscene.GetGraph().GetFinishedNodes())
    Add(facts, name + ": " + node->GetDisplayName() + " has ended by '" + node->GetOutcomeChannel() + "'");
}

// Characters

int CountTens(float value)
{
  // Cuts the value down to a multiple of ten, so that small changes don't produce new facts: 37.9
  // becomes 3.79, then 3, then 30, and 9.9 becomes 0.
  return static_cast<int>(value / 10.0f) * 10;
}

void AddGuard(Facts& facts, const AIInstance& ai)
{
  const AIContext& context = ai.GetContext();
  const Enemy& enemy = *context.enemy;
  const VString name = GetName(enemy);
  // Only exactly 1 counts as sure; 0.99 is still doubting, and 0 or less is unaware.
  const float awareness = context.knowledge->avatarAwareness;
  Add(facts, FormatString("%s: %s, %s", name.AsChar(), GetAIName(context.knowledge->state.type),
                          awareness == 1.0f  ? "sure"
                          : awareness > 0.0f ? "doubting"
                                             : "unaware"));
  Add(facts, FormatString("%s: state %i, %i hit points", name.AsChar(), enemy.GetState(), enemy.m_HitPoints));
  // A load doesn't restore a weapon that is fading out.
  if (const Weapon* weapon = enemy.GetWeapon(); weapon && !weapon->IsFadingOut())
    Add(facts, FormatString("%s: %i rounds, weapon %s", name.AsChar(), weapon->GetClip(),
                            weapon->IsVisible() ? "visible" : "hidden"));
  if (enemy.IsRagdollEnabled())
    Add(facts, name + " falls or lies");
  // The mark can still be referenced after its effect has ended, hence the second condition.
  if (const VisParticleEffect_cl* mark = context.knowledge->threatParticleEffect; mark && !mark->IsFinished())
    Add(facts, name + " shows where he strikes: " + mark->GetFile()->GetFilename());
  AIBTNode* root = context.behaviorTree->GetRoot();
  // The tree may have last run in this frame or the one before, depending on when the facts are
  // listed. With the counter at 500, a tree that ran in 499 passes and one that ran in 498
  // doesn't, so a guard who has stopped thinking shows no stale actions.
  if (root && root->GetLastFrame() >= VaelGame::Get()->GetFrameCounter() - 1)  // the guard is thinking
  {
    for (AIBTNode* action : GetRunningLeaves(*root))
    {
      // Only the text before the first colon is used, because what follows may change while the
      // action stays the same: "walk: 3 m" gives "walk". An action without a text is named by its
      // type.
      const VString text = action->debugText();
      Add(facts, name + " does " + (text.IsEmpty() ? VString(action->GetTypeName()) : text.Mid(0, text.Find(":"))));
    }
  }
}

void AddAvatar(Facts& facts, const Avatar& avatar)
{
  Add(facts, FormatString("Ilan: %s, move state %i%s%s%s%s", avatar.IsAlive() ? "alive" : "dead",
                          static_cast<int>(avatar.m_eMoveState), avatar.WantsToSneak() ? ", sneaks" : "",
                          avatar.IsTeleporting() ? ", leaps" : "", avatar.IsDragging() ? ", drags" : "",
                          avatar.IsZoomed() ? ", zooms" : ""));
  // Rounded down to tens: damage of 37 is listed as 30, and the line stays the same until 40.
  Add(facts, FormatString("Ilan: hurt by %i", CountTens(avatar.m_Health.m_fDamageTaken)));
  Add(facts, FormatString("Ilan: %i drops of blood, %i skill points", avatar.m_Blood.BloodPoints,
                          avatar.m_Experience.UnusedSkillPoints));
  // This state and the next are listed only when they differ from the usual one, so the line's
  // absence is information too.
  if (!avatar.IsVisible())
    Add(facts, "Ilan is hidden");
  if (!avatar.IsControlEnabled())
    Add(facts, "Ilan can only walk");
}

// Things

void AddThing(Facts& facts, const VisTypedEngineObject_cl& object)
{
  // Indexed by the door's state, so the order must match the values of its enumeration, and a new
  // state needs a new word here.
  constexpr const char* kDoorStates[] = {"open", "opening", "closed", "closing"};
  // Doors have a fact in each state, the other kinds only while they are enabled, on or visible.
  // Lights and effects with the id 0 are skipped; without keys, GetName would give the same name
  // to all of one class.
  if (const auto* door = VCast<VaelDoor>(&object))
    Add(facts, "door " + GetName(object) + " is " + kDoorStates[static_cast<int>(door->GetState())]);
  else if (const auto* trigger = VCast<VaelTrigger>(&object); trigger && trigger->IsEnabled())
    Add(facts, "trigger " + GetName(object) + " is enabled");
  else if (const auto* light = VCast<VisLightSource_cl>(&object); light && light->GetUniqueID() != 0 && light->IsOn())
    Add(facts, "lamp " + GetName(object) + " is on");
  else if (const auto* effect = VCast<VisParticleEffect_cl>(&object);
           effect && effect->GetUniqueID() != 0 && effect->IsVisible())
    Add(facts, "effect " + GetName(object) + " is visible" + (effect->IsPaused() ? ", paused" : ""));
}

void AddThings(Facts& facts, const ZoneContent& content)
{
  for (const VSmartPtr<VisTypedEngineObject_cl>& object : content.GetObjects())
    AddThing(facts, *object);
}

// The whole game

void AddFlags(Facts& facts, const VString& scope, const FlagSet& flags)
{
  // A flag's name is listed while the set contains it, so setting or clearing it adds or removes a
  // line. The scope separates flags of the same name in different zones.
  for (const VString& name : flags.GetNames())
    Add(facts, "flag " + name + " of " + scope);
}

void AddGame(Facts& facts)
{
  const GameMode* mode = GetCurrentGameMode();
  Add(facts, FormatString("mode %s", mode ? mode->GetTypeId()->GetClassName() : "none"));
  for (const auto& [name, goal] : VaelGame::Get()->GetMissionGoals())
    Add(facts, "goal " + name + " in " + goal.zoneName);
  for (const TrackedStatistic& statistic : AchievementTracker::GetStatistics())
    Add(facts, FormatString("statistic %s: %i", statistic.apiName, GetAchievementTracker().GetStat(statistic.key)));
  for (const VString& path : VSoundManager::GlobalManager().GetPlayingEvents())
    Add(facts, "sound " + path);
  AddFlags(facts, "the game", GetGameGlobals()->GetFlags());
}
}

std::vector<std::string> ListFacts()
{
  Facts facts;
  AddGame(facts);
  ZoneSceneManager* zones = ZoneSceneManager::Get();
  // Without a zone manager, there are no facts about the scene, stages and zones, but cutscenes,
  // guards and the avatar are still listed.
  if (zones)
  {
    AddFlags(facts, "the scene", ConditionManager::GetSceneConditionManager()->GetFlags());
    for (const auto& stage : GetStageTable().GetStages())
      Add(facts, "stage " + stage->GetName() + ": layer " + stage->m_ChildLayer + ", zone set " + stage->m_ZoneSet);
    AddThings(facts, zones->GetMainLayer());
    for (int i = 0; i < zones->GetZoneCount(); ++i)
    {
      ZoneResource& zone = *zones->GetZoneAt(i);
      // Only this line depends on the zone being active; flags and things are listed for each
      // zone.
      if (IsZoneActive(&zone))
        Add(facts, "zone " + zone.GetZoneName() + " comes in");
      AddFlags(facts, zone.GetZoneName(), zone.GetConditionManager()->GetFlags());
      AddThings(facts, zone.GetContent());
    }
  }
  for (const Cutscene* cutscene : GetAllCutscenes())
    if (cutscene->IsRunning())
      AddNodes(facts, *cutscene);
  for (const AIInstance* ai : AIInstance::GetAll())
    AddGuard(facts, *ai);
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
    AddAvatar(facts, *avatar);
  // The order in which facts were collected must not matter to a comparison of two lists. Equal
  // lines are kept, not merged.
  std::ranges::sort(facts);
  return facts;
}

// Characters or a camera that don't exist have no entry. Guards with the same name share one,
// which holds the position of the last.
std::map<std::string, hkvVec3> ListPlaces()
{
  constexpr float kFarAhead = 1000.0f;
  std::map<std::string, hkvVec3> places;
  for (const AIInstance* ai : AIInstance::GetAll())
    places[GetName(*ai->GetContext().enemy).AsChar()] = ai->GetContext().enemy->GetPosition();
  if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
    places["Ilan"] = avatar->GetPosition();
  // A point far ahead makes turns of the camera visible as movement: at a distance of 1000, a turn
  // of one degree shifts it by about 17 units.
  if (const VisObject3D_cl* camera = GetMainCamera())
    places["the camera's target"] = camera->GetPosition() + camera->GetDirection() * kFarAhead;
  return places;
}
