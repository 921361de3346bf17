#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/VString.h"

#include <memory>
#include <vector>

class VisBaseEntity_cl;
class VisObject3D_cl;

inline constexpr VColorRef kDebugWhite{255, 255, 255};

// A shape that is shown for a given time.
class DebugPrimitive
{
public:
  virtual ~DebugPrimitive() = default;
  virtual void Draw(bool depthTest) const = 0;

private:
  friend class DebugPrimitiveManager;
  float m_Duration = 0.0f;
  double m_EndTime = 0.0;  // the time begins with the first frame in which the shape is drawn
  bool m_WasDrawn = false;
};

class DebugTextPrimitive : public DebugPrimitive
{
public:
  DebugTextPrimitive(const VString& text, const hkvVec3& position, VColorRef color)
      : m_Text(text),
        m_Position(position),
        m_Color(color)
  {}
  void Draw(bool depthTest) const override;

private:
  VString m_Text;
  hkvVec3 m_Position;
  VColorRef m_Color;
};

// Debug shapes that are shown for a given time. They may be added from any thread. Durations are in seconds; 0 shows a
// shape for exactly one frame, and a negative duration never. Nothing is added while debug output is off. Shapes
// without depth test are drawn over everything else.
class DebugPrimitiveManager
{
public:
  DebugPrimitiveManager();
  ~DebugPrimitiveManager();

  void AddLine(const hkvVec3& start, const hkvVec3& end, VColorRef color = kDebugWhite, float duration = 0.0f,
               float width = 1.0f);
  void AddLineEx(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float duration = 0.0f);
  void AddArrow(const hkvVec3& start, const hkvVec3& end, VColorRef color = kDebugWhite, float duration = 0.0f);
  // Despite the name, this draws a line with a small arrowhead.
  void AddFrustum(const hkvVec3& start, const hkvVec3& end, VColorRef color = kDebugWhite, float duration = 0.0f);
  void AddFrustumEx(const hkvVec3& start, const hkvVec3& end, VColorRef color, bool depthTest, float duration = 0.0f);
  void AddPoint(const hkvVec3& position, VColorRef color = kDebugWhite, float duration = 0.0f);
  void AddPoint(const hkvVec3& position, VColorRef color, bool depthTest, float duration);
  void AddAABB(const hkvVec3& minimum, const hkvVec3& maximum, VColorRef color = kDebugWhite, float duration = 0.0f);
  void AddObjectAABB(const hkvVec3& center, const hkvVec3& halfSize, VColorRef color = kDebugWhite,
                     bool depthTest = false, float duration = 0.0f);
  void AddBox(const hkvVec3& center, const hkvMat3& rotation, const hkvVec3& size, VColorRef color = kDebugWhite,
              bool depthTest = false, float duration = 0.0f);
  // Draws a box around an object, with the object's rotation. If the size is zero, an entity's bounding box is used.
  void AddObjectBox(const VisObject3D_cl& object, const hkvVec3& size, VColorRef color = kDebugWhite,
                    bool depthTest = false, float duration = 0.0f);
  void AddObjectBox(const VisBaseEntity_cl& entity, VColorRef color = kDebugWhite, bool depthTest = false,
                    float duration = 0.0f);
  // The first four corners go around one face, the others around the opposite face.
  void AddHexahedron(const hkvVec3 (&corners)[8], VColorRef color = kDebugWhite, bool depthTest = false,
                     float duration = 0.0f);
  void AddAxes(const hkvMat3& rotation, const hkvVec3& position, float duration = 0.0f);
  void AddCircle(const hkvVec3& center, float radius, const hkvVec3& normal, int segments,
                 VColorRef color = kDebugWhite, float duration = 0.0f);
  void AddCircleEx(const hkvVec3& center, float radius, const hkvVec3& normal, int segments, VColorRef color,
                   bool depthTest, bool filled, float duration = 0.0f);
  void AddDisc(const hkvVec3& center, const hkvVec3& normal, VColorRef color = kDebugWhite, float duration = 0.0f);
  // Draws a cone that opens from the apex towards the tip. The angle is half the opening angle.
  void AddCone(const hkvVec3& apex, const hkvVec3& tip, float degrees, VColorRef color = kDebugWhite,
               float duration = 0.0f);
  void AddSphere(const hkvVec3& center, float radius, VColorRef color = kDebugWhite, float duration = 0.0f);
  void AddCapsule(const hkvVec3& start, const hkvVec3& end, float radius, int segments, VColorRef color = kDebugWhite,
                  float duration = 0.0f);
  void AddText(const VString& text, VColorRef color, float duration, const hkvVec3& position);
  void AddTextEx(const VString& text, const hkvVec3& position, VColorRef color = kDebugWhite, float duration = 0.0f);
  // Position in pixels; shown for one frame.
  void AddText2D(const VString& text, int x, int y, VColorRef color = kDebugWhite);
  void AddLine2D(float x1, float y1, float x2, float y2, VColorRef color = kDebugWhite);

  // Guards the lists. Callers that add many shapes can hold it meanwhile.
  VCriticalSection& GetLock() { return m_Lock; }
  void Insert(std::unique_ptr<DebugPrimitive> primitive, bool depthTest, float duration);

  void Draw();  // draws the shapes and removes the expired ones; call this once a frame

private:
  struct FlatShape
  {
    VString text;  // "" for a line
    hkvVec2 start;
    hkvVec2 end;
    VColorRef color;
  };
  using PrimitiveList = std::vector<std::unique_ptr<DebugPrimitive>>;

  void AddFlatShape(FlatShape shape);
  static void DrawList(PrimitiveList& list, bool depthTest, double now);
  void DrawFlatShapes();

  VCriticalSection m_Lock;
  PrimitiveList m_DepthTested;
  PrimitiveList m_Overlaid;
  std::vector<FlatShape> m_FlatShapes;
};

// Returns the game object's manager, or another one while there is no game object.
DebugPrimitiveManager& GetDebugPrimitives();
