// Builds mouldings along paths, turned pieces, rods, rings and wheels.

#include "Tools/Places/Geometry/Shape.h"
#include "Tools/Textures/Noise.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float kLongestSweepPiece = 600;   // cm; longer pieces are cut, so that invisible parts can be culled
constexpr float kSharpProfileEdge = 0.76f;  // cosine of 40 degrees; less sharp edges are smooth
constexpr float kSharpRodEdge = 0.25f;      // cosine of 75 degrees; makes rods with five or more sides look round

// A row of pieces, each with the direction of its side. Neighbouring directions are blended, except at sharp edges.
template <typename Vector>
class Sides
{
public:
  Sides(std::vector<Vector> directions, bool isClosed, float sharpEdge = kSharpProfileEdge)
      : m_Directions(std::move(directions)),
        m_IsClosed(isClosed),
        m_SharpEdge(sharpEdge)
  {}

  size_t GetCount() const { return m_Directions.size(); }
  const Vector& operator[](size_t piece) const { return m_Directions[piece]; }
  // Returns the previous or next piece. At an open end this is the piece itself.
  size_t GetNeighbour(size_t piece, bool behind) const
  {
    const size_t count = GetCount();
    if (behind)
      return piece + 1 < count ? piece + 1 : m_IsClosed ? 0 : piece;
    return piece > 0 ? piece - 1 : m_IsClosed ? count - 1 : piece;
  }
  bool IsSmooth(size_t piece, bool behind) const
  {
    // The directions must have length 1, since their dot product is taken for the cosine of the
    // angle between them. At an open end a piece is compared with itself, which gives 1 and counts
    // as smooth.
    return m_Directions[piece].Dot(m_Directions[GetNeighbour(piece, behind)]) > m_SharpEdge;
  }
  Vector GetNormal(size_t piece, bool atEnd) const
  {
    // The sum is not normalized and can be up to 2 long. CutWay normalizes it, while CutProfile
    // passes it on as it is.
    return IsSmooth(piece, atEnd) ? m_Directions[piece] + m_Directions[GetNeighbour(piece, atEnd)]
                                  : m_Directions[piece];
  }

private:
  std::vector<Vector> m_Directions;
  bool m_IsClosed;
  float m_SharpEdge;
};

struct ProfilePoint
{
  hkvVec2 place;
  hkvVec2 normal;
  float distance;  // distance along the profile
};

bool IsCircle(const Profile& profile)  // true if the profile is a circle around the path
{
  const float radius = profile.front().GetLength();
  // The profile must not be empty. It has to end where it starts, and all its points must be
  // equally far from the path.
  return (profile.front() - profile.back()).GetLength() < 1e-3f &&
         std::ranges::all_of(profile, [&](hkvVec2 point) { return std::fabs(point.GetLength() - radius) < 1e-3f; });
}

// Splits the profile into runs at its sharp edges. Inside a run, neighbouring pieces share a point
// with a blended normal; at a sharp edge the point is repeated, once for each run with its own
// normal. A square of five points, the last equal to the first, gives four runs of two points.
std::vector<std::vector<ProfilePoint>> CutProfile(const Profile& profile)
{
  std::vector<hkvVec2> directions;
  for (size_t i = 0; i + 1 < profile.size(); ++i)
  {
    const hkvVec2 step = profile[i + 1] - profile[i];
    // Two equal points would lead to a division by zero. With the lower limit their direction
    // becomes zero, and its dot product of 0 makes the edges on both sides sharp.
    const float length = std::max(step.GetLength(), 1e-6f);
    // This is the step turned clockwise by 90 degrees. A step straight up gives (1, 0), so in
    // Lathe a profile that runs upwards faces away from the axis.
    directions.emplace_back(step.y / length, -step.x / length);
  }
  const Sides<hkvVec2> sides(std::move(directions), (profile.front() - profile.back()).GetLength() < 1e-3f,
                             IsCircle(profile) ? kSharpRodEdge : kSharpProfileEdge);
  std::vector<std::vector<ProfilePoint>> runs;
  float distance = 0;
  for (size_t i = 0; i < sides.GetCount(); ++i)
  {
    // The first piece has no run to continue and starts one even if a closed profile is smooth
    // there. The seam stays invisible in the shading, because the normals at both ends are blended
    // across it.
    if (i == 0 || !sides.IsSmooth(i, false))
      runs.push_back({{profile[i], sides.GetNormal(i, false), distance}});
    // The distance grows between the two points, so the end of this run and the start of the next
    // have the same texture position.
    distance += (profile[i + 1] - profile[i]).GetLength();
    runs.back().push_back({profile[i + 1], sides.GetNormal(i, true), distance});
  }
  return runs;
}

struct Station
{
  hkvVec3 position;
  hkvVec3 offset;  // length 1 to the left; longer in a mitred corner
  hkvVec3 side;    // side direction of the normals
  float distance;  // distance along the path
};

// Adds points so that no step is longer than the limit. A step of 1500 is cut into 3 pieces of 500
// by two new points. In a closed path the step from the last point back to the first is cut too,
// but the first point is not repeated.
Path CutLongSteps(const Path& way, bool isClosed)
{
  Path cut;
  for (size_t i = 0; i < way.size(); ++i)
  {
    cut.push_back(way[i]);
    if (i + 1 == way.size() && !isClosed)
      break;
    const hkvVec3& next = way[(i + 1) % way.size()];
    const int pieces = static_cast<int>(std::ceil(way[i].GetDistanceTo(next) / kLongestSweepPiece));
    for (int piece = 1; piece < pieces; ++piece)
      cut.push_back(Mix(way[i], next, static_cast<float>(piece) / static_cast<float>(pieces)));
  }
  return cut;
}

std::vector<std::vector<Station>> CutWay(const Path& given, bool isClosed, const hkvVec3& up)
{
  const Path way = CutLongSteps(given, isClosed);
  std::vector<hkvVec3> directions;
  // An open way of 4 points has 3 pieces; a closed one has 4, the last leading back to the first.
  for (size_t i = 0; i < way.size() - !isClosed; ++i)
    directions.push_back(up.Cross(way[(i + 1) % way.size()] - way[i]).GetNormalized());
  const Sides<hkvVec3> sides(std::move(directions), isClosed);
  // Both pieces at a corner compute the same offset there, even if the corner is sharp and their
  // normals differ. The runs therefore meet without a gap.
  const auto getStation = [&](size_t piece, bool atEnd, float distance) {
    constexpr float kSharpestMitre = 0.2f;
    const hkvVec3 bisector = (sides[piece] + sides[sides.GetNeighbour(piece, atEnd)]).GetNormalized();
    // The division lengthens the offset so that the profile keeps its distance from both pieces.
    // At a right angle the dot product is 0.71 and the offset 1.41 long; the lower limit keeps
    // very sharp corners from going beyond 5. As a number, atEnd is 1 and selects the next point.
    return Station{way[(piece + atEnd) % way.size()], bisector / std::max(kSharpestMitre, bisector.Dot(sides[piece])),
                   sides.GetNormal(piece, atEnd).GetNormalized(), distance};
  };

  std::vector<std::vector<Station>> runs;
  float distance = 0, runStart = 0;
  for (size_t i = 0; i < sides.GetCount(); ++i)
  {
    const float end = distance + way[i].GetDistanceTo(way[(i + 1) % way.size()]);
    // A new run also starts where the current one would get too long. With smooth pieces of 250,
    // the third would end at 750, so it begins a run at 500. The split does not show, as both runs
    // have the same position and normal there.
    if (i == 0 || !sides.IsSmooth(i, false) || end - runStart > kLongestSweepPiece)
    {
      runs.push_back({getStation(i, false, distance)});
      runStart = distance;
    }
    // The assignment inside the call moves the distance on to the end of this piece, where the
    // next one starts.
    runs.back().push_back(getStation(i, true, distance = end));
  }
  return runs;
}
}

// Makes a separate grid for each pair of a run of the way and a run of the profile, so 2 and 4
// runs give 8 grids. The texture's first coordinate follows the way and its second the profile.
void Shape::Sweep(Finish finish, const Profile& profile, const Path& way, bool isClosed, const hkvVec3& up)
{
  const hkvVec2 tile = GetTileSize(finish);
  const std::vector<std::vector<ProfilePoint>> profileRuns = CutProfile(profile);
  for (const std::vector<Station>& stations : CutWay(way, isClosed, up))
    for (const std::vector<ProfilePoint>& run : profileRuns)
    {
      std::vector<Point> points;
      for (const ProfilePoint& point : run)
        for (const Station& station : stations)
          points.push_back({station.position + station.offset * point.place.x + up * point.place.y,
                            station.side * point.normal.x + up * point.normal.y,
                            {station.distance / tile.x, point.distance / tile.y}});
      // The points must lie row by row, with one row for each profile point and one column for
      // each station, to agree with the number of columns given here.
      Grid(finish, static_cast<int>(stations.size()), points);
    }
}

void Shape::Lathe(Finish finish, const Profile& profile, int sides)
{
  const hkvVec2 tile = GetTileSize(finish);
  // The widest part of the profile, where x is the distance from the axis, sets the repeats for
  // the whole piece.
  float girth = 0;
  for (const hkvVec2& point : profile)
    girth = std::max(girth, point.x * 2 * kPi);
  // The grain of wood runs up.
  const bool isWood = finish == Finish::Oak || finish == Finish::Walnut || finish == Finish::Bark;
  // A radius of 50 has a girth of 314, which gives 3 repeats of a tile of 100. Thin pieces would
  // round to 0 and get 1 instead.
  const float repeats =
      // A whole number, so that the texture has no seam at the back.
      std::max(1.0f, std::round(girth / (isWood ? tile.y : tile.x)));
  for (const std::vector<ProfilePoint>& run : CutProfile(profile))
  {
    std::vector<Point> points;
    for (const ProfilePoint& point : run)
      for (int i = 0; i <= sides; ++i)
      {
        // The last column gets exactly the position of the first through the remainder, so the
        // surface closes. Its texture coordinate goes on to the full number of repeats, which is
        // why there are sides + 1 columns.
        const float turn = static_cast<float>(i % sides) / static_cast<float>(sides);
        const hkvVec3 out(std::cos(turn * 2 * kPi), std::sin(turn * 2 * kPi), 0), up(0, 0, 1);
        const float around = static_cast<float>(i) / static_cast<float>(sides) * repeats;
        const hkvVec2 texCoord =
            isWood ? hkvVec2(point.distance / tile.x, around) : hkvVec2(around, -point.distance / tile.y);
        points.push_back(
            {out * point.place.x + up * point.place.y, out * point.normal.x + up * point.normal.y, texCoord});
      }
    Grid(finish, sides + 1, points);
  }
}

void Shape::Ball(Finish finish, const hkvVec3& center, float radius, int sides)
{
  constexpr float kSmall = 1.2f;
  constexpr int kFewest = 12;  // simpler levels of detail replace the piece at a distance
  sides = radius > kSmall ? std::max(sides, kFewest) : sides;
  Profile halfCircle;
  // With 12 sides this makes 7 points from the lower pole to the upper one. At least 4 sides are
  // needed for a point between the poles.
  for (int i = 0; i <= sides / 2; ++i)
  {
    const float angle = kPi * (static_cast<float>(i) / static_cast<float>(sides / 2) - 0.5f);
    halfCircle.emplace_back(radius * std::max(std::cos(angle), 0.0f), radius * std::sin(angle));
  }
  // The cosine of a rounded right angle is not quite 0, which would leave tiny holes at the poles.
  halfCircle.front().x = halfCircle.back().x = 0;
  At(center, 0, [&] { Lathe(finish, halfCircle, sides); });
}

void Shape::Rod(Finish finish, const hkvVec3& from, const hkvVec3& to, float radius, int sides)
{
  const hkvVec3 along = (to - from).GetNormalized(), up(0, 0, 1);
  // The direction given as up must be at right angles to the rod. A nearly vertical rod is almost
  // parallel to z and the cross product would vanish, so the x axis without its share along the
  // rod is used instead.
  Sweep(finish, MakeCircle(radius, sides), {from, to}, false,
        std::fabs(along.z) > 0.9f ? (hkvVec3(1, 0, 0) - along * along.x).GetNormalized()
                                  : up.Cross(along).GetNormalized());
}

void Shape::Ring(Finish finish, const hkvVec3& center, const hkvVec3& x, const hkvVec3& y, float radius,
                 float thickness, int sides)
{
  // An upper limit for the sides, which grows with the size: a radius of 100 allows 72. Here the
  // thickness is the radius of the tube, and a value of 2 gives it 4 sides.
  const int enough = static_cast<int>(7 + radius * 0.55f + std::sqrt(radius));
  const int tubeSides = thickness < 1.3f ? 3 : thickness < 3 ? 4 : 6;
  InFrame(center, x, y, x.Cross(y), [&] {
    Sweep(finish, MakeCircle(thickness, tubeSides), MakeRing(radius, std::min(sides, enough)), true, {0, 0, 1});
  });
}

void Shape::Gear(Finish finish, float radius, int teeth, float thickness, int spokes)
{
  // Half the distance between two teeth. From 15 teeth on, the notches stay outside the inner edge
  // of the rim at 0.78 of the radius.
  const float toothDepth = radius * 2 * kPi / static_cast<float>(teeth) * 0.5f;
  const float inner = radius * 0.78f, half = thickness / 2;
  const hkvVec2 tile = GetTileSize(finish);
  // The rim is an outline with teeth, on both sides and around.
  std::vector<hkvVec2> outline;
  // Each tooth takes four points, two at the tip and two in the notch. The last point repeats the
  // first, so that the faces close.
  for (int i = 0; i <= teeth * 4; ++i)
  {
    const float angle = static_cast<float>(i) * 2 * kPi / static_cast<float>(teeth * 4);
    const float reach = i % 4 < 2 ? radius : radius - toothDepth;
    outline.emplace_back(reach * std::cos(angle), reach * std::sin(angle));
  }
  const int columns = static_cast<int>(outline.size());
  for (const float side : {-1.0f, 1.0f})
  {
    std::vector<Point> face;
    for (const float share : {0.0f, 1.0f})
      for (const hkvVec2& place : outline)
      {
        // The inner row takes the angle of each outline point, so both rows have the same number
        // of columns.
        const hkvVec2 at = share > 0 ? place : place * (inner / place.GetLength());
        face.push_back({{at.x, at.y, side * half}, {0, 0, side}, {at.x / tile.x, at.y / tile.y}});
      }
    Grid(finish, columns, face);
  }
  Path edge;
  // Leaves out the repeated last point, because a closed sweep returns to the first point by
  // itself.
  for (int i = 0; i + 1 < columns; ++i)
    edge.emplace_back(outline[static_cast<size_t>(i)].x, outline[static_cast<size_t>(i)].y, 0.0f);
  Sweep(finish, {{0, -half}, {0, half}}, edge, true, {0, 0, 1});
  Sweep(finish, {{0, half}, {0, -half}}, MakeRing(inner, std::min(teeth, 32)), true, {0, 0, 1});
  // Hub and spokes
  Lathe(finish,
        {{radius * 0.2f, -half * 1.6f}, {radius * 0.2f, half * 1.6f}, {radius * 0.07f, half * 1.6f}, {0, half * 1.6f}},
        16);
  // The spokes begin inside the hub, which ends at 0.2 of the radius, and end beyond the inner
  // edge at 0.78, so that no gap shows. They are thinner than the rim, which hides their ends.
  Around(spokes, [&] {
    Box(finish, {radius * 0.17f, -radius * 0.05f, -half * 0.7f}, {radius * 0.82f, radius * 0.05f, half * 0.7f});
  });
}
