/*
 * Drives the load and save page with real clicks, keys and pad buttons, then compares the screen
 * with the slot table of SaveGames and with files in the user folder. The tests prepare saves
 * first, partly by editing the table in memory, and open the page afterwards. ListPage turns a
 * page into one string, so a single comparison covers which saves appear and in what order. Names
 * such as "3" in Click are positions on the page, while HasSave takes slot numbers.
 */
#include "tests/Game/GUI/MenuTest.h"

namespace
{
class LoadSaveMenuTest : public MenuTest
{
protected:
  // Makes saved games. The list shows the slot number as minutes played. Higher slots are newer.
  void MakeSaves(std::initializer_list<int> slots)
  {
    // Saving has to come first, because the lines after it edit the entry that it leaves in the
    // table. The invented times make the order independent of the clock: slot 4 gets 1004 and
    // counts as newer than slot 3 with 1003.
    for (const int slot : slots)
    {
      ASSERT_TRUE(GetSaves().SaveToSlot(slot));
      GetSaves().GetSaveSlots()[slot].playTime = 60.0f * static_cast<float>(slot);
      GetSaves().GetSaveSlots()[slot].fileTime = 1000 + slot;
    }
  }
  // Returns the slots of the page's entries. An entry without an intact save is "-".
  static std::string ListPage()
  {
    std::string list;
    for (int entry = 0; entry < 10; ++entry)
    {
      // Reads the minutes from the fourth character on, so "00:07" gives 7. The blank after each
      // entry belongs to the expected strings.
      const VDlgControlBase* time = FindControlOnScreen(FormatString("%i_time", entry));
      list += time ? std::to_string(ParseInt(time->GetText().Mid(3))) + " " : "- ";
    }
    return list;
  }
  static bool HasSave(int slot) { return GetSaves().GetSaveSlots().contains(slot); }
  static std::string GetFileName(int slot) { return "savegames/slot_" + std::to_string(slot) + ".vaelsave"; }
};
}

TEST_F(LoadSaveMenuTest, ListsNewestFirstAndKeepsTheFixedSlotsOnTopForSaving)
{
  MakeSaves({0, 1, 2, 3, 4, 7});
  // The corrupt slot 7 has the time 1007, later than the 1004 of slot 4, and still comes after the
  // intact saves, as entry 5.
  GetSaves().GetSaveSlots()[7].state = SaveSlotState::Corrupt;
  GetSaves().GetSaveSlots()[1].fileTime = 2000;
  Tap("KB_ESC");
  Click("load");
  EXPECT_EQ(ListPage(), "1 4 3 2 0 - - - - - ");
  EXPECT_EQ(TextOf("5"), GetText("ui_loadsave_corrupt_file"));
  EXPECT_EQ(TextOf("type"), GetText("ui_loadsave_autosave"));
  EXPECT_FALSE(IsEnabled("6"));

  Click("back_button save");
  // Entries 0 to 2 are the fixed slots in slot order, even though slot 1 is the newest. Entry 3
  // makes a new save, so it has no time and reads as "-".
  EXPECT_EQ(ListPage(), "0 1 2 - 4 3 - - - - ");
  EXPECT_FALSE(IsEnabled("0") || IsEnabled("1") || IsEnabled("2"));
  EXPECT_TRUE(IsSelected("3"));
  EXPECT_FALSE(FindControlOnScreen("delete_button"));
}

TEST_F(LoadSaveMenuTest, SavesAnewAtOnceAndAsksBeforeOverwriting)
{
  Tap("KB_ESC");
  EXPECT_FALSE(IsEnabled("load"));
  Click("save 3");
  EXPECT_TRUE(HasSave(3));
  EXPECT_EQ(GetMode(), "PlayGameMode");

  GetSaves().GetSaveSlots()[3].fileTime = 5;
  Tap("KB_ESC");
  // The new save took slot 3, but entry 3 still offers another new one, so the existing save is
  // entry 4. The time 5 is a mark that a real save replaces.
  Click("save 4 no_button");
  EXPECT_EQ(GetSaves().GetSaveSlots()[3].fileTime, 5);
  Click("4 yes_button");
  EXPECT_GT(GetSaves().GetSaveSlots()[3].fileTime, 5);
  EXPECT_FALSE(HasSave(4));
}

TEST_F(LoadSaveMenuTest, DeletesTheSaveThatIsShownOnALaterPage)
{
  MakeSaves({3, 4, 5, 6, 7, 8, 9, 10});
  Tap("KB_ESC");
  Click("save next");
  // The first page holds three fixed slots, the entry for a new save and slots 10 to 5, which
  // leaves 4 and 3 for this one.
  EXPECT_EQ(ListPage(), "4 3 - - - - - - - - ");
  Tap("KB_DELETE");
  PointAt("1");  // moving the mouse to the answer must not move the focus
  Click("yes_button");
  EXPECT_FALSE(HasSave(4));
  EXPECT_TRUE(HasSave(3));
  EXPECT_EQ(ListPage(), "3 - - - - - - - - - ");
}

TEST_F(LoadSaveMenuTest, FlipsOnlyToPagesThatShowSaves)
{
  MakeSaves({3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 45});
  Tap("KB_ESC");
  Click("load");
  for (const auto& [forth, back] : {std::pair("KB_RIGHT", "KB_LEFT"), std::pair("PAD_RIGHT", "PAD_LEFT_SHOULDER")})
  {
    Tap(forth);
    Tap(forth);
    EXPECT_EQ(ListPage(), "3 - - - - - - - - - ") << forth;
    Tap(back);
    EXPECT_EQ(ListPage(), "45 12 11 10 9 8 7 6 5 4 ") << back;
  }
  Tap("PAD_RIGHT PAD_Y PAD_LEFT PAD_A");  // the last page disappears with its last save
  EXPECT_FALSE(HasSave(3));
  EXPECT_EQ(ListPage(), "45 12 11 10 9 8 7 6 5 4 ");
}

TEST_F(LoadSaveMenuTest, DamagedSaveExplainsItselfAndCanBeDeleted)
{
  MakeSaves({3});
  std::string file = m_User.Read("Sabrel Media/Vael/" + GetFileName(3));
  file[file.size() - 6] ^= 0x40;  // the damage is after the header, so only loading detects it
  ReplaceFile(GetFileName(3), file);
  GoToMainMenu();
  Click("load 0");
  EXPECT_EQ(TextOf("text"), GetText("ui_loadsave_corrupt_text"));
  Tap("KB_ENTER");
  EXPECT_EQ(TextOf("0"), GetText("ui_loadsave_corrupt_file"));
  EXPECT_EQ(TextOf("reason_title"), GetText("ui_loadsave_corrupt_title"));

  Tap("KB_ENTER");
  EXPECT_EQ(GetMode(), "MainMenuMode");
  Tap("PAD_Y PAD_LEFT PAD_A");
  EXPECT_FALSE(m_User.Exists("Sabrel Media/Vael/" + GetFileName(3)));
  Tap("PAD_B");
  EXPECT_FALSE(IsEnabled("continue"));
}

TEST_F(LoadSaveMenuTest, LimitCountsOnlySavesThatSucceed)
{
  GetSaves().m_SaveLimit = 1;
  const std::string folder = m_User.GetPath("Sabrel Media/Vael/savegames");
  std::filesystem::remove_all(folder);
  // A plain file under the folder's name makes the write fail. The failed attempt must leave the
  // one save of the limit available.
  ReplaceFile("savegames", "a file in the folder's place");
  Tap("KB_ESC");
  EXPECT_EQ(TextOf("save"), "Save (1 left)");
  Click("save 3 ok_button");
  EXPECT_TRUE(Shows("ui_loadsave_newsaveslot"));

  std::filesystem::remove(folder);
  Click("3");
  Tap("KB_ESC");
  EXPECT_EQ(TextOf("save"), "Save (0 left)");
  EXPECT_FALSE(IsEnabled("save"));
}

TEST_F(LoadSaveMenuTest, PauseMenuAdaptsToChallengesAndBlocks)
{
  GetSettings().Set("Debug", "false");
  GetGame().PushBlock(BlockKind::Input);
  Tap("KB_ESC");
  EXPECT_FALSE(IsEnabled("save"));
  EXPECT_FALSE(FindControlOnScreen("cheats") || FindControlOnScreen("replay"));
  const float quitY = FindControlOnScreen("quit")->GetPosition().y;
  Click("exittomainmenu");
  Tap("KB_ESC");  // only answers the question
  EXPECT_EQ(GetMode(), "InGameMenuMode");

  Tap("PAD_START");
  // Without the block, challenge mode is the one of the two reasons that is left for the disabled
  // button.
  GetGame().PopBlock(BlockKind::Input);
  GetGame().m_ChallengeMode = true;
  Tap("PAD_START");
  EXPECT_FALSE(IsEnabled("save"));
  EXPECT_TRUE(IsEnabled("replay"));
  EXPECT_EQ(FindControlOnScreen("quit")->GetPosition().y, quitY + 70.0f);
}
