#pragma once

#include "Tools/Places/Catalogue/Parts.h"

// Light as the game takes it: red, green, blue of 0 to 1 times the strength. It fades to nothing at the radius.
struct LightData
{
  enum
  {
    Point,
    Spot,
    Sun  // parallel; only its direction counts
  } kind = Point;
  hkvVec3 position;
  hkvVec3 direction{0, 0, -1};
  hkvVec3 color{1, 1, 1};
  float radius = 500;
  float strength = 1;
  float angle = 0;         // whole cone, degrees
  int shadowSize = 0;      // 0 casts none
  float shadowStart = 20;  // what is nearer casts none
  float density = 0;       // of the light's visible cone; 0 for none
  float flareScale = 0;    // of its lens flare; 0 for none
};

// A body that shines with the lights that belong to it; places are relative to its origin.
struct LampKind
{
  const char* name;
  void (*build)(Shape& shape);
  std::vector<LightData> lights;  // the body glows with the first one
  float glow = 3.9f;              // luminance of its bulbs
};

const std::vector<LampKind>& GetLampKinds();
const LampKind* FindLampKind(std::string_view name);  // or null
