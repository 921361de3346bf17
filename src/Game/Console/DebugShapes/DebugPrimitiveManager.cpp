/*
 * Turns requests for lines, boxes, circles and texts into shapes that stay on screen for a while.
 * Shapes in the world are built from points and handed to Insert, which files them in one of two
 * lists by their depth test; shapes in pixels go to a list of their own. Draw walks the lists once
 * a frame, starts a shape's time at its first picture and removes it when the time is up. One lock
 * guards the lists, because shapes may be added while another thread draws. While debug output is
 * off nothing is added, and Draw empties the lists.
 */
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/DebugOutput.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float kPointSize = 5.0f;  // half the size of a point in centimetres
constexpr float kAxisLength = 50.0f;
constexpr float kDiscRadius = 20.0f;
constexpr int kDiscSegments = 32;
constexpr int kSphereSegments = 24;

// A shape that consists of lines and triangles in one colour.
class DebugShape : public DebugPrimitive
{
public:
  explicit DebugShape(VColorRef color, float width = 1.0f) : m_Color(color), m_Width(width) {}

  void Line(const hkvVec3& start, const hkvVec3& end) { m_Lines.insert(m_Lines.end(), {start, end}); }
  void Triangle(const hkvVec3& a, const hkvVec3& b, const hkvVec3& c)
  {
    m_Triangles.insert(m_Triangles.end(), {a, b, c});
  }
  // Adds a part of a circle that begins at the end of x and goes towards the end of y.
  void Arc(const hkvVec3& center, const hkvVec3& x, const hkvVec3& y, float degrees, int segments)
  {
    // The count is also the divisor in GetArcPoint, but with zero or a negative count the loop
    // doesn't run and nothing is added.
    for (int i = 0; i < segments; ++i)
      Line(GetArcPoint(center, x, y, degrees, i, segments), GetArcPoint(center, x, y, degrees, i + 1, segments));
  }
  void Disc(const hkvVec3& center, const hkvVec3& x, const hkvVec3& y, int segments)
  {
    for (int i = 0; i < segments; ++i)
      Triangle(center, GetArcPoint(center, x, y, 360.0f, i, segments),
               GetArcPoint(center, x, y, 360.0f, i + 1, segments));
  }
  void Hexahedron(const hkvVec3 (&corners)[8])
  {
    for (int i = 0; i < 4; ++i)
    {
      // Wraps from corner 3 back to 0. The four passes give the 12 edges: one edge of each face
      // and one that joins the faces, so corner i + 4 must lie opposite corner i.
      const int next = (i + 1) % 4;
      Line(corners[i], corners[next]);
      Line(corners[i + 4], corners[next + 4]);
      Line(corners[i], corners[i + 4]);
    }
  }

  // x and y are the radius vectors of the circle: their length sets the radius, and they must be
  // perpendicular and equally long or the curve becomes an ellipse. With 360 degrees and 32
  // segments, index 8 is a quarter turn, which gives center + y.
  static hkvVec3 GetArcPoint(const hkvVec3& center, const hkvVec3& x, const hkvVec3& y, float degrees, int index,
                             int segments)
  {
    const float angle = degrees / kDegreesPerRadian * static_cast<float>(index) / static_cast<float>(segments);
    return center + x * std::cos(angle) + y * std::sin(angle);
  }

  void Draw(bool depthTest) const override
  {
    // Points are stored flat, two for a line and three for a triangle. Only Line and Triangle add
    // them, so i + 1 and i + 2 stay within the vectors.
    for (size_t i = 0; i < m_Lines.size(); i += 2)
      VDebugDraw::Line(m_Lines[i], m_Lines[i + 1], m_Color, depthTest, m_Width);
    for (size_t i = 0; i < m_Triangles.size(); i += 3)
      VDebugDraw::Triangle(m_Triangles[i], m_Triangles[i + 1], m_Triangles[i + 2], m_Color, depthTest);
  }

private:
  std::vector<hkvVec3> m_Lines;
  std::vector<hkvVec3> m_Triangles;
  VColorRef m_Color;
  float m_Width;
};

// A duration of 0 passes, since it stands for one frame. A negative one fails, and so does NaN.
bool IsShown(float duration)
{
  return IsDebugOutputEnabled() && duration >= 0.0f;
}

// Builds the shape only if it will be visible.
template <typename Build>
void AddShape(DebugPrimitiveManager& manager, VColorRef color, bool depthTest, float duration, Build build)
{
  // Leaving here saves the work on the geometry. Otherwise build runs before this function
  // returns, so the callers' lambdas can capture their arguments by reference.
  if (!IsShown(duration))
    return;
  auto shape = std::make_unique<DebugShape>(color);
  build(*shape);
  manager.Insert(std::move(shape), depthTest, duration);
}

// Returns a matrix whose first column is the direction. The other columns are perpendicular to it.
hkvMat3 GetFrame(const hkvVec3& direction)
{
  hkvMat3 frame;
  // A zero direction has no perpendiculars, so the frame then keeps its default value, the same
  // one that AddObjectAABB uses for an unrotated box.
  if (!direction.IsZero())
    frame.setLookInDirectionMatrix(direction);
  return frame;
}

void AddLineWithHead(DebugPrimitiveManager& manager, const hkvVec3& start, const hkvVec3& end, VColorRef color,
                     bool depthTest, float duration, float headShare, float largestHead)
{
  AddShape(manager, color, depthTest, duration, [&](DebugShape& shape) {
    // The head grows with the line up to a limit. With the values of AddArrow, 0.25 and 20, a line
    // of 40 gets a head of 10, and from a length of 80 on it stays at 20.
    const float length = std::min(start.GetDistanceTo(end) * headShare, largestHead);
    const hkvMat3 frame = GetFrame(end - start);
    const hkvVec3 neck = end - frame.GetColumn(0) * length;
    shape.Line(start, end);
    // The head consists of four lines from the end back to points around the neck. Each point is
    // set off by 0.4 of the head's length, so a head of 20 reaches 8 to each side.
    for (const hkvVec3& side : {frame.GetColumn(1), -frame.GetColumn(1), frame.GetColumn(2), -frame.GetColumn(2)})
      shape.Line(end, neck + side * (length * 0.4f));
  });
}
}

void DebugTextPrimitive::Draw(bool depthTest) const
{
  VDebugDraw::Text(m_Position, m_Text, m_Color, depthTest);
}

void DebugPrimitiveManager::AddLine(const hkvVec3& start, const hkvVec3& end, VColorRef color, float duration,
                                    float width)
{
  // The width is the reason for not using AddShape, which builds shapes of the default width.
  if (!IsShown(duration))
    return;
  auto shape = std::make_unique<DebugShape>(color, width);
  shape->Line(start, end);
  Insert(std::move(shape), false, duration);
}

void DebugPrimitiveManager::AddLineEx(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest,
                                      float duration)
{
  AddShape(*this, color, depthTest, duration, [&](DebugShape& shape) { shape.Line(start, end); });
}

void DebugPrimitiveManager::AddArrow(const hkvVec3& start, const hkvVec3& end, VColorRef color, float duration)
{
  AddLineWithHead(*this, start, end, color, false, duration, 0.25f, 20.0f);
}

void DebugPrimitiveManager::AddFrustum(const hkvVec3& start, const hkvVec3& end, VColorRef color, float duration)
{
  AddFrustumEx(start, end, color, false, duration);
}

void DebugPrimitiveManager::AddFrustumEx(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest,
                                         float duration)
{
  AddLineWithHead(*this, start, end, color, depthTest, duration, 0.1f, 8.0f);
}

void DebugPrimitiveManager::AddPoint(const hkvVec3& position, VColorRef color, float duration)
{
  AddPoint(position, color, false, duration);
}

void DebugPrimitiveManager::AddPoint(const hkvVec3& position, VColorRef color, bool depthTest, float duration)
{
  AddShape(*this, color, depthTest, duration, [&](DebugShape& shape) {
    // The point becomes a cross of three lines along the world axes. Each is twice kPointSize
    // long, as it reaches out both ways from the position.
    for (const hkvVec3& axis : {hkvVec3(kPointSize, 0, 0), hkvVec3(0, kPointSize, 0), hkvVec3(0, 0, kPointSize)})
      shape.Line(position - axis, position + axis);
  });
}

void DebugPrimitiveManager::AddAABB(const hkvVec3& minimum, const hkvVec3& maximum, VColorRef color, float duration)
{
  // Changes two corners to a center and half the size. From (0, 0, 0) and (10, 20, 30) come the
  // center (5, 10, 15) and the half size (5, 10, 15), which AddObjectAABB doubles again for
  // AddBox.
  AddObjectAABB((minimum + maximum) * 0.5f, (maximum - minimum) * 0.5f, color, false, duration);
}

void DebugPrimitiveManager::AddObjectAABB(const hkvVec3& center, const hkvVec3& halfSize, VColorRef color,
                                          bool depthTest, float duration)
{
  AddBox(center, hkvMat3(), halfSize * 2.0f, color, depthTest, duration);
}

void DebugPrimitiveManager::AddBox(const hkvVec3& center, const hkvMat3& rotation, const hkvVec3& size, VColorRef color,
                                   bool depthTest, float duration)
{
  // The size is the full edge length, so each half axis takes half of it. The columns of the
  // rotation are the directions of the box's own axes.
  const hkvVec3 x = rotation.GetColumn(0) * (size.x * 0.5f);
  const hkvVec3 y = rotation.GetColumn(1) * (size.y * 0.5f);
  const hkvVec3 z = rotation.GetColumn(2) * (size.z * 0.5f);
  const hkvVec3 bottom = center - z;
  const hkvVec3 top = center + z;
  // Both faces are listed in the same turning order, starting at -x - y, so that each top corner
  // comes four places after the bottom corner below it. Hexahedron would draw diagonals otherwise.
  AddHexahedron({bottom - x - y, bottom + x - y, bottom + x + y, bottom - x + y, top - x - y, top + x - y, top + x + y,
                 top - x + y},
                color, depthTest, duration);
}

void DebugPrimitiveManager::AddObjectBox(const VisObject3D_cl& object, const hkvVec3& size, VColorRef color,
                                         bool depthTest, float duration)
{
  AddBox(object.GetPosition(), object.GetRotationMatrix(), size, color, depthTest, duration);
}

void DebugPrimitiveManager::AddObjectBox(const VisBaseEntity_cl& entity, VColorRef color, bool depthTest,
                                         float duration)
{
  hkvAlignedBBox box;
  // An entity that yields no bounding box gets no shape.
  if (!entity.GetCollisionBoundingBox(box, false))
    return;
  // The scaling acts along the entity's own axes, so it has to be applied before the rotation. A
  // box center of (0, 0, 50) with the scaling (1, 1, 2) becomes (0, 0, 100) and is then turned and
  // moved with the entity.
  const auto scale = [&](const hkvVec3& vector) {
    const hkvVec3& scaling = entity.GetScaling();
    return hkvVec3(vector.x * scaling.x, vector.y * scaling.y, vector.z * scaling.z);
  };
  const hkvVec3 center = entity.GetPosition() + entity.GetRotationMatrix() * scale(box.GetCenter());
  AddBox(center, entity.GetRotationMatrix(), scale(box.GetExtent()), color, depthTest, duration);
}

void DebugPrimitiveManager::AddHexahedron(const hkvVec3 (&corners)[8], VColorRef color, bool depthTest, float duration)
{
  AddShape(*this, color, depthTest, duration, [&](DebugShape& shape) { shape.Hexahedron(corners); });
}

void DebugPrimitiveManager::AddAxes(const hkvMat3& rotation, const hkvVec3& position, float duration)
{
  // The columns of the rotation are shown as x in red, y in green and z in blue.
  constexpr VColorRef kColors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
  for (int axis = 0; axis < 3; ++axis)
    AddLine(position, position + rotation.GetColumn(axis) * kAxisLength, kColors[axis], duration);
}

void DebugPrimitiveManager::AddCircle(const hkvVec3& center, float radius, const hkvVec3& normal, int segments,
                                      VColorRef color, float duration)
{
  AddCircleEx(center, radius, normal, segments, color, false, false, duration);
}

void DebugPrimitiveManager::AddCircleEx(const hkvVec3& center, float radius, const hkvVec3& normal, int segments,
                                        VColorRef color, bool depthTest, bool filled, float duration)
{
  AddShape(*this, color, depthTest, duration, [&](DebugShape& shape) {
    // The normal becomes the first column, so the other two span the plane of the circle.
    // Multiplied by the radius, they are the vectors that Arc and Disc need.
    const hkvMat3 frame = GetFrame(normal);
    const hkvVec3 x = frame.GetColumn(1) * radius;
    const hkvVec3 y = frame.GetColumn(2) * radius;
    if (filled)
      shape.Disc(center, x, y, segments);
    else
      shape.Arc(center, x, y, 360.0f, segments);
  });
}

void DebugPrimitiveManager::AddDisc(const hkvVec3& center, const hkvVec3& normal, VColorRef color, float duration)
{
  AddCircleEx(center, kDiscRadius, normal, kDiscSegments, color, false, true, duration);
}

void DebugPrimitiveManager::AddCone(const hkvVec3& apex, const hkvVec3& tip, float degrees, VColorRef color,
                                    float duration)
{
  // This should divide kDiscSegments, so that the side lines end at corners of the drawn circle:
  // side 1 of 8 is at 45 degrees, as is point 4 of 32.
  constexpr int kSides = 8;
  AddShape(*this, color, false, duration, [&](DebugShape& shape) {
    // The distance is the length of the sides, not the height of the cone. With a distance of 100
    // and 30 degrees, the circle lies 86.6 from the apex and has a radius of 50, so the tip is
    // beyond it.
    const float length = apex.GetDistanceTo(tip);
    const float angle = degrees / kDegreesPerRadian;
    const hkvMat3 frame = GetFrame(tip - apex);
    const hkvVec3 center = apex + frame.GetColumn(0) * (length * std::cos(angle));
    const hkvVec3 x = frame.GetColumn(1) * (length * std::sin(angle));
    const hkvVec3 y = frame.GetColumn(2) * (length * std::sin(angle));
    shape.Arc(center, x, y, 360.0f, kDiscSegments);
    for (int side = 0; side < kSides; ++side)
      shape.Line(apex, DebugShape::GetArcPoint(center, x, y, 360.0f, side, kSides));
  });
}

void DebugPrimitiveManager::AddSphere(const hkvVec3& center, float radius, VColorRef color, float duration)
{
  AddShape(*this, color, false, duration, [&](DebugShape& shape) {
    const hkvVec3 axes[] = {{radius, 0, 0}, {0, radius, 0}, {0, 0, radius}};
    // Pairs each axis with the next one, which gives circles in the xy, yz and zx planes. The
    // remainder leads from z back to x.
    for (int axis = 0; axis < 3; ++axis)
      shape.Arc(center, axes[axis], axes[(axis + 1) % 3], 360.0f, kSphereSegments);
  });
}

void DebugPrimitiveManager::AddCapsule(const hkvVec3& start, const hkvVec3& end, float radius, int segments,
                                       VColorRef color, float duration)
{
  AddShape(*this, color, false, duration, [&](DebugShape& shape) {
    const hkvMat3 frame = GetFrame(end - start);
    // start and end are the centers of the round caps, so the whole capsule is longer than their
    // distance by twice the radius.
    const hkvVec3 way = frame.GetColumn(0) * radius;
    const hkvVec3 sides[] = {frame.GetColumn(1) * radius, frame.GetColumn(2) * radius};
    shape.Arc(start, sides[0], sides[1], 360.0f, segments);
    shape.Arc(end, sides[0], sides[1], 360.0f, segments);
    for (const hkvVec3& side : sides)
    {
      // A half circle runs from side over the outer pole to -side. It points along -way at the
      // start and along way at the end, and takes half the segments to match the full circles; an
      // odd count is rounded down.
      shape.Arc(start, side, -way, 180.0f, segments / 2);
      shape.Arc(end, side, way, 180.0f, segments / 2);
      shape.Line(start + side, end + side);
      shape.Line(start - side, end - side);
    }
  });
}

void DebugPrimitiveManager::AddText(const VString& text, VColorRef color, float duration, const hkvVec3& position)
{
  AddTextEx(text, position, color, duration);
}

void DebugPrimitiveManager::AddTextEx(const VString& text, const hkvVec3& position, VColorRef color, float duration)
{
  if (IsShown(duration))
    Insert(std::make_unique<DebugTextPrimitive>(text, position, color), false, duration);
}

void DebugPrimitiveManager::AddText2D(const VString& text, int x, int y, VColorRef color)
{
  // An empty text must not get into the list, because DrawFlatShapes would take it for a line.
  if (!text.IsEmpty())
    AddFlatShape({text, {static_cast<float>(x), static_cast<float>(y)}, {}, color});
}

void DebugPrimitiveManager::AddLine2D(float x1, float y1, float x2, float y2, VColorRef color)
{
  AddFlatShape({"", {x1, y1}, {x2, y2}, color});
}

void DebugPrimitiveManager::AddFlatShape(FlatShape shape)
{
  if (!IsDebugOutputEnabled())
    return;
  const VLock lock(m_Lock);
  m_FlatShapes.push_back(std::move(shape));
}

void DebugPrimitiveManager::Insert(std::unique_ptr<DebugPrimitive> primitive, bool depthTest, float duration)
{
  // Insert is public and can be called without AddShape, so it tests again. A primitive that is
  // turned away is destroyed here, as this function owns it.
  if (!IsShown(duration))
    return;
  primitive->m_Duration = duration;
  // A caller that holds GetLock() while adding shapes enters the same lock a second time here.
  const VLock lock(m_Lock);
  (depthTest ? m_DepthTested : m_Overlaid).push_back(std::move(primitive));
}

void DebugPrimitiveManager::Draw()
{
  // Held until the end, so the Draw methods of the primitives run inside the lock.
  const VLock lock(m_Lock);
  if (IsDebugOutputEnabled())
  {
    const double now = Vision::GetTimer()->GetTime();
    DrawList(m_DepthTested, true, now);
    DrawList(m_Overlaid, false, now);
    DrawFlatShapes();
    return;
  }
  // Without this, shapes from before the switch would come back when debug output is turned on
  // again.
  m_DepthTested.clear();
  m_Overlaid.clear();
  m_FlatShapes.clear();
}

void DebugPrimitiveManager::DrawList(PrimitiveList& list, bool depthTest, double now)
{
  // Drawing can be done in the predicate because std::erase_if applies it exactly once to each
  // element.
  std::erase_if(list, [&](const std::unique_ptr<DebugPrimitive>& primitive) {
    const bool isFirstPicture = !primitive->m_WasDrawn;
    // The time starts here and not in Insert, so a shape that waited for its first picture still
    // gets its full duration.
    if (isFirstPicture)
      primitive->m_EndTime = now + primitive->m_Duration;
    if (isFirstPicture || now < primitive->m_EndTime)
      primitive->Draw(depthTest);
    primitive->m_WasDrawn = true;
    // With a duration of 0 the end time equals now, so the shape goes right after its first
    // picture. With 2 seconds from time 10, it is drawn while the time is below 12 and removed in
    // the first frame after that.
    return now >= primitive->m_EndTime;
  });
}

void DebugPrimitiveManager::DrawFlatShapes()
{
  for (const FlatShape& shape : m_FlatShapes)
    if (shape.text.IsEmpty())
      DebugDraw2D::Line(shape.start.x, shape.start.y, shape.end.x, shape.end.y, shape.color);
    else
      DebugDraw2D::Text(shape.start.x, shape.start.y, shape.text, shape.color);
  // Flat shapes have no duration and must be added anew for each frame.
  m_FlatShapes.clear();
}

static DebugPrimitiveManager* g_DebugPrimitives = nullptr;

DebugPrimitiveManager& GetDebugPrimitives()
{
  // The spare manager also enters itself here when it is built, and a manager built later takes
  // its place. Once that one is destroyed the pointer is null, and the same spare is returned
  // below. It is never deleted.
  if (g_DebugPrimitives)
    return *g_DebugPrimitives;
  static auto& spare = *new DebugPrimitiveManager;  // used while there is no game object
  return spare;
}

DebugPrimitiveManager::DebugPrimitiveManager()
{
  g_DebugPrimitives = this;
}

DebugPrimitiveManager::~DebugPrimitiveManager()
{
  g_DebugPrimitives = nullptr;
}
