/*
 * Builds a wall with its decoration, openings and collision from a style and a list of openings.
 * AddWall first lays the bands, trims and panels around the openings, then adds frames and panes,
 * an outer wall if a window is deep enough, and finally the collision. FindFreeParts does the
 * cutting for all of these layers, each with its own height range and margin. Positions are in the
 * wall's own frame: x runs along it, z is up, and larger y lies deeper in the wall. An opening
 * whose pane is Finish::Count is a doorway, which changes its sides and its collision.
 */
#include "Tools/Places/Walls.h"

#include "Tools/Places/Geometry/Mouldings.h"
#include "Tools/Textures/Noise.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float kWhole = 10000;  // reaches up to the ceiling
constexpr float kFrameWidth = 15;

// Where a trim marks a change of bands, it starts 2 below it, like the gallery's dado at 108 for
// the change at 110. In a room 400 high, a cornice at -50 starts at 350. The numbers at the end of
// "foyer" are panelBottom, panelTop and panelWidth.
const WallStyle kStyles[] = {
    {"gallery",
     {{Finish::Oak, 0, 110}, {Finish::TealDamask, 110, 460}, {Finish::GreyPlaster, 460, kWhole}},
     {{Finish::Oak, &Moulding::kSkirting, 0},
      {Finish::Oak, &Moulding::kDado, 108},
      {Finish::Gilt, &Moulding::kPictureRail, 458},
      {Finish::WhitePlaster, &Moulding::kCornice, -50}},
     Finish::Oak},
    {"foyer",
     {{Finish::Oak, 0, 140}, {Finish::RedDamask, 140, kWhole}},
     {{Finish::Oak, &Moulding::kSkirting, 0},
      {Finish::Oak, &Moulding::kDado, 138},
      {Finish::Gilt, &Moulding::kPictureRail, -62},
      {Finish::WhitePlaster, &Moulding::kCornice, -50}},
     Finish::Oak,
     24,
     134,
     100},
    {"clock",
     {{Finish::Stone, 0, 120}, {Finish::TealDamask, 120, 300}, {Finish::GreyPlaster, 300, kWhole}},
     {{Finish::Stone, &Moulding::kSkirting, 0},
      {Finish::Stone, &Moulding::kDado, 118},
      {Finish::Gilt, &Moulding::kPictureRail, 298},
      {Finish::WhitePlaster, &Moulding::kPictureRail, -60},
      {Finish::WhitePlaster, &Moulding::kCornice, -50}}},
    {"garden",
     {{Finish::Ashlar, 0, kWhole}},
     {{Finish::Stone, &Moulding::kSkirting, 0}, {Finish::Stone, &Moulding::kCornice, -50}}},
    {"facade",
     {{Finish::Ashlar, 0, kWhole}},
     {{Finish::Stone, &Moulding::kPlinth, 0},
      {Finish::Stone, &Moulding::kDado, 360},
      {Finish::Stone, &Moulding::kCornice, -50}}},
    {"yard", {{Finish::Ashlar, 0, kWhole}}, {{Finish::Stone, &Moulding::kPlinth, 0}}},
    {"plaster", {{Finish::GreyPlaster, 0, kWhole}}, {}},
    {"attic",
     {{Finish::CrateWood, 0, 96}, {Finish::GreyPlaster, 96, kWhole}},
     {{Finish::Walnut, &Moulding::kDado, 94}}},
};

struct Interval
{
  float from;
  float to;
};

// Returns the parts of the wall's length without openings between the two heights. The margin leaves room for their
// frames.
std::vector<Interval> FindFreeParts(float length, const std::vector<WallOpening>& openings, float bottom, float top,
                                    float margin)
{
  // Each opening that shares some height with the range cuts the parts left so far. With a length
  // of 500, an opening from 200 to 300 and a margin of 14, the result is 0 to 186 and 314 to 500.
  std::vector<Interval> parts = {{0, length}};
  for (const WallOpening& opening : openings)
  {
    if (opening.bottom >= top || opening.top <= bottom)
      continue;
    std::vector<Interval> rest;
    for (const Interval& part : parts)
    {
      // Empty remainders are dropped, so overlapping openings and openings at the end of the wall
      // need no special case. A part that lies beside the opening passes through unchanged.
      if (const float end = std::min(part.to, opening.left - margin); end > part.from)
        rest.push_back({part.from, end});
      if (const float start = std::max(part.from, opening.right + margin); start < part.to)
        rest.push_back({start, part.to});
    }
    parts = std::move(rest);
  }
  return parts;
}

// Fills the two corners between an arch and the rectangle around it. The grid has one row of
// points along the arch and one along the straight top, at the same x. For an opening from 100 to
// 200 with its top at 250, the arch runs from (100, 200) through (150, 250) to (200, 200), and the
// rows meet in the middle.
void AddArchFilling(Shape& shape, Finish finish, const WallOpening& opening)
{
  constexpr int kSteps = 16;
  const hkvVec2 tile = GetTileSize(finish);
  const float radius = (opening.right - opening.left) / 2, center = opening.left + radius;
  std::vector<Shape::Point> points;
  const auto add = [&](float x, float z) { points.push_back({{x, 0, z}, {0, -1, 0}, {x / tile.x, -z / tile.y}}); };
  for (const bool isTop : {false, true})
    for (int i = 0; i <= kSteps; ++i)
    {
      const float angle = kPi * static_cast<float>(i) / kSteps, x = center - radius * std::cos(angle);
      add(x, isTop ? opening.top : opening.top - radius + radius * std::sin(angle));
    }
  shape.Grid(finish, kSteps + 1, points);
}

void AddBand(Shape& shape, const WallBand& band, float length, const std::vector<WallOpening>& openings)
{
  // The wall is built in rows between the heights at which openings begin and end. An arched opening is first left out
  // as a rectangle. Then the corners around its arch are filled.
  std::vector<float> heights = {band.bottom, band.top};
  for (const WallOpening& opening : openings)
    for (const float height : {opening.bottom, opening.top})
      if (height > band.bottom && height < band.top)
        heights.push_back(height);
  std::ranges::sort(heights);
  // No opening begins or ends inside a row, so an opening either spans the whole row or leaves it
  // alone. For a band from 110 to 400 and a door up to 210, the rows are 110 to 210, with a gap,
  // and 210 to 400, without one. Equal heights give no row.
  for (size_t i = 0; i + 1 < heights.size(); ++i)
    if (heights[i + 1] > heights[i])
      for (const Interval& part : FindFreeParts(length, openings, heights[i], heights[i + 1], 0))
        shape.Rectangle(band.finish, {part.from, 0, heights[i]}, {part.to - part.from, 0, 0},
                        {0, 0, heights[i + 1] - heights[i]});
  // The limits are open below and closed above, so where bands adjoin, only one of them fills the
  // arch.
  for (const WallOpening& opening : openings)
    if (opening.isArched && opening.top > band.bottom && opening.top <= band.top)
      AddArchFilling(shape, band.finish, opening);
}

// Returns the path around an opening from its lower left corner, for Sweep with up = -y.
Path MakeOutline(const WallOpening& opening)
{
  // Must match the steps and angles in AddArchFilling, or gaps would show between the frame and
  // the wall around the arch.
  constexpr int kSteps = 16;
  Path outline = {{opening.left, 0, opening.bottom}};
  const float radius = (opening.right - opening.left) / 2, center = opening.left + radius;
  if (opening.isArched)
    for (int i = 0; i <= kSteps; ++i)
    {
      const float angle = kPi * static_cast<float>(i) / kSteps;
      outline.push_back({center - radius * std::cos(angle), 0, opening.top - radius + radius * std::sin(angle)});
    }
  else
  {
    outline.push_back({opening.left, 0, opening.top});
    outline.push_back({opening.right, 0, opening.top});
  }
  outline.push_back({opening.right, 0, opening.bottom});
  return outline;
}

// Adds iron bars in front of a pane: a grid, and a fan in the arch.
void AddWindowBars(Shape& shape, const WallOpening& opening, float depth)
{
  constexpr float kBarDistance = 44, kThin = 1.5f, kStrong = 2.8f, kHub = 0.36f;
  const float radius = (opening.right - opening.left) / 2, center = opening.left + radius;
  const float springing = opening.isArched ? opening.top - radius : opening.top;
  const auto bar = [&](float fromX, float fromZ, float toX, float toZ, float thickness) {
    shape.Rod(Finish::Iron, {fromX, depth, fromZ}, {toX, depth, toZ}, thickness, 4);
  };
  for (const float side : {-1.0f, 0.0f, 1.0f})
    bar(center + side * radius / 2, opening.bottom, center + side * radius / 2, springing, side == 0 ? kStrong : kThin);
  // The margin of 5 avoids a bar right below the top of the straight part. With the bottom at 80
  // and springing at 200, bars are at 124 and 168.
  for (float height = opening.bottom + kBarDistance; height < springing - 5; height += kBarDistance)
    bar(opening.left, height, opening.right, height, kThin);
  if (!opening.isArched)
    return;
  bar(opening.left, springing, opening.right, springing, kStrong);
  Path hub;
  // The hub is a half circle of 13 points. Every second point starts a spoke to the arch, five in
  // all and 30 degrees apart. The first and last points get none, because the bar at the springing
  // already runs there.
  for (int i = 0; i <= 12; ++i)
  {
    const float angle = kPi * static_cast<float>(i) / 12;
    const hkvVec3 direction(std::cos(angle), 0, std::sin(angle));
    hub.push_back(hkvVec3(center, depth, springing) + direction * (radius * kHub));
    if (i % 2 == 0 && i > 0 && i < 12)
      bar(hub.back().x, hub.back().z, center + direction.x * radius, springing + direction.z * radius, kThin);
  }
  shape.Sweep(Finish::Iron, MakeCircle(kThin, 4), hub, false, {0, -1, 0});
}

void AddPane(Shape& shape, const WallOpening& opening)
{
  constexpr float kBehindBars = 5;
  const float bars = opening.depth - kBehindBars;
  AddWindowBars(shape, opening, bars);
  shape.Picture(opening.pane, {opening.left, opening.depth, opening.bottom}, {opening.right - opening.left, 0, 0},
                {0, 0, opening.top - opening.bottom});
  // The sill's path runs from right to left with z up, like the trims in AddWall, so that its
  // profile sticks out to the same side.
  const Profile kSill = {{0, 0}, {4, 1}, {9, 3}, {12, 3}, {12, 7}, {0, 7}};
  shape.Sweep(opening.frame, kSill,
              {{opening.right + 18, 0, opening.bottom - 6}, {opening.left - 18, 0, opening.bottom - 6}}, false,
              {0, 0, 1});
}

void AddOpening(Shape& shape, const WallOpening& opening)
{
  const Path outline = MakeOutline(opening);
  const bool isWindow = opening.pane != Finish::Count;
  // With -y as up, the negative height in this profile leads into the wall, from its face to the
  // pane. The moulding below leaves out the bottom edge, where a window has its sill and a doorway
  // its floor.
  shape.Sweep(opening.frame, {{0, 0}, {0, -opening.depth}}, outline, isWindow, {0, -1, 0});
  shape.Sweep(opening.frame, Moulding::kFrame, outline, false, {0, -1, 0});
  if (isWindow)
    AddPane(shape, opening);
}

// Adds an outer wall for windows. Windows that are deeper than half the wall have no other room behind them, and the
// moonlight needs an opening.
void AddOutside(Shape& shape, float length, float height, const std::vector<WallOpening>& openings)
{
  constexpr float kBehindPanes = 1;
  // One deep window is enough to add the outer wall, and the deepest decides where it stands: a
  // depth of 40 puts it at y = 41, just behind the pane. Without openings the search returns the
  // end.
  const auto deepest = std::ranges::max_element(openings, {}, &WallOpening::depth);
  if (deepest == openings.end() || deepest->depth <= WallOpening().depth)
    return;
  shape.InFrame({0, deepest->depth + kBehindPanes, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, [&] {
    AddBand(shape, {Finish::Ashlar, 0, height}, length, openings);
  });
}

// Adds collision for the wall and for the sides of doorways.
void AddSolidWall(Shape& shape, const WallStyle& style, float length, float height,
                  const std::vector<WallOpening>& openings)
{
  // Windows are not cut out of the collision, so nothing can pass through them. Arched doorways
  // are cut out as full rectangles.
  std::vector<WallOpening> doorways;
  std::ranges::copy_if(openings, std::back_inserter(doorways),
                       [](const WallOpening& opening) { return opening.pane == Finish::Count; });
  for (const WallBand& band : style.bands)
  {
    std::vector<float> heights = {band.bottom, std::min(band.top, height)};
    for (const WallOpening& doorway : doorways)
      if (doorway.top > heights.front() && doorway.top < heights.back())
        heights.push_back(doorway.top);
    std::ranges::sort(heights);
    for (size_t i = 0; i + 1 < heights.size(); ++i)
      for (const Interval& part : FindFreeParts(length, doorways, heights[i], heights[i + 1], 0))
        shape.SolidRectangle(band.finish, {part.from, 0, heights[i]}, {part.to - part.from, 0, 0},
                             {0, 0, heights[i + 1] - heights[i]});
  }
  for (const WallOpening& doorway : doorways)
  {
    // The three rectangles are the left side, the right side and the top. Their edges are ordered
    // so that they face into the doorway. They start at z = 0, which relies on doorways that begin
    // at the floor.
    const hkvVec3 inside(0, doorway.depth, 0), up(0, 0, doorway.top);
    shape.SolidRectangle(doorway.frame, {doorway.left, 0, 0}, inside, up);
    shape.SolidRectangle(doorway.frame, hkvVec3(doorway.right, 0, 0) + inside, -inside, up);
    shape.SolidRectangle(doorway.frame, hkvVec3(doorway.left, 0, doorway.top) + inside,
                         {doorway.right - doorway.left, 0, 0}, -inside);
  }
}
}

const WallStyle* FindWallStyle(std::string_view name)
{
  const auto style = std::ranges::find(kStyles, name, &WallStyle::name);
  return style == std::end(kStyles) ? nullptr : &*style;
}

void AddWall(Shape& shape, const WallStyle& style, float length, float height, const std::vector<WallOpening>& openings)
{
  // A copy, because clipping must not change the shared style.
  for (WallBand band : style.bands)
  {
    band.top = std::min(band.top, height);
    if (band.top > band.bottom)
      AddBand(shape, band, length, openings);
  }
  for (const WallTrim& trim : style.trims)
  {
    constexpr float kClearance = 2;
    const float at = trim.height < 0 ? height + trim.height : trim.height;
    // A trim is interrupted only by openings at its own height: a door up to 210 cuts a dado at
    // 108 but not a cornice at 350. The margin is 1 less than kFrameWidth, so that the trim's end
    // reaches under the frame.
    for (const Interval& part : FindFreeParts(length, openings, at, at + kClearance, kFrameWidth - 1))
      shape.Sweep(trim.finish, *trim.profile, {{part.to, 0, at}, {part.from, 0, at}}, false, {0, 0, 1});
  }
  // Panels keep 1 more than the frame's width away from openings, and pieces up to 30 wide stay
  // empty. The number of panels is rounded: 300 / 92 + 0.5 is 3.76, which gives 3. A piece 40 wide
  // would round to 0 and gets 1.
  if (style.panels != Finish::Count)
    for (const Interval& part : FindFreeParts(length, openings, style.panelBottom, style.panelTop, kFrameWidth + 1))
      if (const float width = part.to - part.from; width > 30)
        AddRaisedPanels(shape, style.panels, part.from, part.to, style.panelBottom, style.panelTop,
                        std::max(1, static_cast<int>(width / style.panelWidth + 0.5f)), 12);
  for (const WallOpening& opening : openings)
    AddOpening(shape, opening);
  AddOutside(shape, length, height, openings);
  AddSolidWall(shape, style, length, height, openings);
}
