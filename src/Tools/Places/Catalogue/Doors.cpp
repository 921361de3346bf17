/*
 * Builds three kinds of door and a ledge from a width and, for the doors, a height. A door runs
 * from x = 0 to its width and lies astride y = 0, so it is placed by one edge, while the ledge is
 * centred on its origin. BuildWoodenDoor picks a finish and leaves the rest to BuildDoorLeaf,
 * which has external linkage. Each door ends with one solid box that ignores its handles and
 * panes.
 */
#include "Tools/Places/Catalogue/Parts.h"

void BuildDoorLeaf(Shape& shape, Finish finish, float width, float height)
{
  // The border is 13% of the width, capped at 12: a leaf of 80 gets 10.4, one of 100 gets 12.
  const float border = std::min(12.0f, width * 0.13f), middle = height * 0.38f;
  shape.Box(finish, {0, -3, 0}, {width, 3, height}, 0.6f);
  // Moves to the middle of the leaf first, so that the mirrored copy of the panels lands on the
  // same leaf.
  shape.At({width / 2, 0, 0}, 0, [&] {
    const float left = -width / 2 + border, right = width / 2 - border;
    shape.Mirrored([&] {
      shape.At({0, -3, 0}, 0, [&] {
        AddRaisedPanel(shape, finish, left, right, 16, middle);
        AddRaisedPanel(shape, finish, left, right, middle + 10, height * 0.5f + 10);
        AddRaisedPanel(shape, finish, left, right, height * 0.5f + 20, height - 14);
      });
    });
  });
  for (const float side : {-1.0f, 1.0f})
  {
    shape.Box(Finish::Brass, {width - 12, side * 3.4f - 0.5f, height * 0.40f},
              {width - 6, side * 3.4f + 0.5f, height * 0.40f + 24}, 0.4f);
    // The handle must meet its plate, which spans 24 from 40% of the height. At a height of 220
    // the plate covers 88 to 112 and the handle sits at 101.2.
    shape.Rod(Finish::Brass, {width - 9, side * 3, height * 0.46f}, {width - 9, side * 8, height * 0.46f}, 0.9f);
    shape.Rod(Finish::Brass, {width - 9, side * 8, height * 0.46f}, {width - 21, side * 8, height * 0.46f}, 1);
  }
  shape.SolidBox(finish, {0, -3, 0}, {width, 3, height});
}

namespace
{
void BuildWoodenDoor(Shape& shape, const PartOptions& options)  // variant 1 has rough boards and is for the yard
{
  BuildDoorLeaf(shape, options.variant == 1 ? Finish::CrateWood : Finish::Oak, options.size.x, options.size.z);
}

void BuildGlassDoor(Shape& shape, const PartOptions& options)
{
  const float width = options.size.x, height = options.size.z;
  for (const auto& [low, high] : {std::pair(hkvVec3(0, -2.5f, 0), hkvVec3(9, 2.5f, height)),
                                  std::pair(hkvVec3(width - 9, -2.5f, 0), hkvVec3(width, 2.5f, height)),
                                  std::pair(hkvVec3(9, -2.5f, 0), hkvVec3(width - 9, 2.5f, 40)),
                                  std::pair(hkvVec3(9, -2.5f, height - 9), hkvVec3(width - 9, 2.5f, height))})
    shape.Box(Finish::Iron, low, high, 0.6f);
  for (const float z : {95.0f, 150.0f})
    shape.Rod(Finish::Iron, {9, 0, z}, {width - 9, 0, z}, 1.4f, 4);
  shape.Rod(Finish::Iron, {width / 2, 0, 40}, {width / 2, 0, height - 9}, 1.4f, 4);
  // Fills the opening between the bars: 49 is the lower plate's 40 plus the upper bar's 9.
  shape.Rectangle(Finish::Glass, {9, 0, 40}, {width - 18, 0, 0}, {0, 0, height - 49});
  shape.Rod(Finish::Brass, {width - 5, -6, 85}, {width - 5, -6, 125}, 1.2f);
  shape.SolidBox(Finish::Iron, {0, -3, 0}, {width, 3, height});
}

void BuildShutter(Shape& shape, const PartOptions& options)
{
  const float width = options.size.x, height = options.size.z;
  shape.Rectangle(Finish::Slats, {0, -3, 0}, {width, 0, 0}, {0, 0, height});
  // Starts at the far edge and runs back, so that the cross product of its edges points to +y,
  // opposite to the first sheet.
  shape.Rectangle(Finish::Slats, {width, 3, 0}, {-width, 0, 0}, {0, 0, height});
  shape.Box(Finish::Iron, {0, -5, 0}, {width, 5, 7}, 1);
  shape.SolidBox(Finish::Slats, {0, -4, 0}, {width, 4, height});
}

void BuildDoorHood(Shape& shape,
                   // A ledge over a frame; size x: width of the frame; the origin is the top of the frame.
                   const PartOptions& options)
{
  const float half = options.size.x / 2;
  shape.Box(Finish::Oak, {-half, -12, 0}, {half, 0, 10}, 1);
  shape.Sweep(Finish::Oak, Moulding::kDoorHood, {{half + 8, 0, 10}, {-half - 8, 0, 10}}, false, {0, 0, 1});
}

constexpr Part kDoorsParts[] = {{"door_hood", BuildDoorHood, true},
                                {"door", BuildWoodenDoor},
                                {"glass_door", BuildGlassDoor},
                                {"shutter", BuildShutter}};
}

std::span<const Part> GetDoors()
{
  return kDoorsParts;
}
