#pragma once

#include "Game/GUI/GameMode.h"

#include <array>

class MainMenuMode;
class PdaMode;
class SkillMenuMode;
class SkillRingMode;
class VideoMode;

// A mode's fixed place in the manager's table.
enum GameModeIndex
{
  kGameMode_None = -1,
  kGameMode_Play = 0,
  kGameMode_GameOver,
  kGameMode_Quit,
  kGameMode_Benchmark,
  kGameMode_Video,
  kGameMode_SkillMenu,
  kGameMode_InGameMenu,
  kGameMode_SkillRing,
  kGameMode_TutorialMessage,
  kGameMode_PreTitle,
  kGameMode_MainMenu,
  kGameMode_Pda,
  kGameMode_ChallengeIntro,
  kGameMode_ChallengeExtro,
  kGameModeCount
};

// Owns all game modes and switches between them. Owned by the application. Main thread only.
class GameModeManager
{
public:
  GameModeManager();   // creates the modes without entering one
  ~GameModeManager();  // does not call OnLeave: enter the quit mode first
  GameModeManager(const GameModeManager&) = delete;
  GameModeManager& operator=(const GameModeManager&) = delete;

  // Switching. Allowed at any point of a frame, also from the current mode's hooks; switching to the current mode does
  // nothing.
  void SwitchMode(GameMode* mode);  // null leaves the manager without a current mode
  void SwitchMode(GameModeIndex index) { SwitchMode(GetMode(index)); }
  void Update();

  // Lookups
  GameMode* GetCurrentMode() const { return m_CurrentMode; }  // null before the first switch
  GameMode* GetMode(int index) const;                         // null for an index without a mode
  template <typename Mode>
  Mode* FindMode() const  // the first mode of that class, or null
  {
    return static_cast<Mode*>(FindModeOfType(Mode::s_Type));
  }
  MainMenuMode* FindMainMenuMode() const;
  VideoMode* FindVideoMode() const;
  PdaMode* FindPdaMode() const;
  SkillRingMode* FindSkillRingMode() const;

private:
  GameMode* FindModeOfType(const VType& type) const;

  GameMode* m_CurrentMode = nullptr;
  std::array<VSmartPtr<GameMode>, kGameModeCount> m_Modes;
};

GameModeManager* GetGameModeManager();  // null before VaelApp::StartGame and after shutdown
SkillMenuMode* FindSkillMenuMode();     // null without a manager

// The current mode if it is of the given class, else null. Safe without a manager.
template <typename Mode = GameMode>
Mode* GetCurrentGameMode()
{
  const GameModeManager* manager = GetGameModeManager();
  return manager ? VCast<Mode>(manager->GetCurrentMode()) : nullptr;
}
