/*
 * Runs normal play: it passes the input to the game, updates the world and the HUD, and then
 * advances two screen effects, the letterbox and the flash. The letterbox goes through the states
 * hidden, sliding in, shown and sliding out. The flash saves the exposure of the tone mappers and
 * restores it at its end. Both effects keep their progress when the mode is left; only the masks
 * of the bars are released, and OnEnter creates them again.
 */
#include "Game/GUI/Modes/PlayGameMode.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/RenderContext.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/AchievementTracker.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/FreeCamera.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Entities/Cover/CoverFinder.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/Hud/AwarenessRadar.h"
#include "Game/GUI/Hud/GUIIngame.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/Rendering/RenderSetup.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>
#include <numbers>
#include <utility>

V_DEFINE_ABSTRACT_CLASS(PlayGameMode, GameMode, GameModule);

PlayGameMode::PlayGameMode()
{
  GetVaelApp()->m_OnGuiChanged.RegisterCallback(this);
  GetVaelApp()->m_OnSceneUnload.RegisterCallback(this);
}

PlayGameMode::~PlayGameMode() = default;

// Game mode

void PlayGameMode::ProcessInput()
{
  VaelGame::Get()->ProcessPlayInput();
}

void PlayGameMode::Update()
{
  const float seconds = Vision::GetTimer()->GetTimeDifference();
  DrawZoneInformation();
  // The world comes first, so that the HUD is updated with the state of this frame.
  VaelGame::Get()->Update();
  GetGUIIngame()->Update();
  UpdateLetterbox(seconds);
  UpdateFlashEffect(seconds);
}

void PlayGameMode::ParallelRenderThink()
{
  VaelGame::Get()->GetCoverFinder().Update();
  VaelGame::Get()->GetSelectionManager().UpdateCandidates();
}

static void CountStereoPlay()
{
  constexpr int kStereoPlayStatistic = 28;
  if (GetVaelApp()->GetRenderSetup().m_DisplayModeNumber != 0)
    GetAchievementTracker().IncrementStat(kStereoPlayStatistic);
}

static void ShowPlayInterface()
{
  const bool isVisible = !VaelGame::Get()->IsBlocked(BlockKind::Gui);
  GetGUIIngame()->SetVisible(isVisible);
  GetGUIIngame()->m_Conversation.SetBehindMenu(false);
  GetAwarenessRadar()->m_IsEnabled = isVisible;
}

void PlayGameMode::OnEnter()
{
  GetVaelApp()->SetPlayGuiFlag(true);
  CountStereoPlay();
  ShowPlayInterface();
  ApplyFreeCameraFieldOfView();  // the setting may have been changed in the options
  CreateLetterboxBars();
  if (Avatar* avatar = VaelGame::Get()->m_Avatar)
  {
    avatar->ApplyWorldSpeedup();
    avatar->ReleaseControls();
  }
  m_MouseHold.Set(m_IsMouseHoldWanted);
}

void PlayGameMode::OnLeave(GameMode* next)
{
  GetVaelApp()->SetPlayGuiFlag(false);
  // Only on the way to the skill ring do the blood points stay on the screen. The next mode may be
  // null.
  const bool keepsBloodPoints = next && next == GetGameModeManager()->GetMode(kGameMode_SkillRing);
  GetGUIIngame()->SetVisible(false, keepsBloodPoints);
  GetGUIIngame()->m_Notices.HideEventText();
  GetGUIIngame()->m_Conversation.SetBehindMenu(!next || !next->RunsWorld());
  GetAwarenessRadar()->m_IsEnabled = false;
  VaelGame::Get()->GetSelectionManager().ClearHighlight();  // its prompt would shine through the menus
  // The state and the position of the letterbox are kept, so the bars come back where they were.
  m_TopBar = nullptr;
  m_BottomBar = nullptr;
  GetInputMap()->StopForceFeedback();
  m_MouseHold.Set(false);
}

void PlayGameMode::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // Both events arrive here, and only the sender tells them apart.
  if (data->m_pSender == &GetVaelApp()->m_OnSceneUnload)
    OnSceneUnload();
  else if (GetCurrentGameMode() == this)  // the bars must not be visible behind a menu
    CreateLetterboxBars();
}

void PlayGameMode::OnSceneUnload()
{
  // With the whole duration added, the elapsed time reaches the end from any point. If no flash is
  // running, the call does nothing.
  UpdateFlashEffect(m_FlashDuration);  // ends a flash, which would restore the old scene's exposure in the next one
  SetMouseHoldWanted(true);
}

// Mouse

void PlayGameMode::SetMouseHoldWanted(bool isWanted)
{
  // The wish is remembered while another mode is current. OnLeave releases the mouse without
  // changing the wish, and OnEnter applies it again.
  m_IsMouseHoldWanted = isWanted;
  m_MouseHold.Set(isWanted && GetCurrentGameMode() == this);
}

// Letterbox

static hkvVec2 GetLetterboxScreenSize()
{
  return {static_cast<float>(GetVaelApp()->GetScreenWidth()), static_cast<float>(GetVaelApp()->GetScreenHeight())};
}

// Returns the height of one bar. The bars reduce the screen to 16:9, and then cover another 75 of 1080 lines each.
static float ComputeLetterboxBarHeight()
{
  const hkvVec2 screen = GetLetterboxScreenSize();
  // At 1920 x 1080 the excess is 0 and a bar is 75 high. At 1920 x 1200 the excess is 60 on each
  // side, so a bar is 60 + 75 = 135 high. Screens wider than 16:9 have no excess.
  const float excess = std::max(0.0f, (screen.y - screen.x * 9.0f / 16.0f) / 2.0f);
  return excess + (screen.y - 2.0f * excess) * 75.0f / 1080.0f;
}

// The caller must keep the new mask in a smart pointer, which then owns it.
static VisScreenMask_cl* CreateLetterboxBar()
{
  constexpr int kAlphaBlended = 4;
  auto* bar = new VisScreenMask_cl("255,255,255,255.col");
  constexpr unsigned int kAboveFadesAndVisions = 1;
  bar->SetRenderOrder(kAboveFadesAndVisions);
  bar->SetZVal(0.0f);
  bar->SetTransparency(kAlphaBlended);
  bar->SetColor({0, 0, 0, 255});
  return bar;
}

void PlayGameMode::ShowLetterbox()
{
  // Bars that are sliding out are not excluded: they turn around and slide in again from their
  // current position.
  if (m_LetterboxState == LetterboxState::SlidingIn || m_LetterboxState == LetterboxState::Shown)
    return;
  m_BarHeight = ComputeLetterboxBarHeight();
  m_LetterboxState = LetterboxState::SlidingIn;
  // Both start with the current value, so that WidenView can later recognize a request from
  // elsewhere.
  m_FovBeforeLetterbox = m_FovOfLetterbox = GetVaelApp()->GetRequestedFieldOfView().x;
  GetGUIIngame()->m_Notices.SetHudOffset(m_BarHeight);
}

void PlayGameMode::HideLetterbox()
{
  if (m_LetterboxState != LetterboxState::Hidden)
    m_LetterboxState = LetterboxState::SlidingOut;
}

void PlayGameMode::CreateLetterboxBars()
{
  // Without a window there are no masks, and PlaceLetterboxBars then does nothing.
  if (!VVideoDevice::HasWindow())
    return;
  m_TopBar = CreateLetterboxBar();
  m_BottomBar = CreateLetterboxBar();
  if (m_LetterboxState != LetterboxState::Hidden)  // the screen size may have changed
  {
    m_BarHeight = ComputeLetterboxBarHeight();
    GetGUIIngame()->m_Notices.SetHudOffset(m_BarHeight);
  }
  PlaceLetterboxBars();
}

// Blends to the field of view for which cutscenes are made, until a cutscene requests another one.
void PlayGameMode::WidenView()
{
  constexpr float kCinematicFov = 90.0f;
  // A value other than the last one set here means that something else has requested a field of
  // view, which must not be overwritten. Otherwise, a view of 70 degrees becomes 80 when the bars
  // are half in, and 90 at the end.
  if (GetVaelApp()->GetRequestedFieldOfView().x != m_FovOfLetterbox)
    return;
  m_FovOfLetterbox = std::lerp(m_FovBeforeLetterbox, kCinematicFov, m_BarFraction);
  GetVaelApp()->RequestFieldOfView(m_FovOfLetterbox);
}

void PlayGameMode::UpdateLetterbox(float seconds)
{
  constexpr float kSlideSeconds = 1.5f;
  if (m_LetterboxState == LetterboxState::SlidingIn)
  {
    // The limit makes the fraction exactly 1, so the comparison below is reliable. A frame of 0.03
    // seconds moves the bars by 0.02 of their way.
    m_BarFraction = std::min(m_BarFraction + seconds / kSlideSeconds, 1.0f);
    if (m_BarFraction == 1.0f)
      m_LetterboxState = LetterboxState::Shown;
    WidenView();
  }
  else if (m_LetterboxState == LetterboxState::SlidingOut)
  {
    // The field of view is not blended back here. The notices keep their offset until the bars are
    // gone.
    m_BarFraction = std::max(m_BarFraction - seconds / kSlideSeconds, 0.0f);
    if (m_BarFraction == 0.0f)
    {
      m_LetterboxState = LetterboxState::Hidden;
      GetGUIIngame()->m_Notices.SetHudOffset(0.0f);
    }
  }
  PlaceLetterboxBars();
}

void PlayGameMode::PlaceLetterboxBars()
{
  if (!m_TopBar || !m_BottomBar)
    return;
  const hkvVec2 screen = GetLetterboxScreenSize();
  for (VisScreenMask_cl* bar : {m_TopBar.Get(), m_BottomBar.Get()})
  {
    bar->SetVisible(m_LetterboxState != LetterboxState::Hidden);
    bar->SetTargetSize(screen.x, GetLetterboxHeight());
  }
  // The bottom bar moves up by its own height, so that its lower edge stays at the edge of the
  // screen.
  m_BottomBar->SetPos(0.0f, screen.y - GetLetterboxHeight());
}

// Flash

// Starts a flash. If another one is running, the effect restarts, but the exposure to restore stays that before the
// first flash.
void PlayGameMode::StartFlashEffect(float strength, float seconds)
{
  // A duration of 0 stands for "no flash" and would also be a divisor in the update.
  if (!(seconds > 0.0f))
    return;
  // During a flash, the tone mappers hold changed values, and saving those would make the flash
  // permanent.
  if (m_FlashDuration == 0.0f)
  {
    for (VaelToneMapping* toneMapper : GetToneMappers())
    {
      m_SavedExposure = {toneMapper->GetBloomParameters(), toneMapper->IsOnlyEmissive(),
                         toneMapper->m_HasAutomaticExposure != 0, toneMapper->m_MinimumExposure,
                         toneMapper->m_MaximumExposure};
      toneMapper->m_HasAutomaticExposure = false;
    }
  }
  m_FlashFactor = 2.0f * strength;
  m_FlashDuration = seconds;
  m_FlashElapsed = 0.0f;
}

void PlayGameMode::UpdateFlashEffect(float seconds)
{
  if (m_FlashDuration == 0.0f)
    return;
  m_FlashElapsed += seconds;
  const bool hasEnded = m_FlashElapsed >= m_FlashDuration;
  // The first half has full intensity, and the second half fades along a cosine. In a flash of 2
  // seconds with strength 1, the maximum exposure is divided by 3 up to second 1, by 2 at second
  // 1.5, and by 1 at the end.
  const float fadeOut = std::clamp(2.0f * m_FlashElapsed / m_FlashDuration - 1.0f, 0.0f, 1.0f);
  const float intensity = hasEnded ? 0.0f : (std::cos(fadeOut * std::numbers::pi_v<float>) + 1.0f) / 2.0f;

  const SavedExposure& saved = m_SavedExposure;
  for (VaelToneMapping* toneMapper : GetToneMappers())
  {
    toneMapper->SetExposure(saved.minimum, saved.maximum / (m_FlashFactor * intensity + 1.0f));
    // Both switches stay off during the flash and get their saved values back in its last update.
    toneMapper->SetParameters(saved.bloomParameters, hasEnded && saved.isOnlyEmissive);
    toneMapper->m_HasAutomaticExposure = hasEnded && saved.isAutomatic;
  }
  // Cleared after the loop, this lets the next flash save the exposure anew.
  if (hasEnded)
    m_FlashDuration = 0.0f;
}
