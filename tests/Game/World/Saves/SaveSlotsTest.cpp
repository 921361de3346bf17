/*
 * Tests how games are saved to numbered slot files, listed, and loaded again. The fixture writes a
 * tiny scene into the data folder and loads it, so that there is a running game to save. Tests
 * then go through GetSaves(), or replace and read the files in the user folder directly, and
 * compare the results with the slot list, the bytes on the disc and the text on the screen.
 * LoadGame only prepares a load. The scene itself changes in the next frame, so tests that need
 * the loaded state must run frames first.
 */
#include "Game/Console/Texts/TextTable.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/Saves/SaveSlots.h"
#include "tests/Support/GameTest.h"
#include "tests/Support/ScreenTexts.h"

#include <csignal>
#include <random>
#include <thread>

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>

using testing::IsEmpty;

namespace
{
class SaveSlotsTest : public GameTest
{
protected:
  SaveSlotsTest()
  {
    // Both files must exist before Load, because the scene is read from them.
    m_Data.Write("House/Night.xml", "<Scene version='1'><Zone name='hall' min='0/0/0' max='9/9/9'/></Scene>");
    m_Data.Write("House/hall.zone", "<ZoneObjects version='1'/>");
    Load("House/Night");
  }
  void Load(const char* scene)
  {
    // The name is only a request, which the following frames carry out.
    GetApp().m_NextScene = scene;
    RunFrames();
  }

  static std::string GetName(int slot)
  {
    return "Sabrel Media/Vael/savegames/slot_" + std::to_string(slot) + ".vaelsave";
  }
  void WriteSlot(int slot, const std::string& content) const { m_User.Write(GetName(slot), content); }
  std::string ReadSlot(int slot) const { return m_User.Read(GetName(slot)); }
  // Clearing first makes sure that every entry comes from the files, and none is left over from an
  // earlier save or load.
  void Rescan()
  {
    GetSaves().GetSaveSlots().clear();
    GetSaves().ScanSaveSlots();
  }
  bool Says(const char* textId) const
  {
    // An empty text counts as not said, so that a blank entry can't match by accident.
    const VString text = GetGameGlobals()->GetTexts().GetText(textId);
    return !text.IsEmpty() && GetTextsOnScreen().Contains(text);
  }
};
}

// A damaged file must be listed with the reason, and must not change the running game.
TEST_F(SaveSlotsTest, ExplainsFilesThatCannotBeLoaded)
{
  // Slot 3 supplies the bytes for the damaged copies in slot 4. It stays intact itself and is
  // loaded again at the end.
  ASSERT_TRUE(GetSaves().SaveToSlot(3, "good"));
  const std::string good = ReadSlot(3);
  // Flips one bit, so the byte differs from the original whatever it was, and the length stays the
  // same.
  const auto change = [&](size_t position) {
    std::string content = good;
    content[position] = static_cast<char>(content[position] ^ 0x40);
    return content;
  };
  // The version number starts at this byte. Flipping 0x40 makes it larger, which must give Newer,
  // and replacing the byte with 1 must give Older.
  constexpr size_t kVersion = 8;
  // The first byte behind the fixed header. Damage here is already found when the slots are
  // listed.
  constexpr size_t kHeader = 20;
  const struct
  {
    std::string content;
    // The state after a scan alone. A scan notices a wrong length, but not a changed byte near the
    // end of the file.
    SaveSlotState listed;
    // The state after an attempt to load, which checks the whole content. The two differ only in
    // the last case, which goes from Loadable to Corrupt.
    SaveSlotState loaded;
    const char* textId;
  } cases[] = {
      {"", SaveSlotState::Corrupt, SaveSlotState::Corrupt, "ui_loadsave_corrupt_text"},
      {"A letter to Ilan, longer than a header.", SaveSlotState::Corrupt, SaveSlotState::Corrupt,
       "ui_loadsave_corrupt_text"},
      {change(kVersion), SaveSlotState::Newer, SaveSlotState::Newer, "ui_loadsave_unknown_error_text"},
      {good.substr(0, kVersion) + '\1' + good.substr(kVersion + 1), SaveSlotState::Older, SaveSlotState::Older,
       "ui_loadsave_unknown_error_text"},
      {change(kHeader), SaveSlotState::Corrupt, SaveSlotState::Corrupt, "ui_loadsave_corrupt_text"},
      {good.substr(0, good.size() - 1), SaveSlotState::Corrupt, SaveSlotState::Corrupt, "ui_loadsave_corrupt_text"},
      {good + "more", SaveSlotState::Corrupt, SaveSlotState::Corrupt, "ui_loadsave_corrupt_text"},
      {change(good.size() - 9), SaveSlotState::Loadable, SaveSlotState::Corrupt, "ui_loadsave_corrupt_text"},
  };
  for (const auto& test : cases)
  {
    SCOPED_TRACE(&test - cases);
    WriteSlot(4, test.content);
    Rescan();
    EXPECT_EQ(GetSaves().GetSaveSlots().at(4).state, test.listed);
    EXPECT_GT(GetSaves().GetSaveSlots().at(4).fileTime, 0);
    m_Errors.Forget();
    EXPECT_FALSE(GetSaves().LoadGame(4));
    EXPECT_TRUE(Says(test.textId));
    // The failed attempt must also correct the list, so that the slot is no longer offered as
    // loadable.
    EXPECT_EQ(GetSaves().GetSaveSlots().at(4).state, test.loaded);
    EXPECT_EQ(ReadSlot(4), test.content) << "never deleted or changed";
  }
  EXPECT_FALSE(GetSaves().LoadGame(5)) << "there is none";
  EXPECT_TRUE(Says("ui_xbox_game_load_no_device_text"));

  // Slot 5 is saved for user 7 and must be refused for user 8. Slot 3 was saved before this id was
  // set, so it belongs to nobody and loads for user 7.
  g_SaveUserId = 7;
  ASSERT_TRUE(GetSaves().SaveToSlot(5));
  EXPECT_TRUE(GetSaves().LoadGame(3)) << "nobody's";
  g_SaveUserId = 8;
  EXPECT_FALSE(GetSaves().LoadGame(5));
  EXPECT_TRUE(Says("ui_xbox_game_load_foreign_text"));
}

// The scene of a save can be missing at two moments: when LoadGame is called, which refuses and
// keeps the running scene, or in the frame after it, when the old scene can no longer be kept.
TEST_F(SaveSlotsTest, LevelsMayBeGone)
{
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  std::filesystem::rename(m_Data.GetPath("House/Night.xml"), m_Data.GetPath("House/Day.xml"));
  EXPECT_FALSE(GetSaves().LoadGame(3));
  EXPECT_TRUE(Says("ui_xbox_game_load_dlc_removed_text"));
  EXPECT_TRUE(GetApp().IsSceneLoaded());

  std::filesystem::rename(m_Data.GetPath("House/Day.xml"), m_Data.GetPath("House/Night.xml"));
  SaveFileHeader header;
  header.scene = "House/Night";
  // The two names differ on purpose: House/Night exists again, while this one stands for no scene
  // in the data folder.
  header.info.sceneName = "level_of_another_campaign";
  ASSERT_TRUE(WriteSaveFile(GetSaveFileName(4).AsChar(), header, {}));
  EXPECT_FALSE(GetSaves().LoadGame(4));

  // Even if there is such a scene, the name is refused, because it would insert a command into the console.
  m_Data.Write("House\"; quit/Night.xml", "<Scene version='1'/>");
  // Both names agree and the file exists, so neither a missing scene nor a mismatch can be the
  // reason for the refusal.
  header.scene = header.info.sceneName = "House\"; quit/Night";
  ASSERT_TRUE(WriteSaveFile(GetSaveFileName(4).AsChar(), header, {}));
  EXPECT_FALSE(GetSaves().LoadGame(4));

  // Returns true although nothing is loaded yet, which leaves a gap in which the scene can vanish.
  EXPECT_TRUE(GetSaves().LoadGame(3));
  std::filesystem::remove(m_Data.GetPath("House/Night.xml"));  // removes the scene just before loading
  RunFrames();
  EXPECT_TRUE(Says("ui_loadsave_unknown_error"));
  EXPECT_FALSE(GetApp().IsSceneLoaded());
}

// Puts entries straight into the list, without files, so that times and states can be chosen
// freely.
TEST_F(SaveSlotsTest, FindsTheSlotToGoOnFrom)
{
  VaelGame& game = GetGame();
  EXPECT_EQ(game.GetSaves().GetLastUsedSaveSlot(true), -1);
  // Slots 0 to 2 are counted even if nothing is saved. With slot 6 in use, the count below becomes
  // 7.
  EXPECT_EQ(game.GetSaves().GetSaveSlotCount(), 3);
  EXPECT_EQ(game.GetSaves().GetAutoSaveSlot(), 1);
  const auto add = [&](int slot, int64_t time, SaveSlotState state = SaveSlotState::Loadable) {
    SaveSlotInfo& info = game.GetSaves().GetSaveSlots()[slot];
    info.fileTime = time;
    info.state = state;
  };
  // Automatic saves alternate between slots 1 and 2. A free one is taken first, then the older
  // one: with times 200 and 100, that is slot 2.
  add(1, 200);
  EXPECT_EQ(game.GetSaves().GetAutoSaveSlot(), 2);
  add(2, 100);
  EXPECT_EQ(game.GetSaves().GetAutoSaveSlot(), 2);
  // The newest entry, but damaged, so the last used slot must be 1 with time 200 and not 6.
  add(6, 300, SaveSlotState::Corrupt);
  EXPECT_EQ(game.GetSaves().GetSaveSlotCount(), 7) << "up to the last one, whatever was deleted before it";
  EXPECT_EQ(game.GetSaves().GetLastUsedSaveSlot(false), 1);
  // Differs from the -1 of an empty list: there are saves now, but none is remembered in the
  // settings. Once slot 2 is remembered, it wins although slot 1 is newer.
  EXPECT_EQ(game.GetSaves().GetLastUsedSaveSlot(true), -2);
  GetGameGlobals()->GetSettings().SetInt("Misc.LastUsedGameSlot", 2);
  EXPECT_EQ(game.GetSaves().GetLastUsedSaveSlot(true), 2);
}

TEST_F(SaveSlotsTest, GivesNewSavesTheFirstFreeSlot)
{
  // The file is on the disc but not in the list. New saves must look at the disc too, so they get
  // slots 3 and 5.
  WriteSlot(4, "not listed yet");
  ASSERT_TRUE(GetSaves().SaveToSlot(-1, "first"));
  ASSERT_TRUE(GetSaves().SaveToSlot(-1, "second"));
  EXPECT_EQ(ReadSlot(4), "not listed yet");
  // The leading zero makes this a different name from slot_7, so the scan must ignore it and find
  // just slots 3, 4 and 5.
  m_User.Write("Sabrel Media/Vael/savegames/slot_07.vaelsave", "no slot");
  Rescan();
  EXPECT_EQ(GetSaves().GetSaveSlots().size(), 3u);
  EXPECT_EQ(GetSaves().GetSaveSlots().at(5).name, "second");
  EXPECT_EQ(GetSaves().GetSaveSlots().at(5).sceneName, "House/Night");

  EXPECT_TRUE(GetSaves().DeleteSaveSlot(3));
  EXPECT_FALSE(m_User.Exists(GetName(3)));
  EXPECT_FALSE(GetSaves().GetSaveSlots().contains(3));
}

// A file that can't be loaded is moved aside under the next free .kept number before its slot is
// overwritten. Good saves are replaced without a copy, so two foreign files leave exactly two kept
// ones.
TEST_F(SaveSlotsTest, KeepsWhatItCannotLoad)
{
  for (const char* content : {"somebody's diary", "another one"})
  {
    WriteSlot(1, content);
    EXPECT_TRUE(GetSaves().SaveToSlot(1));
    EXPECT_TRUE(GetSaves().LoadGame(1));
    EXPECT_TRUE(GetSaves().SaveToSlot(1)) << "over the good one";
  }
  EXPECT_EQ(m_User.Read(GetName(1) + ".kept1"), "somebody's diary");
  EXPECT_EQ(m_User.Read(GetName(1) + ".kept2"), "another one");
  EXPECT_FALSE(m_User.Exists(GetName(1) + ".kept3"));
}

// Simulates a full disc, or a folder without write permission.
TEST_F(SaveSlotsTest, KeepsTheOldSaveWhenTheNewOneCannotBeWritten)
{
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  WriteSlot(4, "damaged");
  const std::string old = ReadSlot(3);
  // By default this signal ends the process when a file grows beyond the limit. Ignored, the write
  // fails with an error instead, as on a full disc.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // Lowers only the soft limit to 100 bytes. The hard limit stays, because a process without
  // privileges couldn't raise it again afterwards.
  const rlimit small{100, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  // Slot 3 holds a good save and slot 4 a damaged one. Neither may be lost when its replacement
  // fails.
  for (const int slot : {3, 4})
  {
    m_Errors.Forget();
    EXPECT_FALSE(GetSaves().SaveToSlot(slot));
    EXPECT_TRUE(Says("ui_loadsave_reason_disc"));
    EXPECT_FALSE(m_User.Exists(GetName(slot) + ".tmp"));
  }
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_EQ(ReadSlot(3), old);
  EXPECT_EQ(ReadSlot(4), "damaged");
  EXPECT_TRUE(GetSaves().SaveToSlot(3));

  std::filesystem::remove_all(m_User.GetPath("Sabrel Media/Vael/savegames"));
  // With a file of that name, the folder for the saves can't be created.
  m_User.Write("Sabrel Media/Vael/savegames", "a file in the way");
  EXPECT_FALSE(GetSaves().SaveToSlot(3));
}

TEST_F(SaveSlotsTest, QuickSavesMayBeLimited)
{
  // Holds the key for one frame and releases it for another, so that the next call counts as a new
  // press.
  const auto press = [this](const char* key) {
    VInput::InjectControl(GetControlCode(key), 1.0f);
    RunFrames();
    VInput::InjectControl(GetControlCode(key), 0.0f);
    RunFrames();
  };
  ConditionFlags& flags = *ConditionManager::GetSceneConditionManager();
  // There is no quick save yet, so this must do nothing and report no error.
  press("CT_KB_F9");
  EXPECT_THAT(m_Errors.GetTexts(), IsEmpty());
  GetSaves().m_SaveLimit = 1;
  flags.SetFlag("first");
  press("CT_KB_F5");
  EXPECT_EQ(GetGameGlobals()->m_SavesThisLevel, 1);
  // Set after the only permitted save, so it must be gone after loading, while the first flag
  // comes back.
  flags.SetFlag("second");
  press("CT_KB_F5");
  EXPECT_TRUE(Says("ui_menu_save_noleft"));
  EXPECT_EQ(GetGameGlobals()->m_SavesThisLevel, 1);

  press("CT_KB_F9");
  EXPECT_TRUE(ConditionManager::GetSceneConditionManager()->IsFlagSet("first"));
  EXPECT_FALSE(ConditionManager::GetSceneConditionManager()->IsFlagSet("second"));
  EXPECT_EQ(GetGameGlobals()->m_SavesThisLevel, 1) << "loading doesn't give it back";

  // Lifts the limit, so that only the challenge mode and then the block can prevent a save.
  GetSaves().m_SaveLimit = -1;
  GetGame().m_ChallengeMode = true;
  const std::string before = ReadSlot(0);
  press("CT_KB_F5");
  GetGame().m_ChallengeMode = false;
  GetGame().PushBlock(BlockKind::Input);
  // A press during a block isn't lost: it waits and is carried out in the first frame after
  // PopBlock.
  press("CT_KB_F5");
  EXPECT_EQ(ReadSlot(0), before);
  GetGame().PopBlock(BlockKind::Input);
  RunFrames();
  EXPECT_NE(ReadSlot(0), before) << "the game is saved as soon as the player is free";
}

TEST_F(SaveSlotsTest, AutomaticSavesWaitUntilThePlayerIsFree)
{
  GetSaves().RequestAutoSave(2);
  GetGame().PushBlock(BlockKind::Borders);
  RunFrames();
  EXPECT_FALSE(m_User.Exists(GetName(2)));
  GetGame().PopBlock(BlockKind::Borders);
  RunFrames();
  EXPECT_TRUE(m_User.Exists(GetName(2)));
  // If the request were still pending, the next frame would write the file again.
  std::filesystem::remove(m_User.GetPath(GetName(2)));
  RunFrames();
  EXPECT_FALSE(m_User.Exists(GetName(2))) << "once";
}

// Kills a process that only saves, at any moment. The game must always be able to continue from the files on the disc.
TEST_F(SaveSlotsTest, SurvivesAKillAtAnyMoment)
{
  ASSERT_TRUE(GetSaves().SaveToSlot(3));
  std::mt19937 random(1);  // NOLINT: the moments are the same in every run
  std::uniform_real_distribution<double> share(0.0, 1.0);
  std::chrono::duration<double> span(0.01);  // adapts to the duration of a save, even on a busy machine
  int newSaves = 0;
  for (int i = 0; i < 100; ++i)
  {
    RunFrames();
    // Play time moves on in each round and the child inherits this value, so a save that contains
    // it must come from this child.
    const float playTime = GetGame().GetPlayTime();
    // The child never leaves the loop below, so it runs none of the checks. It saves over the same
    // slot until it is killed.
    const pid_t child = fork();
    while (child == 0)
      GetSaves().SaveToSlot(3);
    std::this_thread::sleep_for(span * share(random));
    kill(child, SIGKILL);
    // Waits until the child is really gone, so that nothing writes to the file while it is read.
    waitpid(child, nullptr, 0);

    SaveFileHeader header;
    std::vector<uint8_t> payload;
    ASSERT_EQ(ReadSaveFile(GetSaveFileName(3).AsChar(), header, &payload), SaveSlotState::Loadable);
    const bool isNew = header.info.playTime == playTime;
    newSaves += isNew;
    // Aims at a mix of both outcomes: a finished save shortens the span, for example from 0.01 to
    // 0.008 seconds, and an old one lengthens it again to 0.01. One second is the upper limit.
    span = std::min(span * (isNew ? 0.8 : 1.25), std::chrono::duration<double>(1.0));
  }
  EXPECT_GT(newSaves, 0) << "no process has come so far";
  EXPECT_LT(newSaves, 100) << "none was killed before its first save";
}
