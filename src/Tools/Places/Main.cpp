// Makes what the levels look like from the files in data/places.
//
//   VaelPlaces make PLACES DATA OBJECTS      meshes, baked light and models below DATA, objects of the zones in OBJECTS
//   VaelPlaces merge LEVEL OBJECTS TARGET    the level's own zone files with those objects

#include "Engine/Base/Error.h"
#include "Tools/Places/PlaceWriter.h"

#include <cstdio>
#include <filesystem>
#include <span>
#include <string_view>

namespace
{
bool Make(const std::string& places, const std::string& data, const std::string& objects)
{
  bool succeeded = MakeSharedFiles(places, data);
  for (const auto& entry : std::filesystem::directory_iterator(places))
    if (entry.path().extension() == ".xml" && entry.path().stem() != "models")
      succeeded &= MakePlace(entry.path().string(), data, objects);
  return succeeded;
}
}

int main(int argumentCount, char** arguments)
{
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  const struct
  {
    std::string_view name;
    bool (*run)(const std::string&, const std::string&, const std::string&);
  } kCommands[] = {{"make", Make}, {"merge", MergeZones}};
  for (const auto& command : kCommands)
    if (argumentCount == 5 && command.name == arguments[1])
      return command.run(arguments[2], arguments[3], arguments[4]) ? 0 : 1;
  std::fprintf(stderr, "usage: VaelPlaces make PLACES DATA OBJECTS, or merge LEVEL OBJECTS TARGET\n");
  return 2;
}
