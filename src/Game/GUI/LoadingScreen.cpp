#include "Game/GUI/LoadingScreen.h"

#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/Campaign.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/VaelGame.h"

#include <utility>

// Opens the screen. Its images are loaded immediately, because texture streaming pauses while the scene loads.
// Streaming is also frozen while a saved game loads, which must not affect these images.
void LoadingScreen::Open(IVGUIContext& context, const CampaignLevel* level)
{
  m_MouseHold.Set(true);
  TextureStreamingManager* textures = TextureStreamingManager::Get();
  const bool wasFrozen = textures && std::exchange(textures->m_IsFrozen, false);
  ShowDialog(context, level);
  if (!textures)
    return;
  textures->Flush();
  textures->m_IsFrozen = wasFrozen;
}

// Chooses a hint about the level, or a general one if the level has none; not the last one if there is a choice.
void LoadingScreen::ChooseHint(const CampaignLevel* level)
{
  constexpr int kMostTries = 20;
  const TextTable& texts = GetGameGlobals()->GetTexts();
  const VString ownHints = FormatString("ui_loading_hint_%s", level ? level->id.AsChar() : "");
  const bool hasOwnHints = texts.CountVariants(ownHints.View()) > 0;
  const VString last = std::exchange(m_HintId, VString());
  for (int i = 0; i < kMostTries && (m_HintId.IsEmpty() || m_HintId == last); ++i)
    m_HintId = texts.GetRandomVariantId(hasOwnHints ? ownHints.View() : "ui_loading_hint");
}

void LoadingScreen::ShowDialog(IVGUIContext& context, const CampaignLevel* level)
{
  context.CloseDialog(m_Dialog);
  m_Dialog = context.ShowDialog("GUI\\Dialogs\\LoadingScreen.xml");
  m_OpenedAt = VGetClock();
  m_HandStep = -1;
  if (!m_Dialog)
    return;
  ChooseHint(level);
  m_Dialog->Items().Require("HINT").SetTextId(m_HintId);
  if (level)
  {
    m_Dialog->Items().Require("TEXT").SetTextId(FormatString("ui_scene_%s_name", level->id.AsChar()));
    ShowPreview(*level);
  }
}

void LoadingScreen::ShowPreview(const CampaignLevel& level)
{
  VGUIManager& manager = VGUIManager::GlobalManager();
  const VString name = FormatString("Textures/GUI/level_preview/chapter_preview_%s.zct", level.previewId.AsChar());
  if (manager.HasTexture(name))
    SetImageStatesTexture(m_Dialog->Items().Require("preview"), manager.LoadTexture(name));
}

void LoadingScreen::FadeOut()
{
  if (m_Dialog)
    m_Dialog->FadeOutAndDelete();
  m_MouseHold.Set(false);
}

// Clock

// In lockstep, the time is always 0, because pictures must not depend on how long the loading takes.
bool LoadingScreen::FollowRealTime()
{
  return SetClock(Vision::GetThreadManager()->IsLockstep() ? 0.0 : VGetClock() - m_OpenedAt);
}

void LoadingScreen::Advance(float seconds)
{
  SetClock(m_Seconds + seconds);
}

// Sets the hand of the clock. It moves in steps, because the screen isn't drawn often enough for a smooth movement.
bool LoadingScreen::SetClock(double seconds)
{
  constexpr double kStepsPerSecond = 5.0;
  constexpr float kDegreesPerStep = 6.0f;
  m_Seconds = seconds;
  const int step = static_cast<int>(seconds * kStepsPerSecond);
  if (!m_Dialog || std::exchange(m_HandStep, step) == step)
    return false;
  VTransform2D rotation;
  RotateControlOnRing(m_Dialog->Items().Require("RING"), rotation, m_Dialog->Items().Require("SELECTOR"),
                      static_cast<float>(step) * kDegreesPerStep / kDegreesPerRadian);
  return true;
}
