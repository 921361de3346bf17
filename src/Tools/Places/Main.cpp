// Makes what the levels look like from the files in data/places.
//
//   VaelPlaces shared PLACES DATA            the models, sky and grading tables that all scenes share
//   VaelPlaces scene PLACES DATA OBJECTS     one scene's meshes and baked light in DATA, its zones' objects in OBJECTS
//   VaelPlaces merge LEVEL OBJECTS TARGET    the level's own zone files with those objects

#include "Engine/Base/Error.h"
#include "Tools/Places/PlaceWriter.h"

#include <cstdio>
#include <filesystem>
#include <string_view>

namespace
{
bool MakeScene(const std::string& places, const std::string& data, const std::string& objects)
{
  bool succeeded = true;
  for (const auto& entry : std::filesystem::directory_iterator(places))
    if (entry.path().extension() == ".xml")
      succeeded &= MakePlace(entry.path().string(), data, objects);
  return succeeded;
}
}

int main(int argumentCount, char** arguments)
{
  bool isFaultless = true;
  VisError_cl::AddCallback([&](VisErrorKind, const VString& text) {
    std::fprintf(stderr, "%s\n", text.AsChar());
    isFaultless = false;
  });
  const std::string_view command = argumentCount > 1 ? arguments[1] : "";
  if (command == "shared" && argumentCount == 4)
    return MakeSharedFiles(arguments[2], arguments[3]) && isFaultless ? 0 : 1;
  if (command == "scene" && argumentCount == 5)
    return MakeScene(arguments[2], arguments[3], arguments[4]) && isFaultless ? 0 : 1;
  if (command == "merge" && argumentCount == 5)
    return MergeZones(arguments[2], arguments[3], arguments[4]) && isFaultless ? 0 : 1;
  std::fprintf(stderr,
               "usage: VaelPlaces shared PLACES DATA, scene PLACES DATA OBJECTS, or merge LEVEL OBJECTS TARGET\n");
  return 2;
}
