/*
 * Combines a level's own files with the generated objects and writes the results to a target
 * folder. MergeZones first makes a zone file for each generated file, then copies the scenes with
 * their ambient colours and shared objects filled in. TinyXML checks the files and supplies
 * values, while the edits are made in the text as it was read. A file that fails makes the result
 * false, but the others are still processed.
 */
#include "Engine/Base/Error.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Places/PlaceWriter.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include <tinyxml.h>

// A file of the level. Text is inserted without moving existing lines, so that reports about the finished file give the
// right line of the source.

namespace
{
std::string ReadText(const std::filesystem::path& path)
{
  // A file that cannot be opened gives an empty text, on which MergeZone relies when the level has
  // no zone file of its own.
  std::ostringstream content;
  content << std::ifstream(path, std::ios::binary).rdbuf();
  return content.str();
}

bool LoadFile(TiXmlDocument& document, const std::filesystem::path& path)
{
  // A document without a root element counts as a failure, so callers can use RootElement()
  // without a check.
  if (document.LoadFile(path.c_str()) && document.RootElement())
    return true;
  VisError_cl::Warning("%s:%i: %s", path.c_str(), document.ErrorRow(), document.ErrorDesc());
  return false;
}

bool WriteText(const std::filesystem::path& path, const std::string& text)
{
  return WriteDataFile(path.string(), {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

size_t FindLine(const std::string& text, int line)  // the first line is 1
{
  size_t position = 0;
  for (int i = 1; i < line; ++i)
    position = text.find('\n', position) + 1;
  return position;
}

// Returns the baked colour of the ambient light, or "" for zones that no tool has made.
std::string FindAmbient(const std::string& objectFolder, const char* zone)
{
  const std::filesystem::path generated = std::filesystem::path(objectFolder) / (std::string(zone) + ".objects");
  TiXmlDocument objects;
  // Most callers want a warning for a missing file, but a zone without generated objects is
  // normal, so its existence is tested first.
  const bool isThere = std::filesystem::exists(generated) && LoadFile(objects, generated);
  const char* ambient = isThere ? objects.RootElement()->Attribute("ambient") : nullptr;
  return ambient ? ambient : "";
}

// Replaces <Include file="..."/> by the objects that several scenes share. VaelLevels reports their faults with the
// file that was included.
bool InsertSharedObjects(std::string& text, const std::filesystem::path& folder)
{
  constexpr std::string_view kStart = "<Include file=\"", kEnd = "\"/>", kRootEnd = "</SharedObjects>";
  // The search goes on at the start of the inserted text, so includes inside shared files are
  // replaced too. Their paths are also relative to the scene's folder.
  for (size_t start = text.find(kStart); start != text.npos; start = text.find(kStart, start))
  {
    const size_t name = start + kStart.size(), end = text.find(kEnd, name);
    const std::filesystem::path path = folder / text.substr(name, end - name);
    TiXmlDocument document;
    if (end == text.npos || !LoadFile(document, path))
      return false;
    const std::string shared = ReadText(path);
    // Takes what is between the root's tags; the root itself must not get into the scene.
    const size_t first = shared.find('>', shared.find("<SharedObjects")) + 1, last = shared.rfind(kRootEnd);
    text.replace(start, end + kEnd.size() - start, shared.substr(first, last - first));
  }
  return true;
}

// Copies the scene file. Its zones get the baked ambient colour, unless they have one.
bool MergeScene(const std::filesystem::path& source, const std::string& objectFolder,
                const std::filesystem::path& target)
{
  constexpr std::string_view kStart = "<Zone ";
  TiXmlDocument scene;
  if (!LoadFile(scene, source))
    return false;
  // Other kinds of XML file in the folder are passed over without a copy, and this is no failure.
  if (scene.RootElement()->ValueStr() != "Scene")
    return true;
  std::string text = ReadText(source);
  size_t position = 0;
  for (const TiXmlElement* zone = scene.RootElement()->FirstChildElement("Zone"); zone;
       zone = zone->NextSiblingElement("Zone"))
  {
    // Starting at the previous position, if that is further on, finds the second of two zones on
    // the same line.
    position = text.find(kStart, std::max(position, FindLine(text, zone->Row())));
    if (position == text.npos)
      break;
    position += kStart.size();
    const char* name = zone->Attribute("name");
    const std::string ambient = name && !zone->Attribute("ambient") ? FindAmbient(objectFolder, name) : "";
    if (!ambient.empty())
      text.insert(position, "ambient=\"" + ambient + "\" ");
  }
  // Shared objects bring in new lines, so they must come after the loop, which finds zones by
  // their row in the source.
  return InsertSharedObjects(text, source.parent_path()) && WriteText(target, text);
}

bool MergeZone(const std::filesystem::path& source, const std::filesystem::path& generated,
               const std::filesystem::path& target)
{
  TiXmlDocument zone, objects;
  if (!LoadFile(objects, generated))
    return false;
  std::string text = ReadText(source);
  const size_t end = text.rfind("</ZoneObjects>");
  // An empty text means that there is no source, which is allowed; a text that is there must be
  // readable.
  if (!text.empty() && !LoadFile(zone, source))
    return false;
  if (end == text.npos)  // the file has no objects of its own
    text = "<ZoneObjects version=\"1\">\n</ZoneObjects>\n";
  TiXmlPrinter layers;
  layers.SetIndent("  ");
  for (const TiXmlElement* layer = objects.RootElement()->FirstChildElement("Layer"); layer;
       layer = layer->NextSiblingElement("Layer"))
    layer->Accept(&layers);
  // The generated layers go before the last closing tag, behind the file's own objects, whose
  // lines thus keep their numbers.
  text.insert(text.rfind("</ZoneObjects>"), "\n" + layers.Str());
  return WriteText(target, text);
}
}

bool MergeZones(const std::string& levelFolder, const std::string& objectFolder, const std::string& targetFolder)
{
  const std::filesystem::path level(levelFolder), target(targetFolder);
  bool succeeded = true;
  for (const auto& entry : std::filesystem::directory_iterator(objectFolder))
    if (entry.path().extension() == ".objects")
    {
      // The generated "hall.objects" belongs to "hall.zone" in the level and the target.
      const std::filesystem::path name = entry.path().stem().concat(".zone");
      succeeded &= MergeZone(level / name, entry.path(), target / name);
    }
  // Iterating over a missing folder would throw.
  if (std::filesystem::exists(level))
    for (const auto& entry : std::filesystem::directory_iterator(level))
      if (entry.path().extension() == ".xml")
        succeeded &= MergeScene(entry.path(), objectFolder, target / entry.path().filename());
  return succeeded;
}
