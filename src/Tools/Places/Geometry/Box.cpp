#include "Tools/Places/Geometry/Shape.h"
#include "Tools/Textures/Noise.h"

#include <cmath>

// Builds a box with bevelled edges. Its six faces are smaller by the bevel. The strips between them share the normals
// of the faces, which looks like rounded edges.
class BoxMaker
{
public:
  BoxMaker(Shape& shape, Finish finish, const hkvVec3& low, const hkvVec3& high, float bevel)
      : m_Shape(shape),
        m_Finish(finish),
        m_Tile(GetTileSize(finish)),
        m_Center((low + high) / 2),
        m_Half((high - low) / 2),
        m_Bevel(std::min(bevel, 0.9f * std::min({m_Half.x, m_Half.y, m_Half.z})))
  {
    // The grain depends on the position, so that neighbouring boxes look different.
    const hkvVec3 place = shape.ToWorld(m_Center);
    m_GrainStart = Random(static_cast<int>(place.x * 7), static_cast<int>(place.y * 5), static_cast<int>(place.z * 3));
  }

  void AddFace(int axis, float side)
  {
    std::vector<ShapeVertex> corners;
    for (const float second : {-1.0f, 1.0f})
      for (const float first : {-1.0f, 1.0f})
        corners.push_back(GetCorner(axis, MakeSigns(axis, side, first, second)));
    m_Shape.AddChart(2, corners);
    for (size_t i = 0; i < corners.size(); ++i)
      m_FaceCorners[GetFace(axis, side)][i] = corners[i];
    m_Shape.AddFaces(m_Finish, corners, {{0, 1, 3}, {0, 3, 2}});
  }

  // Adds the strip between a face of this axis and one of the next axis.
  void AddEdge(int axis, float side, float nextSide)
  {
    std::vector<ShapeVertex> corners;
    for (const int face : {axis, (axis + 1) % 3})
      for (const float end : {-1.0f, 1.0f})
        corners.push_back(GetCorner(face, MakeSigns(axis, side, nextSide, end)));
    for (size_t i = 0; i < corners.size(); ++i)
      TakeLight(corners[i], axis, side, nextSide, i % 2 ? 1.0f : -1.0f);
    m_Shape.AddFaces(m_Finish, corners, {{0, 1, 3}, {0, 3, 2}});
  }

  void AddTip(float x, float y, float z)
  {
    std::vector<ShapeVertex> corners;
    for (int axis = 0; axis < 3; ++axis)
    {
      corners.push_back(GetCorner(axis, {x, y, z}));
      TakeLight(corners.back(), 0, x, y, z);
    }
    m_Shape.AddFaces(m_Finish, corners, {{0, 1, 2}});
  }

private:
  using Signs = hkvVec3;  // -1 or 1 on each axis

  static size_t GetFace(int axis, float side) { return static_cast<size_t>(axis * 2 + (side > 0)); }
  static Signs MakeSigns(int axis, float own, float next, float last)
  {
    Signs signs;
    signs[axis] = own;
    signs[(axis + 1) % 3] = next;
    signs[(axis + 2) % 3] = last;
    return signs;
  }

  ShapeVertex GetCorner(int axis, const Signs& signs) const  // corner of the face on that axis
  {
    hkvVec3 offset, normal;
    for (int i = 0; i < 3; ++i)
      offset[i] = signs[i] * (m_Half[i] - (i == axis ? 0 : m_Bevel));
    normal[axis] = signs[axis];
    return m_Shape.Place({m_Center + offset, normal, GetTexCoord(axis, offset, normal)});
  }

  hkvVec2 GetTexCoord(int axis, const hkvVec3& offset, const hkvVec3& normal) const
  {
    if (const std::optional<hkvVec2> course = m_Shape.FindPlaceInCourses(m_Finish, m_Center + offset, normal))
      return *course;
    int along = (axis + 1) % 3, across = (axis + 2) % 3;  // the grain follows the longer side
    if (m_Half[across] > m_Half[along])
      std::swap(along, across);
    const hkvVec3 fromLow = offset + m_Half;
    return {fromLow[along] / m_Tile.x + m_GrainStart, fromLow[across] / m_Tile.y + 3 * m_GrainStart};
  }

  // Copies the baked light of a face's corner. A strip takes its light from a single face, because there is no light
  // between charts.
  void TakeLight(ShapeVertex& vertex, int axis, float side, float next, float last) const
  {
    const ShapeVertex& corner = m_FaceCorners[GetFace(axis, side)][static_cast<size_t>((next > 0) + 2 * (last > 0))];
    vertex.chart = corner.chart;
    vertex.lightPlace = corner.lightPlace;
  }

  Shape& m_Shape;
  Finish m_Finish;
  hkvVec2 m_Tile;
  hkvVec3 m_Center;
  hkvVec3 m_Half;
  float m_Bevel;
  float m_GrainStart;
  std::array<std::array<ShapeVertex, 4>, 6> m_FaceCorners;
};

void Shape::Box(Finish finish, const hkvVec3& low, const hkvVec3& high, float bevel)
{
  constexpr float kSides[] = {-1, 1};
  constexpr float kFinestBevel = 1.2f;  // cm; finer bevels would cost 32 triangles and flicker
  bevel = bevel < kFinestBevel ? 0 : bevel;
  BoxMaker maker(*this, finish, low, high, bevel);
  for (int axis = 0; axis < 3; ++axis)
    for (const float side : kSides)
      maker.AddFace(axis, side);
  if (bevel <= 0)
    return;
  for (const float a : kSides)
    for (const float b : kSides)
    {
      for (int axis = 0; axis < 3; ++axis)
        maker.AddEdge(axis, a, b);
      for (const float c : kSides)
        maker.AddTip(a, b, c);
    }
}
