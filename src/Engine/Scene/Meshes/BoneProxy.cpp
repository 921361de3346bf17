/*
 * Keeps proxy objects on the bones of their parent entities. Proxies enter a global list when
 * constructed, and UpdateAll walks it to place each one. The parent may place the proxy itself in
 * answer to a message; otherwise the entity's own bone transform is used.
 */
#include "Engine/Scene/Meshes/BoneProxy.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/CreationOrder.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Engine/Scene/Messages.h"

V_DEFINE_CLASS(VSkeletalBoneProxyObject, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VSkeletalBoneProxyObject, VSkeletalBoneProxyObject_BuildVarList, "Bone proxy");

using ProxyList = VCreationOrder<VSkeletalBoneProxyObject>;

VSkeletalBoneProxyObject::VSkeletalBoneProxyObject()
{
  ProxyList::Get().Add(this);
}

VSkeletalBoneProxyObject::~VSkeletalBoneProxyObject()
{
  ProxyList::Get().Remove(this);
}

void VSkeletalBoneProxyObject::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  // References may keep the proxy alive after it has left the scene, so it leaves the list here
  // and not just in the destructor. Remove therefore has to cope with a proxy that is no longer
  // listed.
  ProxyList::Get().Remove(this);
}

void VSkeletalBoneProxyObject::VSkeletalBoneProxyObject_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VSkeletalBoneProxyObject::m_BoneName>("Bone", "", "Bone of the parent that it follows");
}

void VSkeletalBoneProxyObject::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.Exchange(m_BoneName);
}

void VSkeletalBoneProxyObject::UpdateBoneBinding(const hkvVec3& position, const hkvMat3& rotation)
{
  SetPosition(position);
  SetRotationMatrix(rotation);
  m_IsPlaced = true;
}

void VSkeletalBoneProxyObject::UpdateAll()
{
  // A copy, because a message may dispose some proxies.
  const std::vector<VSkeletalBoneProxyObject*> proxies = ProxyList::Get().GetObjects();
  for (VSkeletalBoneProxyObject* proxy : proxies)
  {
    if (!proxy->IsDisposed())
      proxy->FollowBone();
  }
}

// Searches the bone each time, because the parent's mesh may have changed.
void VSkeletalBoneProxyObject::FollowBone()
{
  auto* entity = VCast<VisBaseEntity_cl>(GetParent());
  const VisSkeleton_cl* skeleton = entity && entity->GetMesh() ? entity->GetMesh()->GetSkeleton() : nullptr;
  const int bone = skeleton ? skeleton->GetBoneIndexByName(m_BoneName) : -1;
  // Without a parent entity, mesh, skeleton or matching bone, the proxy stays where it is.
  if (bone < 0)
    return;
  // Cleared before the message, because UpdateBoneBinding sets it. If it is set afterwards, the
  // parent has answered and the fallback below must not overwrite its placement.
  m_IsPlaced = false;
  VisGame_cl::SendMsg(entity, VAEL_MSG_BONE_PROXY_BINDING, reinterpret_cast<intptr_t>(this), bone);
  if (m_IsPlaced)
    return;
  hkvVec3 position;
  hkvQuat rotation;
  entity->GetBoneCurrentWorldSpaceTransformation(bone, position, rotation);
  UpdateBoneBinding(position, hkvMat3(rotation));
}
