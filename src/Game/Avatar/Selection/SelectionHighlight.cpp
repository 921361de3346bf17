/*
 * Turns the chosen candidates in m_Slots into what the player sees: a prompt with its texts, an
 * outline around the object and the target markers. UpdateHighlight picks the best candidate that
 * has a prompt, stores it in m_Highlighted, then places the prompt and moves the outline to match.
 * It uses m_Avatar and m_Time, so UpdateCandidates has to set them first. m_Highlighted outlives
 * the choice while the prompt fades out, and ClearHighlight ends both prompt and outline.
 */
#include "Game/App/GameConstants.h"
#include "Game/App/GameGlobals.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Avatar/Selection/InScenePrompt.h"
#include "Game/Avatar/Selection/NoticePreview.h"
#include "Game/Avatar/Selection/SelectionDebug.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Avatar/Selection/TargetMarkers.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Entities/Components/InteractionOverwrite.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

static SelectionComponent* GetSelectionComponent(const VisTypedEngineObject_cl* object)
{
  return object ? object->FindComponent<SelectionComponent>() : nullptr;
}

// The choice to show

void SelectionManager::UpdateHighlight()
{
  const VProfilingScope profiling(g_SelectionProfiling.highlight);
  if (!GetCurrentGameMode<PlayGameMode>())
    return;
  if (IsHighlightBlocked())
  {
    // This path skips the markers' own update below, so they are hidden here.
    SetTargetMarkersAlpha(0.0f);
    return ClearHighlight();
  }

  // An unchosen prompt stays open for this long. With 0.5 seconds and a last choice at 10.0 it
  // closes at 10.5, just when PlacePrompt has faded it to 0.
  const float fadeOutTime = GetGameGlobals()->GetConstants().selectionmanager.iconFadeOutTimeInSeconds;
  const SelectionCandidate& skill = m_Slots[kSlot_Skill];
  if (skill.actions & UsableActionType::Lure)
    m_Preview->PlaceLure(*m_Avatar, skill.position);
  PromptTexts texts;
  if (const SelectionCandidate* chosen = ChooseCandidateToShow(texts))
  {
    // If the selected skill aims at the object that another slot won with, its row is added to the
    // same texts, so one prompt offers both.
    if (&skill != chosen && skill.actions != 0 && skill.object && skill.object.Get() == chosen->object.Get())
      BuildPrompt(skill, texts);
    Highlight(*chosen, texts);
  }
  else if (m_Prompt->IsOpen() && m_Time >= m_LastChosenTime + fadeOutTime)
    ClearHighlight();
  // Comes after Highlight, whose candidate and times it reads.
  PlacePrompt();

  const VProfilingScope cover(g_SelectionProfiling.cover);
  m_Markers->Update(*m_Avatar, *m_Preview, m_BehindLedge, m_Time);
  // Stands last because PlacePrompt may have cleared the highlight; the pointer is then null and
  // the outline goes too.
  Outline(m_Highlighted.object.Get());
}

bool SelectionManager::IsHighlightBlocked() const
{
  const VaelGame& game = *VaelGame::Get();
  return m_Avatar->GetSkillManager().IsSkillActive("vampiric_vision") || !m_Avatar->CanAct() ||
         GetInstantKillManager().IsRunning() || game.IsBlocked(BlockKind::Gui) || game.IsBlocked(BlockKind::AvatarMood);
}

// Returns the best candidate that has a prompt. The targets of some skills have none, and must hide no other prompt.
// The teleport slot has its own marker.
const SelectionCandidate* SelectionManager::ChooseCandidateToShow(PromptTexts& texts)
{
  const SelectionCandidate* candidates[] = {&m_Slots[kSlot_Interaction], &m_Slots[kSlot_Skill], &m_Slots[kSlot_Drag]};
  // The sort is stable, so equal scores keep the order interaction, skill, drag. An empty slot has
  // no actions, gets no prompt from BuildPrompt and is passed over.
  std::ranges::stable_sort(candidates, {}, &SelectionCandidate::score);
  const auto best = std::ranges::find_if(
      candidates, [&](const SelectionCandidate* candidate) { return BuildPrompt(*candidate, texts); });
  return best == std::end(candidates) ? nullptr : *best;
}

// Highlight

void SelectionManager::Highlight(const SelectionCandidate& candidate, const PromptTexts& texts)
{
  const VProfilingScope profiling(g_SelectionProfiling.addChosen);
  // Closing the prompt of the previous object makes the fade-in below start again. For the same
  // object m_HighlightTime stays, so the prompt does not flicker.
  if (candidate.object.Get() != m_Highlighted.object.Get())
    ClearHighlight();
  if (!m_Prompt->IsOpen())
    m_HighlightTime = m_Time;
  m_Highlighted = candidate;
  m_LastChosenTime = m_Time;
  m_Prompt->Show(texts);
}

void SelectionManager::Outline(VisTypedEngineObject_cl* object)
{
  VisTypedEngineObject_cl* outlined = m_Outlined.Get();
  // Keeps the component in place while the object stays the same, so this can be called on every
  // update.
  if (object == outlined)
    return;
  if (SelectionComponent* component = GetSelectionComponent(outlined))
    outlined->RemoveComponent(component);
  if (object)
    object->AddComponent(new SelectionComponent);
  m_Outlined = object;
}

bool SelectionManager::CanDrain(const VisTypedEngineObject_cl* object) const
{
  // Judges by the highlight rather than by the current choice, so it remains true while the prompt
  // fades out. Null gives false.
  return object && m_Highlighted.object.Get() == object && m_Highlighted.actions & UsableActionType::Drain;
}

void SelectionManager::ClearHighlight(VisTypedEngineObject_cl* object)
{
  const VProfilingScope profiling(g_SelectionProfiling.resetHighlight);
  VisTypedEngineObject_cl* highlighted = m_Highlighted.object.Get();
  // Null clears whatever is shown; otherwise only the given object is affected. Prompt and outline
  // are tested separately, as Highlight changes the first before Outline follows.
  if (!object || object == highlighted)
  {
    m_Prompt->Close();
    m_Highlighted = {};
    m_LastChosenTime = 0.0f;
  }
  if (!object || object == m_Outlined.Get())
    Outline(nullptr);
}

// Places the prompt. When its object is no longer chosen, it fades out at its last place.
void SelectionManager::PlacePrompt()
{
  const VProfilingScope profiling(g_SelectionProfiling.updateChosen);
  if (m_Highlighted.actions == 0)
    return;
  const GameConstants::Selection& constants = GetGameGlobals()->GetConstants().selectionmanager;
  // While the object is chosen, m_LastChosenTime equals m_Time and only the fade-in counts: 0.1 of
  // 0.2 seconds gives 0.5. Once it is no longer chosen, 0.1 of 0.4 seconds gives (1 - 0.25) * 1 =
  // 0.75. Both constants are divisors and must be above zero.
  const float fadeIn = std::min(1.0f, (m_Time - m_HighlightTime) / constants.iconFadeInTimeInSeconds);
  const float fadeOut = std::min(1.0f, (m_Time - m_LastChosenTime) / constants.iconFadeOutTimeInSeconds);
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  if (ProjectToScreen(GetPromptAnchor(), x, y, depth))
    m_Prompt->Place(x, y, depth, std::clamp((1.0f - fadeOut) * fadeIn, 0.0f, 1.0f));
  else
    ClearHighlight();
}

// Returns the prompt's position: above the object, or in the middle of tall objects such as doors.
hkvVec3 SelectionManager::GetPromptAnchor() const
{
  constexpr float kAboveBody = 50.0f, kAboveObject = 15.0f, kTall = 100.0f;
  const hkvVec3& position = m_Highlighted.position;
  // Tested first, because a body's position is not the middle of its box and half the height would
  // not fit.
  if (m_Highlighted.actions & UsableActionType::Drag)
    return position + hkvVec3(0.0f, 0.0f, kAboveBody);
  const auto* entity = VCast<VaelBaseEntity>(m_Highlighted.object.Get());
  if (!entity || !entity->GetMesh())
    return position;
  const float height = entity->GetBoundingBox().GetExtent().z;
  const bool isThing = m_Highlighted.actions & (UsableActionType::Door | UsableActionType::Trigger);
  if (height > kTall && isThing && !(m_Highlighted.actions & UsableActionType::Overwrite))
    return position;
  // From the middle of the box, half the height leads to its top: an enemy 180 high gets the
  // prompt 90 + 15 = 105 above the middle.
  return position + hkvVec3(0.0f, 0.0f, height * 0.5f + kAboveObject);
}

// Texts

static PromptRow GetOverwritePrompt(const VString& icon)
{
  const char* action = icon == "cover_walk"   ? "ui_action_cover"
                       : icon == "drag_enemy" ? "ui_action_dragcorpse"
                                              : "ui_action_interact";
  return {"ui_inscene_" + icon, action};
}

bool SelectionManager::BuildPrompt(const SelectionCandidate& candidate, PromptTexts& texts)
{
  // The order decides when several bits are set. Overwrite comes with other actions and has to be
  // tested before them, and a takedown goes before a skill on the same enemy. When the result is
  // false, texts has not been touched, so ChooseCandidateToShow can reuse it for the next
  // candidate.
  const uint32_t actions = candidate.actions;
  if (actions & UsableActionType::Overwrite)
  {
    // The component is looked up again for its icon; if it is gone, there is no prompt.
    const InteractionOverwrite* overwrite = GetInteractionOverwrite(candidate.object.Get());
    if (overwrite)
      texts.main = GetOverwritePrompt(overwrite->OverwriteIcon);
    return overwrite;
  }
  if (actions & (UsableActionType::Kill | UsableActionType::Drain))
    return BuildTakedownPrompt(candidate, texts);
  if (actions & kEnemySkillActions)
    return BuildSkillPrompt(candidate, texts);

  static const std::pair<uint32_t, PromptRow> kPrompts[] = {
      {UsableActionType::CoverSwitch, {"ui_inscene_cover_switch", "ui_action_interact"}},
      {UsableActionType::Drag, {"ui_inscene_drag", "ui_action_dragcorpse"}},
      {UsableActionType::Door | UsableActionType::Trigger, {"ui_inscene_interact", "ui_action_interact"}}};
  for (const auto& [flags, row] : kPrompts)
  {
    if (!(actions & flags))
      continue;
    texts.main = row;
    return true;
  }
  return false;
}

bool SelectionManager::BuildTakedownPrompt(const SelectionCandidate& candidate, PromptTexts& texts)
{
  int killNotice = 0, drainNotice = 0;
  m_Preview->PreviewTakedownNoise(*m_Avatar, candidate.position, VCast<VisBaseEntity_cl>(candidate.object.Get()),
                                  killNotice, drainNotice);
  // At least one of the two is set when BuildPrompt calls this. A single action takes the interact
  // key, even if it is a drain; the drain key is used only when both are offered.
  const bool canKill = candidate.actions & UsableActionType::Kill;
  const bool canDrain = candidate.actions & UsableActionType::Drain;
  texts.isMultiRow = true;
  if (canKill && canDrain)
    texts.second = {"ui_inscene_drain", "ui_action_drain", drainNotice};
  texts.main = canKill ? PromptRow{"ui_inscene_kill", "ui_action_interact", killNotice}
                       : PromptRow{"ui_inscene_drain", "ui_action_interact", drainNotice};
  return true;
}

bool SelectionManager::BuildSkillPrompt(const SelectionCandidate& candidate, PromptTexts& texts)
{
  // Goes by the selected skill, not by the candidate's bits. Only three skills have a row, and
  // confuse gets no noise preview. Just the skill row and the multi-row flag are written, so the
  // rows of a takedown survive.
  const Skill* skill = m_Avatar->GetSkillManager().GetSelectedSkill();
  const bool isNoticed = skill && (skill->m_Id == "shadow_grip" || skill->m_Id == "shadow_kill");
  if (!isNoticed && !(skill && skill->m_Id == "confuse"))
    return false;
  texts.isMultiRow = true;
  texts.skill = {"ui_skills_" + skill->m_Id, "ui_action_skill"};
  if (isNoticed)
    texts.skill.notice = m_Preview->PreviewSkillNoise(
        *m_Avatar, candidate.position, VCast<VisBaseEntity_cl>(candidate.object.Get()), skill->m_Id.AsChar());
  return true;
}
