#pragma once

#include "Tools/Places/Geometry/Mouldings.h"

#include <span>
#include <string_view>

struct PartOptions
{
  int variant = 0;  // selects among variations of the part
  hkvVec3 size;     // cm; used by parts of variable size
};

// A catalogue item that scene descriptions place by name. It stands on the floor at the origin, or hangs on a wall at y
// = 0. It faces -y.
struct Part
{
  const char* name;
  void (*build)(Shape& shape, const PartOptions& options);
  bool isBuilt = false;  // the part belongs to the house and its grounds, and may overlap with others of its kind
};

std::span<const Part> GetFurniture();
std::span<const Part> GetExhibits();
std::span<const Part> GetArchitecture();
std::span<const Part> GetPlants();
std::span<const Part> GetYardParts();
std::span<const Part> GetTownParts();
std::span<const Part> GetClockParts();
std::span<const Part> GetCellarParts();
std::span<const Part> GetRoofParts();
std::span<const Part> GetDoors();
std::span<const Part> GetProps();
std::span<const Part> GetWeapons();

const Part* FindPart(std::string_view name);  // null if there is none

// Building blocks shared by several parts
void BuildArmillarySphere(Shape& shape, float radius);
void BuildDoorLeaf(Shape& shape, Finish finish, float width, float height);  // the hinges are at x = 0
void BuildCube(Shape& shape, float size);
