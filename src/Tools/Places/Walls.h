#pragma once

#include "Engine/Base/VString.h"
#include "Tools/Places/Geometry/Shape.h"

// An opening in a wall. Seen from the front, x runs to the right.
struct WallOpening
{
  float left = 0;
  float right = 0;
  float bottom = 0;
  float top = 0;
  bool isArched = false;
  Finish frame = Finish::Oak;   // finish of the moulding and the sides
  Finish pane = Finish::Count;  // window glass; Finish::Count for doorways
  float depth = 15;             // distance from the wall's face to the pane, or to the middle of the wall
};

struct WallBand
{
  Finish finish;
  float bottom;
  float top;
};

struct WallTrim
{
  Finish finish;
  const Profile* profile;
  float height;  // above the floor; a negative value counts down from the top
};

// The decoration of a room's walls. Bands are clipped to the room's height.
struct WallStyle
{
  const char* name;
  std::vector<WallBand> bands;
  std::vector<WallTrim> trims;
  Finish panels = Finish::Count;  // Finish::Count if there are none
  float panelBottom = 24;
  float panelTop = 104;
  float panelWidth = 92;
};

const WallStyle* FindWallStyle(std::string_view name);  // null if there is none

// Adds a wall in the shape's current transform, on the plane y = 0 and facing -y.
void AddWall(Shape& shape, const WallStyle& style, float length, float height,
             const std::vector<WallOpening>& openings);
