#include "Game/Entities/Components/ProxyMeshComponent.h"

#include "Game/App/GameModule.h"

V_DEFINE_CLASS(ProxyMeshComponent, VaelComponent, GameModule);

// TODO(avatar): spawn the proxy and pose it.
void ProxyMeshComponent::Think() {}
void ProxyMeshComponent::OnAttach() {}
void ProxyMeshComponent::OnDetach() {}
