// Checks the finished levels, the guards' behaviour trees and the other files that define the game. Also writes what
// the game has to know about the objects of levels that are not loaded.
//
//   VaelLevels SOURCE DATA           checks the data. SOURCE has the files that people write, DATA the finished files
//                                    of the build
//   VaelLevels SOURCE DATA TARGET    also writes "<scene>-shapeinfo.txt" below TARGET
//   VaelLevels nodes FILE            writes the list of cutscene nodes for level designers
//
// Faults in files that people write stop the build. Faults in generated objects are only reported, each once.

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Settings/Settings.h"
#include "Tools/Levels/DefinitionCheck.h"
#include "Tools/Levels/LevelCheck.h"
#include "Tools/Levels/LevelNames.h"
#include "Tools/Levels/NodeTable.h"
#include "Tools/Levels/TreeCheck.h"
#include "Tools/Levels/ValueCheck.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace
{
namespace fs = std::filesystem;

std::string ReadText(const fs::path& path)
{
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return content.str();
}

int CountLines(std::string_view text)
{
  return static_cast<int>(std::ranges::count(text, '\n'));
}

// Returns the file and line of an included object, or "" for the scene's own lines. A scene has only one include, which
// follows everything that people have written.
std::string FindInSharedObjects(const fs::path& scene, std::string_view text, int line)
{
  constexpr std::string_view kStart = "<Include file=\"";
  const size_t start = text.find(kStart);
  if (start == text.npos)
    return "";
  const std::string_view name = text.substr(start + kStart.size());
  const fs::path path = scene.parent_path() / name.substr(0, name.find('"'));
  const std::string shared = ReadText(path);
  const int sharedLine =
      line - CountLines(text.substr(0, start)) + CountLines(shared.substr(0, shared.find("<SharedO")));
  const bool isShared = line > CountLines(text.substr(0, start)) + 1 && sharedLine <= CountLines(shared);
  return isShared ? path.string() + ":" + std::to_string(sharedLine) : "";
}

// Converts the reader's warnings into messages that refer to the source files.
class Report
{
public:
  explicit Report(fs::path source) : m_Source(std::move(source)) {}

  // Expects text such as "VSceneLoader: Museum/yard.zone:17: what is wrong". Some readers write "Xp.xml(17)" or
  // "'Xp.xml' line #17".
  void Add(const std::string& text)
  {
    static const std::regex kPlace("[^ ]+: '?([\\w/.-]+)'?(?:[:(]|,? line #?)(\\d+)\\)?(: .*)");
    std::smatch parts;
    if (!std::regex_match(text, parts, kPlace))
      return Print(text, true);
    const std::string fileName = parts.str(1), fault = parts.str(3);
    const int line = std::atoi(parts.str(2).c_str());
    const std::string source = ReadText(m_Source / fileName);
    if (const std::string place = FindInSharedObjects(m_Source / fileName, source, line); !place.empty())
      return Print(place + fault, true);
    if (line <= 1 + std::ranges::count(source, '\n'))
      Print((m_Source / fileName).string() + ':' + parts.str(2) + fault, true);
    else
      Print(fileName + ", made by tools" + fault, false);
  }
  int GetErrorCount() const { return m_ErrorCount; }

private:
  void Print(const std::string& text, bool isError)
  {
    if (!m_Printed.insert(text).second)
      return;  // already reported, because scenes share zones
    std::fprintf(stderr, "%s\n", text.c_str());
    m_ErrorCount += isError;
  }

  fs::path m_Source;
  std::set<std::string> m_Printed;
  int m_ErrorCount = 0;
};

ZoneFiles ReadZones(const VSceneFile& scene, const fs::path& folder)
{
  ZoneFiles zones;
  for (const VZoneRecord& zone : scene.m_Zones)
    zones[zone.name].ReadZoneFile((folder / (std::string(zone.name.View()) + ".zone")).c_str());
  return zones;
}

void AddKeys(const VLevelObjects& file, std::set<VString, VLessI>& keys)
{
  for (const VObjectRecord& object : file.m_Objects)
    keys.insert(object.key);
}

// Checks the scene "folder/file". Writes its shape information if there is a target.
void CheckScene(const fs::path& name, const fs::path& target, const LevelNames& assets, std::set<VString, VLessI>& keys)
{
  VSceneFile scene;
  if (!scene.Read(fs::path(name).concat(".xml").c_str()))
    return;
  const ZoneFiles zones = ReadZones(scene, name.parent_path());
  LevelCheck(scene, zones, assets).Run();
  AddKeys(scene.m_Objects, keys);
  for (const auto& [zone, objects] : zones)
    AddKeys(objects, keys);
  if (target.empty())
    return;
  const fs::path shapeFile = (target / name).concat("-shapeinfo.txt");
  fs::create_directories(shapeFile.parent_path());
  if (!VReplaceFile(shapeFile.c_str(), WriteShapeInfo(scene, zones)))
    VisError_cl::Warning("%s can't be written", shapeFile.c_str());
}
}

int main(int argumentCount, char** arguments)
{
  if (argumentCount != 3 && argumentCount != 4)
  {
    std::fprintf(stderr, "usage: VaelLevels SOURCE DATA [TARGET]\n       VaelLevels nodes FILE\n");
    return 2;
  }
  if (std::string_view(arguments[1]) == "nodes")
    return VReplaceFile(arguments[2], WriteNodeTable()) ? 0 : 1;
  const fs::path source(arguments[1]), data(fs::absolute(arguments[2])), target(argumentCount == 4 ? arguments[3] : "");
  Report report(source);
  const std::string program = data.parent_path();
  Vision::RegisterModule(&GameModule);
  Vision::File.SetExecutableDirectory(program.c_str());
  Vision::File.AddDataDirectory(program.c_str());
  auto settings = std::make_unique<Settings>();
  settings->Load(program.c_str(), program.c_str());
  const GameGlobals globals(std::move(settings));  // also mounts the data
  VisError_cl::AddCallback([&](VisErrorKind, const VString& text) { report.Add(text.AsChar()); });
  const LevelNames assets;
  std::set<VString, VLessI> objectKeys;
  for (const auto& entry : fs::recursive_directory_iterator(source))
  {
    const bool isScene =
        entry.path().extension() == ".xml" && ReadText(entry.path()).find("<Scene") != std::string::npos;
    if (isScene)
      CheckScene(fs::relative(entry.path(), source).replace_extension(), target, assets, objectKeys);
  }
  CheckBehaviorTrees();
  CheckDefinitions(objectKeys);
  for (const ValueFile& file : GetValueFiles(source))
    file.Check();
  return report.GetErrorCount() > 0 ? 1 : 0;
}
