/*
 * Finds the first thing that a line hits among static meshes and entities. A LineTrace is made for
 * each query; its tests pass their candidates to TakeHit, which keeps the nearest, and Finish
 * hands over the result. Distances are fractions of the line, from 0 at the start to 1 at the end,
 * so hits from different tests can be compared directly.
 */
#include "Engine/Scene/Meshes/CollisionToolkit.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/PosedMesh.h"
#include "Engine/Scene/Meshes/StaticMesh.h"

namespace
{
class LineTrace
{
public:
  LineTrace(const hkvVec3& start, const hkvVec3& end) : m_Start(start), m_End(end) {}

  void TestStaticMeshes(int mask)
  {
    for (VisStaticMeshInstance_cl* instance : VisStaticMeshInstance_cl::GetInstances())
    {
      if ((instance->GetCollisionBitmask() & static_cast<unsigned int>(mask)) != 0)
        Test(*instance);
    }
  }
  void TestEntities(const VisBaseEntity_cl* ignored)
  {
    for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    {
      VisBaseEntity_cl* entity = VisElementManager_cl::GetElement(i);
      // The caller's mask applies to static meshes only; entities just have to be visible. Element
      // slots can be null.
      if (entity && entity != ignored && entity->GetVisibleBitmask() != 0)
        Test(*entity);
    }
  }
  bool Finish(VisTraceLineInfo_t* firstHit) const  // returns true if nothing was hit
  {
    // On a miss the caller's structure is left unchanged.
    if (m_FirstHit.object && firstHit)
      *firstHit = m_FirstHit;
    return !m_FirstHit.object;
  }

private:
  void Test(VisStaticMeshInstance_cl& instance)
  {
    if (instance.GetMesh() && instance.GetBoundingBox().IntersectsRay(m_Start, m_End))
      TestMesh(*instance.GetMesh(), instance.GetTransform(), instance);
  }

  void Test(VisBaseEntity_cl& entity)
  {
    if (!entity.GetMesh() || entity.GetTraceAccuracy() == VisBaseEntity_cl::kTrace_Nothing)
      return;
    std::vector<hkvMat4> bones;
    // Entities without mesh accuracy are tested as a box. Those with bone matrices are tested in
    // their current pose, and the others by the tree of their mesh.
    if (entity.GetTraceAccuracy() != VisBaseEntity_cl::kTrace_Mesh)
      TestBox(entity.GetBoundingBox(), entity);
    else if (entity.GetSkinningMatrices(bones))
      TestPose(entity);
    else if (entity.GetBoundingBox().IntersectsRay(m_Start, m_End))
      TestMesh(*entity.GetMesh(), entity.GetWorldTransform(), entity);
  }

  void TestMesh(const VBaseMesh& mesh, const hkvMat4& transform, VisTypedEngineObject_cl& object)
  {
    // The line is moved into model space instead of moving all triangles into the world. Fractions
    // along it are the same in both spaces. A transform that can't be inverted, such as a scale of
    // zero, gives no hit.
    hkvMat4 toModel = transform;
    float fraction = 1.0f;
    if (!toModel.invert())
      return;
    const int triangle =
        mesh.GetTree().TraceLine(toModel.TransformPoint(m_Start), toModel.TransformPoint(m_End), fraction);
    if (triangle < 0)
      return;
    const VTriangle hit = mesh.GetTree().GetTriangle(triangle);
    // The edges are transformed before the cross product, so the normal stays perpendicular to the
    // triangle under uneven scaling too.
    TakeHit(fraction, transform.TransformDirection(hit.b - hit.a).Cross(transform.TransformDirection(hit.c - hit.a)),
            object);
  }

  void TestPose(VisBaseEntity_cl& entity)
  {
    const VPosedMesh mesh(entity);
    for (int i = 0; i < mesh.GetTriangleCount(); ++i)
    {
      const VTriangle triangle = mesh.GetTriangle(i);
      // A triangle that is missed must give a fraction above 1, which TakeHit drops.
      TakeHit(VTraceTriangle(m_Start, m_End, triangle), (triangle.b - triangle.a).Cross(triangle.c - triangle.a),
              entity);
    }
  }

  // Tests an entity's box. A box that contains the start doesn't block the line, because the observer may stand in it.
  void TestBox(const hkvAlignedBBox& box, VisBaseEntity_cl& entity)
  {
    if (box.Contains(m_Start) || !box.IntersectsRay(m_Start, m_End))
      return;
    const hkvVec3 way = m_End - m_Start;
    float entry = 0.0f;
    int entryAxis = 0;
    for (int axis = 0; axis < 3; ++axis)
    {
      // The line enters the box at the last of the near sides it crosses. From (0,0,0) to (10,0,0)
      // with a box from x 4 to 6 around the axis, x gives 0.4 and the other axes 0, so the entry
      // is 0.4 on axis 0.
      const float side = way[axis] > 0.0f ? box.m_vMin[axis] : box.m_vMax[axis];
      const float fraction = way[axis] != 0.0f ? (side - m_Start[axis]) / way[axis] : 0.0f;
      if (fraction < entry)
        continue;
      entry = fraction;
      entryAxis = axis;
    }
    hkvVec3 normal;
    normal[entryAxis] = 1.0f;
    TakeHit(entry, normal, entity);
  }

  void TakeHit(float fraction, const hkvVec3& normal, VisTypedEngineObject_cl& object)
  {
    // On a tie the earlier hit stays, so a static mesh wins over an entity in TraceLine.
    if (fraction > 1.0f || (m_FirstHit.object && fraction >= m_FirstHit.fraction))
      return;
    const hkvVec3 way = m_End - m_Start;
    m_FirstHit.point = m_Start + way * fraction;
    // Turned to face the start of the line, so callers needn't care about the winding of
    // triangles, and TestBox can pass a positive axis for either side.
    m_FirstHit.normal = (normal.Dot(way) > 0.0f ? -normal : normal).GetNormalized();
    m_FirstHit.fraction = fraction;
    m_FirstHit.object = &object;
  }

  const hkvVec3 m_Start;
  const hkvVec3 m_End;
  VisTraceLineInfo_t m_FirstHit;
};
}

bool VisCollisionToolkit_cl::TraceLine(const hkvVec3& start, const hkvVec3& end, const VisBaseEntity_cl* ignored,
                                       int mask, int, VisTraceLineInfo_t* firstHit)
{
  LineTrace trace(start, end);
  trace.TestStaticMeshes(mask);
  trace.TestEntities(ignored);
  return trace.Finish(firstHit);
}

bool VisCollisionToolkit_cl::TraceStaticMeshes(const hkvVec3& start, const hkvVec3& end, VisTraceLineInfo_t& firstHit,
                                               int mask)
{
  LineTrace trace(start, end);
  trace.TestStaticMeshes(mask);
  return trace.Finish(&firstHit);
}
