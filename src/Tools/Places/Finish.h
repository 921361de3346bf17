#pragma once

#include "Engine/Base/Math/Vector.h"

#include <cstdint>
#include <string_view>

// A surface finish. It consists of a material name, from which the game derives footsteps, and a texture.
enum class Finish : uint8_t
{
  // Floors, walls, ceilings
  Parquet,
  OakFloor,
  Marble,
  Cobble,
  Moss,
  Gravel,
  Runner,
  CompassRug,
  Ashlar,
  Stone,
  WhitePlaster,
  GreyPlaster,
  TealDamask,
  RedDamask,
  GoldStars,
  Slate,
  // Things
  Oak,
  Walnut,
  CrateWood,
  Bark,
  Brass,
  Gilt,
  Iron,
  Grate,
  Slats,
  Dial,
  Leather,
  Velvet,
  Books,
  Terracotta,
  Paper,
  Notices,
  Paintings,
  GlobeMap,
  // Plants
  Litter,
  PalmFrond,
  FernFrond,
  Ivy,
  // Transparent or emissive
  Glass,
  CaseGlass,  // the player looks through it when he aims a leap
  Water,
  Puddle,
  NightWindow,
  WarmWindow,
  Bulb,
  GreenBulb,
  VioletBulb,
  RedBulb,
  MoonGlow,
  Display,
  Halo,
  SoftShadow,
  Shaft,
  Count
};

struct FinishData
{
  const char* name;  // name in the files of data/places
  const char* surfaceName;
  const char* texture;  // name of its texture recipe
  const char* userData = "";
  hkvVec3 glow = {};  // emissive colour, multiplied by the texture
  enum
  {
    Opaque,
    CutOut,       // alpha-tested and double-sided
    Transparent,  // ignored by the light baker
    Effect        // ignored by the light baker, and without collision
  } kind = Opaque;
};

const FinishData& GetFinishData(Finish finish);
Finish FindFinish(std::string_view name);  // Finish::Count if the name is unknown
constexpr bool IsBulb(Finish finish)
{
  return finish >= Finish::Bulb && finish <= Finish::RedBulb;
}
constexpr bool IsLaidInCourses(Finish finish)
{
  return finish == Finish::Ashlar || finish == Finish::Slate;
}
hkvVec2 GetTileSize(Finish finish);  // cm
