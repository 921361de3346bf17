/*
 * Keeps the world transforms of a tree of objects up to date and tells listeners about each
 * change. The position and rotation setters end in SetTransform, which stores the world transform,
 * derives the local one from it and spreads the change downwards; each child then rebuilds its
 * world transform from its unchanged local one and spreads it further. Parents, children and
 * listeners are linked by plain pointers in both directions, so both ends of a link must be
 * changed together, and LeaveHierarchy cuts them all before an object goes away.
 */
#include "Engine/Scene/Object3D.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Placement.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(VisObject3D_cl, VisTypedEngineObject_cl, Vision::EngineModule);

constinit VisCallback_cl VisObject3D_cl::OnObject3DDestroyed;

VisObject3D_cl::VisObject3D_cl()
{
  HoldInScene();
}

VisObject3D_cl::~VisObject3D_cl()
{
  LeaveHierarchy();
}

// Life

void VisObject3D_cl::Serialize(VArchive& archive)
{
  VisTypedEngineObject_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  hkvVec3 position = m_Position;
  hkvMat3 rotation = m_Rotation;
  VisObject3D_cl* parent = m_Parent;
  archive.Exchange(position, rotation);
  archive.ExchangeReference(parent);
  if (archive.IsSaving())
    return;
  // The world transform comes first, because AttachToParent derives the local transform from it.
  SetTransform(position, rotation);
  if (parent)
    AttachToParent(parent);
}

void VisObject3D_cl::OnDispose()
{
  VisObject3DData data(&OnObject3DDestroyed, this);
  OnObject3DDestroyed.TriggerCallbacks(&data);
}

void VisObject3D_cl::LeaveScene()
{
  while (!m_Children.empty())
  {
    // The reference keeps the child alive through both calls. Detaching removes it from
    // m_Children, which is what ends the loop.
    const VSmartPtr<VisObject3D_cl> child(m_Children.back());
    child->DisposeObject();
    child->DetachFromParent();
  }
  LeaveHierarchy();
}

void VisObject3D_cl::LeaveHierarchy()
{
  DetachFromParent();
  // Each call erases the last entry from the list, so the loop ends; the children keep their world
  // transforms.
  while (!m_Children.empty())
    m_Children.back()->DetachFromParent();
  while (!m_Listeners.empty())
    m_Listeners.back()->ConnectToParent(nullptr);
}

// Place in the world

void VisObject3D_cl::SetPlacement(const VPlacement& placement)
{
  SetTransform(placement.position, placement.rotation);
}

void VisObject3D_cl::SetPosition(const hkvVec3& position)
{
  SetTransform(position, m_Rotation);
}

void VisObject3D_cl::SetRotationMatrix(const hkvMat3& rotation)
{
  SetTransform(m_Position, rotation);
}

static hkvMat3 MakeRotation(const hkvVec3& yawPitchRoll)
{
  return hkvEulerUtil::ConvertEulerToMat3_Deg(yawPitchRoll.x, yawPitchRoll.y, yawPitchRoll.z);
}

hkvVec3 VisObject3D_cl::GetOrientation() const
{
  // Several orientations give the same rotation. An object that turns in small steps needs the one that it has set, not
  // the shortest.
  if (MakeRotation(m_Orientation) == m_Rotation)
    return m_Orientation;
  hkvVec3 radians;
  // The angles are passed in reverse, so that x is yaw again, as in SetOrientation.
  hkvEulerUtil::ConvertMat3ToEuler_Rad(m_Rotation, radians.z, radians.y, radians.x);
  return radians * kDegreesPerRadian;
}

void VisObject3D_cl::SetOrientation(const hkvVec3& yawPitchRoll)
{
  if (!yawPitchRoll.IsValid())
    return;
  // Stored unreduced: turning from 355 by 10 degrees makes GetOrientation return 365, since both
  // build the matrix with MakeRotation and the comparison is exact.
  m_Orientation = yawPitchRoll;
  SetRotationMatrix(MakeRotation(yawPitchRoll));
}

void VisObject3D_cl::IncOrientation(const hkvVec3& yawPitchRoll)
{
  SetOrientation(GetOrientation() + yawPitchRoll);
}

void VisObject3D_cl::SetDirection(const hkvVec3& direction)
{
  // A zero vector gives no direction to look in, so the rotation stays.
  if (!direction.IsValid() || direction.IsZero())
    return;
  hkvMat3 rotation;
  rotation.setLookInDirectionMatrix(direction);
  SetRotationMatrix(rotation);
}

void VisObject3D_cl::SetTransform(const hkvVec3& position, const hkvMat3& rotation)
{
  const bool isFinite = position.IsValid() && rotation.GetColumn(0).IsValid() && rotation.GetColumn(1).IsValid() &&
                        rotation.GetColumn(2).IsValid();
  // An unchanged transform stops here too, so nobody is notified without a reason.
  if (!isFinite || (position == m_Position && rotation == m_Rotation))
    return;
  m_Position = position;
  m_Rotation = rotation;
  StoreLocalTransform();
  SpreadTransform();
}

// Calls the function for each entry of a list. The calls may remove entries.
template <typename Entry, typename Call>
static void CallEach(const std::vector<Entry*>& list, Call call)
{
  for (size_t i = 0; i < list.size();)
  {
    const Entry* entry = list[i];
    call(*list[i]);
    // Advances only if the entry is still in its place. If A removes itself from A, B, C, then B
    // moves to index 0 and is called next instead of being skipped. The old pointer is only
    // compared, so the entry may have been destroyed.
    i += i < list.size() && list[i] == entry;
  }
}

// Notifies everything that depends on this object's transform.
void VisObject3D_cl::SpreadTransform()
{
  OnTransformChanged();
  CallEach(m_Children, [](VisObject3D_cl& child) { child.FollowParent(); });
  CallEach(m_Listeners, [](VisModuleSystemChild_cl& listener) { listener.OnParentAltered(); });
}

void VisObject3D_cl::StoreLocalTransform()
{
  if (!m_Parent)
    return;
  // The transpose of a rotation is its inverse. For an unrotated parent at (10, 0, 0), a child at
  // (12, 0, 0) gets the local position (2, 0, 0).
  const hkvMat3 toParent = m_Parent->m_Rotation.GetTransposed();
  m_LocalPosition = toParent * (m_Position - m_Parent->m_Position);
  m_LocalRotation = toParent * m_Rotation;
}

void VisObject3D_cl::FollowParent()
{
  // The local transform is only read here, so rounding errors don't build up in it however often
  // the parent moves.
  m_Position = m_Parent->m_Position + m_Parent->m_Rotation * m_LocalPosition;
  m_Rotation = m_Parent->m_Rotation * m_LocalRotation;
  SpreadTransform();
}

// Hierarchy

void VisObject3D_cl::AttachToParent(VisObject3D_cl* parent)
{
  if (parent == m_Parent)
    return;
  // A cycle would make SpreadTransform recurse without end.
  for (const VisObject3D_cl* ancestor = parent; ancestor; ancestor = ancestor->m_Parent)
  {
    if (ancestor == this)
      return;  // an object can't be attached to its own descendants
  }
  if (m_Parent)
    std::erase(m_Parent->m_Children, this);
  m_Parent = parent;
  if (!parent)
    return;
  parent->m_Children.push_back(this);
  StoreLocalTransform();
}

void VisObject3D_cl::ResetLocalTransformation()
{
  // SetTransform also stores the local transform, which becomes zero offset and no rotation.
  if (m_Parent)
    SetTransform(m_Parent->m_Position, m_Parent->m_Rotation);
}

// Listeners

VisModuleSystemChild_cl::~VisModuleSystemChild_cl()
{
  ConnectToParent(nullptr);
}

void VisModuleSystemChild_cl::ConnectToParent(VisObject3D_cl* parent)
{
  // Returning early also prevents a second entry in the same parent's list, which would double the
  // notifications.
  if (parent == m_ModuleParent)
    return;
  if (m_ModuleParent)
    std::erase(m_ModuleParent->m_Listeners, this);
  m_ModuleParent = parent;
  if (parent)
    parent->m_Listeners.push_back(this);
}
