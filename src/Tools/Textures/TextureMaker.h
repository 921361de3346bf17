#pragma once

#include "Tools/Textures/Recipe.h"

#include <string>

// A recipe as pictures of four bytes a pixel, rows from the top.
struct TexturePictures
{
  int width = 0;
  int height = 0;
  std::vector<uint8_t> diffuse;
  std::vector<uint8_t> normal;  // x in alpha, y in green
  std::vector<uint8_t> gloss;
};

TexturePictures PaintTexture(const TextureRecipe& recipe);

// With all smaller levels, the full size first. They keep what a plain mean would lose: brightness of light, the holes'
// share of leaves, and the dullness of what is rough.
std::vector<TexturePictures> MakeLevels(TexturePictures full, TextureRecipe::Kind kind);

// Compresses all levels into the three files whose names are the path and "_diff.zct", "_norm.zct" and "_gloss.zct".
bool WriteTextureFiles(TexturePictures full, TextureRecipe::Kind kind, const std::string& path);

hkvVec3 GetMeanLight(const TextureRecipe& recipe);  // the share of white light that the surface gives back

// "Textures/wood/wood_hall_oak01", to be followed by "_diff.zct" and so on.
std::string GetTexturePath(std::string_view recipeName);
