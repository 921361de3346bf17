// Parts that stand on roofs, and what is under the roofs.

#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

namespace
{
// Builds a stack of bricks with a row of pots. Size: length, depth and height.
void BuildChimney(Shape& shape, const PartOptions& options)
{
  constexpr float kPotDistance = 44;
  const float x = options.size.x / 2, y = options.size.y / 2, top = options.size.z;
  shape.Box(Finish::Ashlar, {-x - 4, -y - 4, 0}, {x + 4, y + 4, 22}, 2);
  shape.Box(Finish::Ashlar, {-x, -y, 22}, {x, y, top - 30}, 1.5f);
  shape.Box(Finish::Stone, {-x - 5, -y - 5, top - 30}, {x + 5, y + 5, top - 20}, 2);
  shape.Box(Finish::Ashlar, {-x - 1, -y - 1, top - 20}, {x + 1, y + 1, top - 8}, 1);
  shape.Box(Finish::Stone, {-x - 8, -y - 8, top - 8}, {x + 8, y + 8, top}, 2.5f);
  const int pots = std::max(1, static_cast<int>(options.size.x / kPotDistance));
  for (int i = 0; i < pots; ++i)
  {
    const float place = (static_cast<float>(i) - static_cast<float>(pots - 1) / 2) * kPotDistance;
    const float height = 34 + 16 * Random(options.variant, i);
    shape.GivingWay([&] {
      shape.At({place, 0, top}, 0, [&] {
        shape.Lathe(
            Finish::Terracotta,
            {{15, 0}, {13, 4}, {12, height - 8}, {15, height - 6}, {15, height}, {10, height}, {9, height - 20}}, 10);
      });
    });
  }
  AddSoftShadow(shape, x + 4, y + 4, 24);
  shape.SolidBox(Finish::Ashlar, {-x, -y, 0}, {x, y, top});
}

// Builds a glass roof over a lit room. Size: length, depth and height.
void BuildSkylight(Shape& shape, const PartOptions& options)
{
  constexpr float kKerb = 34, kBarDistance = 40;
  const float x = options.size.x / 2, y = options.size.y / 2, top = options.size.z;
  shape.Box(Finish::Stone, {-x - 6, -y - 6, 0}, {x + 6, y + 6, kKerb}, 2);
  const hkvVec3 ridge[] = {{-x + y, 0, top}, {x - y, 0, top}};
  const hkvVec3 eaves[] = {{-x, -y, kKerb}, {x, -y, kKerb}, {x, y, kKerb}, {-x, y, kKerb}};
  const auto addSlope = [&](const hkvVec3& left, const hkvVec3& right, const hkvVec3& topLeft,
                            const hkvVec3& topRight) {
    const hkvVec3 along = (right - left).GetNormalized(), normal = along.Cross(topLeft - left).GetNormalized();
    const float length = left.GetDistanceTo(right);
    const auto getPoint = [&](const hkvVec3& corner, float v) {
      return Shape::Point{corner, normal, {(corner - left).Dot(along) / GetTileSize(Finish::WarmWindow).x, v}};
    };
    shape.Grid(Finish::WarmWindow, 2,
               {getPoint(left, 1), getPoint(right, 1), getPoint(topLeft, 0), getPoint(topRight, 0)});

    // The bars rise from the kerb to the ridge, or to the hips, which are at 45 degrees.
    const hkvVec3 rise = topLeft - left - along * y;
    const int bars = static_cast<int>((length / 2 - 10) / kBarDistance);
    for (int i = -bars; i <= bars; ++i)
    {
      const float place = length / 2 + kBarDistance * static_cast<float>(i);
      const hkvVec3 foot = left + along * place;
      shape.Rod(Finish::Iron, foot, foot + rise * std::min({1.0f, place / y, (length - place) / y}), 1.3f, 4);
    }
    shape.Rod(Finish::Iron, Mix(left, topLeft, 0.5f), Mix(right, topRight, 0.5f), 1.3f, 4);
  };
  addSlope(eaves[0], eaves[1], ridge[0], ridge[1]);
  addSlope(eaves[2], eaves[3], ridge[1], ridge[0]);
  addSlope(eaves[1], eaves[2], ridge[1], ridge[1]);
  addSlope(eaves[3], eaves[0], ridge[0], ridge[0]);
  shape.Rod(Finish::Iron, ridge[0], ridge[1], 3, 6);
  for (const auto& [corner, end] : {std::pair(0, 0), std::pair(1, 1), std::pair(2, 1), std::pair(3, 0)})
    shape.Rod(Finish::Iron, eaves[corner], ridge[end], 2.6f, 6);
  AddSoftShadow(shape, x + 6, y + 6, 20);
  shape.SolidBox(Finish::Stone, {-x - 6, -y - 6, 0}, {x + 6, y + 6, top - 4});
}

// Builds the house's landmark: an armillary sphere on a mast with stays. Size z: height of the mast.
void BuildSphereMast(Shape& shape, const PartOptions& options)
{
  const float top = options.size.z;
  shape.Box(Finish::Stone, {-60, -60, 0}, {60, 60, 46}, 3);
  shape.GivingWay([&] {
    shape.Rod(Finish::Iron, {0, 0, 46}, {0, 0, top}, 6, 10);
    shape.Around(4, [&] { shape.Rod(Finish::Iron, {52, 52, 46}, {3, 3, top * 0.7f}, 1, 4); });
  });
  shape.At({0, 0, top}, 0, [&] { BuildArmillarySphere(shape, 74); });
  AddSoftShadow(shape, 60, 60, 26);
  shape.SolidBox(Finish::Stone, {-60, -60, 0}, {60, 60, 46});
  shape.SolidPost(Finish::Iron, 8, top);
}

// Builds a small house on the roof, where the stairs end. Its door is at -y; variant 1 leaves the doorway open for a
// door that moves. Size: width, depth and height.
void BuildStairHouse(Shape& shape, const PartOptions& options)
{
  constexpr float kHalfDoorway = 54, kDoorwayHeight = 212, kDoorwayDepth = 150;
  const float x = options.size.x / 2, y = options.size.y / 2, top = options.size.z;
  if (options.variant == 1)
  {
    shape.Box(Finish::Ashlar, {-x, -y, 0}, {-kHalfDoorway, y, kDoorwayHeight});
    shape.Box(Finish::Ashlar, {kHalfDoorway, -y, 0}, {x, y, kDoorwayHeight});
    shape.Box(Finish::Ashlar, {-kHalfDoorway, -y + kDoorwayDepth, 0}, {kHalfDoorway, y, kDoorwayHeight});
    shape.Box(Finish::Ashlar, {-x, -y, kDoorwayHeight}, {x, y, top});
  }
  else
  {
    shape.Box(Finish::Ashlar, {-x, -y, 0}, {x, y, top}, 2);
    shape.At({-kHalfDoorway, -y - 3, 0}, 0,
             [&] { BuildDoorLeaf(shape, Finish::CrateWood, 2 * kHalfDoorway, kDoorwayHeight); });
  }
  shape.Box(Finish::Slate, {-x - 14, -y - 14, top}, {x + 14, y + 14, top + 12}, 2);
  shape.Sweep(Finish::Stone, Moulding::kFrame, {{-56, -y, 0}, {-56, -y, 214}, {56, -y, 214}, {56, -y, 0}}, false,
              {0, -1, 0});
  AddSoftShadow(shape, x, y, 24);
  shape.SolidBox(Finish::Ashlar, {-x, -y, 0}, {x, y, top});
}

// Builds a telegraph wire over the roof, from the origin to the size.
void BuildWire(Shape& shape, const PartOptions& options)
{
  constexpr int kPieces = 12;
  constexpr float kSag = 34;
  Path way;
  for (int i = 0; i <= kPieces; ++i)
  {
    const float share = static_cast<float>(i) / kPieces;
    way.push_back(options.size * share - hkvVec3(0, 0, kSag * 4 * share * (1 - share)));
  }
  shape.GivingWay([&] {
    for (size_t i = 0; i + 1 < way.size(); ++i)
      shape.Rod(Finish::Iron, way[i], way[i + 1], 0.8f, 3);
  });
}

// Adds a gable on the plane y = 0, with a gap of 230 x 150 for a window in the middle of its foot.
void AddGableWithGap(Shape& shape, float width, float height)
{
  constexpr float kGapWidth = 230, kGapHeight = 150;
  const float middle = width / 2, left = middle - kGapWidth / 2, right = middle + kGapWidth / 2;
  const float shoulder = height * left / middle;  // height of the roof over the sides of the gap
  shape.SolidRectangle(Finish::GreyPlaster, {}, {left, 0, 0}, {0, 0, height});
  shape.SolidRectangle(Finish::GreyPlaster, {right, 0, 0}, {left, 0, 0}, {0, 0, height});
  shape.SolidRectangle(Finish::GreyPlaster, {left, 0, kGapHeight}, {kGapWidth, 0, 0}, {0, 0, height - kGapHeight});
  shape.Triangle(Finish::GreyPlaster, {}, {left, 0, 0}, {left, 0, shoulder});
  shape.Triangle(Finish::GreyPlaster, {right, 0, 0}, {width, 0, 0}, {right, 0, shoulder});
  shape.Rectangle(Finish::GreyPlaster, {left, 0, kGapHeight}, {kGapWidth, 0, 0}, {0, 0, shoulder - kGapHeight});
  shape.Triangle(Finish::GreyPlaster, {left, 0, shoulder}, {right, 0, shoulder}, {middle, 0, height});
}

// Builds the inner side of a gabled roof over a room with low walls: boards on rafters. The ridge runs along x, and the
// east gable has a gap for a window. The origin is the upper south-west corner of the walls. Size: length and depth of
// the room, and height of the ridge above the origin.
void BuildRafters(Shape& shape, const PartOptions& options)
{
  constexpr float kStep = 110;
  const hkvVec3& size = options.size;
  const hkvVec3 ridge(0, size.y / 2, size.z), along(size.x, 0, 0);
  for (const float side : {0.0f, 1.0f})
  {
    const hkvVec3 eaves(0, side * size.y, 0), slope = ridge - eaves;
    const bool isNorth = side > 0;
    const hkvVec3 corner = isNorth ? eaves : eaves + along, right = isNorth ? along : -along;
    shape.Rectangle(Finish::CrateWood, corner, right, slope);
    shape.SolidRectangle(Finish::CrateWood, corner, right, slope);
    constexpr float kThickness = 20;  // thick enough to keep the moonlight out
    shape.Rectangle(Finish::Slate, corner + right + hkvVec3(0, 0, kThickness), -right, slope);
    for (float x = 45; x < size.x; x += kStep)
      shape.Sweep(Finish::Walnut, {{-7, -9}, {7, -9}, {7, 9}, {-7, 9}, {-7, -9}},
                  {eaves + hkvVec3(x, 0, 0), ridge + hkvVec3(x, 0, 0)}, false, {1, 0, 0});
  }
  shape.Box(Finish::Walnut, {0, size.y / 2 - 11, size.z - 22}, {size.x, size.y / 2 + 11, size.z - 2}, 1);
  for (float x = 45 + kStep; x < size.x - kStep / 2; x += 2 * kStep)
    shape.Box(Finish::Walnut, {x - 8, size.y * 0.24f, size.z * 0.46f}, {x + 8, size.y * 0.76f, size.z * 0.46f + 18}, 1);
  shape.Triangle(Finish::GreyPlaster, {}, {0, size.y, 0}, ridge);
  shape.SolidRectangle(Finish::GreyPlaster, {}, {0, size.y, 0}, {0, 0, size.z});
  shape.InFrame(hkvVec3(size.x, size.y, 0), {0, -1, 0}, {1, 0, 0}, {0, 0, 1},
                [&] { AddGableWithGap(shape, size.y, size.z); });
}

// Builds a clock that has been taken apart. Its movement stands in a frame on the bench at the origin.
void BuildMovement(Shape& shape, const PartOptions&)
{
  shape.GivingWay([&] {
    for (const float y : {-11.0f, 11.0f})
      for (const float x : {-24.0f, 24.0f})
        shape.Rod(Finish::Brass, {x, y, 0}, {x, y, 58}, 1.4f, 6);
    for (const float z : {4.0f, 54.0f})
      for (const float y : {-11.0f, 11.0f})
        shape.Box(Finish::Brass, {-27, y - 1.4f, z - 2}, {27, y + 1.4f, z + 2}, 0.6f);
    const struct
    {
      hkvVec2 at;
      float radius;
      int teeth;
    } kWheels[] = {{{-8, 20}, 13, 40}, {{10, 30}, 9, 30}, {{-4, 42}, 7, 24}, {{12, 44}, 5, 18}};
    float depth = -7;
    for (const auto& wheel : kWheels)
    {
      shape.InFrame({wheel.at.x, depth, wheel.at.y}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0},
                    [&] { shape.Gear(Finish::Brass, wheel.radius, wheel.teeth, 1.6f, 5); });
      depth += 4;
    }
  });
}

constexpr Part kRoofParts[] = {
    {"chimney", BuildChimney, true},
    {"skylight", BuildSkylight, true},
    {"sphere_mast", BuildSphereMast, true},
    {"stair_house", BuildStairHouse, true},
    {"wire", BuildWire, true},
    {"rafters", BuildRafters, true},
    {"movement", BuildMovement},
};
}

std::span<const Part> GetRoofParts()
{
  return kRoofParts;
}
