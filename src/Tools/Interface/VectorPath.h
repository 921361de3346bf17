#pragma once

#include "Engine/Base/Math/Vector.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

// Outlines of straight lines and cubic curves. The y axis points down.
class VectorPath
{
public:
  struct Point
  {
    hkvVec2 position;
    bool isControl;  // control point of a cubic curve; these points come in pairs
  };
  struct Contour
  {
    std::vector<Point> points;
    bool isClosed = false;
  };

  // Reads the commands M L H V C Q Z of SVG, with absolute coordinates. "O x y radius" is a circle, "R x y width height
  // radius" a box with rounded corners, and "P ..." a box with hollow corners. Returns nothing when the text is
  // malformed.
  static std::optional<VectorPath> Parse(std::string_view text);

  const std::vector<Contour>& GetContours() const { return m_Contours; }

private:
  void Execute(char command, std::span<const float> numbers);
  hkvVec2 GetPen() const { return m_Contours.back().points.back().position; }
  void MoveTo(hkvVec2 point);
  void LineTo(hkvVec2 point);
  void CurveTo(hkvVec2 firstControl, hkvVec2 secondControl, hkvVec2 end);
  void CurveToward(hkvVec2 corner, hkvVec2 end, float reach);
  void AddBox(hkvVec2 position, hkvVec2 size, float radius, bool hasHollowCorners);

  std::vector<Contour> m_Contours;
};
