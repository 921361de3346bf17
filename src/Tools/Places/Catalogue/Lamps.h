#pragma once

#include "Tools/Places/Catalogue/Parts.h"

// A light for the game: an RGB colour from 0 to 1 and a strength. It falls off to zero at the radius.
struct LightData
{
  enum
  {
    Point,
    Spot,
    Sun  // directional
  } kind = Point;
  hkvVec3 position;
  hkvVec3 direction{0, 0, -1};
  hkvVec3 color{1, 1, 1};
  float radius = 500;
  float strength = 1;
  float angle = 0;         // full cone angle in degrees
  int shadowSize = 0;      // 0 casts no shadow
  float shadowStart = 20;  // near plane of the shadow map
  float density = 0;       // density of the light's volumetric cone; 0 for none
  float flareScale = 0;    // scale of the light's lens flare; 0 for none
};

// A lamp model with its lights, whose positions are relative to its origin.
struct LampKind
{
  const char* name;
  void (*build)(Shape& shape);
  std::vector<LightData> lights;  // the lamp's body glows with the colour of the first light
  float glow = 3.9f;              // luminance of the lamp's bulbs
};

const std::vector<LampKind>& GetLampKinds();
const LampKind* FindLampKind(std::string_view name);  // null if there is none
