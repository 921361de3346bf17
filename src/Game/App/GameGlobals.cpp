/*
 * Sets up the process-wide state in its constructor and then answers for flags, difficulty and
 * start-up completion. The steps of the constructor build on each other: the settings give the
 * language, the mounted folders and packs supply the files, and the loaded texts name the voice
 * folder. Names of difficulty flags are recognised first and turned into a setting, while other
 * names live in the flag set. A challenge overrides the setting without changing it.
 */
#include "Game/App/GameGlobals.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"

#include <algorithm>
#include <utility>

namespace
{
GameGlobals* g_GameGlobals = nullptr;

constexpr const char* kDifficultyKey = "Gameplay.difficulty";
constexpr const char* kNormalDifficulty = "normal";
constexpr std::string_view kDifficultyFlag = "skill_difficulty_";

// Returns "easy", "normal" or "hard" if the flag stands for this difficulty, otherwise "".
std::string_view GetDifficultyOfFlag(std::string_view flag)
{
  for (const std::string_view difficulty : {"easy", "normal", "hard"})
  {
    // "Skill_Difficulty_Hard" gives "hard"; "skill_difficulty_hardest" fails on its length for all
    // three and counts as an ordinary flag.
    if (flag.size() == kDifficultyFlag.size() + difficulty.size() &&
        CompareNoCase(flag, VString(kDifficultyFlag) + difficulty) == 0)
      return difficulty;
  }
  return "";
}

// Checks that a language code consists of letters only. It becomes a part of a path, which must not lead to another
// folder.
bool IsLanguageCode(const VString& text)
{
  const auto isCodeLetter = [](char letter) {
    const char lower = VLowerAscii(letter);
    // Digits, '-' and '_' pass as well, so "pt-br" is accepted, while "../x" fails at its first
    // dot.
    return (lower >= 'a' && lower <= 'z') || (letter >= '0' && letter <= '9') || letter == '-' || letter == '_';
  };
  return !text.IsEmpty() && std::ranges::all_of(text.View(), isCodeLetter);
}

VString GetProgramFile(std::string_view name)
{
  return VPathHelper::CombineDirAndFile(Vision::File.GetExecutableDirectory(), name);
}

VString ReadVersion()
{
  std::vector<VString> lines;
  // A failed read and a file without lines both give "unknown".
  return ReadFileLines("version.txt", lines) && !lines.empty() ? lines.front() : "unknown";
}
}

GameGlobals* GetGameGlobals()
{
  return g_GameGlobals;
}

GameGlobals::GameGlobals(std::unique_ptr<Settings> settings)
    : m_Settings(std::move(settings)),
      m_Texts(std::make_unique<TextTable>())
{
  // GetGameGlobals returns this object from here on, while the members below are still being
  // filled.
  g_GameGlobals = this;
  m_Settings->m_OnChanged = [this](const VString& key) {
    if (key == "Debug")
      SetDebugOutputEnabled(m_Settings->GetBool(key));
  };
  // The callback reports later changes; the value already stored is applied here.
  SetDebugOutputEnabled(m_Settings->GetBool("Debug"));

  // Data and texts are mounted before the files in them are read. The voices come last because
  // their language is itself a text.
  MountData();
  MountTexts();
  m_Version = ReadVersion();
  m_Constants.Load();
  m_Texts->Load();
  MountVoices();
}

GameGlobals::~GameGlobals()
{
  g_GameGlobals = nullptr;
}

// Files

void GameGlobals::MountData()
{
  const VString folder = GetProgramFile("Data");
  m_DataDirectory = VFileHelper::ExistsDir(folder.AsChar()) ? folder : Vision::File.GetExecutableDirectory();
  if (Vision::File.AddPack(GetProgramFile("Data.vaelpack").AsChar()))
  {
    // Films are never packed, so their folder is added directly.
    Vision::File.AddDataDirectory(VPathHelper::CombineDirAndFile(m_DataDirectory, "Localization_Common").AsChar());
    return;
  }
  // If there is no Data folder, m_DataDirectory is the program's own folder, which is then added
  // instead.
  if (!Vision::File.AddDataDirectory(folder.AsChar()))
    Vision::File.AddDataDirectory(m_DataDirectory.AsChar());
}

void GameGlobals::MountTexts()
{
  const VString& language = m_Settings->GetString("Misc.Locale");
  const VString name = GetProgramFile("LocaText_" + language);
  // The language is checked before a path with it is opened, and a pack is preferred to a loose
  // folder.
  const bool isMounted = IsLanguageCode(language) && (Vision::File.AddPack((name + ".vaelpack").AsChar()) ||
                                                      Vision::File.AddDataDirectory(name.AsChar()));
  if (!isMounted)
    VisError_cl::Warning("GameGlobals: there are no texts for Misc.Locale \"%s\"", language.AsChar());
}

// Adds the folder of the voices, because spoken lines are opened by their text ID alone.
void GameGlobals::MountVoices()
{
  const VString language = m_Texts->GetText("_audiolocale");
  if (!IsLanguageCode(language))
    return;
  const VString folder = VPathHelper::CombineDirAndFile(m_DataDirectory, "Localization_Common/Voices/" + language);
  Vision::File.AddDataDirectory(folder.AsChar());
}

// Condition flags

bool GameGlobals::IsFlagSet(std::string_view name, bool /*normalise*/) const
{
  const std::string_view difficulty = GetDifficultyOfFlag(name);
  return difficulty.empty() ? m_Flags.Contains(name) : IsDifficultyInForce(difficulty);
}

void GameGlobals::SetFlag(std::string_view name)
{
  const std::string_view difficulty = GetDifficultyOfFlag(name);
  if (!difficulty.empty())
  {
    // During a challenge the request is dropped, and the stored setting survives for later play.
    if (!m_IsChallenge)
      m_Settings->Set(kDifficultyKey, difficulty);
    return;
  }
  if (name.empty())
    return;
  m_Flags.Add(name);
  // Reported even if the flag was set before, whereas ClearFlag reports only flags that it
  // removed.
  OnFlagChanged("Start", ToLowerCopy(name));
}

void GameGlobals::ClearFlag(std::string_view name)
{
  const std::string_view difficulty = GetDifficultyOfFlag(name);
  if (!difficulty.empty())
  {
    // Clearing "hard" while "easy" is in force does nothing; clearing the one in force falls back
    // to "normal".
    if (!m_IsChallenge && IsDifficultyInForce(difficulty))
      m_Settings->Set(kDifficultyKey, kNormalDifficulty);
    return;
  }
  if (m_Flags.Remove(name))
    OnFlagChanged("Delete", ToLowerCopy(name));
}

void GameGlobals::ClearAllFlags()
{
  m_Flags.Clear();
}

VString GameGlobals::GetDisplayName() const
{
  return "_global";
}

// Difficulty

VString GameGlobals::GetDifficultySetting() const
{
  return m_Settings->GetString(kDifficultyKey);
}

bool GameGlobals::IsDifficultyInForce(std::string_view difficulty) const
{
  return (m_IsChallenge ? kNormalDifficulty : m_Settings->GetString(kDifficultyKey).View()) == difficulty;
}

int GameGlobals::RecordLowestDifficulty()
{
  const int difficulty = IsFlagSet("skill_difficulty_easy") ? 0 : IsFlagSet("skill_difficulty_hard") ? 2 : 1;
  // Playing hard, normal and hard again takes m_LevelResult from 2 to 1 and leaves it there,
  // though the last call returns 2.
  m_LevelResult = std::min(m_LevelResult, difficulty);
  return difficulty;
}

// Start-up complete

void GameGlobals::RegisterStartUpComplete(IVisCallbackHandler_cl* handler)
{
  if (!m_IsStartUpComplete)
    return m_StartUpComplete.RegisterCallback(handler);
  // A late handler is called once directly and not added to the list.
  IVisCallbackDataObject_cl data(&m_StartUpComplete);
  handler->OnHandleCallback(&data);
}

void GameGlobals::NotifyStartUpComplete()
{
  // The flag is set before the handlers run, so one that registers another handler gets it called
  // at once. Later calls do nothing.
  if (std::exchange(m_IsStartUpComplete, true))
    return;
  m_StartUpComplete.TriggerCallbacks();
}
