#pragma once

#include "Tools/Textures/Noise.h"

#include <span>
#include <string_view>
#include <vector>

// One point of a texture.
struct Texel
{
  hkvVec3 color{0.5f, 0.5f, 0.5f};  // as it is stored: gamma-encoded, 0..1
  float height = 0.0f;              // cm; the normal map follows from it
  float gloss = 0.5f;               // how much of the material's highlight is left, 0..1
  float alpha = 1.0f;
};

// A texture is a formula over its tile: u to the right, v downwards, 0..1.
struct TextureRecipe
{
  const char* name;  // without "_diff", "_norm", "_gloss"
  int width;         // pixels, powers of two
  int height;
  hkvVec2 tileSize;  // cm
  void (*paint)(Texel& texel, float u, float v);
  enum Kind
  {
    Solid,
    CutOut  // alpha says where there is something
  };
  Kind kind = Solid;
};

std::span<const TextureRecipe> GetWoodTextures();
std::span<const TextureRecipe> GetStoneTextures();
std::span<const TextureRecipe> GetClothTextures();
std::span<const TextureRecipe> GetMetalTextures();
std::span<const TextureRecipe> GetWallTextures();
std::span<const TextureRecipe> GetPictureTextures();
std::span<const TextureRecipe> GetPlantTextures();
std::span<const TextureRecipe> GetEffectTextures();
std::span<const TextureRecipe> GetScreenTextures();

std::vector<const TextureRecipe*> GetAllTextureRecipes();
const TextureRecipe* FindTextureRecipe(std::string_view name);  // or null

// For the formulas

constexpr hkvVec3 Rgb(int red, int green, int blue)
{
  return hkvVec3(static_cast<float>(red), static_cast<float>(green), static_cast<float>(blue)) / 255.0f;
}
constexpr hkvVec3 Scale(const hkvVec3& a, const hkvVec3& b)
{
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}

// A soft line: 1 up to half the width from the centre, 0 one softness further out.
constexpr float Line(float distance, float halfWidth, float softness)
{
  return 1 - Rise(halfWidth, halfWidth + softness, distance < 0 ? -distance : distance);
}
