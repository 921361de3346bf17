/*
 * Keeps the component registered for OnMaterialsReloaded while it is attached, and answers that
 * callback by detaching and attaching again.
 */
#include "Game/Effects/Components/VaelRenderComponent.h"

#include "Engine/Base/Types/Variables.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/RenderCallbacks.h"

V_DEFINE_CLASS(VaelRenderComponent, VaelComponent, GameModule);
V_REGISTER_VARIABLES(VaelRenderComponent, IVObjectComponent_BuildVarList, "");

void VaelRenderComponent::OnAttach()
{
  if (!reattaching)
    OnMaterialsReloaded.RegisterCallback(this);
}

void VaelRenderComponent::OnDetach()
{
  if (!reattaching)
    OnMaterialsReloaded.DeregisterCallback(this);
}

void VaelRenderComponent::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender != &OnMaterialsReloaded)
    return;
  // The flag leaves the registration untouched while its own callback is being handled; overrides
  // in derived classes still run.
  reattaching = true;
  OnDetach();
  OnAttach();
  reattaching = false;
}
