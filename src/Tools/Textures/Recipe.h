#pragma once

#include "Tools/Textures/Noise.h"

#include <span>
#include <string_view>
#include <vector>

// One sample of a procedural texture.
struct Texel
{
  hkvVec3 color{0.5f, 0.5f, 0.5f};  // gamma-encoded, 0..1
  float height = 0.0f;              // cm; the normal map is derived from it
  float gloss = 0.5f;               // scales the material's specular highlight, 0..1
  float alpha = 1.0f;
};

// A procedural texture. Its function paints a point of the tile, with u to the right and v downwards, both from 0 to 1.
struct TextureRecipe
{
  const char* name;  // name without "_diff", "_norm" or "_gloss"
  int width;         // pixels, powers of two
  int height;
  hkvVec2 tileSize;  // cm
  void (*paint)(Texel& texel, float u, float v);
  enum Kind
  {
    Solid,
    CutOut  // alpha-tested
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
const TextureRecipe* FindTextureRecipe(std::string_view name);  // null if there is none

// Helpers for recipes

constexpr hkvVec3 Rgb(int red, int green, int blue)
{
  return hkvVec3(static_cast<float>(red), static_cast<float>(green), static_cast<float>(blue)) / 255.0f;
}
constexpr hkvVec3 Scale(const hkvVec3& a, const hkvVec3& b)
{
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}

// Returns the strength of a soft line: 1 within halfWidth of its centre, fading to 0 over the softness.
constexpr float Line(float distance, float halfWidth, float softness)
{
  return 1 - Rise(halfWidth, halfWidth + softness, distance < 0 ? -distance : distance);
}
