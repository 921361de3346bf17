// Makes the textures of the interface.
//
//   VaelInterface shapes FILE FONTS DATA   the textures of a shape file and their atlas, below DATA/Textures
//   VaelInterface stills FOLDER DATA       every PNG file below the folder, under the same name below DATA/Textures/GUI

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/CompressionHelper.h"
#include "Engine/Render/Images/PictureFile.h"
#include "Engine/Render/Images/TextureFile.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Interface/AtlasPacker.h"

#include <cstdio>
#include <filesystem>

namespace
{
// Takes the canvas by value, because the loop replaces it with ever smaller levels.
bool WriteTexture(Canvas level, VTextureFormat format, const std::string& path)
{
  const auto encode = format == VTextureFormat::DXT5 ? VCompressionHelper::EncodeDXT5 : VCompressionHelper::EncodeDXT1A;
  // The file needs the size of the largest level, which is gone after the loop.
  const int width = level.GetWidth();
  const int height = level.GetHeight();
  std::vector<std::vector<uint8_t>> levels;
  // Ends early once the larger side would shrink to nothing: a texture of 2 x 1 gets two levels.
  for (int i = 0; i < kInterfaceMipLevels && std::max(width, height) >> i > 0; ++i, level = level.MakeHalfSize())
    levels.push_back(encode(level.ToBytes(), level.GetWidth(), level.GetHeight()));
  return WriteDataFile(path, MakeZctFile(width, height, format, levels));
}

bool WriteTextures(const NamedCanvases& textures, VTextureFormat format, const std::string& dataFolder)
{
  // Atomic, because several workers may store to it. A failure is only recorded, and the other
  // textures are still written.
  std::atomic<bool> succeeded = true;
  ForEachInParallel(static_cast<int>(textures.size()), [&](int index) {
    // A map has no random access, so each worker walks to its entry. This relies on the map
    // staying unchanged meanwhile.
    const auto& [name, canvas] = *std::next(textures.begin(), index);
    if (!WriteTexture(canvas, format, dataFolder + "/Textures/GUI/" + name + ".zct"))
      succeeded = false;
  });
  return succeeded;
}

bool MakeShapes(const std::string& shapeFile, const std::string& fontFolder, const std::string& dataFolder)
{
  std::optional<NamedCanvases> textures = DrawShapeFile(shapeFile, fontFolder);
  if (!textures)
    return false;
  // Packing takes textures out of the map, so the atlas and the blood trail are added afterwards
  // and become files of their own.
  const PackedAtlas atlas = PackAtlas(*textures, "Textures/GUI/GuiAtlas.zct");
  (*textures)["GuiAtlas"] = atlas.texture;
  (*textures)["blood_drops/trace"] = DrawBloodTrail();
  // The description is written only after all textures were, so a failed texture leaves the old
  // description in place.
  return WriteTextures(*textures, VTextureFormat::DXT5, dataFolder) &&
         WriteDataFile(dataFolder + "/Textures/GuiAtlas.xml",
                       std::vector<uint8_t>(atlas.description.begin(), atlas.description.end()));
}

std::optional<Canvas> ReadStill(const std::string& path)
{
  const VInStreamPtr stream = VOpenFileByPath(path.c_str());
  // A stream that didn't open leaves the buffer empty, and the PNG reader gets to judge that.
  std::vector<uint8_t> file(stream ? static_cast<size_t>(stream->GetSize()) : 0);
  if (stream)
    stream->Read(file.data(), file.size());
  VPicture picture;
  // The reader returns null on success and otherwise the text of the error.
  if (const char* error = VReadPng(file, picture))
  {
    VisError_cl::Warning("VaelInterface: %s: %s", path.c_str(), error);
    return std::nullopt;
  }
  return Canvas::FromBytes(picture.pixels, picture.layout.width, picture.layout.height);
}

bool MakeStills(const std::string& folder, const std::string& dataFolder)
{
  NamedCanvases stills;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
  {
    // The comparison is case-sensitive, so "back.PNG" is skipped.
    if (entry.path().extension() != ".png")
      continue;
    std::optional<Canvas> still = ReadStill(entry.path());
    // Writing starts after the loop, so one unreadable picture means that no still is written.
    if (!still)
      return false;
    // The key keeps subfolders but not the extension: FOLDER/menu/back.png becomes "menu/back" and
    // ends up in DATA/Textures/GUI/menu/back.zct.
    stills[entry.path().lexically_relative(folder).replace_extension()] = std::move(*still);
  }
  return WriteTextures(stills, VTextureFormat::DXT1A, dataFolder);
}
}

int main(int argumentCount, char** arguments)
{
  // Must come before the commands, so that their warnings reach the console.
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  // The count includes the program name, so "shapes" with its three paths makes 5. The exit code
  // is 0 for success, 1 for a failed command and 2 for wrong usage.
  const std::string_view command = argumentCount > 1 ? arguments[1] : "";
  if (command == "shapes" && argumentCount == 5)
    return MakeShapes(arguments[2], arguments[3], arguments[4]) ? 0 : 1;
  if (command == "stills" && argumentCount == 4)
    return MakeStills(arguments[2], arguments[3]) ? 0 : 1;
  std::fprintf(stderr, "usage: VaelInterface shapes FILE FONTS DATA, or stills FOLDER DATA\n");
  return 2;
}
