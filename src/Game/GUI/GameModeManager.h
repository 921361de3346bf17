#pragma once

#include "Game/GUI/GameMode.h"

#include <array>

class MainMenuMode;
class PdaMode;
class SkillMenuMode;
class SkillRingMode;
class VideoMode;

// Fixed indices of the modes in the manager's table.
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

// Owns all game modes and switches between them. VaelApp owns the manager. Main thread only.
class GameModeManager
{
public:
  GameModeManager();   // creates the modes, but doesn't enter one
  ~GameModeManager();  // doesn't call OnLeave, so switch to the quit mode before
  GameModeManager(const GameModeManager&) = delete;
  GameModeManager& operator=(const GameModeManager&) = delete;

  // Switching. This is allowed at any time in a frame, even from functions of the current mode. Switching to the
  // current mode does nothing.
  void SwitchMode(GameMode* mode);  // null leaves the current mode without entering another one
  void SwitchMode(GameModeIndex index) { SwitchMode(GetMode(index)); }
  void Update();

  // Lookups
  GameMode* GetCurrentMode() const { return m_CurrentMode; }  // null before the first switch
  GameMode* GetMode(int index) const;                         // null if there is no mode with this index
  template <typename Mode>
  Mode* FindMode() const  // returns the first mode of this class; null if there is none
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
SkillMenuMode* FindSkillMenuMode();     // null if there is no manager

// Returns the current mode if it is of this class, otherwise null. Also works without a manager.
template <typename Mode = GameMode>
Mode* GetCurrentGameMode()
{
  const GameModeManager* manager = GetGameModeManager();
  return manager ? VCast<Mode>(manager->GetCurrentMode()) : nullptr;
}
