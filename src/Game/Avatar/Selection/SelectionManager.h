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

// Chooses what the player can interact with, shows it with a highlight and a prompt, and performs the interaction. The
// choice lags the world by one frame, because it waits for occlusion queries. Registered objects are not owned; one
// that is disposed drops out by itself. Owned by the game object. Main thread only.
class SelectionManager : public IVisCallbackHandler_cl
{
public:
  // Life
  SelectionManager();
  ~SelectionManager() override;
  void Init();  // after the AI, whose stimuli it needs
  void DeInit();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  // The objects to choose from: entities and ledges. Registering one twice has no effect.
  void RegisterEntity(VisTypedEngineObject_cl* object);
  void UnregisterEntity(const VisTypedEngineObject_cl* object);
  void RemoveEntityFromLists(const Enemy* enemy);  // from the previews of who would notice an action
  void Reset();                                    // forgets the choice, not the registered objects

  // Frame
  void UpdateCandidates();                                                  // by the play mode, after the cover finder
  void Update();                                                            // by the game object
  float GetNearestLedgeDistance() const { return m_NearestLedgeDistance; }  // in this frame; FLT_MAX without a ledge

  // Actions. The request is a set of UsableActionType; the matching slot of the last choice is used. Returns whether an
  // action was started.
  bool PerformAction(uint32_t requested);

  // Highlight and prompt
  void ClearHighlight(VisTypedEngineObject_cl* object = nullptr);  // null for the highlighted object
  VisTypedEngineObject_cl* GetHighlightedObject() const { return m_Highlighted.object.Get(); }
  bool CanDrain(const VisTypedEngineObject_cl* object) const;  // the highlighted object

  // Markers at the place that the player would teleport, dash or throw a lure to
  void LoadTargetMarkers();  // after a scene was loaded
  void ReleaseTargetMarkers();
  void SetTargetMarkersAlpha(float alpha);          // 0 hides them
  void SetMarkersEnabled(bool enabled);             // "ShowGui"
  const CoverCandidate* GetTeleportTarget() const;  // null without one
  bool GetCoverSide() const;                        // the side on which the avatar will stand in that cover

  // Shadow lure
  bool WouldEnemyReactToLure() const;
  void BlinkLureMarker();  // after a refused lure

private:
  using Candidates = std::set<SelectionCandidate>;  // of candidates with the same score only the first is kept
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
  float GetSkillRange(const char* id) const;  // negative without the skill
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
  bool IsHighlightBlocked() const;
  const SelectionCandidate* ChooseCandidateToShow() const;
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

  Avatar* m_Avatar = nullptr;  // of the running pass
  std::vector<VWeakPtr<VisTypedEngineObject_cl>> m_Registered;
  Candidates m_Filling;    // gathered in this frame
  Candidates m_Evaluated;  // gathered in the last one; their occlusion queries run while a frame is drawn
  SelectionCandidate m_Slots[kSlotCount];
  hkvVec3 m_ReferencePosition;  // the avatar's chest
  float m_NearestLedgeDistance = FLT_MAX;
  float m_Time = 0.0f;  // of this frame's candidates, as are all times here

  // The ledge in the teleport slot
  hkvVec3 m_LedgeNormal;
  hkvVec3 m_BehindLedge;

  SelectionCandidate m_Highlighted;
  float m_HighlightTime = 0.0f;  // when it was first and last chosen
  float m_LastChosenTime = 0.0f;
  VString m_PromptText;  // id of its first line
  const std::unique_ptr<InScenePrompt> m_Prompt;
  const std::unique_ptr<TargetMarkers> m_Markers;
  const std::unique_ptr<NoticePreview> m_Preview;

  int m_TestedCount = 0;  // candidates whose visibility the last choice has asked for
  int m_MostRegistered = 0;
  int m_MostCandidates = 0;
  int m_MostTested = 0;
};

SelectionManager* GetSelectionManager();  // the game object's; null without one

// Starts the kind of instant kill that fits the enemy and its zone. Returns whether the request is settled.
bool RequestInstantKill(Enemy* enemy, bool wantsDrain, bool isShadowKill);

// Sounds for refused actions
void PlayNoBloodFeedback();       // restarts a playing one, and flashes the blood points
bool PlayCooldownDenyFeedback();  // returns false while the last one still plays
