#include "Tools/Levels/LevelNames.h"
#include "Tools/Levels/TreeCheck.h"
#include "Tools/Levels/ValueCheck.h"
#include "tests/Support/GameTest.h"

#include <fstream>
#include <regex>
#include <sstream>

namespace
{
class ValueCheckTest : public GameTest
{
protected:
  static std::string ReadFile(const std::filesystem::path& path)
  {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
  }

  // Returns the positions behind all numbers. These fill an attribute or the text of an element, alone or as a list.
  static std::vector<size_t> FindNumbers(const std::string& text)
  {
    const std::regex value("<!--[^]*?-->|<\\?.*|(?:=\"|>)([-\\d. ,/:]*\\d)[\"<]"), digits("[\\d.]+");
    std::vector<size_t> ends;
    for (std::sregex_iterator match(text.begin(), text.end(), value), end; match != end; ++match)
      for (std::sregex_iterator number((*match)[1].first, (*match)[1].second, digits); number != end; ++number)
        ends.push_back(static_cast<size_t>((*number)[0].second - text.begin()));
    return ends;
  }

  // Damages each number of the file in turn, as a slip of the finger does. The check must object to all of them.
  void DamageNumbers(const std::string& path, const std::function<void()>& check)
  {
    const std::string text = ReadFile(std::filesystem::path(VAEL_GAME) / path);
    m_Errors.Forget();
    check();
    for (const VString& error : m_Errors.GetTexts())
      ADD_FAILURE() << error.AsChar();
    for (const size_t end : FindNumbers(text))
    {
      m_Data.Write(path, std::string(text).insert(end, "o"));
      m_Errors.Forget();
      check();
      EXPECT_FALSE(m_Errors.GetTexts().empty())
          << path << ':' << 1 + std::count(text.begin(), text.begin() + static_cast<int>(end), '\n') << ": "
          << text.substr(text.rfind('\n', end) + 1, end - text.rfind('\n', end) - 1) << 'o';
    }
    m_Data.Write(path, text);
    m_Errors.Forget();
  }
};
}

TEST_F(ValueCheckTest, FindsEveryMistypedNumber)
{
  const LevelNames sounds;  // loads their project
  const std::vector<ValueFile> files = GetValueFiles(VAEL_GAME);
  ASSERT_GT(files.size(), 50u);
  for (const ValueFile& file : files)
    DamageNumbers(file.path, [&] { file.Check(); });
}

TEST_F(ValueCheckTest, FindsEveryMistypedNumberOfBehaviourTrees)
{
  for (const auto& entry : std::filesystem::recursive_directory_iterator(VAEL_GAME "/AIBT"))
    if (entry.is_regular_file())
      DamageNumbers(std::filesystem::relative(entry.path(), VAEL_GAME).string(), CheckBehaviorTrees);
}
