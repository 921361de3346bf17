#include "Engine/Base/VString.h"
#include "Game/World/Saves/SaveSlots.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>
#include <zlib.h>

namespace
{
bool ExchangesSavedData(std::string_view statement)
{
  constexpr std::string_view kCalls[] = {"Exchange",      "Serialize",       "WriteString",  "ReadString",
                                         "WriteBytes",    "ReadBytes",       "WriteBlock",   "ReadBlock",
                                         "EntityWeakRef", "ReferenceString", "ReadCutscene", "Vec3List"};
  constexpr std::string_view kOthers[] = {"rchive", "XMLHelper", "params."};  // levels, dialogs, behaviour trees
  const auto contains = [=](std::string_view text) { return statement.find(text) != statement.npos; };
  return std::ranges::any_of(kCalls, contains) && std::ranges::none_of(kOthers, contains);
}

// Removes the comment and all spaces, so that the checksum doesn't depend on where lines are wrapped.
void Pack(std::string& line)
{
  line.resize(std::min(line.find("//"), line.size()));
  std::erase(line, ' ');
}

// Returns all statements of a source file that exchange saved data, each with the loops around it, because a loop often
// lists the values. Relies on the format that clang-format gives the code.
std::string ListExchanges(const std::filesystem::path& path)
{
  std::ifstream file(path);
  std::string list, statement, line;
  std::vector<std::string> blocks;  // what stands before each open brace
  while (std::getline(file, line))
  {
    Pack(line);
    if (line.empty() || line.starts_with('#'))
      continue;
    if (line.starts_with('}') && !blocks.empty())
      blocks.pop_back();
    statement += line;
    if (line.ends_with('{'))
      blocks.push_back(std::exchange(statement, ""));
    if (!line.ends_with(';') && !line.ends_with('}'))
      continue;
    if (ExchangesSavedData(statement))
    {
      for (const std::string& block : blocks)
        list += block.starts_with("for(") ? block : "";
      list += statement + "\n";
    }
    statement.clear();
  }
  return list;
}
}

TEST(SaveLayoutTest, ChangedDataNeedsANewVersion)
{
  std::vector<std::filesystem::path> files;
  for (const auto& file : std::filesystem::recursive_directory_iterator(VAEL_SOURCE "/src/Game"))
    if (file.path().extension() == ".cpp")
      files.push_back(file.path());
  std::ranges::sort(files);
  std::string list;
  for (const std::filesystem::path& file : files)
    list += ListExchanges(file);
  const uLong checksum = crc32_z(0, reinterpret_cast<const Bytef*>(list.data()), list.size());
  EXPECT_EQ(FormatString("0x%08lx", checksum), FormatString("0x%08x", g_SaveLayout))
      << "Code that reads and writes saved games has changed. Raise kVersion in SaveSlots.cpp, and set g_SaveLayout to "
         "the first value. The version may only stay if nothing but a name has changed.";
}
