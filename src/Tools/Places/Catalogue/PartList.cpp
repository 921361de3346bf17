/*
 * Finds a part by name with a linear search through the families in their listed order. If two
 * parts share a name, the earlier one hides the later.
 */
#include "Tools/Places/Catalogue/Parts.h"

const Part* FindPart(std::string_view name)
{
  constexpr std::span<const Part> (*kFamilies[])() = {GetFurniture, GetExhibits,  GetArchitecture, GetPlants,
                                                      GetYardParts, GetTownParts, GetClockParts,   GetDoors,
                                                      GetProps,     GetWeapons,   GetCellarParts,  GetRoofParts};
  for (const auto family : kFamilies)
    for (const Part& part : family())
      if (part.name == name)
        return &part;
  return nullptr;
}
