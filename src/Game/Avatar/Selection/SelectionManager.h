#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Avatar/Selection/UsableActions.h"
#include "Game/Entities/Cover/VaelLedge.h"

#include <memory>
#include <set>
#include <vector>

class Avatar;
class Enemy;
class InScenePrompt;
class InteractionOverwrite;
class NoticePreview;
class TargetMarkers;
class VisBaseEntity_cl;
struct CoverCandidate;
struct PromptTexts;

// Chooses the object with which the player can interact, shows it with a highlight and a prompt, and performs the
// interaction. The choice is one frame late, because it waits for occlusion queries. Registered objects are not owned,
// and disposed objects are removed automatically. VaelGame owns the manager. Main thread only.
class SelectionManager : public IVisCallbackHandler_cl
{
public:
  // Life
  SelectionManager();
  ~SelectionManager() override;
  void Init();  // call this after the AI is initialised, because the stimuli must be defined
  void DeInit();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // Entities and ledges that can be selected. Registering an object twice has no effect.
  void RegisterEntity(VisTypedEngineObject_cl* object);
  void UnregisterEntity(const VisTypedEngineObject_cl* object);
  // Removes the enemy from the lists of guards who would notice an action.
  void RemoveEntityFromLists(const Enemy* enemy);
  void Reset();  // clears the choice, but keeps the registered objects

  // Frame
  void UpdateCandidates();  // called by PlayMode, after the cover finder
  void Update();            // called by VaelGame
  // Distance in this frame; FLT_MAX without a ledge.
  float GetNearestLedgeDistance() const { return m_NearestLedgeDistance; }

  // Actions. The request is a set of UsableActionType bits; the matching slot of the last choice is used. Returns true
  // if an action was started, but false for the cutscene of an InteractionOverwrite.
  bool PerformAction(uint32_t requested);
  bool IsOffered(uint32_t requested) const;  // whether the last choice offers one of them

  // Highlight and prompt
  void ClearHighlight(VisTypedEngineObject_cl* object = nullptr);  // null stands for the highlighted object
  VisTypedEngineObject_cl* GetHighlightedObject() const { return m_Highlighted.object.Get(); }
  bool CanDrain(const VisTypedEngineObject_cl* object) const;  // only true for the highlighted object

  // Markers at the place to which the player would teleport, dash or throw a lure
  void LoadTargetMarkers();  // call this after a scene has loaded
  void ReleaseTargetMarkers();
  void SetTargetMarkersAlpha(float alpha);          // 0 hides them
  void SetMarkersEnabled(bool enabled);             // the setting "ShowGui"
  const CoverCandidate* GetTeleportTarget() const;  // null if there is none
  bool IsLeapMarkShown() const;                     // then, a leap leads to the teleport target
  bool GetCoverSide() const;                        // the side on which the avatar will stand in that cover

  // Shadow lure
  bool WouldEnemyReactToLure() const;
  void BlinkLureMarker();  // shows that a lure was refused

private:
  using Candidates = std::set<SelectionCandidate>;  // keeps only one candidate of each score
  enum Slot
  {
    kSlot_Skill,
    kSlot_Interaction,
    kSlot_Teleport,
    kSlot_Drag,
    kSlotCount
  };

  // Candidates (SelectionCandidates.cpp)
  void GetPossibleEntities();
  bool GetUsableActionType(SelectionCandidate& candidate);
  uint32_t GetActions(const VisTypedEngineObject_cl& object, float distance, hkvVec3& position);
  uint32_t GetOverwrittenActions(const InteractionOverwrite& overwrite, float distance) const;
  uint32_t GetEnemyActions(const Enemy& enemy, float distance) const;
  uint32_t GetLedgeActions(const VaelLedge& ledge, float distance, hkvVec3& position);
  bool CanDrag(const Enemy& enemy, float distance) const;
  bool CanUseSkill(const char* id, const VisBaseEntity_cl* target, float distance) const;
  float GetSkillRange(const char* id) const;  // negative if the skill is missing
  float GetObjectBBoxDistance(const VisTypedEngineObject_cl& object) const;
  bool GetObjectPosition(SelectionCandidate& candidate) const;
  bool GetObjectProject2D(SelectionCandidate& candidate) const;
  static void ComputeScore(SelectionCandidate& candidate);
  bool FindPlaceOnLedge(const VaelLedge& ledge, VaelLedge::ClimbPositions& places) const;
  void UpdateTeleportTarget();
  uint32_t GetTargetFlags(const CoverCandidate& target) const;

  // Choice (SelectionManager.cpp)
  void GetLastFrameResults();
  void ChooseEntity(const SelectionCandidate& candidate, VisBaseEntity_cl& entity);
  void ChooseLedge(const SelectionCandidate& candidate, const VaelLedge& ledge);
  bool FitsEmptySlot(const SelectionCandidate& candidate) const;
  void ResolveKeyConflict();
  void OfferTeleportTarget();
  void RequestOcclusionQueries() const;

  // Highlight (SelectionHighlight.cpp)
  void UpdateHighlight();
  void Outline(VisTypedEngineObject_cl* object);
  bool IsHighlightBlocked() const;
  const SelectionCandidate* ChooseCandidateToShow(PromptTexts& texts);
  void Highlight(const SelectionCandidate& candidate, const PromptTexts& texts);
  void PlacePrompt();
  hkvVec3 GetPromptAnchor() const;
  bool BuildPrompt(const SelectionCandidate& candidate, PromptTexts& texts);
  bool BuildTakedownPrompt(const SelectionCandidate& candidate, PromptTexts& texts);
  bool BuildSkillPrompt(const SelectionCandidate& candidate, PromptTexts& texts);

  // Actions (SelectionActions.cpp)
  bool ExecuteOnSlot(Slot slot, uint32_t requested);
  bool ExecuteOnObject(VisTypedEngineObject_cl* object, uint32_t actions);
  bool ExecuteOnEnemy(Enemy* enemy, uint32_t actions);
  bool ExecuteTeleport(const SelectionCandidate& chosen, uint32_t actions);
  bool ExecuteSkill(uint32_t requested);
  bool TryActivateSkill(const char* id, VisBaseEntity_cl* target) const;

  // Debugging (SelectionDebug.cpp)
  void DrawTested(SelectionCandidate candidate, float distance) const;
  void DrawDebug();
  void DrawStatistics();

  Avatar* m_Avatar = nullptr;  // only valid during an update or a press
  std::vector<VWeakPtr<VisTypedEngineObject_cl>> m_Registered;
  Candidates m_Filling;    // candidates found in this frame
  Candidates m_Evaluated;  // candidates of the last frame, for which occlusion queries are running
  SelectionCandidate m_Slots[kSlotCount];
  hkvVec3 m_ReferencePosition;  // the avatar's chest
  float m_NearestLedgeDistance = FLT_MAX;
  float m_Time = 0.0f;  // clock of this class; all times below refer to it

  // The ledge in the teleport slot
  hkvVec3 m_LedgeNormal;
  hkvVec3 m_BehindLedge;

  SelectionCandidate m_Highlighted;
  VWeakPtr<VisTypedEngineObject_cl> m_Outlined;
  float m_HighlightTime = 0.0f;  // time when the object was first chosen
  float m_LastChosenTime = 0.0f;
  const std::unique_ptr<InScenePrompt> m_Prompt;
  const std::unique_ptr<TargetMarkers> m_Markers;
  const std::unique_ptr<NoticePreview> m_Preview;

  int m_TestedCount = 0;  // number of candidates whose visibility was tested for the last choice
  int m_MostRegistered = 0;
  int m_MostCandidates = 0;
  int m_MostTested = 0;
};

SelectionManager* GetSelectionManager();  // returns VaelGame's manager; null if there is no game

// Starts the kind of instant kill that fits the enemy and its zone. Returns true if the request was handled.
bool RequestInstantKill(Enemy* enemy, bool wantsDrain, bool isShadowKill);
// False if a wall or furniture stands between the two, and for an armoured guard whose energy packs are out of reach:
// the avatar must be behind him and have room there.
bool CanStrikeFromHere(const Enemy& enemy);

// Sounds for refused actions
void PlayNoBloodFeedback();       // restarts the sound if it is playing; also flashes the blood points
void PlayCooldownDenyFeedback();  // has no effect while the last sound is still playing
