/*
 * Runs the time after the avatar's death: entering slows the world to half speed, changes the
 * color grading and switches the camera to its death mode, and leaving ends the slow motion and
 * the grading. Outside challenges, pages are requested through ReplaceDialog and created by the
 * next Update. In a challenge, a countdown leads to the result screen instead.
 */
#include "Game/GUI/Modes/GameOverMode.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Selection/SelectionManager.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <utility>

V_DEFINE_ABSTRACT_CLASS(GameOverMode, GameMode, GameModule);

GameOverMode::GameOverMode() = default;
GameOverMode::~GameOverMode() = default;

// A scale of 1 also switches the slow motion off, so the same function starts and ends it.
static void SetSlowMotion(float scale)
{
  Vision::GetTimer()->SetSlowMotionScale(scale);
  Vision::GetTimer()->SetSlowMotion(scale != 1.0f);
}

void GameOverMode::OnEnter()
{
  constexpr float kTimeScale = 0.5f;
  constexpr float kSecondsToResult = 3.0f;
  constexpr float kGradingTime = 5.0f;  // seconds
  VaelGame& game = *VaelGame::Get();
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetGradingTexture("Textures/cg_vampirevision.dds", kGradingTime);
  if (!game.m_ChallengeMode)
    ReplaceDialog(kDialog_Dead);
  game.GetSelectionManager().Reset();
  SetSlowMotion(kTimeScale);
  m_SecondsToResult = kSecondsToResult;
  game.GetCameraManager().SwitchModeWithTarget(game.m_Avatar, kCameraMode_Death);
}

void GameOverMode::ReplaceDialog(const char* fileName, const char* focusName)
{
  // There is room for one request, so a later call before the next update replaces an earlier one.
  m_NextDialogFile = fileName;
  m_FocusName = focusName;
  if (m_Dialog)
    m_Dialog->FadeOutAndDelete();
}

void GameOverMode::Update()
{
  VaelGame::Get()->Update();
  if (VaelGame::Get()->m_ChallengeMode)
    UpdateChallenge();
  if (m_NextDialogFile.IsEmpty())
    return;
  // Taking the name out clears the request, so it is handled once, and the fallback below can make
  // a new one.
  const VString fileName = std::exchange(m_NextDialogFile, VString());
  if (const VSmartPtr<IVGUIContext> context = GetMainGUIContext())
  {
    ShowBackground(*context, fileName != kDialog_Dead);
    m_Dialog = ShowMenuDialog(*context, fileName.AsChar());
  }
  m_FocusName = "";
  // If a page is damaged, return to the first one, so that the player can continue.
  if (!m_Dialog && fileName != kDialog_Dead)
    m_NextDialogFile = kDialog_Dead;
}

void GameOverMode::ShowBackground(IVGUIContext& context, bool isShown)
{
  // If the background is already open, the second branch gets null and nothing changes.
  if (isShown && !m_Background)
    m_Background = context.ShowDialog(kDialog_Background);
  else if (const VSmartPtr<VDialog> background = isShown ? nullptr : std::exchange(m_Background, nullptr))
    background->FadeOutAndDelete();
}

void GameOverMode::UpdateChallenge()
{
  m_SecondsToResult -= GetGameGlobals()->GetGameTimer().GetTimeDifference();
  if (!(m_SecondsToResult > 0.0f))
    GetGameModeManager()->SwitchMode(kGameMode_ChallengeExtro);
}

void GameOverMode::OnLeave(GameMode* /*next*/)
{
  // The slow motion belongs to the global timer and would otherwise go on in the next mode.
  SetSlowMotion(1.0f);
  CloseAndRelease(m_Dialog);
  CloseAndRelease(m_Background);
  m_NextDialogFile = "";
  m_FocusName = "";
  if (ZoneSceneManager* zones = ZoneSceneManager::Get())
    zones->SetGradingTexture(nullptr, 0.0f);
}
