#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Avatar/Selection/UsableActions.h"

#include <memory>

class Enemy;
class VisTypedEngineObject_cl;
struct CoverCandidate;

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
  void UpdateCandidates();                // by the play mode, after the cover finder
  void Update();                          // by the game object
  float GetNearestLedgeDistance() const;  // of the ledges examined in this frame; FLT_MAX for none

  // Actions. The request is a set of UsableActionType; the matching slot of the last choice is used. Returns whether an
  // action was started.
  bool PerformAction(uint32_t requested);

  // Highlight and prompt
  void ClearHighlight(VisTypedEngineObject_cl* object = nullptr);  // null for the highlighted object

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
  struct Data;
  const std::unique_ptr<Data> m_Data;
};

SelectionManager* GetSelectionManager();  // the game object's; null without one

// Starts the kind of instant kill that fits the enemy and its zone. Returns whether the request is settled.
bool RequestInstantKill(Enemy* enemy, bool wantsDrain, bool isShadowKill);

// Sounds for refused actions
void PlayNoBloodFeedback();       // restarts a playing one, and flashes the blood points
bool PlayCooldownDenyFeedback();  // returns false while the last one still plays
