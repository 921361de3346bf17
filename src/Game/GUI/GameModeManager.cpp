/*
 * Creates the game modes, keeps them in a table by GameModeIndex and passes control from one to
 * the next. SwitchMode works in a fixed order: the old mode leaves while it is still current, then
 * sound, crash comment, game speed and input are adjusted, and the new mode enters last. Update
 * runs the mode that is current at that moment. The lookups read the same table by index or by
 * class, and the free functions reach the manager through a global pointer.
 */
#include "Game/GUI/GameModeManager.h"

#include "Engine/Base/Sync.h"
#include "Engine/Media/Sound/SoundManager.h"
#include "Game/App/Platform/CrashReport.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/GUI/Modes/BenchmarkMode.h"
#include "Game/GUI/Modes/ChallengeModes.h"
#include "Game/GUI/Modes/GameOverMode.h"
#include "Game/GUI/Modes/InGameMenuMode.h"
#include "Game/GUI/Modes/MainMenuMode.h"
#include "Game/GUI/Modes/PdaMode.h"
#include "Game/GUI/Modes/PlayGameMode.h"
#include "Game/GUI/Modes/PreTitleMode.h"
#include "Game/GUI/Modes/QuitGameMode.h"
#include "Game/GUI/Modes/SkillMenuMode.h"
#include "Game/GUI/Modes/SkillRingMode.h"
#include "Game/GUI/Modes/TutorialMessageMode.h"
#include "Game/GUI/Modes/VideoMode.h"
#include "Game/World/VaelGame.h"

static GameModeManager* g_GameModeManager = nullptr;

GameModeManager* GetGameModeManager()
{
  return g_GameModeManager;
}

GameModeManager::GameModeManager()
{
  // Set before the modes are created, so that their constructors can already find the manager.
  g_GameModeManager = this;
  m_Modes[kGameMode_Play] = new PlayGameMode;
  m_Modes[kGameMode_Quit] = new QuitGameMode;
  m_Modes[kGameMode_Benchmark] = new BenchmarkMode;
  m_Modes[kGameMode_Video] = new VideoMode;
  m_Modes[kGameMode_SkillMenu] = new SkillMenuMode;
  m_Modes[kGameMode_InGameMenu] = new InGameMenuMode;
  m_Modes[kGameMode_TutorialMessage] = new TutorialMessageMode;
  m_Modes[kGameMode_MainMenu] = new MainMenuMode;
  // PreTitleMode takes a reference to the main menu mode, so that mode must be created first.
  m_Modes[kGameMode_PreTitle] = new PreTitleMode(*FindMainMenuMode());
  m_Modes[kGameMode_Pda] = new PdaMode;
  m_Modes[kGameMode_GameOver] = new GameOverMode;
  m_Modes[kGameMode_ChallengeIntro] = new ChallengeIntroMode;
  m_Modes[kGameMode_ChallengeExtro] = new ChallengeExtroMode;
  m_Modes[kGameMode_SkillRing] = new SkillRingMode;
}

GameModeManager::~GameModeManager()
{
  // This is a raw pointer, so it is cleared before the modes are released.
  m_CurrentMode = nullptr;
  for (VSmartPtr<GameMode>& mode : m_Modes)
    mode = nullptr;
  g_GameModeManager = nullptr;
}

// Switching

void GameModeManager::SwitchMode(GameMode* mode)
{
  V_ASSERT_MAIN_THREAD();
  if (mode == m_CurrentMode)
    return;
  if (m_CurrentMode)
    m_CurrentMode->OnLeave(mode);
  // Read after OnLeave but before the switch. Null counts as not running the world, and the sound
  // changes only if the two modes differ.
  const bool ranWorld = m_CurrentMode && m_CurrentMode->RunsWorld();
  if (const bool runsWorld = mode && mode->RunsWorld(); runsWorld != ranWorld)
    VSoundManager::GlobalManager().SetPaused(!runsWorld);
  const bool wasPlaying = m_CurrentMode && m_CurrentMode == m_Modes[kGameMode_Play];
  m_CurrentMode = mode;

  const VaelGame* game = VaelGame::Get();
  SetCrashDumpComment(mode ? mode->GetTypeId()->GetClassName() : nullptr, game ? game->m_SceneName.AsChar() : "");
  if (Avatar* avatar = game ? game->m_Avatar : nullptr; avatar && wasPlaying)
    avatar->ApplyWorldSpeedup();  // ends slow motion, because menus must run at normal speed
  if (VaelInputMap* input = mode ? GetInputMap() : nullptr)
    mode == m_Modes[kGameMode_Play] ? input->ReturnToPlay() : input->BeginScreen(mode->GetSecondsToNotice());
  // This comes last because OnEnter may switch again; no later step can then act for the wrong
  // mode.
  if (mode)
    mode->OnEnter();
}

void GameModeManager::Update()
{
  if (m_CurrentMode)
    m_CurrentMode->Update();
}

// Lookups

GameMode* GameModeManager::GetMode(int index) const
{
  // kGameMode_None is -1 and gives null, so switching to it only leaves the current mode.
  return index >= 0 && index < kGameModeCount ? m_Modes[index].Get() : nullptr;
}

MainMenuMode* GameModeManager::FindMainMenuMode() const
{
  return FindMode<MainMenuMode>();
}

VideoMode* GameModeManager::FindVideoMode() const
{
  return FindMode<VideoMode>();
}

PdaMode* GameModeManager::FindPdaMode() const
{
  return FindMode<PdaMode>();
}

SkillRingMode* GameModeManager::FindSkillRingMode() const
{
  return FindMode<SkillRingMode>();
}

SkillMenuMode* FindSkillMenuMode()
{
  return g_GameModeManager ? g_GameModeManager->FindMode<SkillMenuMode>() : nullptr;
}

GameMode* GameModeManager::FindModeOfType(const VType& type) const
{
  // Goes by index, so the lowest match wins. Entries are null while the constructor is still
  // filling the table.
  for (GameMode* mode : m_Modes)
    if (mode && mode->IsOfType(type))
      return mode;
  return nullptr;
}
