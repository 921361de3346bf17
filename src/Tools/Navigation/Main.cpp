// Bakes the navigation mesh of every scene in a folder of the finished data. It is written to "<scene>.nav" in the same
// folder below TARGET. Each zone with search waypoints also gets a file "waypoints.<zone>.xml".
//
//   VaelNavigation DATA FOLDER TARGET

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Game/App/GameModule.h"
#include "Tools/Navigation/NavMeshBaker.h"
#include "Tools/Navigation/WaypointTables.h"

#include <cstdio>
#include <filesystem>

// The extension is tested first, so files of other kinds are not parsed. The name has no DATA
// prefix and is looked up in the data directory that main adds, so that call must come first.
static bool IsSceneFile(const std::filesystem::path& name)
{
  TiXmlDocument document;
  return name.extension() == ".xml" && LoadXml(document, name.c_str()) && document.FirstChildElement("Scene");
}

// Needs the scene's mesh in the resource manager, because WriteWaypointTables searches it there. A
// failure ends the loop, and tables of earlier zones stay on the disk.
static bool MakeWaypointTables(const std::filesystem::path& folder, const LevelGeometry& level)
{
  for (size_t zone = 0; zone < level.waypoints.size(); ++zone)
  {
    if (level.waypoints[zone].empty())
      continue;
    const std::optional<std::string> tables = WriteWaypointTables(level, zone);
    const VString name = FormatString("waypoints.%s.xml", level.zoneNames[zone].AsChar());
    if (!tables || !VReplaceFile((folder / name.AsChar()).c_str(), *tables))
      return false;
  }
  return true;
}

// Takes the name by value because its extension changes from ".xml" to ".nav" on the way.
static bool BakeScene(std::filesystem::path name, const std::filesystem::path& target)
{
  const std::optional<LevelGeometry> geometry = LevelGeometry::Load(name.c_str());
  const std::optional<NavMeshData> mesh = geometry ? BakeNavMesh(*geometry) : std::nullopt;
  if (!mesh)
    return false;
  name.replace_extension(".nav");
  const std::vector<uint8_t> file = WriteNavMeshFile(*mesh);
  // Reads the bytes back before they reach the disk. A file that the reader rejects is not
  // written, and the waypoint distances are measured on the mesh as it is read from the file.
  const std::optional<NavMeshData> written = ReadNavMeshFile(file, name.c_str());
  if (!written || !VReplaceFile((target / name).c_str(), {reinterpret_cast<const char*>(file.data()), file.size()}))
    return false;
  // One run bakes several scenes. Without this, meshes of earlier scenes would still be registered
  // while the waypoint tables of this one are made.
  VXaitMapNavmeshResourceManager::GlobalManager().UnloadAll();
  VXaitMapNavmeshResourceManager::GlobalManager().Add(name.c_str(), *written);
  return MakeWaypointTables((target / name).parent_path(), *geometry);
}

int main(int argumentCount, char** arguments)
{
  if (argumentCount != 4)
  {
    std::fprintf(stderr, "usage: VaelNavigation DATA FOLDER TARGET\n");
    return 2;
  }
  const std::filesystem::path data(arguments[1]), folder(arguments[2]), target(arguments[3]);
  VString warnings;  // warnings that don't stop this program; VaelLevels reports them
  // The text grows over all scenes, so a failure also prints warnings from scenes that succeeded.
  VisError_cl::AddCallback([&](VisErrorKind, const VString& text) { warnings += text + "\n"; });
  Vision::RegisterModule(&GameModule);
  Vision::File.AddDataDirectory(data.c_str());
  std::filesystem::create_directories(target / folder);
  for (const auto& entry : std::filesystem::directory_iterator(data / folder))
  {
    // Relative to both DATA and TARGET, so the same name serves for reading and for writing.
    const std::filesystem::path name = folder / entry.path().filename();
    if (IsSceneFile(name) && !BakeScene(name, target))
    {
      std::fprintf(stderr, "%s%s: no navigation mesh was made\n", warnings.AsChar(), name.c_str());
      return 1;
    }
  }
  return 0;
}
