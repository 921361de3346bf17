#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/World/VaelComponent.h"

class GrannyEntity;

// Gives a character an invisible copy of the protagonist's model in the character's pose, as an emitter for effects.
class ProxyMeshComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void Think() override;
  VisBaseEntity_cl* GetProxy() const { return m_Proxy; }  // null on an owner that is no character

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void FindBones();

  VSmartPtr<VisBaseEntity_cl> m_Proxy;
  GrannyEntity* m_Character = nullptr;  // the owner
  std::vector<int> m_Bones;             // those of the character for each of the proxy; -1 where it has none
};
