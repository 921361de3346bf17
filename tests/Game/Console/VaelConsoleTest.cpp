/*
 * Drives the console by key presses and typed characters and checks its input line, scrollback,
 * history, completion and files. The fixture switches debug output on and opens the console with
 * the grave key, so its tests begin with an open console. Printed text reaches the scrollback in
 * Update, which is why GetRows calls it first. The last test goes through the real input and video
 * device instead of calling the key handlers directly.
 */
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Game/App/DebugOutput.h"
#include "Game/Console/VaelConsole.h"
#include "tests/Game/Console/ConsoleFixture.h"

#include <thread>

#include <gmock/gmock.h>

using testing::ElementsAre;

class VaelConsoleTest : public ConsoleFixture
{
protected:
  VaelConsoleTest()
  {
    // Must come before the key, because the console opens only while debug output is on. The
    // switch is global, so the destructor turns it off again.
    SetDebugOutputEnabled(true);
    m_Console.OnKeyDown(kKey_Grave);
    m_Console.Update();
  }
  ~VaelConsoleTest() override { SetDebugOutputEnabled(false); }

  // Also checks that the console takes each key, so it suits only an open console.
  void Press(std::initializer_list<int> keys)
  {
    for (const int key : keys)
      EXPECT_TRUE(m_Console.OnKeyDown(key));
  }
  void Type(const char* text) { EXPECT_TRUE(m_Console.OnCharacters(text)); }
  std::string GetLine() const { return std::string(m_Console.GetInputLine().GetText()); }

  std::vector<std::string> GetRows()
  {
    m_Console.Update();
    std::vector<std::string> rows;
    for (int i = 0; i < m_Console.GetScrollback().GetRowCount(); ++i)
      rows.push_back(m_Console.GetScrollback().GetRow(i).text.AsChar());
    return rows;
  }
};

TEST(VaelConsoleFilesTest, KeepEarlyLinesAndTheHistoryOfFormerSessions)
{
  const TempFolder folder;
  // The repeated second is read as one entry, so pressing Up twice leads past third to second.
  folder.Write("console_log.txt", "first\nsecond\nsecond\nthird\n");
  {
    VaelConsole console;
    console.Print("before the folder is known\n");
    console.OpenFiles(folder.GetPath());
    console.Print("after\n\n");
    EXPECT_EQ(folder.Read("console_output.txt"), "before the folder is known\nafter\n\n");

    SetDebugOutputEnabled(true);
    console.OnKeyDown(kKey_Grave);
    SetDebugOutputEnabled(false);
    console.OnKeyDown(kKey_Up);
    console.OnKeyDown(kKey_Up);
    EXPECT_EQ(console.GetInputLine().GetText(), "second");
    console.OnKeyDown(kKey_Enter);
    // The line is empty after the first Enter, and an empty line adds nothing to the history.
    console.OnKeyDown(kKey_Enter);
  }
  DeleteAllConsoleRecords();
  EXPECT_EQ(folder.Read("console_log.txt"), "first\nsecond\nthird\nsecond\n");
}

TEST_F(VaelConsoleTest, OpensOnlyWhileDebugOutputIsOnAndTakesTheKeyboard)
{
  EXPECT_TRUE(m_Console.IsOpen());
  Type("a");
  EXPECT_TRUE(m_Console.OnKeyDown(kKey_Grave, true));  // the key is still held
  Type("`");
  EXPECT_EQ(GetLine(), "a");

  // Debug output is needed for opening only; the grave key still closes a console that is open.
  SetDebugOutputEnabled(false);
  Press({kKey_Grave});
  EXPECT_FALSE(m_Console.IsOpen());
  m_Console.Update();
  EXPECT_FALSE(m_Console.OnKeyDown(kKey_Grave));
  EXPECT_FALSE(m_Console.OnKeyDown('A'));
  EXPECT_FALSE(m_Console.OnCharacters("b"));
  EXPECT_FALSE(m_Console.IsOpen());
}

TEST_F(VaelConsoleTest, PrintsFromAnyThread)
{
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      for (int line = 0; line < 500; ++line)
        DebugPrint("line %i", line);
    });
  for (std::thread& thread : threads)
    thread.join();
  // Four threads with 500 lines each: no line may be lost or joined with another.
  EXPECT_EQ(GetRows().size(), 2000u);
}

TEST_F(VaelConsoleTest, ShowsAnyTextInRowsThatFit)
{
  // The tab fills up to column 4. The escape character and the stray byte 0x80 each become the
  // replacement character, while the valid two-byte letter stays. An empty line keeps its own row.
  m_Console.Print("a\tb\x1b[31m\x80 \xC3\xA4\r\n\nend\n");
  EXPECT_THAT(GetRows(), ElementsAre("a   b\xEF\xBF\xBD[31m\xEF\xBF\xBD \xC3\xA4", "", "end"));

  m_Console.Clear();
  const std::string words = "words that go on ";
  std::string text;
  while (text.size() < 100'000)
    text += words;
  // The long run of x has no blank to break at and must be split inside the word. Joining the rows
  // again shows that wrapping loses nothing.
  m_Console.Print(text + std::string(1000, 'x'));
  std::string joined;
  for (const std::string& row : GetRows())
  {
    joined += row;
    // A blank may exceed the row.
    EXPECT_LE(row.size(), static_cast<size_t>(m_Console.GetScrollback().GetColumns()) + 1);
  }
  EXPECT_EQ(joined, text + std::string(1000, 'x'));
}

TEST_F(VaelConsoleTest, KeepsANumberOfRowsAndThePlaceOfTheView)
{
  ConsoleScrollback scrollback;
  for (int i = 0; i < ConsoleScrollback::kMaxRows + 5; ++i)
    scrollback.Add(VConsoleTone::Text, "row");
  EXPECT_EQ(scrollback.GetRowCount(), ConsoleScrollback::kMaxRows);
  scrollback.Scroll(10, 20);
  // Two new rows at the bottom raise the scroll from 10 to 12, so the view stays on the same text.
  scrollback.Add(VConsoleTone::Text, "one\ntwo");
  EXPECT_EQ(scrollback.GetScroll(), 12);
  scrollback.Scroll(1'000'000, 20);
  EXPECT_EQ(scrollback.GetScroll(), ConsoleScrollback::kMaxRows - 20);
  scrollback.Scroll(-1'000'000, 20);
  EXPECT_EQ(scrollback.GetScroll(), 0);
}

TEST(ConsoleScrollbackTest, WrapsLinesAnewForAnotherWidth)
{
  ConsoleScrollback scrollback;
  scrollback.SetColumns(20);
  scrollback.Add(VConsoleTone::Record, "ai_value = 25  how much of it");
  // With 20 columns, much would end at column 23 and moves to the next row. The value starts at
  // 11, behind the name and the equals sign, and the help at 13, behind 25. The second row is help
  // from its start, hence 0.
  ASSERT_EQ(scrollback.GetRowCount(), 2);
  EXPECT_EQ(scrollback.GetRow(0).text, "ai_value = 25  how ");
  EXPECT_EQ(scrollback.GetRow(0).valueStart, 11);
  EXPECT_EQ(scrollback.GetRow(0).helpStart, 13);
  EXPECT_EQ(scrollback.GetRow(1).helpStart, 0);
  scrollback.SetColumns(80);
  ASSERT_EQ(scrollback.GetRowCount(), 1);
  EXPECT_EQ(scrollback.GetRow(0).text, "ai_value = 25  how much of it");
}

TEST_F(VaelConsoleTest, EditsTheLine)
{
  Type("echo on\xC3\xA4 two");
  // Four steps left pass the blank and two. Backspace then has to remove both bytes of the letter
  // before the cursor, or half a character would remain.
  Press({kKey_Left, kKey_Left, kKey_Left, kKey_Left, kKey_Backspace});
  EXPECT_EQ(GetLine(), "echo on two");
  Press({kKey_Home, kKey_Delete, kKey_Right, kKey_End});
  Type("\x01\xFF!");
  EXPECT_EQ(GetLine(), "cho on two !");

  ConsoleInputLine line;
  line.SetText("one two.three  four");
  // The second argument makes a key work on whole words. Only blanks separate them, so the
  // Backspace below removes two.three together with the blanks behind it.
  line.OnKeyDown(kKey_Left, true);
  EXPECT_EQ(line.GetTextBeforeCursor(), "one two.three  ");
  line.OnKeyDown(kKey_Backspace, true);
  EXPECT_EQ(line.GetText(), "one four");
  line.OnKeyDown(kKey_Home, false);
  line.OnKeyDown(kKey_Right, true);
  line.OnKeyDown(kKey_Delete, true);
  EXPECT_EQ(line.GetText(), "one ");
  line.SetText(std::string(100'000, 'x'));
  EXPECT_EQ(line.GetText().size(), ConsoleInputLine::kMaxLength);
}

TEST_F(VaelConsoleTest, GoesThroughTheHistoryAndBackToTheNewLine)
{
  for (const char* text : {"echo 1", "echo 2", "echo 2"})
  {
    Type(text);
    Press({kKey_Enter});
  }
  EXPECT_EQ(TakeOutput(), "> echo 1\n1\n> echo 2\n2\n> echo 2\n2\n");
  Type("new");
  Press({kKey_Up, kKey_Up, kKey_Up});
  EXPECT_EQ(GetLine(), "echo 1");
  Press({kKey_Down, kKey_Down, kKey_Down});
  EXPECT_EQ(GetLine(), "new");
}

TEST_F(VaelConsoleTest, CompletesNames)
{
  bool flag = true;
  new ConsoleBoolVariable(flag, "test_showBones", "a help text");
  new ConsoleBoolVariable(flag, "test_showAxes", "");
  // Completion looks only at the command behind the last semicolon. Two names match, so the line
  // grows to their common start and both are listed.
  Type("echo; test");
  Press({kKey_Tab});
  EXPECT_EQ(GetLine(), "echo; test_show");
  EXPECT_EQ(TakeOutput(), "test...\ntest_showAxes  = true\ntest_showBones = true  a help text\n");
  Type("B");
  Press({kKey_Tab});
  EXPECT_EQ(GetLine(), "echo; test_showBones ");
  Press({kKey_Tab});
  EXPECT_EQ(GetLine(), "echo; test_showBones ");
  EXPECT_EQ(TakeOutput(), "");
  // The suggestion is found despite the capitals and replaces them with the spelling of the
  // record.
  Type("; TEST_");
  Press({kKey_Right});  // accepts the suggestion
  EXPECT_EQ(GetLine(), "echo; test_showBones ; test_showAxes");
}

TEST_F(VaelConsoleTest, WorksInAWindow)
{
  ASSERT_TRUE(VVideoDevice::Initialize("console", {.width = 640, .height = 360}));
  const int messages = VVideoDevice::GetDebugMessageCount();
  // Keeps the order of a real frame: VInput::Update has to see the injected keys before the
  // console reads them.
  const auto runFrame = [this](std::initializer_list<int> keys) {
    for (const int key : keys)
      VInput::InjectControl(key + kControl_KeyboardOffset, 1.0f);
    VInput::Update();
    m_Console.Update();
    VVideoDevice::BeginFrame();
    m_Console.Draw();
    VVideoDevice::Present();
  };
  VInput::SetClipboardText("echo \xC3\xA4\nb c");
  runFrame({kKey_LCtrl, 'V'});
  // The left Ctrl key from the frame before is still down, because nothing releases injected keys
  // until the Reset below.
  runFrame({kKey_Backspace});  // removes a whole word
  EXPECT_EQ(GetLine(), "echo \xC3\xA4 b ");
  runFrame({kKey_Enter});
  EXPECT_EQ(TakeOutput(), "> echo \xC3\xA4 b \n\xC3\xA4 b\n");
  VInput::Reset();
  VInput::Update();
  runFrame({kKey_Grave});
  EXPECT_FALSE(m_Console.IsOpen());

  EXPECT_EQ(VVideoDevice::GetDebugMessageCount(), messages);
  // The window is never closed, because the leak check reports the memory of an unloaded driver.
}
