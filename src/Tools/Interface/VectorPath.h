#pragma once

#include "Engine/Base/Math/Vector.h"

#include <optional>
#include <span>
#include <string_view>
#include <vector>

// Outlines of straight lines and cubic curves, y down.
class VectorPath
{
public:
  struct Point
  {
    hkvVec2 position;
    bool isControl;  // of a cubic curve; they come in pairs
  };
  struct Contour
  {
    std::vector<Point> points;
    bool isClosed = false;
  };

  // Commands: M L H V C Q Z as in SVG, absolute; "O x y radius" a circle; "R x y width height radius" a box with
  // rounded corners; "P ..." the same with hollow corners. Null when the text is malformed.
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
