#include "Engine/Base/Timer.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Tween.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIKnowledge.h"
#include "Game/AI/Enemy/EnemyRange.h"
#include "Game/AI/Enemy/GuardsLeft.h"
#include "Game/AI/IAIInstance.h"
#include "Game/Animations/Character/Directions.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Mission markers

void GUIIngame::SetMissionMarker(const VString& name, const hkvVec3& position)
{
  m_MissionMarkers[name].position = position;
}

void GUIIngame::RemoveMissionMarker(const VString& name)
{
  m_MissionMarkers.erase(name);
}

void GUIIngame::ClearMissionMarkers()
{
  m_MissionMarkers.clear();
}

// Creates the context of a marker. Each marker needs its own one, because it has a position in the scene.
static VSmartPtr<IVGUIContext> CreateMarkerContext()
{
  const VSmartPtr<VGUIMainContext> context = CreateHudGUIContext();
  const VDialog* dialog = context->ShowDialog("GUI\\Dialogs\\MissionMarker.xml");
  if (!dialog)
    return nullptr;
  const hkvVec2 size = dialog->GetSize();
  context->SetClientSize(size.x, size.y);
  context->SetGUISpace(size.x, size.y, 0.0f, 0.0f);
  return context.Get();
}

// Returns true if the player is offered to use the goal. The marker would cover the prompt and the object.
static bool IsOffered(const hkvVec3& goal)
{
  const auto* object = VCast<VisBaseEntity_cl>(GetSelectionManager()->GetHighlightedObject());
  return object && IsAtGoal(*object, goal);
}

// Returns the boss who is the goal, or null.
static const Enemy* FindBossAt(const hkvVec3& goal)
{
  constexpr float kReach = 200.0f;  // the marker follows a boss who runs with a delay
  for (const Enemy& enemy : EnemyRange())
    if (enemy.IsBoss() && Flatten(goal - enemy.GetPosition()).GetLength() < kReach)
      return &enemy;
  return nullptr;
}

// True while a boss moves from one place to another without walking, and until the level has moved his marker, too. A
// struck boss vanishes from where he lies.
static bool HasVanished(const Enemy* markedBoss)
{
  if (markedBoss)
    return markedBoss->m_IsBeaming || markedBoss->IsRecovering();
  for (const Enemy& enemy : EnemyRange())
    if (enemy.IsActive() && enemy.GetAI() && enemy.GetAI()->GetContext().knowledge->ostroSniperPoint)
      return true;
  return false;
}

// Returns whether the player has to turn to the left. If the goal is behind him, both ways are nearly the same, and the
// marker stays where it is.
static bool IsToTheLeft(const IVGUIContext& marker, const hkvVec3& toGoal)
{
  constexpr float kBehind = 160.0f;
  const float yaw = GetYawBetween(toGoal, GetMainCamera()->GetDirection());
  const bool wasAtEdge = marker.GetAnchor() == IVGUIContext::Anchor::Screen;
  return wasAtEdge && std::abs(yaw) > kBehind ? marker.GetAnchorPosition().x == 0.0f : yaw < 0.0f;
}

// Places the marker at the edge of the picture to which the player has to turn. Above or below a goal, it stays in line
// with it.
static void PlaceAtEdge(IVGUIContext& marker, const hkvVec3& goal)
{
  constexpr float kHeight = 0.4f;  // fraction of the picture, at the left and right edges
  const VisObject3D_cl& camera = *GetMainCamera();
  const hkvVec3 toGoal = (goal - camera.GetPosition()).GetNormalized();
  const hkvVec2 size(marker.GetClientSize().x * marker.GetScale().x, marker.GetClientSize().y * marker.GetScale().y);
  const hkvVec2 picture = GetPictureSize();
  const hkvVec2 room = picture - size;
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  if (ProjectToScreen(goal, x, y, depth) && x >= 0.0f && x <= picture.x)
    marker.SetScreenAnchor({std::clamp(x - size.x * 0.5f, 0.0f, room.x), y < 0.0f ? 0.0f : room.y, 0.0f});
  else
    marker.SetScreenAnchor({IsToTheLeft(marker, toGoal) ? 0.0f : room.x, room.y * kHeight, 0.0f});
}

// The player must always know where to look for his goal.
static void PlaceMarker(IVGUIContext& marker, const hkvVec3& goal)
{
  float x = 0.0f, y = 0.0f, depth = 0.0f;
  if (ProjectToScreen(goal, x, y, depth) && IsOnScreen(x, y, 0.0f))
    marker.SetWorldAnchor(goal);
  else
    PlaceAtEdge(marker, goal);
}

void GUIIngame::UpdateMissionMarkers()
{
  constexpr float kMetresPerUnit = 0.01f;
  const bool isShown = GetGameGlobals()->GetSettings().GetBool("Gameplay.mission_goal") && m_IsVisible;
  const hkvVec3& avatar = VaelGame::Get()->m_Avatar->GetPosition();
  std::erase_if(m_MissionMarkers, [](const auto& marker) { return !marker.second.position.IsValid(); });
  for (auto& [name, marker] : m_MissionMarkers)
  {
    if (!marker.context)
      marker.context = CreateMarkerContext();
    if (!marker.context)
      return;
    marker.context->SetRender(isShown);
    PlaceMarker(*marker.context, marker.position);
    VDialog& dialog = *marker.context->GetFirstOpenDialog();
    if (IsOffered(marker.position) || HasVanished(FindBossAt(marker.position)))
      dialog.FadeOut();
    else if (!dialog.IsVisible() || dialog.IsFadingOut())
      dialog.FadeIn();
    const int metres = static_cast<int>((avatar.GetDistanceTo(marker.position) + 0.5f) * kMetresPerUnit);
    dialog.Items().Require("TEXT").SetTextRaw(
        GetGameGlobals()->GetTexts().GetTextWithArgument("ui_missiongoal_distance", FormatString("%d", metres)).View());
  }
}

// Challenge

void GUIIngame::AddChallengePenalty()
{
  GameGlobals& globals = *GetGameGlobals();
  const int seconds = globals.GetConstants().challenge.penalty;
  ShowEventText(FormatString("%s (+%i)", globals.GetTexts().GetText("ui_challenge_penalty").AsChar(), seconds));
  globals.m_LevelTime += static_cast<float>(seconds);
}

void GUIIngame::UpdateChallengePanel()
{
  constexpr float kCountInterval = 1.0f;  // seconds
  const GameGlobals& globals = *GetGameGlobals();
  if (!VaelGame::Get()->m_ChallengeMode || globals.GetSettings().GetBool("Debug.HideChallengeInsceneMenu"))
  {
    if (m_ChallengeDialog)
      m_ChallengeDialog->Close();
    m_ChallengeDialog = nullptr;
    return;
  }
  if (const VSmartPtr<IVGUIContext> context = m_ChallengeDialog ? nullptr : GetMainGUIContext())
    m_ChallengeDialog = context->ShowDialog("GUI\\Dialogs\\ChallengeInScene.xml");
  if (!m_ChallengeDialog)
    return;
  SetChallengeTimeText("ui_challenge_time_plain", m_ChallengeDialog, "time", globals.m_LevelTime);
  if (m_SecondsToCount <= 0.0f)
  {
    m_SecondsToCount = kCountInterval;
    const int previousCount = std::exchange(m_GuardCount, CountGuardsLeft());
    m_ChallengeDialog->Items().Require("enemies").SetText(
        FormatString("%s: %i", globals.GetTexts().GetText("ui_challenge_enemies_left").AsChar(), m_GuardCount));
    if (m_GuardCount == 0 && previousCount > 0)  // in the first frames, the guards are still being loaded
      GetGameModeManager()->SwitchMode(kGameMode_ChallengeExtro);
  }
  m_SecondsToCount -= Vision::GetTimer()->GetUnslowedTimeDifference();
}
