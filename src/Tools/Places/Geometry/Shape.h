#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Tools/Places/Finish.h"

#include <array>
#include <functional>
#include <optional>
#include <vector>

// Lengths are in cm, angles in degrees, anticlockwise from above.

struct ShapeVertex
{
  hkvVec3 position;
  hkvVec3 normal;
  hkvVec4 tangent;
  hkvVec2 texCoord;
  int chart = -1;      // index of the vertex's lightmap chart
  hkvVec2 lightPlace;  // coordinates in that chart, 0..1
};

// A lightmap chart: a grid of samples over a surface, with the outer ones on its border.
struct LightChart
{
  int columns = 0;
  int rows = 0;
  std::vector<hkvVec3> positions;
  std::vector<hkvVec3> normals;
};

// A billboard glow around a lamp.
struct ShapeHalo
{
  hkvVec3 center;
  float radius;
};

// A named position on a model, which becomes a bone.
struct ShapeJoint
{
  const char* name;
  hkvVec3 position;
  hkvVec3 direction;  // direction of the bone's x axis
};

struct ShapeTriangle
{
  uint32_t vertices[3];
  Finish finish;
  uint8_t reach;          // draw distance in units of 5 m; 0 for no limit
  bool givesWay = false;  // see Shape::GivingWay
};

// The cross-section of a moulding or a lathed piece.
using Profile = std::vector<hkvVec2>;
using Path = std::vector<hkvVec3>;

Profile MakeCircle(float radius, int sides);
Path MakeRing(float radius, int sides, float z = 0);

// Builds the meshes of the parts. Texture coordinates follow from the real size of each surface.
class Shape
{
public:
  std::vector<ShapeVertex> vertices;
  std::vector<ShapeTriangle> triangles;
  std::vector<LightChart> charts;
  std::vector<ShapeHalo> halos;
  std::vector<ShapeJoint> joints;

  // Simplified collision geometry, which is not drawn.
  std::vector<hkvVec3> solidVertices;
  std::vector<ShapeTriangle> solidTriangles;

  // Places
  using Build = std::function<void()>;
  void At(const hkvVec3& position, float yaw, const Build& build, float scale = 1);
  void InFrame(const hkvVec3& origin, const hkvVec3& x, const hkvVec3& y, const hkvVec3& z, const Build& build);
  void Mirrored(const Build& build);  // builds the content twice, the second time rotated by 180 degrees
  void Around(int count, const Build& build, float start = 0);  // builds count copies evenly around the z axis
  void UpTo(float distance, const Build& build);                // builds details that are culled beyond the distance
  // Builds thin things that the player's camera passes through. They fade where they would hide the avatar.
  void GivingWay(const Build& build);

  // Flat
  void Rectangle(Finish finish, const hkvVec3& corner, const hkvVec3& right, const hkvVec3& up,
                 hkvVec2 textureStart = {});
  // A quad that shows a rectangle of the texture, given by its upper left and lower right corners.
  void Picture(Finish finish, const hkvVec3& lowerLeft, const hkvVec3& right, const hkvVec3& up, hkvVec2 from = {0, 0},
               hkvVec2 to = {1, 1});
  void Triangle(Finish finish, const hkvVec3& a, const hkvVec3& b,
                const hkvVec3& c);                                 // the front face is counter-clockwise
  void Disc(Finish finish, float radius, float irregularity = 0);  // lies in the plane of x and y, and faces z

  // Solid
  void Box(Finish finish, const hkvVec3& low, const hkvVec3& high, float bevel = 0);
  void Lathe(Finish finish, const Profile& profile, int sides = 16);  // (radius, z) from bottom to top
  void Ball(Finish finish, const hkvVec3& center, float radius, int sides = 12);
  void Rod(Finish finish, const hkvVec3& from, const hkvVec3& to, float radius, int sides = 6);
  void Ring(Finish finish, const hkvVec3& center, const hkvVec3& x, const hkvVec3& y, float radius, float thickness,
            int sides = 28);
  // Extrudes a profile along a planar path. A profile point is (offset to the left of the path, offset along up), and
  // the surface faces to the right of the profile's direction. Corners are mitred, and shallow ones are shaded
  // smoothly.
  void Sweep(Finish finish, const Profile& profile, const Path& way, bool isClosed, const hkvVec3& up);
  void Gear(Finish finish, float radius, int teeth, float thickness, int spokes = 5);

  void Halo(const hkvVec3& center, float radius) { halos.push_back({ToWorld(center), radius}); }

  void AddJoint(const char* name, const hkvVec3& position, const hkvVec3& direction)
  {
    joints.push_back({name, ToWorld(position), TurnToWorld(direction)});
  }

  // A free-form surface is a grid of points, row by row. It faces in the direction of the normals.
  struct Point
  {
    hkvVec3 position;
    hkvVec3 normal;
    hkvVec2 texCoord;
  };
  void Grid(Finish finish, int columns, const std::vector<Point>& points);

  // Collision geometry
  void SolidBox(Finish finish, const hkvVec3& low, const hkvVec3& high);
  void SolidPost(Finish finish, float radius, float height);
  // Stands out from the wall at y = 0 towards -y. Whoever runs along the wall slides off its slanting sides, which
  // cross the real corners half-way.
  void SolidProjection(Finish finish, float halfWidth, float depth, float height);
  void SolidDisc(Finish finish, float radius, float height);  // a floor that faces up and has its own footstep sound
  void SolidBasin(Finish finish, float radius, float height, float rimWidth, Finish ground, float groundHeight);
  void SolidRectangle(Finish finish, const hkvVec3& corner, const hkvVec3& right, const hkvVec3& up);
  void AddSolidOf(const Shape& other);  // only the collision geometry of the other shape

  hkvVec3 ToWorld(const hkvVec3& point) const { return m_Frame.ToWorld(point); }
  hkvVec3 TurnToWorld(const hkvVec3& direction) const { return m_Frame.Turn(direction); }

private:
  struct Frame
  {
    hkvVec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, origin;
    hkvVec3 Turn(const hkvVec3& d) const { return x * d.x + y * d.y + z * d.z; }
    hkvVec3 ToWorld(const hkvVec3& p) const { return origin + Turn(p); }
  };

  friend class BoxMaker;
  using Face = std::array<uint32_t, 3>;
  // Returns texture coordinates of masonry for a face that is not level. The courses are level everywhere, and continue
  // from one box to the next.
  std::optional<hkvVec2> FindPlaceInCourses(Finish finish, const hkvVec3& position, const hkvVec3& normal) const;
  ShapeVertex Place(const Point& point) const;
  // Adds a lightmap chart for a grid and sets the vertices' coordinates in it.
  void AddChart(size_t columns, std::vector<ShapeVertex>& corners);
  void AddFaces(Finish finish, std::vector<ShapeVertex> corners, const std::vector<Face>& faces);

  Frame m_Frame;
  uint8_t m_Reach = 0;
  bool m_GivesWay = false;
};
