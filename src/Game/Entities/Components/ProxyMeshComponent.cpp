/*
 * Keeps a hidden entity in the same pose as the character that owns the component. OnAttach spawns
 * the proxy and starts ticking only if the owner is a GrannyEntity; each Think then copies the
 * rotation and translation of the bones through the table that FindBones builds.
 */
#include "Game/Entities/Components/ProxyMeshComponent.h"

#include "Engine/Scene/Meshes/AnimConfig.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameModule.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(ProxyMeshComponent, VaelComponent, GameModule);

void ProxyMeshComponent::OnAttach()
{
  SetMadeByCode(true);
  m_Character = VCast<GrannyEntity>(GetOwner());
  if (!m_Character)
    return;
  m_Proxy = VaelGame::Get()->SpawnEntity("VisBaseEntity_cl", "Assets/char/char_jorenhaskproxymesh.model",
                                         m_Character->GetPosition());
  if (!m_Proxy)
    return;
  m_Proxy->SetVisibleBitmask(0);
  m_Proxy->SetOrientation(m_Character->GetOrientation());
  m_Proxy->AttachToParent(m_Character);
  RegisterForTick();
}

void ProxyMeshComponent::OnDetach()
{
  // Think uses m_Proxy without a test, so ticking ends before the pointers are cleared.
  LeaveTick();
  m_Character = nullptr;
  if (m_Proxy)
    m_Proxy->DisposeObject();
  m_Proxy = nullptr;
}

void ProxyMeshComponent::Think()
{
  // The animation configuration also marks that the table is built. If none could be created, the
  // next tick tries again.
  if (!m_Proxy->GetAnimConfig())
    FindBones();
  if (!m_Proxy->GetAnimConfig())
    return;
  VisAnimFinalSkeletalResult_cl& pose = *m_Proxy->GetAnimConfig()->GetFinalResult();
  for (int i = 0; i < std::ssize(m_Bones); ++i)
  {
    hkvMat4 matrix;
    if (!m_Character->GetPoseBoneMatrix(m_Bones[static_cast<size_t>(i)], matrix))
      continue;
    pose.SetCustomBoneRotation(i, matrix.GetRotation().GetQuat());
    pose.SetCustomBoneTranslation(i, matrix.GetTranslation());
  }
}

void ProxyMeshComponent::FindBones()
{
  m_Proxy->SetAnimConfig(VisAnimConfig_cl::CreateSkeletalConfig(m_Proxy->GetMesh()));
  const VisSkeleton_cl* own = m_Proxy->GetMesh() ? m_Proxy->GetMesh()->GetSkeleton() : nullptr;
  const VisSkeleton_cl* characters = m_Character->GetMesh() ? m_Character->GetMesh()->GetSkeleton() : nullptr;
  m_Bones.clear();
  // The position in m_Bones is the proxy's bone index, so bones without a counterpart need an
  // entry, too. If a skeleton is missing, the table stays empty and Think copies nothing.
  for (int i = 0; own && characters && i < own->GetBoneCount(); ++i)
    m_Bones.push_back(characters->GetBoneIndexByName(own->GetBoneName(i).View()));
}
