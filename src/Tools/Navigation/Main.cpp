// Bakes the navigation mesh of every scene in a folder of the finished data, as "<scene>.nav" beside its file.
//
//   VaelNavigation DATA FOLDER

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/App/GameModule.h"
#include "Tools/Navigation/NavMeshBaker.h"

#include <cstdio>
#include <filesystem>

static bool IsSceneFile(const std::filesystem::path& name)
{
  TiXmlDocument document;
  return name.extension() == ".xml" && LoadXml(document, name.c_str()) && document.FirstChildElement("Scene");
}

// TODO(ai): write the waypoint tables of the zones that have AIWaypoint entities.
static bool BakeScene(const std::filesystem::path& data, std::filesystem::path name)
{
  const std::optional<LevelGeometry> geometry = LevelGeometry::Load(name.c_str());
  const std::optional<NavMeshData> mesh = geometry ? BakeNavMesh(*geometry) : std::nullopt;
  if (!mesh)
    return false;
  name.replace_extension(".nav");
  const std::vector<uint8_t> file = WriteNavMeshFile(*mesh);
  return ReadNavMeshFile(file, name.c_str()) &&
         VReplaceFile((data / name).c_str(), {reinterpret_cast<const char*>(file.data()), file.size()});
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
