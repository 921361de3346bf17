/*
 * Checks that the parts of a place are supported, don't pierce each other by mistake and can't
 * fill the camera's picture. Run passes each part to Check, which gathers the part's opaque
 * triangles and tests them against those of all other owners. Overlaps are gathered in a set and
 * reported at the end, so each pair gives one warning however many edges cross. The visible
 * triangles, whose owners are in m_Owners, serve the tests for support and overlap, while
 * m_SolidTree holds the collision shape for the camera test.
 */
#include "Tools/Places/PlacementCheck.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/VString.h"
#include "Tools/Places/Baking/RayTree.h"
#include "Tools/Places/Catalogue/Parts.h"
#include "Tools/Places/Place.h"
#include "Tools/Textures/Noise.h"

#include <algorithm>
#include <set>
#include <string_view>

#include <tinyxml.h>

namespace
{
constexpr uint32_t kRoom = ~0u;  // owner of walls, floors and ceilings

class PlacementChecker
{
public:
  explicit PlacementChecker(const Place& place)
      : m_Place(place),
        m_Owners(place.shape.triangles.size(), kRoom),
        m_SolidTree(MakeSolidTree(place.shape))
  {
    // A part owns one run of triangles. With firstTriangle 12 and triangleCount 3, entries 12 to
    // 14 get its number; triangles outside such runs stay with kRoom.
    for (uint32_t part = 0; part < place.parts.size(); ++part)
      std::fill_n(m_Owners.begin() + place.parts[part].firstTriangle, place.parts[part].triangleCount, part);
  }

  bool Run()
  {
    for (uint32_t part = 0; part < m_Place.parts.size(); ++part)
      Check(part);
    for (const auto& [one, other] : m_Overlaps)
      Warn(one, FormatString("stands in %s of line %i; move it, or say into=\"%s\"", GetName(other),
                             m_Place.parts[other].source->Row(), GetName(other)));
    return m_IsRight;
  }

private:
  const char* GetName(uint32_t part) const { return m_Place.parts[part].part->name; }
  void Warn(uint32_t part, const VString& text)
  {
    const TiXmlElement* source = m_Place.parts[part].source;
    VisError_cl::Warning("Place: %s:%i: %s %s", source->GetDocument()->Value(), source->Row(), GetName(part),
                         text.AsChar());
    m_IsRight = false;
  }

  bool IsSolid(uint32_t triangle) const  // false for leaves, glass and painted shadows, which may overlap with anything
  {
    return GetFinishData(m_Place.shape.triangles[triangle].finish).kind == FinishData::Opaque &&
           !m_Place.backdrop.contains(triangle);
  }
  const hkvVec3& GetCorner(uint32_t triangle, int corner) const
  {
    return m_Place.shape.vertices[m_Place.shape.triangles[triangle].vertices[corner]].position;
  }
  hkvAlignedBBox GetBox(uint32_t triangle) const
  {
    hkvAlignedBBox box;
    for (int corner = 0; corner < 3; ++corner)
      box.ExpandToInclude(GetCorner(triangle, corner));
    return box;
  }

  void Check(uint32_t part)
  {
    hkvAlignedBBox box;
    std::vector<uint32_t> triangles, others;
    for (uint32_t i = 0; i < m_Owners.size(); ++i)
      if (m_Owners[i] == part && IsSolid(i))
      {
        triangles.push_back(i);
        box.ExpandToInclude(GetBox(i));
      }
    CheckSight(part, triangles);
    // Built parts skip the tests below, but their triangles still count as surroundings when
    // another part is checked.
    if (triangles.empty() || m_Place.parts[part].part->isBuilt)
      return;
    // Must stay above the 1.5 cm that Touches reaches, or a support close to the part could be
    // missing from the tree.
    constexpr float kMargin = 5;  // cm
    hkvAlignedBBox surroundings = box;
    surroundings.AddBoundary(kMargin);
    for (uint32_t i = 0; i < m_Owners.size(); ++i)
      if (m_Owners[i] != part && IsSolid(i) && surroundings.Overlaps(GetBox(i)))
        others.push_back(i);

    const auto stay = [](const hkvVec3& point) { return point; };
    const RayTree otherTree = MakeTree(others, stay);
    // This needs the part at its full size, because the smaller one below no longer reaches what
    // it stands on.
    if (std::ranges::none_of(triangles, [&](uint32_t triangle) { return Touches(otherTree, triangle); }))
      Warn(part, "hangs in the air");

    // Makes the part a little smaller, so that objects which only touch don't count as overlapping. An example is a
    // vase on a table.
    const auto drawIn = [&](hkvVec3 point) {
      // Moves each side inwards by kTouch. With a size of 100 the factor is 4 / 100 = 0.04, so a
      // point 50 from the center moves by 2. At a size of 4 or less the factor is 1, and the part
      // shrinks to its center on that axis.
      constexpr float kTouch = 2;  // cm
      const hkvVec3 center = box.GetCenter(), size = box.GetExtent();
      for (int axis = 0; axis < 3; ++axis)
        point[axis] = Mix(point[axis], center[axis], std::min(1.0f, 2 * kTouch / std::max(size[axis], 0.01f)));
      return point;
    };
    const RayTree ownTree = MakeTree(triangles, drawIn);
    const auto follow = [&](const std::vector<uint32_t>& edges, const RayTree& tree, const auto& move) {
      for (const uint32_t triangle : edges)
        for (int corner = 0; corner < 3; ++corner)
          FollowEdge(triangle, tree, move(GetCorner(triangle, corner)), move(GetCorner(triangle, (corner + 1) % 3)));
    };
    // Both calls are needed: where a pole passes through a table top, the pole's edges cross the
    // top, but the top's own edges can all miss the pole.
    follow(triangles, otherTree, drawIn);
    follow(others, ownTree, stay);
  }

  // The player's camera keeps away from solid shapes. Anything else at its height could fill the picture.
  void CheckSight(uint32_t part, const std::vector<uint32_t>& triangles)
  {
    constexpr float kLow = 100, kHigh = 230;  // cm above the ground
    constexpr float kLargestArea = 1000;      // cm2
    const hkvAlignedBBox room(hkvVec3(m_Place.low.x, m_Place.low.y, kLow),
                              hkvVec3(m_Place.high.x, m_Place.high.y, kHigh));
    // A triangle counts with its whole area or not at all, depending on its middle. Counted
    // triangles that form a sheet of 20 by 60 cm add up to 1200 and cause the warning; 20 by 40 cm
    // doesn't.
    float area = 0;
    for (const uint32_t triangle : triangles)
    {
      const hkvVec3 corner = GetCorner(triangle, 0), toSecond = GetCorner(triangle, 1) - corner,
                    toThird = GetCorner(triangle, 2) - corner, middle = corner + (toSecond + toThird) / 3;
      if (room.Contains(middle) && !m_Place.shape.triangles[triangle].givesWay && !IsNearSolid(middle))
        area += toSecond.Cross(toThird).GetLength() / 2;
    }
    if (area > kLargestArea)
      Warn(part, "lets the camera through, so it may fill the picture; make it solid, or build it with GivingWay");
  }

  bool IsNearSolid(const hkvVec3& point) const  // also true inside
  {
    constexpr float kNear = 15, kStepBack = 1;  // without the step, a ray would miss a surface that contains the point
    for (int i = 0; i < 27; ++i)                // along the axes and diagonals
    {
      // The base 3 digits of i choose -1, 0 or 1 for each axis. For example, 5 gives (1, 0, -1),
      // and 13 gives the zero vector, which has no direction and is skipped.
      const hkvVec3 way(static_cast<float>(i % 3 - 1), static_cast<float>(i / 3 % 3 - 1),
                        static_cast<float>(i / 9 - 1));
      if (way.IsZero())
        continue;
      const hkvVec3 direction = way.GetNormalized();
      const RayTree::Hit hit = m_SolidTree.FindFirst(point - direction * kStepBack, direction);
      // Meeting the back of a surface first means that the point is inside a solid, at any
      // distance. The step back is added to the limit because the distance counts from the start
      // of the ray.
      if (hit.HasMet() && (hit.isBehind || hit.distance < kNear + kStepBack))
        return true;
    }
    return false;
  }

  static RayTree MakeSolidTree(const Shape& shape)
  {
    std::vector<RayTree::Triangle> triangles;
    for (const ShapeTriangle& triangle : shape.solidTriangles)
    {
      const auto [first, second, third] = triangle.vertices;
      const hkvVec3& corner = shape.solidVertices[first];
      triangles.push_back(
          {corner, shape.solidVertices[second] - corner, shape.solidVertices[third] - corner, 0, false});
    }
    return RayTree(std::move(triangles));
  }

  template <typename Move>
  RayTree MakeTree(const std::vector<uint32_t>& numbers, const Move& move) const
  {
    std::vector<RayTree::Triangle> triangles;
    for (const uint32_t i : numbers)
    {
      const hkvVec3 corner = move(GetCorner(i, 0));
      triangles.push_back({corner, move(GetCorner(i, 1)) - corner, move(GetCorner(i, 2)) - corner, i, false});
    }
    return RayTree(std::move(triangles));
  }

  // Sends short rays along the three axes through the corners, from 1.5 cm before each corner to
  // 1.5 cm behind it. One hit is enough.
  bool Touches(const RayTree& others, uint32_t triangle) const
  {
    constexpr float kNear = 1.5f;  // cm
    for (int corner = 0; corner < 3; ++corner)
      for (const hkvVec3& direction : {hkvVec3(0, 0, 1), hkvVec3(1, 0, 0), hkvVec3(0, 1, 0)})
        if (others.IsBlocked(GetCorner(triangle, corner) - direction * kNear, direction, 2 * kNear))
          return true;
    return false;
  }

  void FollowEdge(uint32_t triangle, const RayTree& tree, const hkvVec3& from, const hkvVec3& to)
  {
    constexpr float kStep = 0.05f;
    const float length = from.GetDistanceTo(to);
    const hkvVec3 direction = (to - from) / std::max(length, 1e-3f);
    // Walks from surface to surface along the edge. The extra step after a hit starts the next ray
    // behind that surface, which would otherwise be met again.
    for (float place = 0; place < length; place += kStep)
    {
      const RayTree::Hit hit = tree.FindFirst(from + direction * place, direction);
      place += hit.distance;
      if (!hit.HasMet() || place > length)
        return;
      // kRoom is the largest number, so it always lands in other, and one comparison drops
      // overlaps with the room. Sorting also makes the pair the same from whichever side it is
      // found.
      const auto [one, other] = std::minmax(m_Owners[triangle], m_Owners[hit.number]);
      if (other != kRoom && !IsMeant(m_Place.parts[one], m_Place.parts[other]))
        m_Overlaps.emplace(one, other);
    }
  }

  static bool IsMeant(const PlacedPart& one, const PlacedPart& other)
  {
    // The name only has to occur somewhere in the attribute, so one attribute can list several
    // targets.
    const auto goesInto = [](const PlacedPart& part, const PlacedPart& target) {
      const char* into = part.source->Attribute("into");
      return into && std::string_view(into).find(target.part->name) != std::string_view::npos;
    };
    return goesInto(one, other) || goesInto(other, one);
  }

  const Place& m_Place;
  std::vector<uint32_t> m_Owners;  // owners of the triangles
  RayTree m_SolidTree;
  std::set<std::pair<uint32_t, uint32_t>> m_Overlaps;  // pairs of overlapping parts
  bool m_IsRight = true;
};
}

bool CheckPlacement(const Place& place)
{
  return PlacementChecker(place).Run();
}
