/*
 * Keeps named markers in the scene and runs the panel of challenge mode. Setting a marker only
 * stores its position; UpdateMissionMarkers later creates the GUI context that draws it, moves it
 * and writes the avatar's distance. UpdateChallengePanel opens or closes its dialog as the mode
 * and a debug setting demand. It shows the global level time, which AddChallengePenalty raises.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/Enemy/GuardsLeft.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Mission markers

void GUIIngame::SetMissionMarker(const VString& name, const hkvVec3& position)
{
  // The index operator creates an entry for a new name. For a known name only the position
  // changes, so the marker keeps its context and moves at the next update.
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
  // The context takes the size of its dialog, which must therefore be open first.
  const hkvVec2 size = dialog->GetSize();
  context->SetClientSize(size.x, size.y);
  context->SetGUISpace(size.x, size.y, 0.0f, 0.0f);
  return context.Get();
}

void GUIIngame::UpdateMissionMarkers()
{
  constexpr float kMetresPerUnit = 0.01f;
  const bool isShown = GetGameGlobals()->GetSettings().GetBool("Gameplay.mission_goal") && m_IsVisible;
  const hkvVec3& avatar = VaelGame::Get()->m_Avatar->GetPosition();
  // Markers with an invalid position are dropped before the loop, so none of them gets a context
  // or reaches the distance calculation.
  std::erase_if(m_MissionMarkers, [](const auto& marker) { return !marker.second.position.IsValid(); });
  for (auto& [name, marker] : m_MissionMarkers)
  {
    if (!marker.context)
      marker.context = CreateMarkerContext();
    if (!marker.context)
      return;
    marker.context->SetRender(isShown);
    marker.context->SetWorldAnchor(marker.position);
    const int metres = static_cast<int>((avatar.GetDistanceTo(marker.position) + 0.5f) * kMetresPerUnit);
    marker.context->GetFirstOpenDialog()->Items().Require("TEXT").SetTextRaw(
        GetGameGlobals()->GetTexts().GetTextWithArgument("ui_missiongoal_distance", FormatString("%d", metres)).View());
  }
}

// Challenge

void GUIIngame::AddChallengePenalty()
{
  GameGlobals& globals = *GetGameGlobals();
  const int seconds = globals.GetConstants().challenge.penalty;
  ShowEventText(FormatString("%s (+%i)", globals.GetTexts().GetText("ui_challenge_penalty").AsChar(), seconds));
  // The penalty counts even if ShowEventText shows nothing because the avatar is dead.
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
  // With a dialog already open, the context stays null and nothing is opened again.
  if (const VSmartPtr<IVGUIContext> context = m_ChallengeDialog ? nullptr : GetMainGUIContext())
    m_ChallengeDialog = context->ShowDialog("GUI\\Dialogs\\ChallengeInScene.xml");
  if (!m_ChallengeDialog)
    return;
  SetChallengeTimeText("ui_challenge_time_plain", m_ChallengeDialog, "time", globals.m_LevelTime);
  if (m_SecondsToCount <= 0.0f)
  {
    m_SecondsToCount = kCountInterval;
    // Keeping the previous count tells a cleared level from one not yet filled: 3 and then 0 ends
    // the challenge, 0 and then 0 does not.
    const int previousCount = std::exchange(m_GuardCount, CountGuardsLeft());
    m_ChallengeDialog->Items().Require("enemies").SetText(
        FormatString("%s: %i", globals.GetTexts().GetText("ui_challenge_enemies_left").AsChar(), m_GuardCount));
    if (m_GuardCount == 0 && previousCount > 0)  // in the first frames, the guards are still being loaded
      GetGameModeManager()->SwitchMode(kGameMode_ChallengeExtro);
  }
  m_SecondsToCount -= Vision::GetTimer()->GetUnslowedTimeDifference();
}
