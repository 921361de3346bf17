/*
 * Publishes its owner as the selected entity and feeds a growing colour to the outline effect of
 * the renderer nodes. SelectedEntity is shared by all instances and cleared by OnDetach, so the
 * old selection has to be detached before a new one is attached.
 */
#include "Game/Effects/Components/SelectionComponent.h"

#include "Engine/Base/Timer.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/PostProcess/VaelOutline.h"
#include "Game/Rendering/InferredRenderingSystem.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(SelectionComponent, VaelComponent, GameModule);
V_REGISTER_VARIABLES(SelectionComponent, IVObjectComponent_BuildVarList,
                     "Visualizes the entity it is attached to as selected.");

void SelectionComponent::OnAttach()
{
  SelectedEntity = VCast<VisBaseEntity_cl>(GetOwner());
  m_Fade = 0.0f;
  RegisterForTick();
  // Sends the zero colour at once, so the outline does not start with the colour of an earlier
  // selection.
  UpdateOutlines();
}

void SelectionComponent::OnDetach()
{
  LeaveTick();
  SelectedEntity = nullptr;
}

void SelectionComponent::Think()
{
  constexpr float kFadesPerSecond = 4.0f;
  // The fade takes a quarter of a second: a frame of 0.05 s adds 0.2.
  m_Fade = std::min(m_Fade + kFadesPerSecond * Vision::GetTimer()->GetTimeDifference(), 1.0f);
  UpdateOutlines();
}

void SelectionComponent::UpdateOutlines()
{
  if (!GetVaelApp())
    return;
  for (const InferredRenderingSystem* node : GetVaelApp()->GetRendererNodes())
  {
    auto* outline = node->FindComponent<VaelOutline>();
    if (!outline)
      continue;
    outline->SetSelectionColor(GetColor());
    // The colour is sent each time, but UpdateParameters runs only when the emissive flag differs.
    if (std::exchange(outline->Selection_Emissive, m_IsEmissive) != m_IsEmissive)
      outline->UpdateParameters();
  }
}
