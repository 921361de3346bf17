#pragma once

#include "Engine/Scene/Object3D.h"

// Follows a bone of its parent entity, so that objects attached to the proxy follow that bone.
class VSkeletalBoneProxyObject : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VSkeletalBoneProxyObject();
  ~VSkeletalBoneProxyObject() override;
  static void VSkeletalBoneProxyObject_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  const VString& GetBoneName() const { return m_BoneName; }
  void SetBoneName(const VString& name) { m_BoneName = name; }  // case-sensitive
  // Called by characters in answer to VAEL_MSG_BONE_PROXY_BINDING.
  void UpdateBoneBinding(const hkvVec3& position, const hkvMat3& rotation);

  static void UpdateAll();  // call this once a frame, after the think pass

protected:
  void LeaveScene() override;

private:
  void FollowBone();

  VString m_BoneName;
  bool m_IsPlaced = false;  // the parent has answered the request
};
