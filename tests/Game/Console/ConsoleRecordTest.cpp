/*
 * Checks how words turn into values, how records are found by name, and how typed lines set,
 * refuse and print variables. Each variable record is tied to a local of its test. Run types a
 * line and GetConsoleVariableValue then reads the value back as text, so a refusal shows both in
 * the message and in the unchanged value.
 */
#include "tests/Game/Console/ConsoleFixture.h"

class ConsoleRecordTest : public ConsoleFixture
{};

TEST(ConsoleArgsTest, ReadsWordsOfAnyKind)
{
  // Numbers are read as far as they go: "12abc" gives 12, and "-2.5e1" is -25 as a float but -2 as
  // an int. A number too large for an int, a nan and a missing word give 0.
  const ConsoleArgs args({"cmd", "12abc", "-2.5e1", "word", "OFF", "", "99999999999", "nan", " +7"});
  EXPECT_EQ(args.GetCount(), 9);
  EXPECT_STREQ(args.GetString(3), "word");
  EXPECT_STREQ(args.GetString(9), "");
  EXPECT_STREQ(args.GetString(-1), "");

  EXPECT_EQ(args.GetInt(1), 12);
  EXPECT_EQ(args.GetInt(2), -2);
  EXPECT_EQ(args.GetInt(3), 0);
  EXPECT_EQ(args.GetInt(6), 0);
  EXPECT_EQ(args.GetInt(8), 7);
  EXPECT_EQ(args.GetInt(20), 0);
  EXPECT_FLOAT_EQ(args.GetFloat(2), -25.0f);
  EXPECT_FLOAT_EQ(args.GetFloat(7), 0.0f);

  // An unknown word counts as true here, while a bool variable refuses one, as `flag maybe` shows
  // further down.
  EXPECT_TRUE(args.GetBool(3));
  EXPECT_FALSE(args.GetBool(4));
  EXPECT_FALSE(args.GetBool(5));
  EXPECT_FALSE(args.GetBool(20));
  // One space goes between words, so the empty word leaves two in a row and " +7" brings its own.
  EXPECT_EQ(args.JoinFrom(3), "word OFF  99999999999 nan  +7");
}

// Runs while globals are initialized, in an order that C++ does not fix across source files, so
// the registry must work on first use. The record is gone when the lambda returns; only the result
// is kept.
static const bool s_IsFoundBeforeMain = [] {
  bool storage = true;
  const ConsoleBoolVariable record(storage, "test_beforeMain", "");
  return FindConsoleRecord("TEST_BEFOREMAIN") == &record;
}();

TEST(ConsoleRegistryTest, WorksBeforeMain)
{
  EXPECT_TRUE(s_IsFoundBeforeMain);
}

TEST_F(ConsoleRecordTest, FindsTheNewestOfANameAndThenTheOlderAgain)
{
  bool older = false;
  bool newer = true;
  new ConsoleBoolVariable(older, "test_value", "");
  const auto* second = new ConsoleBoolVariable(newer, "Test_Value", "");
  EXPECT_EQ(GetConsoleVariableValue("test_value"), "true");
  // The hidden older record must not be listed beside the newer one.
  EXPECT_EQ(GetConsoleRecords("TEST_V").size(), 1u);
  delete second;
  EXPECT_EQ(GetConsoleVariableValue("test_value"), "false");
  EXPECT_EQ(GetConsoleVariableValue("test_valu"), "");
  EXPECT_EQ(GetConsoleVariableValue("echo"), "");
}

TEST_F(ConsoleRecordTest, SetsVariablesAndRefusesWhatDoesNotFit)
{
  bool flag = false;
  int level = 1;
  int anyInt = 0;
  float weight = 1.0f;
  float anyFloat = -1.0f;
  VString text = "old";
  VColorRef color(255, 128, 0);
  new ConsoleBoolVariable(flag, "flag", "");
  new ConsoleIntVariable(level, "level", "", 0, 2);
  new ConsoleIntVariable(anyInt, "anyInt", "");
  new ConsoleFloatVariable(weight, "weight", "", 0.5f);
  new ConsoleFloatVariable(anyFloat, "anyFloat", "");
  new ConsoleStringVariable(text, "text", "");
  new ConsoleColorVariable(color, "color", "");

  struct Case
  {
    const char* commandLine;
    const char* value;
    const char* output;
  };
  const char* const levelRange = "level: value must be inside [0 .. 2]\n";
  // Only a minimum is given for weight, so the upper border is the largest float, written out in
  // full.
  const char* const weightRange =
      "weight: value must be inside [0.500000 .. 340282346638528859811704183484516925440.000000]\n";
  const char* const colorRange = "color: value must be four numbers from 0 to 255: red green blue alpha\n";
  // The steps build on each other: a refused line must leave the value that an earlier step has
  // set.
  for (const Case& step : {
           Case{"flag ON", "true", ""},
           Case{"flag maybe", "true", "flag: value must be true or false\n"},
           Case{"flag no", "false", ""},
           Case{"LEVEL 2", "2", ""},
           Case{"level 3", "2", levelRange},
           Case{"level many", "2", levelRange},
           Case{"anyInt -2147483648", "-2147483648", ""},
           Case{"anyInt 2147483648", "-2147483648", "anyInt: value must be inside [-2147483648 .. 2147483647]\n"},
           Case{"weight 0.7", "0.7", ""},
           Case{"weight 0.4", "0.7", weightRange},
           Case{"weight nan", "0.7", weightRange},
           Case{"anyFloat -3.4028235e38", "-3.4028235e+38", ""},
           Case{"anyFloat 123456.7", "123456.7", ""},
           Case{"text some  \"more  words\"", "some more  words", ""},
           Case{"text \"\"", "", ""},
           Case{"color 1 2 3 4", "1 2 3 4", ""},
           Case{"color 1 2 3", "1 2 3 4", colorRange},
           Case{"color 1 2 3 256", "1 2 3 4", colorRange},
       })
  {
    EXPECT_EQ(Run(step.commandLine), step.output) << step.commandLine;
    // The name ends at the first space, so each line in the table needs one; without it strchr
    // returns null.
    const std::string name(step.commandLine, strchr(step.commandLine, ' '));
    EXPECT_EQ(GetConsoleVariableValue(name), step.value) << step.commandLine;
  }
  EXPECT_EQ(color, VColorRef(1, 2, 3, 4));
}

TEST_F(ConsoleRecordTest, PrintsAVariableByItsNameAlone)
{
  float duration = 0.2f;
  new ConsoleFloatVariable(duration, "duration", "how long it stays");
  EXPECT_EQ(Run("DURATION"), "duration = 0.2  how long it stays\n");
}
