#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/VString.h"
#include "Game/App/ConditionFlags.h"
#include "Game/App/GameConstants.h"

#include <memory>

class Settings;
class TextTable;

// Process-wide state: settings, texts, constants and the global condition flags. Created at start-up and never
// destroyed.
class GameGlobals : public ConditionFlags
{
public:
  explicit GameGlobals(std::unique_ptr<Settings> settings);
  ~GameGlobals() override;  // only used by tests

  Settings& GetSettings() const { return *m_Settings; }
  const TextTable& GetTexts() const { return *m_Texts; }
  const GameConstants& GetConstants() const { return m_Constants; }
  const VString& GetVersion() const { return m_Version; }  // content of "version.txt"
  // Returns a folder on disk, for code that bypasses the virtual file system.
  VString GetDataDirectory() const { return m_DataDirectory; }

  // Global condition flags. "skill_difficulty_easy", "_normal" and "_hard" map to the setting "Gameplay.difficulty".
  bool IsFlagSet(std::string_view name, bool normalise = true) const override;
  void SetFlag(std::string_view name) override;
  void ClearFlag(std::string_view name) override;
  void ClearAllFlags() override;  // doesn't change the difficulty
  VString GetDisplayName() const override;
  FlagSet& GetFlags() { return m_Flags; }  // doesn't contain the difficulty flags; saved games store these flags

  VString GetDifficultySetting() const;
  // Returns the current difficulty (0 easy, 1 normal, 2 hard) and lowers m_LevelResult to it.
  int RecordLowestDifficulty();

  IVTimer& GetGameTimer() { return m_GameTimer; }  // runs in every mode, and never in slow motion

  // Calls the handler once start-up is complete, or immediately if it already is.
  void RegisterStartUpComplete(IVisCallbackHandler_cl* handler);
  void NotifyStartUpComplete();

  float m_LevelTime = 0.0f;  // seconds of play in the level, including penalties; saved
  int m_LevelResult = 2;     // lowest difficulty played in the level; saved
  int m_SavesThisLevel = 0;
  bool m_IsChallenge = false;  // if set, the difficulty is "normal" and can't be changed

private:
  void MountData();
  void MountTexts();
  void MountVoices();
  bool IsDifficultyInForce(std::string_view difficulty) const;

  std::unique_ptr<Settings> m_Settings;
  std::unique_ptr<TextTable> m_Texts;
  GameConstants m_Constants;
  VString m_Version;
  VString m_DataDirectory;
  FlagSet m_Flags;
  VFrameTimer m_GameTimer;
  VisCallback_cl m_StartUpComplete;
  bool m_IsStartUpComplete = false;
};

GameGlobals* GetGameGlobals();  // null until start-up has loaded the settings
