/*
 * Turns parts described in local coordinates into world-space meshes with light charts, and
 * separately into collision geometry. The drawn surfaces here pass through Grid, which places the
 * points, lets AddChart spread light samples over them and hands them to AddFaces for winding,
 * tangents and storage. The current frame, draw distance and give-way flag are shared state that
 * holds while a build callback runs and is then put back, so calls can be nested. Collision
 * methods use only the frame and append to their own lists.
 */
#include "Tools/Places/Geometry/Shape.h"

#include "Tools/Textures/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace
{
constexpr float kLightSpacing = 25;        // cm between samples of baked light
constexpr float kNarrow = 6;               // cm; narrower strips have a single row of samples
constexpr float kTurnBetweenSamples = 75;  // degrees
constexpr float kLongestPiece = 600;       // cm; longer surfaces are cut, so that invisible parts can be culled

hkvVec3 ToVec3(hkvVec2 flat, float z = 0)
{
  return {flat.x, flat.y, z};
}

// Returns the direction in which the texture runs, from its change over a face.
hkvVec3 GetTextureDirection(const ShapeVertex& a, const ShapeVertex& b, const ShapeVertex& c, bool& isMirrored)
{
  // Solves toB = right * texB.x + down * texB.y, and the same for toC, for the directions in which
  // the two texture coordinates grow.
  const hkvVec3 toB = b.position - a.position, toC = c.position - a.position;
  const hkvVec2 texB = b.texCoord - a.texCoord, texC = c.texCoord - a.texCoord;
  const float determinant = texB.x * texC.y - texB.y * texC.x;
  // Without texture area there is no solution. The zero result adds nothing to the caller's sum,
  // and isMirrored keeps its earlier value.
  if (std::fabs(determinant) < 1e-12f)
    return {};
  const hkvVec3 right = (toB * texC.y - toC * texB.y) / determinant, down = (toC * texB.x - toB * texC.x) / determinant;
  // In Rectangle, the normal crossed with right points up while the second coordinate grows
  // downwards, so this becomes true and the tangent's w is -1.
  isMirrored = a.normal.Cross(right).Dot(down) < 0;
  return right.GetNormalized();
}

hkvVec4 GetTangent(const hkvVec3& normal, const hkvVec3& direction, bool isMirrored)
{
  // Removes the part along the normal, so that the tangent lies in the surface even where it was
  // summed over bent faces.
  hkvVec3 tangent = direction - normal * normal.Dot(direction);
  // Nothing is left if the texture gave no direction or the sum cancelled out. Any perpendicular
  // will do then, made with an axis that is not nearly parallel to the normal.
  if (tangent.IsZero(1e-4f))
    tangent = normal.Cross(std::fabs(normal.z) < 0.9f ? hkvVec3(0, 0, 1) : hkvVec3(1, 0, 0));
  return {tangent.GetNormalized(), isMirrored ? -1.0f : 1.0f};
}
}

Profile MakeCircle(float radius, int sides)
{
  Profile circle;
  for (int i = 0; i <= sides; ++i)
  {
    const float angle = static_cast<float>(i) * 2 * kPi / static_cast<float>(sides);
    circle.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  // Four sides give five points. Copying the first avoids a hairline crack from rounding at the
  // full turn.
  circle.back() = circle.front();
  return circle;
}

Path MakeRing(float radius, int sides, float z)
{
  Path ring;
  const Profile circle = MakeCircle(radius, sides);
  // Leaves out the repeated last point, so users of the ring have to close it themselves.
  for (int i = 0; i < sides; ++i)
    ring.push_back(ToVec3(circle[static_cast<size_t>(i)], z));
  return ring;
}

// Places

void Shape::InFrame(const hkvVec3& origin, const hkvVec3& x, const hkvVec3& y, const hkvVec3& z, const Build& build)
{
  const Frame outer = m_Frame;
  // The new axes and origin are given in the outer frame, so nested calls combine. Axes that are
  // not of unit length scale the content.
  m_Frame = {outer.Turn(x), outer.Turn(y), outer.Turn(z), outer.ToWorld(origin)};
  build();
  m_Frame = outer;
}

void Shape::At(const hkvVec3& position, float yaw, const Build& build, float scale)
{
  // The scale goes into the axes. A yaw of 90 turns the local x axis to the outer y axis.
  const float cosine = scale * std::cos(yaw / kDegreesPerRadian), sine = scale * std::sin(yaw / kDegreesPerRadian);
  InFrame(position, {cosine, sine, 0}, {-sine, cosine, 0}, {0, 0, scale}, build);
}

void Shape::Mirrored(const Build& build)
{
  // This is a rotation rather than a reflection, so the winding of collision triangles stays
  // valid.
  Around(2, build);
}

void Shape::Around(int count, const Build& build, float start)
{
  // Three copies from a start of 30 stand at 30, 150 and 270 degrees.
  for (int i = 0; i < count; ++i)
    At({}, start + static_cast<float>(i) * 360 / static_cast<float>(count), build);
}

void Shape::UpTo(float distance, const Build& build)
{
  constexpr float kUnit = 500;
  const uint8_t outer = m_Reach;
  // Rounds down: 1800 cm becomes 3 units, or 15 m. The distance must be at least 500, since 0
  // means no limit, and below 128000 to fit the byte.
  m_Reach = static_cast<uint8_t>(distance / kUnit);
  build();
  m_Reach = outer;
}

void Shape::GivingWay(const Build& build)
{
  const bool outer = m_GivesWay;
  m_GivesWay = true;
  build();
  // Restores the outer value instead of false, so that a nested call does not end the effect for
  // the rest of the outer content.
  m_GivesWay = outer;
}

// Grids

std::optional<hkvVec2> Shape::FindPlaceInCourses(Finish finish, const hkvVec3& position, const hkvVec3& normal) const
{
  constexpr float kNearlyLevel = 0.98f;
  const hkvVec3 outwards = m_Frame.Turn(normal).GetNormalized();
  // Within about 11 degrees of level the cross product with the z axis would be too short to give
  // a reliable horizontal direction.
  if (!IsLaidInCourses(finish) || std::fabs(outwards.z) > kNearlyLevel)
    return std::nullopt;
  // World coordinates rather than local ones make the courses independent of the part's own frame.
  const hkvVec3 place = m_Frame.ToWorld(position), right = hkvVec3(0, 0, 1).Cross(outwards).GetNormalized(),
                up = outwards.Cross(right);
  const hkvVec2 tile = GetTileSize(finish);
  return hkvVec2(place.Dot(right) / tile.x, -place.Dot(up) / tile.y);
}

ShapeVertex Shape::Place(const Point& point) const
{
  ShapeVertex vertex;
  vertex.position = m_Frame.ToWorld(point.position);
  // The frame can carry a scale, so the turned normal needs its unit length back.
  vertex.normal = m_Frame.Turn(point.normal).GetNormalized();
  vertex.texCoord = point.texCoord;
  return vertex;
}

namespace
{
// One direction of a grid: the positions of its lines as shares of the length, the length, and the angle by which the
// grid bends.
struct GridSide
{
  std::vector<float> places{0.0f};
  float length = 0;
  float turn = 0;  // degrees

  int GetSampleCount() const
  {
    // A flat side of 60 cm needs three steps and so four samples. A bend of 100 degrees asks for
    // at least two steps, however short the side is.
    const int byLength = static_cast<int>(std::ceil(length / kLightSpacing)),
              byTurn = static_cast<int>(std::ceil(turn / kTurnBetweenSamples));
    return length < kNarrow && turn < 1 ? 1 : 1 + std::max({byLength, byTurn, 1});
  }

  // Returns the cell under a sample, and the position within the cell.
  std::pair<size_t, float> FindCell(int sample, int sampleCount) const
  {
    constexpr float kInset = 2;  // cm; keeps the outer samples away from adjacent surfaces
    // The inset is a share of the length: 0.02 for 100 cm. The limit of a quarter keeps the lower
    // bound of the clamp below the upper one on short sides.
    const float inset = std::min(0.25f, kInset / std::max(length, 1.0f));
    const float share = sampleCount == 1 ? 0.5f
                                         : std::clamp(static_cast<float>(sample) / static_cast<float>(sampleCount - 1),
                                                      inset, 1 - inset);
    size_t cell = 0;
    // Stops at the last cell at the latest, so that the line after it exists. This needs at least
    // two lines.
    while (cell + 2 < places.size() && places[cell + 1] < share)
      ++cell;
    // Lines that coincide make a cell without width, which must not be divided by.
    const float width = places[cell + 1] - places[cell];
    return {cell, width > 0 ? Clamp01((share - places[cell]) / width) : 0.0f};
  }
};

// Measures one direction of the grid. The stride is the distance between the corners of neighbouring lines.
GridSide MeasureSide(const std::vector<ShapeVertex>& corners, size_t lines, size_t stride, size_t others,
                     size_t otherStride)
{
  GridSide side;
  for (size_t i = 1; i < lines; ++i)
  {
    // The widest distance counts, so a fan is sampled for its rim and not for its tip, where the
    // points coincide.
    float step = 0;
    for (size_t j = 0; j < others; ++j)
      step = std::max(step, corners[i * stride + j * otherStride].position.GetDistanceTo(
                                corners[(i - 1) * stride + j * otherStride].position));
    // The bend is taken along the middle line only, which stands for all the others.
    const size_t middle = others / 2 * otherStride;
    side.turn += corners[i * stride + middle].normal.GetAngleBetween(corners[(i - 1) * stride + middle].normal);
    side.places.push_back(side.length += step);
  }
  // Turns distances into shares from 0 to 1. If all lines coincide, they stay at 0.
  for (float& place : side.places)
    place = side.length > 0 ? place / side.length : 0;
  return side;
}
}

void Shape::AddChart(size_t columns, std::vector<ShapeVertex>& corners)
{
  // The corners must fill whole rows, with at least two rows and two columns.
  const size_t rows = corners.size() / columns;
  const GridSide across = MeasureSide(corners, columns, 1, rows, columns),
                 down = MeasureSide(corners, rows, columns, columns, 1);
  LightChart chart{across.GetSampleCount(), down.GetSampleCount(), {}, {}};
  for (int j = 0; j < chart.rows; ++j)
    for (int i = 0; i < chart.columns; ++i)
    {
      const auto [column, shareX] = across.FindCell(i, chart.columns);
      const auto [row, shareY] = down.FindCell(j, chart.rows);
      // The first corner of the cell. Its neighbours in the next column and row exist because
      // FindCell never returns the last line.
      const ShapeVertex* cell = &corners[row * columns + column];
      // The shares are captured by name because C++17 lambdas cannot capture structured bindings
      // directly.
      const auto mix = [&, shareX = shareX, shareY = shareY](hkvVec3 ShapeVertex::*member) {
        return Mix(Mix(cell[0].*member, cell[1].*member, shareX),
                   Mix(cell[columns].*member, cell[columns + 1].*member, shareX), shareY);
      };
      chart.positions.push_back(mix(&ShapeVertex::position));
      chart.normals.push_back(mix(&ShapeVertex::normal).GetNormalized());
    }
  for (size_t i = 0; i < corners.size(); ++i)
  {
    // The chart is appended after this loop, so the current count is its index.
    corners[i].chart = static_cast<int>(charts.size());
    corners[i].lightPlace = {across.places[i % columns], down.places[i / columns]};
  }
  charts.push_back(std::move(chart));
}

void Shape::AddFaces(Finish finish, std::vector<ShapeVertex> corners, const std::vector<Face>& faces)
{
  // Must be read before the vertices are appended, because the faces count from 0 within this
  // patch.
  const uint32_t first = static_cast<uint32_t>(vertices.size());
  std::vector<hkvVec3> directions(corners.size());
  // One sign serves the whole patch, set by the last face that has texture area.
  bool isMirrored = false;
  for (auto [a, b, c] : faces)
  {
    const hkvVec3 outside =
        (corners[b].position - corners[a].position).Cross(corners[c].position - corners[a].position);
    if (outside.GetLengthSquared() < 1e-6f)  // happens at the tips of turned pieces
      continue;
    const hkvVec3 direction = GetTextureDirection(corners[a], corners[b], corners[c], isMirrored);
    // Summing over the faces at a corner gives a smooth tangent where they share it.
    for (const uint32_t corner : {a, b, c})
      directions[corner] += direction;
    // The winding follows the normals, so callers may list grid points in either direction. Only
    // the loop's copy of the face is swapped.
    if (outside.Dot(corners[a].normal + corners[b].normal + corners[c].normal) < 0)
      std::swap(b, c);
    triangles.push_back({{first + a, first + b, first + c}, finish, m_Reach, m_GivesWay});
  }
  for (size_t i = 0; i < corners.size(); ++i)
    corners[i].tangent = GetTangent(corners[i].normal, directions[i], isMirrored);
  vertices.insert(vertices.end(), corners.begin(), corners.end());
}

void Shape::Grid(Finish finish, int columnCount, const std::vector<Point>& points)
{
  const uint32_t columns = static_cast<uint32_t>(columnCount);
  std::vector<ShapeVertex> corners;
  for (const Point& point : points)
    corners.push_back(Place(point));
  // Has to come before AddFaces, which stores the corners with the chart coordinates set here.
  AddChart(columns, corners);
  std::vector<Face> faces;
  // Skips the last row and the last column, which start no cell. With three columns, the first
  // cell gives the faces 0, 1, 4 and 0, 4, 3.
  for (uint32_t corner = 0; corner + columns < points.size(); ++corner)
    if (corner % columns + 1 < columns)
    {
      faces.push_back({corner, corner + 1, corner + columns + 1});
      faces.push_back({corner, corner + columns + 1, corner + columns});
    }
  AddFaces(finish, std::move(corners), faces);
}

// Flat shapes

void Shape::Rectangle(Finish finish, const hkvVec3& corner, const hkvVec3& right, const hkvVec3& up,
                      hkvVec2 textureStart)
{
  const hkvVec2 tile = GetTileSize(finish);
  const float width = right.GetLength(), height = up.GetLength();
  // The order of right and up decides which side is the front. Neither may have zero length.
  const hkvVec3 x = right / width, y = up / height, normal = x.Cross(y);
  // A width of 1300 cm gives three pieces of about 433 cm.
  const int piecesX = static_cast<int>(std::ceil(width / kLongestPiece)),
            piecesY = static_cast<int>(std::ceil(height / kLongestPiece));
  // Texture coordinates come from the position in the frame and not from the corner, so coplanar
  // rectangles in one frame continue each other's pattern.
  const auto getPoint = [&](float shareX, float shareY) {
    const hkvVec3 position = corner + right * shareX + up * shareY;
    return Point{
        position, normal, {position.Dot(x) / tile.x + textureStart.x, textureStart.y - position.Dot(y) / tile.y}};
  };
  for (int j = 0; j < piecesY; ++j)
    for (int i = 0; i < piecesX; ++i)
    {
      const float left = static_cast<float>(i) / static_cast<float>(piecesX),
                  low = static_cast<float>(j) / static_cast<float>(piecesY);
      // Computed in the same way as the start of the next piece, so that the edges meet exactly.
      const float end = static_cast<float>(i + 1) / static_cast<float>(piecesX),
                  top = static_cast<float>(j + 1) / static_cast<float>(piecesY);
      Grid(finish, 2, {getPoint(left, low), getPoint(end, low), getPoint(left, top), getPoint(end, top)});
    }
}

void Shape::Picture(Finish finish, const hkvVec3& lowerLeft, const hkvVec3& right, const hkvVec3& up, hkvVec2 from,
                    hkvVec2 to)
{
  const hkvVec3 normal = right.Cross(up).GetNormalized();
  // The second texture coordinate grows downwards, so the lower left corner combines the left of
  // one texture corner with the bottom of the other.
  Grid(finish, 2,
       {{lowerLeft, normal, {from.x, to.y}},
        {lowerLeft + right, normal, to},
        {lowerLeft + up, normal, from},
        {lowerLeft + right + up, normal, {to.x, from.y}}});
}

void Shape::Triangle(Finish finish, const hkvVec3& a, const hkvVec3& b, const hkvVec3& c)
{
  const hkvVec2 tile = GetTileSize(finish);
  const hkvVec3 normal = (b - a).Cross(c - a).GetNormalized(), x = (b - a).GetNormalized(), y = normal.Cross(x);
  const auto getPoint = [&](const hkvVec3& position) {
    const hkvVec2 place((position - a).Dot(x) / tile.x, -(position - a).Dot(y) / tile.y);
    return Point{position, normal, FindPlaceInCourses(finish, position, normal).value_or(place)};
  };
  // Repeating c makes a grid of two by two points. Its second face has no area and is dropped by
  // AddFaces.
  Grid(finish, 2, {getPoint(a), getPoint(b), getPoint(c), getPoint(c)});
}

void Shape::Disc(Finish finish, float radius, float irregularity)
{
  constexpr int kSides = 40;
  const hkvVec2 tile = GetTileSize(finish);
  std::vector<Point> points;
  // The first row lies entirely at the centre and the second on the rim. One face of each cell
  // thus has no area, which leaves 40 triangles.
  for (const float share : {0.0f, 1.0f})
    for (const hkvVec2& direction : MakeCircle(1, kSides))
    {
      const float angle = std::atan2(direction.y, direction.x);
      // Whole multiples of the angle make the wave close after a full turn. The amplitudes add up
      // to 0.72, so an irregularity of 0.1 moves the rim by at most 7.2 percent.
      const float wave =
          0.30f * std::sin(3 * angle + radius) + 0.22f * std::sin(7 * angle + 2 * radius) + 0.2f * std::sin(13 * angle);
      const hkvVec3 place = ToVec3(direction * (share * radius * (1 + irregularity * wave)));
      // The cobbles below a puddle continue those around it.
      const hkvVec3 seen = finish == Finish::Puddle ? m_Frame.ToWorld(place) : place + hkvVec3(tile.x, -tile.y, 0) / 2;
      // Other finishes are shifted by half a tile, which puts the texture's middle, (0.5, 0.5), at
      // the centre of the disc.
      points.push_back({place, {0, 0, 1}, {seen.x / tile.x, -seen.y / tile.y}});
    }
  Grid(finish, kSides + 1, points);
}

// Solid surfaces

void Shape::SolidRectangle(Finish finish, const hkvVec3& corner, const hkvVec3& right, const hkvVec3& up)
{
  const uint32_t first = static_cast<uint32_t>(solidVertices.size());
  for (const hkvVec3& point : {corner, corner + right, corner + right + up, corner + up})
    solidVertices.push_back(m_Frame.ToWorld(point));
  // Unlike in AddFaces, nothing corrects the winding here. The front is the side to which right
  // crossed with up points.
  solidTriangles.push_back({{first, first + 1, first + 2}, finish, 0});
  solidTriangles.push_back({{first, first + 2, first + 3}, finish, 0});
}

void Shape::AddSolidOf(const Shape& other)
{
  const auto first = static_cast<uint32_t>(solidVertices.size());
  // The other shape's vertices already include its own frames, and are now placed in the current
  // one as a whole.
  for (const hkvVec3& vertex : other.solidVertices)
    solidVertices.push_back(m_Frame.ToWorld(vertex));
  for (ShapeTriangle triangle : other.solidTriangles)
  {
    // The loop works on a copy, so the other shape keeps its indices.
    for (uint32_t& vertex : triangle.vertices)
      vertex += first;
    solidTriangles.push_back(triangle);
  }
}

void Shape::SolidBox(Finish finish, const hkvVec3& low, const hkvVec3& high)
{
  const hkvVec3 x(high.x - low.x, 0, 0), y(0, high.y - low.y, 0), z(0, 0, high.z - low.z);
  // For each side, right crossed with up points out of the box. Here x crossed with z gives -y.
  SolidRectangle(finish, low, x, z);
  SolidRectangle(finish, high - z, x * -1.0f, z);
  SolidRectangle(finish, low + y, y * -1.0f, z);
  SolidRectangle(finish, low + x, y, z);
  SolidRectangle(finish, low + z, x, y);
  SolidRectangle(finish, low + y, x, y * -1.0f);
}

static Path MakeSolidRing(float radius, float height)  // returns a polygon around the circle
{
  constexpr float kLarge = 100;
  const int sides = radius > kLarge ? 16 : 8;
  // Dividing by the cosine puts the middles of the sides on the circle, so the real piece never
  // sticks out. A radius of 100 with 8 sides puts the corners at about 108.2.
  return MakeRing(radius / std::cos(kPi / static_cast<float>(sides)), sides, height);
}

void Shape::SolidPost(Finish finish, float radius, float height)
{
  const Path ring = MakeSolidRing(radius, 0);
  // The ring runs anticlockwise, which makes the walls face outwards. The post has a top but no
  // underside.
  for (size_t i = 0; i < ring.size(); ++i)
    SolidRectangle(finish, ring[i], ring[(i + 1) % ring.size()] - ring[i], {0, 0, height});
  SolidDisc(finish, radius, height);
}

void Shape::SolidProjection(Finish finish, float halfWidth, float depth, float height)
{
  // A half width of 50 and a depth of 10 give a foot of 58 and a front of 42, so the side passes
  // through (50, -5).
  const float slant = 0.8f * depth, foot = halfWidth + slant, front = halfWidth - slant;
  const Path outline = {{-foot, 0, 0}, {-front, -depth, 0}, {front, -depth, 0}, {foot, 0, 0}};
  // Stops before the closing edge, which lies against the wall and needs no surface.
  for (size_t i = 0; i + 1 < outline.size(); ++i)
    SolidRectangle(finish, outline[i], outline[i + 1] - outline[i], {0, 0, height});
  const auto first = static_cast<uint32_t>(solidVertices.size());
  for (const hkvVec3& corner : outline)
    solidVertices.push_back(m_Frame.ToWorld(corner + hkvVec3(0, 0, height)));
  solidTriangles.push_back({{first, first + 1, first + 2}, finish, 0});
  solidTriangles.push_back({{first, first + 2, first + 3}, finish, 0});
}

void Shape::SolidDisc(Finish finish, float radius, float height)
{
  const Path ring = MakeSolidRing(radius, height);
  const uint32_t first = static_cast<uint32_t>(solidVertices.size());
  for (const hkvVec3& point : ring)
    solidVertices.push_back(m_Frame.ToWorld(point));
  // A fan around the first corner: eight corners give six triangles.
  for (uint32_t i = 1; i + 1 < ring.size(); ++i)
    solidTriangles.push_back({{first, first + i, first + i + 1}, finish, 0});
}

void Shape::SolidBasin(Finish finish, float radius, float height, float rimWidth, Finish ground, float groundHeight)
{
  const Path outside = MakeSolidRing(radius, 0), inside = MakeSolidRing(radius - rimWidth, 0);
  const hkvVec3 up(0, 0, height);
  for (size_t i = 0; i < outside.size(); ++i)
  {
    const size_t next = (i + 1) % outside.size();
    SolidRectangle(finish, outside[i], outside[next] - outside[i], up);
    // Runs against the direction of the outer wall, so that this one faces the middle of the
    // basin.
    SolidRectangle(finish, inside[next], inside[i] - inside[next], up);
    const uint32_t first = static_cast<uint32_t>(solidVertices.size());
    for (const hkvVec3& point : {outside[i], outside[next], inside[next], inside[i]})
      solidVertices.push_back(m_Frame.ToWorld(point + up));
    solidTriangles.push_back({{first, first + 1, first + 2}, finish, 0});
    solidTriangles.push_back({{first, first + 2, first + 3}, finish, 0});
  }
  // Uses the same radius as the inner walls, so the ground's outline coincides with theirs.
  SolidDisc(ground, radius - rimWidth, groundHeight);
}
