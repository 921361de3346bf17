/*
 * Turns the scored candidates of the last frame into at most one offer per slot, which the
 * highlight and the key presses then use. Update first judges m_Evaluated with the finished
 * visibility results, then swaps it with m_Filling, so that the render callback requests queries
 * for the newer set. Candidates are visited in score order, so the first one that fits and passes
 * its test takes a slot. Ledges are tested with a ray instead of a query, and the places for
 * teleport, lure and cover switch compete last. A slot counts as empty while its actions are 0.
 */
#include "Game/Avatar/Selection/SelectionManager.h"

#include "Engine/Base/Sync.h"
#include "Engine/Base/Vision.h"
#include "Engine/Physics/PhysicsModule.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/InScenePrompt.h"
#include "Game/Avatar/Selection/NoticePreview.h"
#include "Game/Avatar/Selection/SelectionDebug.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Selection/TargetMarkers.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

SelectionManager* GetSelectionManager()
{
  const VaelGame* game = VaelGame::Get();
  return game ? &game->GetSelectionManager() : nullptr;
}

// The actions that each slot accepts. The flag Overwrite is kept in all of them.
static constexpr uint32_t kSlotActions[] = {kSkillActions, kInteractionActions, kTeleportActions,
                                            UsableActionType::Drag};

// Life

SelectionManager::SelectionManager()
    : m_Prompt(std::make_unique<InScenePrompt>()),
      m_Markers(std::make_unique<TargetMarkers>()),
      m_Preview(std::make_unique<NoticePreview>())
{}

// Defined here because the unique_ptr members need the complete types of prompt, markers and
// preview to delete them, and the header only declares those classes.
SelectionManager::~SelectionManager() = default;

void SelectionManager::Init()
{
  RegisterSelectionProfiling();
  RegisterSelectionConsole();
  m_Preview->Init();
  PrepareForLightingCallback.RegisterCallback(this);
  Vision::Callbacks.OnWorldDeInit.RegisterCallback(this);
}

void SelectionManager::DeInit()
{
  PrepareForLightingCallback.DeregisterCallback(this);
  Vision::Callbacks.OnWorldDeInit.DeregisterCallback(this);
  m_Preview->DeInit();
}

void SelectionManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Any sender other than OnWorldDeInit is taken for the lighting callback, so a further callback
  // registered in Init would need its own branch here.
  if (data->m_pSender == &Vision::Callbacks.OnWorldDeInit)
    ClearHighlight();
  else
    RequestOcclusionQueries();
}

void SelectionManager::Reset()
{
  m_Markers->ForgetTarget();
  std::ranges::fill(m_Slots, SelectionCandidate());
  // Both sets must go: candidates left in either could be judged in a later Update and fill the
  // slots again.
  m_Filling.clear();
  m_Evaluated.clear();
  ClearHighlight();
  SetTargetMarkersAlpha(0.0f);
}

// Registered objects

void SelectionManager::RegisterEntity(VisTypedEngineObject_cl* object)
{
  const auto isObject = [object](const VWeakPtr<VisTypedEngineObject_cl>& each) { return each.Get() == object; };
  if (std::ranges::none_of(m_Registered, isObject))
    m_Registered.push_back(object);
}

void SelectionManager::UnregisterEntity(const VisTypedEngineObject_cl* object)
{
  // An object can be in either set and in several slots at once, so all of them are searched. It
  // must not be null, as that would also match offers that are only a place and have no object.
  const auto isCandidate = [object](const SelectionCandidate& candidate) { return candidate.object.Get() == object; };
  std::erase_if(m_Registered, [object](const auto& each) { return each.Get() == object; });
  std::erase_if(m_Filling, isCandidate);
  std::erase_if(m_Evaluated, isCandidate);
  std::ranges::replace_if(m_Slots, isCandidate, SelectionCandidate());
  if (m_Highlighted.object && m_Highlighted.object.Get() == object)
    ClearHighlight();
}

void SelectionManager::RemoveEntityFromLists(const Enemy* enemy)
{
  m_Preview->ForgetObserver(enemy);
}

// Frame

void SelectionManager::Update()
{
  V_ASSERT_MAIN_THREAD();
  m_Avatar = VaelGame::Get()->m_Avatar;
  // Without an avatar, the update ends before the swap, and the slots keep their last contents.
  if (!m_Avatar)
    return;
  {
    // The braces end this measurement before DrawDebug, so debug drawing isn't counted.
    const VProfilingScope profiling(g_SelectionProfiling.all);
    // Must run before the swap. A candidate found in frame 10 moves to m_Evaluated in that frame's
    // Update, is queried while the frame is drawn, and is judged here in frame 11.
    GetLastFrameResults();
    m_Markers->UpdateLure(m_Preview->WouldEnemyReactToLure());
    std::swap(m_Filling, m_Evaluated);
    m_Preview->WithdrawStimuli();
    UpdateHighlight();
    m_Preview->ClearObservers();
  }
  DrawDebug();
}

// Visibility

static InferredRenderingSystem* GetMainNode()
{
  return GetVaelApp() ? GetVaelApp()->GetRenderSetup().GetMainRendererNode() : nullptr;
}

// Requests queries for the best candidates, which come first in the set. Ledges need none.
void SelectionManager::RequestOcclusionQueries() const
{
  const InferredRenderingSystem* node = GetMainNode();
  // Queries go only to the main node's collector, because WasVisibleLastFrame reads the results
  // from there.
  if (!node || VisRenderer_cl::GetCurrentNode() != node)
    return;
  const int frame = VisRenderContext_cl::GetGlobalTickCount();
  int queriesLeft = GetGameGlobals()->GetConstants().selectionmanager.maxOcclusionQueries;
  for (const SelectionCandidate& candidate : m_Evaluated)
  {
    auto* entity = VCast<VisBaseEntity_cl>(candidate.object.Get());
    // The budget is only counted down for entities, so ledges don't use it up. With a limit of 2,
    // the third entity finds 0 and gets no query.
    if (!entity || queriesLeft-- <= 0)
      continue;
    if (auto* enemy = VCast<Enemy>(entity))
    {
      // The visible time only adds up over consecutive ticks. Last queried in tick 41 and now in
      // 43, an enemy starts again from zero, since 42 is not 43. A second call within one tick
      // would reset it too.
      if (enemy->m_LastOcclusionFrame + 1 != frame)
        enemy->m_VisibleTime = 0.0f;
      enemy->m_LastOcclusionFrame = frame;
    }
    node->GetViewContext()->GetVisibilityCollector()->RequestOcclusionQuery(entity);
  }
}

// Without a renderer, all entities count as visible.
static bool WasVisibleLastFrame(const VisBaseEntity_cl& entity)
{
  const InferredRenderingSystem* node = GetMainNode();
  if (!node)
    return true;
  const VisRenderContext_cl& view = *node->GetViewContext();
  // After a camera jump, the results still belong to the old viewpoint, so everything counts as
  // hidden until a frame has been rendered from the new one.
  return view.GetCamera()->GetLastTeleportedFrame() < view.GetLastRenderedFrame() &&
         view.GetVisibilityCollector()->PassedOcclusionQuery(&entity);
}

// Choice

void SelectionManager::GetLastFrameResults()
{
  const VProfilingScope profiling(g_SelectionProfiling.lastFrameResults);
  std::ranges::fill(m_Slots, SelectionCandidate());
  m_TestedCount = 0;
  for (const SelectionCandidate& candidate : m_Evaluated)
  {
    if (const auto* ledge = VCast<VaelLedge>(candidate.object.Get()))
      ChooseLedge(candidate, *ledge);
    else if (auto* entity = VCast<VisBaseEntity_cl>(candidate.object.Get()))
      ChooseEntity(candidate, *entity);
  }
  // ChooseEntity copies a candidate with all its actions into each slot that it fits. Here each
  // slot is cut down to its own kind, so that a press can't start an action that belongs to
  // another slot.
  for (size_t i = 0; i < kSlotCount; ++i)
    m_Slots[i].actions &= kSlotActions[i] | UsableActionType::Overwrite;
  // Comes before the teleport target, so a cover switch offered in the interaction slot never
  // competes with dragging, and a slot emptied here can still receive an offer.
  ResolveKeyConflict();
  OfferTeleportTarget();
}

bool SelectionManager::FitsEmptySlot(const SelectionCandidate& candidate) const
{
  for (size_t i = 0; i < kSlotCount; ++i)
    if (m_Slots[i].actions == 0 && candidate.actions & kSlotActions[i])
      return true;
  return false;
}

// Puts an entity into the slots. An enemy must have been visible for a moment; otherwise the choice would flicker.
void SelectionManager::ChooseEntity(const SelectionCandidate& candidate, VisBaseEntity_cl& entity)
{
  constexpr float kTimeToShowEnemy = 0.08f;  // seconds
  const bool fits = FitsEmptySlot(candidate);
  auto* enemy = VCast<Enemy>(&entity);
  // An enemy that fits nowhere still goes on to the visibility test, because its visible time must
  // be reset when it is hidden.
  if (!fits && !enemy)
    return;
  const bool isVisible = WasVisibleLastFrame(entity);
  if (enemy && !isVisible)
    enemy->m_VisibleTime = 0.0f;
  if (!fits)
    return;
  ++m_TestedCount;
  if (!isVisible)
    return;
  // Unslowed time keeps the delay the same in slow motion. At 60 frames per second, four frames
  // give 0.067 s and the fifth gives 0.083 s, which is enough. The time stands still while no
  // empty slot fits the enemy.
  if (enemy && (enemy->m_VisibleTime += Vision::GetTimer()->GetUnslowedTimeDifference()) < kTimeToShowEnemy)
    return;
  for (size_t i = 0; i < kSlotCount; ++i)
    if (m_Slots[i].actions == 0 && candidate.actions & kSlotActions[i])
      m_Slots[i] = candidate;
}

void SelectionManager::ChooseLedge(const SelectionCandidate& candidate, const VaelLedge& ledge)
{
  SelectionCandidate& slot = m_Slots[kSlot_Teleport];
  VaelLedge::ClimbPositions places;
  // The free slot is checked first, so the place is searched and the ray cast only for ledges that
  // can still win. The ray goes to the place where the avatar would arrive, not to the ledge
  // object.
  if (slot.actions != 0 || !FindPlaceOnLedge(ledge, places) || IsBlockedFromCamera(places.teleport))
    return;
  slot = candidate;
  slot.position = places.teleport;
  // These two belong to the ledge just stored. OfferTeleportTarget can replace the slot without
  // changing them, so they only mean something while the slot holds a ledge.
  m_LedgeNormal = places.normal;
  m_BehindLedge = places.jumpOver;
}

// If the same key is set for dragging and for takedowns, keeps the action whose object is closer to the middle of the
// picture.
void SelectionManager::ResolveKeyConflict()
{
  SelectionCandidate& interaction = m_Slots[kSlot_Interaction];
  SelectionCandidate& drag = m_Slots[kSlot_Drag];
  const VaelInputMap* input = GetInputMap();
  if (interaction.actions == 0 || drag.actions == 0 || !input ||
      input->GetFirstControl("cmd_drag_corpse") != input->GetFirstControl("cmd_kill"))
    return;
  // The smaller candidate is the better one, as in the sets. On a tie, for example when both slots
  // hold the same object, the interaction stays.
  if (drag < interaction)
    interaction = {};
  else
    drag = {};
}

void SelectionManager::OfferTeleportTarget()
{
  const CoverCandidate& target = m_Markers->GetTarget();
  SelectionCandidate place;
  // The projection also fills the screen position and depth of the place, which ComputeScore needs
  // to rate it against objects. A target behind the camera is not offered.
  if (!target.isValid || m_Avatar->GetSkillManager().IsSkillActive("vampiric_vision") ||
      !ProjectToScreen(target.target, place.screenX, place.screenY, place.depth))
    return;
  ComputeScore(place);

  // Needs a variable of its own, because the table below stores references to the positions.
  const hkvVec3 switchPosition = target.target + hkvVec3(0.0f, 0.0f, m_Avatar->m_Properties.CoverGuiOffset_Z);
  const struct
  {
    uint32_t flag;
    Slot slot;
    uint32_t action;
    const hkvVec3& position;
  } kOffers[] = {{kTarget_Cover, kSlot_Teleport, UsableActionType::CoverTeleport, target.target},
                 {kTarget_Ground, kSlot_Teleport, UsableActionType::GroundTeleport, target.target},
                 {kTarget_Lure, kSlot_Skill, UsableActionType::Lure, target.target},
                 {kTarget_CoverSwitch, kSlot_Interaction, UsableActionType::CoverSwitch, switchPosition}};
  for (const auto& [flag, slotIndex, action, position] : kOffers)
  {
    SelectionCandidate& slot = m_Slots[slotIndex];
    if (!(m_Markers->GetFlags() & flag) || !(place < slot))
      continue;
    slot.actions = action;
    slot.object = {};
    slot.position = position;
  }
}

// Markers

void SelectionManager::LoadTargetMarkers()
{
  m_Markers->Load();
}

void SelectionManager::ReleaseTargetMarkers()
{
  m_Markers->Release();
}

void SelectionManager::SetTargetMarkersAlpha(float alpha)
{
  m_Markers->SetAlpha(alpha);
}

void SelectionManager::SetMarkersEnabled(bool enabled)
{
  m_Markers->m_IsEnabled = enabled;
}

const CoverCandidate* SelectionManager::GetTeleportTarget() const
{
  // Points into the markers, so callers should read it at once and not keep it.
  return m_Markers->GetTarget().isValid ? &m_Markers->GetTarget() : nullptr;
}

bool SelectionManager::IsLeapMarkShown() const
{
  return m_Markers->IsLeapShown();
}

bool SelectionManager::GetCoverSide() const
{
  return m_Markers->GetCoverSide();
}

bool SelectionManager::WouldEnemyReactToLure() const
{
  // Answers from the markers, to which Update passes the result of the preview.
  return m_Markers->WouldEnemyReactToLure();
}

void SelectionManager::BlinkLureMarker()
{
  m_Markers->BlinkLure();
}
