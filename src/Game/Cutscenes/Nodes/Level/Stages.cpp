/*
 * Cutscene nodes that load, change and reset zones, operate triggers, or leave the level for
 * another scene or the main menu. Two objects hold most of the state they work on: the stage table
 * keeps the child layer of a stage under its name, while the ZoneSceneManager finds the zones
 * themselves. The manager may be missing, so the nodes test it before they use it.
 * ActivateDeactivateStageNode is the only one here with its own IsFinished, which lets it wait for
 * a zone. Both nodes that leave the level pass through RecordLevelResult, which also prepares the
 * result for the next level.
 */
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Messages.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/Entities/VaelTrigger.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

// Nodes that load and change parts of the level, or leave it

// Fills the dropdown list of an editor. These nodes have only one list, so its name is not checked.
static void ListStages(int message, intptr_t names)
{
  if (message != VAEL_MSG_DROPDOWN_VALUES)
    return;
  for (const std::unique_ptr<VaelStageState>& stage : GetStageTable().GetStages())
    reinterpret_cast<std::vector<VString>*>(names)->push_back(stage->GetName());
}

// Passes two set names on to the ZoneSceneManager. This matters to EnsureLoadedLayerNode, whose
// zones must be in the current zone set to be loaded.
class ChangeZoneSetNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    constexpr const char* kHelp = "Change all Zones with SourceZoneSet to TargetZoneSet";
    list.Add<&ChangeZoneSetNode::m_SourceZoneSet>("SourceZoneSet", "", kHelp, "dropdownlist(ZoneSet)");
    list.Add<&ChangeZoneSetNode::m_TargetZoneSet>("TargetZoneSet", "", kHelp, "dropdownlist(ZoneSet)");
  }
  void OnStart() override
  {
    if (ZoneSceneManager* manager = ZoneSceneManager::Get())
      manager->ChangeZoneSet(m_SourceZoneSet.AsChar(), m_TargetZoneSet.AsChar());
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    const ZoneSceneManager* manager = ZoneSceneManager::Get();
    // The id is tested first, because paramA points to a list name only for this message. The
    // string_view makes this a comparison of characters; two plain pointers would be compared by
    // address.
    if (id != VAEL_MSG_DROPDOWN_VALUES || !manager ||
        reinterpret_cast<const char*>(paramA) != std::string_view("ZoneSet"))
      return;
    for (const ZoneSet& set : manager->GetZoneSets())
      reinterpret_cast<std::vector<VString>*>(paramB)->push_back(set.name);
  }

private:
  VString m_SourceZoneSet;
  VString m_TargetZoneSet;
};
V_DEFINE_NODE(ChangeZoneSetNode, Node);

// Changes the child layer of zones. Zones that are not loaded apply it when they are.
class ChangeChildLayerNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ChangeChildLayerNode::m_Zones>(
        "Zones", "", "Names (comma-separated) of the zones to change the child layer.", "VaelStages");
    list.Add<&ChangeChildLayerNode::m_ChildId>("ChildId", "", "New child layer of these zones.");
  }
  void OnStart() override
  {
    for (const VString& name : SplitString(m_Zones, ','))
    {
      if (VaelStageState* stage = GetStageTable().GetStage(name))
        ChangeLayer(*stage, m_ChildId);
    }
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    ListStages(id, paramB);
  }

  // An empty layer only removes the setting; the current objects stay.
  static void ChangeLayer(VaelStageState& stage, const VString& layer)
  {
    // Must be worked out before SetChildLayer, which makes both layers equal; afterwards
    // ApplyLayer would never run. Changing "Day" to "Night" applies the layer, setting "Night" a
    // second time does not.
    const bool isNew = !layer.IsEmpty() && stage.m_ChildLayer != layer;
    stage.SetChildLayer(layer);
    if (isNew)
      stage.ApplyLayer();
  }

private:
  VString m_Zones;
  VString m_ChildId;
};
V_DEFINE_NODE(ChangeChildLayerNode, Node);

// Tests whether zones are loaded, and optionally loads them.
class EnsureLoadedLayerNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&EnsureLoadedLayerNode::m_Zones>(
        "Zones", "",
        "Names (comma-separated) of the zones to load immediately. Node will block until loading is finished. Zones "
        "are NEVER loaded when they aren't in the current zone set. You need ChangeZoneSet to set this.",
        "VaelStages");
    list.Add<&EnsureLoadedLayerNode::m_Blocking>(
        "Blocking", "TRUE",
        "If TRUE, this node will block until the zones are loaded successfully. If FALSE, the node ends immediately. "
        "Regardless of this setting, the output channel will indicate whether all zones are loaded or not.");
  }
  void OnStart() override
  {
    // Holds for the case that no zone has to be loaded. The loop below only ever switches to
    // "Streaming", so a single zone that was not loaded decides the channel, wherever it stands in
    // the list.
    SetOutcomeChannel("Loaded");
    const ZoneSceneManager* manager = ZoneSceneManager::Get();
    if (!manager)
      return;
    for (const VString& name : SplitString(m_Zones, ','))
    {
      ZoneResource* zone = manager->FindZoneByName(name.AsChar());
      if (!zone || zone->IsFullyLoaded())
        continue;
      SetOutcomeChannel("Streaming");  // tells that the zone was not loaded when the node started
      // Without blocking the node is a mere test: it goes on to the next zone and leaves the
      // loading to the streaming.
      if (!m_Blocking)
        continue;
      // The node has no IsFinished of its own, so the blocking load takes place here, zone after
      // zone, before OnStart returns.
      zone->m_StreamingState = ZoneResource::StreamingState::LoadNow;
      zone->Reload();
    }
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"Loaded", "Streaming"});
  }
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override
  {
    Node::MessageFunction(id, paramA, paramB);
    ListStages(id, paramB);
  }

private:
  VString m_Zones;
  bool m_Blocking = true;
};
V_DEFINE_NODE(EnsureLoadedLayerNode, Node);

// Sets the child layer of a stage, optionally waits for its zone and then enters it. OnStart,
// IsFinished and OnEnd handle these three steps, and each tests m_State, so Deactivate passes
// through without changes.
class ActivateDeactivateStageNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = ActivateDeactivateStageNode;
    list.Add<&This::m_StageName>("StageName", "", "Name of Stage");
    list.Add<&This::m_State>("State", "ACTIVATE_STAGE",
                             "Wheather the Stage should be Activated or Deactivated, Activate will load the stage if "
                             "it is in the neighbours list, Deactivate will unload the stage ",
                             "ACTIVATE_STAGE/DEACTIVATE_STAGE");
    list.Add<&This::m_Block>("Block", "FALSE", "Should the node block until the entity is back in idle state?");
    list.Add<&This::m_ChildId>("ChildId", "",
                               "Optional an ID of the child - layer that should be enabled (ignored if State != "
                               "ACTIVATE). The ID is everything after an '_child_' in the layername.");
    list.Add<&This::m_EnterStageOnFinish>(
        "EnterStageOnFinish", "FALSE",
        "Enters the stage when loading is finished, same as walking through a stage portal");
  }
  void OnStart() override
  {
    if (m_State != State::Activate || !ZoneSceneManager::Get())
      return;
    VaelStageState* stage = GetStageTable().GetStage(m_StageName);
    if (stage && !m_ChildId.IsEmpty())
      ChangeChildLayerNode::ChangeLayer(*stage, m_ChildId);
    SetStageChildLayer(m_StageName, m_ChildId);
  }
  void OnResume() override {}
  // Waits for the zone, but not longer than Length, unless that is -1.
  bool IsFinished() override
  {
    if (!m_Block || m_State != State::Activate)
      return true;
    const ZoneSceneManager* manager = ZoneSceneManager::Get();
    const ZoneResource* zone = manager ? manager->FindZoneByName(m_StageName.AsChar()) : nullptr;
    // Streaming is only expected to load neighbours of the current zone. Waiting for another zone
    // could go on without result, therefore the node counts as finished then. This also covers an
    // unknown name, where zone is null.
    const bool isNeighbour =
        zone && manager->GetNeighbourState(manager->GetCurrentZone(), zone) != NeighbourState::NotLoaded;
    // The order protects the pointer: isNeighbour is false for a null zone, so IsFullyLoaded is
    // only called on an existing one. A neighbour that is still loading falls through to the time
    // limit.
    if (manager && (!isNeighbour || zone->IsFullyLoaded()))
      return true;
    return Node::IsFinished();
  }
  void OnEnd() override
  {
    ZoneSceneManager* manager = ZoneSceneManager::Get();
    if (m_State != State::Activate || !m_EnterStageOnFinish || !manager)
      return;
    // The current zone has to change first, so that the visibility of avatar and camera is
    // computed with the new zone and not with the old one.
    manager->SetCurrentZone(manager->FindZoneByName(m_StageName.AsChar()));
    if (Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->ReComputeVisibility();
    if (VisContextCamera_cl* camera = GetMainCamera())
      camera->ReComputeVisibility();
  }

private:
  enum class State : int32_t
  {
    Activate,
    Deactivate  // has no effect, because only streaming unloads zones
  };
  VString m_StageName;
  State m_State = State::Activate;
  bool m_Block = false;
  VString m_ChildId;
  bool m_EnterStageOnFinish = false;
};
V_DEFINE_NODE(ActivateDeactivateStageNode, Node);

// Resets a zone to the state in its file.
class ResetStageNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&ResetStageNode::m_StageName>("StageName", "CURRENT", "Name of Stage to reset");
  }
  void OnStart() override
  {
    const ZoneSceneManager* manager = ZoneSceneManager::Get();
    if (!manager)
      return;
    const bool isCurrent = m_StageName.IsEmpty() || m_StageName == "CURRENT";
    if (ZoneResource* zone = isCurrent ? manager->GetCurrentZone() : manager->FindZoneByName(m_StageName.AsChar()))
    {
      // This only marks the zone. Nothing is reloaded here, unlike in EnsureLoadedLayerNode; the
      // reset follows when the streaming handles the new state.
      zone->m_IsActive = false;
      zone->m_StreamingState = ZoneResource::StreamingState::Reset;
    }
    if (AwarenessRadar* radar = GetAwarenessRadar())
      radar->Reset();
    if (GUIIngame* hud = GetGUIIngame())
      hud->Reset();
    Avatar* avatar = VaelGame::Get()->m_Avatar;
    if (avatar && m_StageName.EqualsI("BackyardFirst"))  // the player learns these skills in this zone
    {
      SkillPermissions& skills = avatar->m_Permissions;
      skills.SkillTeleportCover = skills.SkillCover = skills.SkillInstantKill = 0;
    }
  }

private:
  VString m_StageName = "CURRENT";
};
V_DEFINE_NODE(ResetStageNode, Node);

// Books the medal for the level that ends. Called once by each node that leaves the level, because
// it also resets the shared result.
static void RecordLevelResult()
{
  constexpr int kHardest = 2;
  // A reference, so that the assignment below changes the global value. The medal must be recorded
  // before that: if the level lowered the result to 1, the tracker gets 1, and the next level
  // starts with 2 again.
  int& result = GetGameGlobals()->m_LevelResult;
  GetAchievementTracker().RecordChallengeMedal(VaelGame::Get()->m_SceneName, result);
  result = kHardest;  // start value for the next level, which lowers it
}

// Changes the scene. This also ends the cutscene.
class SwitchSceneNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&SwitchSceneNode::m_Scene>(
        "Scene", "", "New scene to load. Execution of this node *will* terminate the cutscene!", "Scenes");
    list.Add<&SwitchSceneNode::m_Video>("Video", "", "If set, play this video before loading the other scene.");
  }
  void OnStart() override
  {
    RecordAchievements(VaelGame::Get()->m_SceneName);
    RecordLevelResult();
    VaelApp& app = *GetVaelApp();
    app.RequestScene(m_Scene, kGameMode_Play);
    // Assigned even when empty, so that a video from an earlier request is not kept.
    app.m_NextVideo = m_Video;
    // Lets the avatar keep his progress in the next scene. SwitchToMainMenuNode does not set this.
    app.m_CarryAvatarProgress = true;
  }

private:
  static void RecordAchievements(const VString& scene)
  {
    constexpr int kStatistic_Unnoticed = 24;
    constexpr int kStatistic_MuseumFast = 33;
    constexpr float kFastTime = 1200.0f;  // seconds
    const bool wasHostile = ConditionManager::GetSceneConditionManager()->IsFlagSet("AchievementScene_WasHostile");
    // SetStat with 1 may be repeated for further scenes without counting up, whereas the Museum
    // statistic below grows with each fast run.
    if (!wasHostile && !scene.Contains("Sanctuary") && !scene.Contains("Tutorial"))
      GetAchievementTracker().SetStat(kStatistic_Unnoticed, 1);
    // The limit itself is too slow: 1199.9 seconds count, 1200 do not. Contains accepts a scene
    // name with "Museum" anywhere in it.
    if (scene.Contains("Museum") && GetGameGlobals()->m_LevelTime < kFastTime)
      GetAchievementTracker().IncrementStat(kStatistic_MuseumFast);
  }

  VString m_Scene;
  VString m_Video;
};
V_DEFINE_NODE(SwitchSceneNode, Node);

// Ends the campaign and shows the main menu with the credits.
class SwitchToMainMenuNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    GetVaelApp()->RequestScene(VaelApp::kNoScene, kGameMode_MainMenu);
    GetVaelApp()->m_ShowCreditsOnMainMenu = true;
    RecordLevelResult();
  }
};
V_DEFINE_NODE(SwitchToMainMenuNode, Node);

// Marks a cutscene that may play only once as played, before it has ended.
class SetPlayedBeforeNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    // Once this has run, breaking off the cutscene no longer lets it play again. Cutscenes that
    // may repeat are left untouched.
    if (GetCutscene()->m_PlayOnlyOnce)
      GetCutscene()->SetPlayed(true);
  }
};
V_DEFINE_NODE(SetPlayedBeforeNode, Node);

// Enables or disables a trigger object, and triggers it.
class TriggerObjectNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&TriggerObjectNode::m_Enable>("Enable", "Do not change", "Enable-mode of the trigger.",
                                           "False/True/Do not change");
    list.Add<&TriggerObjectNode::m_Trigger>("Trigger", "TRUE", "Whether to execute the trigger with this node.");
  }
  void OnStart() override
  {
    auto* trigger = GetObject<VaelTrigger>();
    if (!trigger)
      return;
    // The flag and the display state change together. With DoNotChange both stay, which turns the
    // node into a query if m_Trigger is also false.
    if (m_Enable != Enable::DoNotChange)
    {
      trigger->VaelTriggerEnabled = m_Enable == Enable::On;
      trigger->SetDisplayState(trigger->VaelTriggerEnabled);
    }
    // Read after the change, so the channel tells the new state. Without a trigger object no
    // channel is set.
    SetOutcomeChannel(trigger->VaelTriggerEnabled ? "enabled" : "disabled");
    if (m_Trigger)
      FireTriggerTargets(trigger->GetTriggerSource());
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"enabled", "disabled"});
  }

private:
  // Same order as "False/True/Do not change" in AddProperties; the names differ, but the positions
  // must agree.
  enum class Enable : int32_t
  {
    Off,
    On,
    DoNotChange
  };
  Enable m_Enable = Enable::DoNotChange;
  bool m_Trigger = true;
};
V_DEFINE_NODE(TriggerObjectNode, Node);
