// Paints the textures of the levels.
//
//   VaelTextures paint DATA           writes all textures below DATA/Textures
//   VaelTextures index DATA TARGET    writes the header file of all textures in DATA below TARGET/Textures
//   VaelTextures sheet FILE.png       writes a picture with all textures, lit from the upper left
//   VaelTextures one FILE.png         writes a picture with the texture of that name

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Images/ImageFile.h"
#include "Engine/Render/Images/TextureFile.h"
#include "Tools/Common/Parallel.h"
#include "Tools/Common/PictureFiles.h"
#include "Tools/Textures/NamedPictures.h"
#include "Tools/Textures/TextureMaker.h"

#include <cstdio>
#include <filesystem>

namespace
{
bool Paint(const std::string& dataFolder)
{
  const std::vector<const TextureRecipe*> recipes = GetAllTextureRecipes();
  // Several threads may report a failure, hence the atomic. It is only ever set to false after
  // this, so no success can hide a failure, and the remaining textures are still painted.
  std::atomic<bool> succeeded = WriteNamedPictures(dataFolder);
  ForEachInParallel(static_cast<int>(recipes.size()), [&](int i) {
    const TextureRecipe& recipe = *recipes[static_cast<size_t>(i)];
    if (!WriteTextureFiles(PaintTexture(recipe), recipe.kind, dataFolder + '/' + GetTexturePath(recipe.name)))
      succeeded = false;
  });
  return succeeded;
}

bool Index(const std::string& dataFolder, const std::string& targetFolder)
{
  GlobalHeaderIndex index;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(dataFolder + "/Textures"))
  {
    const std::string path = entry.path().string();
    if (entry.path().extension() != ".zct")
      continue;
    ZctHeader header;
    const VInStreamPtr stream = VOpenFileByPath(path.c_str());
    // One unreadable texture ends the run before anything is written, so an existing header file
    // stays as it was.
    if (!stream || ReadZctHeader(*stream, header) == 0)
      return false;
    // The texture found first stays in the index and the later one is only reported. The directory
    // iterator has no fixed order, so which one wins can differ between machines.
    if (!index.emplace(GetGlobalHeaderKey(path), MakeGlobalHeaderRecord(header)).second)
      VisError_cl::Warning("VaelTextures: %s: another folder holds a texture of the same name", path.c_str());
  }
  return WriteDataFile(targetFolder + "/Textures/GlobalHeader.ZCH", WriteGlobalHeader(index));
}

// Draws a texture with light from the upper left.
void DrawLit(const TexturePictures& pictures, int left, int top, int size, VImage& target)
{
  for (int i = 0; i < size * size; ++i)
  {
    const int x = i % size, y = i / size;
    // Takes the nearest source pixel. The row is divided before it is multiplied by the width, so
    // that it stays a whole row: with a size of 256 and a picture of 1024 x 1024, x = 10 and y = 1
    // give row 4 and column 40.
    const size_t source =
        static_cast<size_t>(y * pictures.height / size * pictures.width + x * pictures.width / size) * 4;
    const auto getSlope = [&](size_t channel) {
      return static_cast<float>(pictures.normal[source + channel]) / 127.5f - 1;
    };
    // The two slopes are in channels 3 and 1 of the normal map, from -1 to 1. A flat spot gets a
    // light of 1.2, and slopes that add up to 1.25 or more get none.
    const float light = 1.2f * std::max(0.0f, 1 - 0.8f * (getSlope(3) + getSlope(1)));
    const float alpha = static_cast<float>(pictures.diffuse[source + 3]) / 255;
    uint8_t* pixel = &target.pixels[static_cast<size_t>((top + y) * target.width + left + x) * 3];
    for (size_t c = 0; c < 3; ++c)
      pixel[c] =
          static_cast<uint8_t>(std::min(255.0f, static_cast<float>(pictures.diffuse[source + c]) * light * alpha));
  }
}

VImage MakeImage(int width, int height)
{
  return {width, height, std::vector<uint8_t>(static_cast<size_t>(width) * static_cast<size_t>(height) * 3)};
}

bool SaveSheet(const std::string& path)
{
  // The 4 additional pixels leave a black gap between the tiles.
  constexpr int kColumns = 8, kTile = 256, kStep = kTile + 4;
  const std::vector<const TextureRecipe*> recipes = GetAllTextureRecipes();
  const int count = static_cast<int>(recipes.size());
  // Rounds the number of rows up: 10 textures need (10 + 7) / 8 = 2 rows.
  VImage sheet = MakeImage(kColumns * kStep, (count + kColumns - 1) / kColumns * kStep);
  // The threads share the sheet without a lock, because their tiles don't overlap. Texture 10 goes
  // to column 2 and row 1, at 520, 260.
  ForEachInParallel(count, [&](int i) {
    DrawLit(PaintTexture(*recipes[static_cast<size_t>(i)]), i % kColumns * kStep, i / kColumns * kStep, kTile, sheet);
  });
  return VSaveImage(path.c_str(), sheet);
}

bool SaveOne(const std::string& path)
{
  // The file name selects the texture: "out/brick.png" asks for "brick". The result is false if
  // there is no such recipe.
  const TextureRecipe* recipe = FindTextureRecipe(std::filesystem::path(path).stem().string());
  if (!recipe)
    return false;
  constexpr int kSize = 1024;
  VImage image = MakeImage(kSize, kSize);
  DrawLit(PaintTexture(*recipe), 0, 0, kSize, image);
  return VSaveImage(path.c_str(), image);
}
}

int main(int argumentCount, char** arguments)
{
  // Without this callback, the messages of the engine, such as the warning in Index, would not be
  // printed here.
  VisError_cl::AddCallback([](VisErrorKind, const VString& text) { std::fprintf(stderr, "%s\n", text.AsChar()); });
  const struct
  {
    std::string_view name;
    bool (*run)(const std::string& path);
  } kCommands[] = {{"paint", Paint}, {"sheet", SaveSheet}, {"one", SaveOne}};
  // These commands take one path. The command index takes two and is handled separately below. A
  // wrong name or number of arguments ends at the usage text with exit code 2.
  for (const auto& command : kCommands)
    if (argumentCount == 3 && command.name == arguments[1])
      return command.run(arguments[2]) ? 0 : 1;
  if (argumentCount == 4 && std::string_view("index") == arguments[1])
    return Index(arguments[2], arguments[3]) ? 0 : 1;
  std::fprintf(stderr, "usage: VaelTextures paint DATA, index DATA TARGET, or sheet|one FILE.png\n");
  return 2;
}
