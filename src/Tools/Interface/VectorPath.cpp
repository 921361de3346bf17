/*
 * Parses a compact path text into contours of line points and cubic curves. Parse checks the
 * letters and their numbers, and Execute turns each command into points on the last contour, whose
 * last point serves as the pen. Quadratic curves, circles and boxes are converted to cubic curves,
 * so a rasterizer has to know only one kind.
 */
#include "Tools/Interface/VectorPath.h"

#include <map>
#include <sstream>

std::optional<VectorPath> VectorPath::Parse(std::string_view text)
{
  static const std::map<char, size_t> kNumberCounts = {{'M', 2}, {'L', 2}, {'H', 1}, {'V', 1}, {'C', 6},
                                                       {'Q', 4}, {'Z', 0}, {'O', 3}, {'R', 5}, {'P', 5}};
  VectorPath path;
  std::istringstream stream{std::string(text)};
  for (char command = 0; stream >> command;)
  {
    const auto count = kNumberCounts.find(command);
    // These commands bring their own starting point. The others continue from the pen, so without
    // a contour they are rejected before Execute can look for one.
    const bool startsContour = std::string_view("MORP").find(command) != std::string_view::npos;
    if (count == kNumberCounts.end() || (!startsContour && path.m_Contours.empty()))
      return std::nullopt;
    std::vector<float> numbers(count->second);
    // Each command needs its own letter: in "L 1 1 2 2" the third number is read as a command and
    // fails.
    for (float& number : numbers)
      if (!(stream >> number))
        return std::nullopt;
    path.Execute(command, numbers);
  }
  return path.m_Contours.empty() ? std::nullopt : std::optional(path);
}

void VectorPath::Execute(char command, std::span<const float> numbers)
{
  // With this reach a cubic curve matches the quadratic one exactly.
  constexpr float kQuadraticReach = 2.0f / 3.0f;
  const auto point = [&](size_t index) { return hkvVec2(numbers[2 * index], numbers[2 * index + 1]); };
  switch (command)
  {
    case 'M':
      return MoveTo(point(0));
    case 'L':
      return LineTo(point(0));
    case 'H':
      return LineTo({numbers[0], GetPen().y});
    case 'V':
      return LineTo({GetPen().x, numbers[0]});
    case 'C':
      return CurveTo(point(0), point(1), point(2));
    case 'Q':
      return CurveToward(point(0), point(1), kQuadraticReach);
    case 'O':
      // A circle is a box whose corner radius is half its side: "O 50 50 20" gives a box at 30, 30
      // with sides of 40.
      return AddBox(point(0) - hkvVec2(numbers[2], numbers[2]), hkvVec2(numbers[2], numbers[2]) * 2.0f, numbers[2],
                    false);
    case 'R':
    case 'P':
      return AddBox(point(0), point(1), numbers[4], command == 'P');
    // Only 'Z' gets here, because Parse rejects unknown letters. The mark makes Stroke join the
    // ends.
    default:
      m_Contours.back().isClosed = true;
  }
}

void VectorPath::MoveTo(hkvVec2 point)
{
  m_Contours.push_back({{{point, false}}});
}

void VectorPath::LineTo(hkvVec2 point)
{
  // Drops lines without length, such as the sides that vanish between the quarter arcs of a
  // circle.
  if (point != GetPen())
    m_Contours.back().points.push_back({point, false});
}

void VectorPath::CurveTo(hkvVec2 firstControl, hkvVec2 secondControl, hkvVec2 end)
{
  std::vector<Point>& points = m_Contours.back().points;
  points.insert(points.end(), {{firstControl, true}, {secondControl, true}, {end, false}});
}

// Adds a curve. Each control point lies on the line from its end to the corner.
void VectorPath::CurveToward(hkvVec2 corner, hkvVec2 end, float reach)
{
  CurveTo(GetPen() + (corner - GetPen()) * reach, end + (corner - end) * reach, end);
}

void VectorPath::AddBox(hkvVec2 position, hkvVec2 size, float radius, bool hasHollowCorners)
{
  // The usual reach for a cubic curve that comes close to a quarter circle.
  constexpr float kCircleReach = 0.5523f;
  const hkvVec2 corners[] = {position + hkvVec2(size.x, 0.0f), position + size, position + hkvVec2(0.0f, size.y),
                             position};
  // Directions of the sides before each corner.
  const hkvVec2 directions[] = {{1.0f, 0.0f}, {0.0f, 1.0f}, {-1.0f, 0.0f}, {0.0f, -1.0f}};
  MoveTo(position + hkvVec2(radius, 0.0f));
  for (int i = 0; i < 4; ++i)
  {
    // The arc starts before the corner and ends on the next side. For a box of 100 x 50 at the
    // origin with radius 10, the first one runs from (90, 0) to (100, 10).
    const hkvVec2 start = corners[i] - directions[i] * radius;
    const hkvVec2 end = corners[i] + directions[(i + 1) % 4] * radius;
    LineTo(start);
    if (radius > 0.0f)
      CurveToward(hasHollowCorners ? start + end - corners[i] : corners[i], end, kCircleReach);
  }
  m_Contours.back().isClosed = true;
}
