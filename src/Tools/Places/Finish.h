#pragma once

#include "Engine/Base/Math/Vector.h"

#include <cstdint>
#include <string_view>

// What a surface is made of: its name, which the game reads for material, footsteps and echo, and its texture.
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
  // Light goes through them, or comes from them
  Glass,
  Water,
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
  const char* name;  // in the files that describe places
  const char* surfaceName;
  const char* texture;  // recipe
  const char* userData = "";
  hkvVec3 glow = {};  // of what shines by itself; times the texture
  enum
  {
    Opaque,
    CutOut,       // holes by alpha, seen from both sides
    Transparent,  // no part of the baked light
    Effect        // the same, and nothing that could be touched
  } kind = Opaque;
};

const FinishData& GetFinishData(Finish finish);
Finish FindFinish(std::string_view name);  // Finish::Count for a name that is not known
constexpr bool IsBulb(Finish finish)
{
  return finish >= Finish::Bulb && finish <= Finish::RedBulb;
}
hkvVec2 GetTileSize(Finish finish);  // cm
