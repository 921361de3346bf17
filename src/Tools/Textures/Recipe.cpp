/*
 * Joins the recipe tables of all families into one list and searches it by name. The list holds
 * pointers into the tables, so these must outlive it.
 */
#include "Tools/Textures/Recipe.h"

namespace
{
constexpr std::span<const TextureRecipe> (*kFamilies[])() = {GetWoodTextures,  GetStoneTextures,  GetClothTextures,
                                                             GetMetalTextures, GetWallTextures,   GetPictureTextures,
                                                             GetPlantTextures, GetEffectTextures, GetScreenTextures};
}

std::vector<const TextureRecipe*> GetAllTextureRecipes()
{
  std::vector<const TextureRecipe*> recipes;
  for (const auto family : kFamilies)
    for (const TextureRecipe& recipe : family())
      recipes.push_back(&recipe);
  return recipes;
}

const TextureRecipe* FindTextureRecipe(std::string_view name)
{
  // Builds the list anew on each call. If a name occurs twice, the earlier family in kFamilies
  // wins.
  for (const TextureRecipe* recipe : GetAllTextureRecipes())
    if (recipe->name == name)
      return recipe;
  return nullptr;
}
