#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/World/VaelComponent.h"

class GrannyEntity;

// Adds an invisible copy of the protagonist's model to a character. It always has the character's pose, and particle
// effects are emitted from it.
class ProxyMeshComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void Think() override;
  VisBaseEntity_cl* GetProxy() const { return m_Proxy; }  // null if the owner is no character

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void FindBones();

  VSmartPtr<VisBaseEntity_cl> m_Proxy;
  GrannyEntity* m_Character = nullptr;  // the owner
  std::vector<int> m_Bones;             // for each bone of the proxy, the bone of the character, or -1 if there is none
};
