// Bakes the navigation mesh of every scene in a folder of the finished data, as "<scene>.nav" beside its file, and
// writes "waypoints.<zone>.xml" for every zone with search waypoints.
//
//   VaelNavigation DATA FOLDER

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/App/GameModule.h"
#include "Tools/Navigation/NavMeshBaker.h"
#include "Tools/Navigation/WaypointTables.h"

#include <cstdio>
#include <filesystem>

static bool IsSceneFile(const std::filesystem::path& name)
{
  TiXmlDocument document;
  return name.extension() == ".xml" && LoadXml(document, name.c_str()) && document.FirstChildElement("Scene");
}

static bool MakeWaypointTables(const std::filesystem::path& folder, const LevelGeometry& level)
{
  for (size_t zone = 0; zone < level.waypoints.size(); ++zone)
  {
    if (level.waypoints[zone].empty())
      continue;
    const std::optional<std::string> tables = WriteWaypointTables(level, zone);
    const VString name = VFormat("waypoints.%s.xml", level.zoneNames[zone].AsChar());
    if (!tables || !VReplaceFile((folder / name.AsChar()).c_str(), *tables))
      return false;
  }
  return true;
}

static bool BakeScene(const std::filesystem::path& data, std::filesystem::path name)
{
  const std::optional<LevelGeometry> geometry = LevelGeometry::Load(name.c_str());
  const std::optional<NavMeshData> mesh = geometry ? BakeNavMesh(*geometry) : std::nullopt;
  if (!mesh)
    return false;
  name.replace_extension(".nav");
  const std::vector<uint8_t> file = WriteNavMeshFile(*mesh);
  const std::optional<NavMeshData> written = ReadNavMeshFile(file, name.c_str());
  if (!written || !VReplaceFile((data / name).c_str(), {reinterpret_cast<const char*>(file.data()), file.size()}))
    return false;
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
  VXaitMapNavmeshResourceManager::GlobalManager().Add(name.c_str(), *written);
  return MakeWaypointTables((data / name).parent_path(), *geometry);
}

int main(int argumentCount, char** arguments)
{
  if (argumentCount != 3)
  {
    std::fprintf(stderr, "usage: VaelNavigation DATA FOLDER\n");
    return 2;
  }
  const std::filesystem::path data(arguments[1]), folder(arguments[2]);
  VString warnings;  // those that stop nothing are for VaelLevels to report
  VisError_cl::AddCallback([&](VisErrorKind, const VString& text) { warnings += text + "\n"; });
  Vision::RegisterModule(&GameModule);
  Vision::File.AddDataDirectory(data.c_str());
  for (const auto& entry : std::filesystem::directory_iterator(data / folder))
  {
    const std::filesystem::path name = folder / entry.path().filename();
    if (IsSceneFile(name) && !BakeScene(data, name))
    {
      std::fprintf(stderr, "%s%s: no navigation mesh was made\n", warnings.AsChar(), name.c_str());
      return 1;
    }
  }
  return 0;
}
