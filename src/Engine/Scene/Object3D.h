#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <vector>

class VisModuleSystemChild_cl;
class VisObject3D_cl;

class VisObject3DData : public IVisCallbackDataObject_cl
{
public:
  VisObject3DData(VisCallback_cl* sender, VisObject3D_cl* object) : IVisCallbackDataObject_cl(sender), m_Object(object)
  {}
  VisObject3D_cl* m_Object;
};

// An object with a position and rotation. A child keeps its transform relative to its parent and follows it
// immediately. Setters ignore non-finite values.
class VisObject3D_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  static VisCallback_cl OnObject3DDestroyed;  // raised once for each object, while it is still intact

  VisObject3D_cl();
  ~VisObject3D_cl() override;
  void Serialize(VArchive& archive) override;

  // World transform
  void SetPlacement(const VPlacement& placement) override;
  const hkvVec3& GetPosition() const { return m_Position; }
  void SetPosition(const hkvVec3& position);
  void IncPosition(const hkvVec3& delta) { SetPosition(m_Position + delta); }
  const hkvMat3& GetRotationMatrix() const { return m_Rotation; }
  void SetRotationMatrix(const hkvMat3& rotation);
  // Returns yaw, pitch and roll in degrees: the angles that were last set, if they still match the rotation.
  hkvVec3 GetOrientation() const;
  void SetOrientation(const hkvVec3& yawPitchRoll);
  void IncOrientation(const hkvVec3& yawPitchRoll);
  const hkvVec3& GetDirection() const { return m_Rotation.GetColumn(0); }
  void SetDirection(const hkvVec3& direction);  // any length; zero is ignored

  // Motion for the next physics step. Without a physics object, the rotation is applied immediately.
  virtual void SetRotationDelta(const hkvVec3& yawPitchRoll) { IncOrientation(yawPitchRoll); }
  void IncMotionDeltaUser(const hkvVec3& delta) { m_MotionDeltaUser += delta; }
  void SetMotionDeltaUser(const hkvVec3& delta) { m_MotionDeltaUser = delta; }
  const hkvVec3& GetMotionDeltaUser() const { return m_MotionDeltaUser; }
  void ResetMotionDeltaUser() { m_MotionDeltaUser = hkvVec3(); }

  // Hierarchy. Children are kept in the order in which they were attached.
  void AttachToParent(VisObject3D_cl* parent);  // keeps the world transform; null detaches
  void DetachFromParent() { AttachToParent(nullptr); }
  VisObject3D_cl* GetParent() const { return m_Parent; }
  int GetNumChildren() const { return static_cast<int>(m_Children.size()); }
  VisObject3D_cl* GetChild(int index) const { return m_Children[static_cast<size_t>(index)]; }
  void ResetLocalTransformation();       // moves the object to its parent's transform
  virtual void ReComputeVisibility() {}  // invalidates cached culling results

protected:
  void OnDispose() override;   // raises OnObject3DDestroyed
  void LeaveScene() override;  // also disposes the children that are still attached
  virtual void OnTransformChanged() {}

private:
  friend class VisModuleSystemChild_cl;
  void SetTransform(const hkvVec3& position, const hkvMat3& rotation);
  void SpreadTransform();
  void StoreLocalTransform();
  void FollowParent();
  void LeaveHierarchy();

  hkvVec3 m_Position;
  hkvMat3 m_Rotation;
  hkvVec3 m_Orientation;  // angles that were last set
  hkvVec3 m_LocalPosition;
  hkvMat3 m_LocalRotation;
  hkvVec3 m_MotionDeltaUser;
  VisObject3D_cl* m_Parent = nullptr;
  std::vector<VisObject3D_cl*> m_Children;
  std::vector<VisModuleSystemChild_cl*> m_Listeners;
};

// A mix-in for classes that must be told when an object moves.
class VisModuleSystemChild_cl
{
public:
  virtual ~VisModuleSystemChild_cl();
  void ConnectToParent(VisObject3D_cl* parent);  // null disconnects
  VisObject3D_cl* GetModuleParent() const { return m_ModuleParent; }
  virtual void OnParentAltered() = 0;  // called for each change of the parent's transform

private:
  friend class VisObject3D_cl;
  VisObject3D_cl* m_ModuleParent = nullptr;
};
