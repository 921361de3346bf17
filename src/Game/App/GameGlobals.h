#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/VString.h"
#include "Game/App/ConditionFlags.h"
#include "Game/App/GameConstants.h"

#include <memory>

class Settings;
class TextTable;

// What the whole process shares: settings, texts, constants, the global condition flags. Made once at start-up, never
// destroyed.
class GameGlobals : public ConditionFlags
{
public:
  explicit GameGlobals(std::unique_ptr<Settings> settings);
  ~GameGlobals() override;  // tests only

  Settings& GetSettings() const { return *m_Settings; }
  const TextTable& GetTexts() const { return *m_Texts; }
  const GameConstants& GetConstants() const { return m_Constants; }
  const VString& GetVersion() const { return m_Version; }       // from "version.txt"
  VString GetDataDirectory() const { return m_DataDirectory; }  // a real folder, for readers outside the file layer

  // Global condition flags. "skill_difficulty_easy", "_normal" and "_hard" stand for the setting "Gameplay.difficulty".
  bool IsFlagSet(std::string_view name, bool normalise = true) const override;
  void SetFlag(std::string_view name) override;
  void ClearFlag(std::string_view name) override;
  void ClearAllFlags() override;  // the difficulty stays
  VString GetDisplayName() const override;
  FlagSet& GetFlags() { return m_Flags; }  // without the difficulty, as saved games keep them

  VString GetDifficultySetting() const;
  int RecordLowestDifficulty();  // gives the present one: 0 easy, 1 normal, 2 hard; lowers m_LevelResult to it

  IVTimer& GetGameTimer() { return m_GameTimer; }  // runs in every mode and is never slowed

  // Start-up complete: told once; a handler that comes later is called at once.
  void RegisterStartUpComplete(IVisCallbackHandler_cl* handler);
  void NotifyStartUpComplete();

  float m_LevelTime = 0.0f;  // seconds of play in the level, penalties included; saved
  int m_LevelResult = 2;     // lowest difficulty played in the level; saved
  int m_SavesThisLevel = 0;
  bool m_IsChallenge = false;  // the difficulty flags then answer as "normal" and can't be changed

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

GameGlobals* GetGameGlobals();  // null before start-up step 10
