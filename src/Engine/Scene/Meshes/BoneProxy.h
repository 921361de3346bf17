#pragma once

#include "Engine/Scene/Object3D.h"

// A point on a bone of its parent, which is an entity: what hangs on the proxy follows the bone.
class VSkeletalBoneProxyObject : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VSkeletalBoneProxyObject();
  ~VSkeletalBoneProxyObject() override;
  static void VSkeletalBoneProxyObject_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  const VString& GetBoneName() const { return m_BoneName; }
  void SetBoneName(const VString& name) { m_BoneName = name; }               // of the parent's skeleton, exactly
  void UpdateBoneBinding(const hkvVec3& position, const hkvMat3& rotation);  // by characters, from message 9

  static void UpdateAll();  // once a frame, when all have thought

protected:
  void LeaveScene() override;

private:
  void FollowBone();

  VString m_BoneName;
  bool m_IsPlaced = false;  // by the character that was asked
};
