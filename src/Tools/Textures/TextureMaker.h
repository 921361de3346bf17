#pragma once

#include "Tools/Textures/Recipe.h"

#include <string>

// The rendered maps of a recipe, as RGBA pixels, top row first.
struct TexturePictures
{
  int width = 0;
  int height = 0;
  std::vector<uint8_t> diffuse;
  std::vector<uint8_t> normal;  // x in alpha, y in green
  std::vector<uint8_t> gloss;
};

TexturePictures PaintTexture(const TextureRecipe& recipe);

// Builds the mip chain, full size first. Unlike a plain average, it preserves linear brightness and the alpha coverage
// of foliage, and dulls the gloss of rough surfaces.
std::vector<TexturePictures> MakeLevels(TexturePictures full, TextureRecipe::Kind kind);

// Compresses all levels into the three files whose names are the path and "_diff.zct", "_norm.zct" and "_gloss.zct".
bool WriteTextureFiles(TexturePictures full, TextureRecipe::Kind kind, const std::string& path);

hkvVec3 GetMeanLight(const TextureRecipe& recipe);  // returns the mean albedo of the surface

// Returns a path such as "Textures/wood/wood_hall_oak01", to which "_diff.zct" and so on are appended.
std::string GetTexturePath(std::string_view recipeName);
