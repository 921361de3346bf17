#include "Game/Entities/Surveillance/UvLight.h"

#include "Game/App/GameModule.h"
#include "Game/Entities/Surveillance/AvatarTracker.h"

V_DEFINE_CLASS(UvLight, VaelComponent, GameModule);

UvLight::UvLight() = default;
UvLight::~UvLight() = default;

// TODO(avatar): burn the avatar.
void UvLight::Think() {}

void UvLight::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
}

bool UvLight::IsObjectActive(const VisTypedEngineObject_cl*)
{
  return false;
}

bool UvLight::IsAvatarLit() const
{
  return m_Tracker ? m_Tracker->IsAvatarSeen() : m_IsAvatarInside;
}

void UvLight::OnAttach()
{
  RegisterForTick();
}

void UvLight::OnDetach()
{
  LeaveTick();
}
