#pragma once

#include "Tools/Places/Geometry/Mouldings.h"

#include <span>
#include <string_view>

struct PartOptions
{
  int variant = 0;  // parts of the same kind differ by it
  hkvVec3 size;     // of parts that come in any size, cm
};

// A thing that is placed by its name. It stands on the floor at the origin, or hangs on a wall at y = 0, with its front
// towards -y.
struct Part
{
  const char* name;
  void (*build)(Shape& shape, const PartOptions& options);
};

std::span<const Part> GetFurniture();
std::span<const Part> GetExhibits();
std::span<const Part> GetArchitecture();
std::span<const Part> GetPlants();
std::span<const Part> GetYardParts();
std::span<const Part> GetTownParts();
std::span<const Part> GetClockParts();
std::span<const Part> GetDoors();
std::span<const Part> GetProps();

const Part* FindPart(std::string_view name);  // or null

// Parts that others are made of
void BuildArmillarySphere(Shape& shape, float radius);
void BuildDoorLeaf(Shape& shape, Finish finish, float width, float height);  // hinges at x = 0
void BuildCube(Shape& shape, float size);
