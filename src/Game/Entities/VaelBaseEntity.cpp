/*
 * Gives the game's entities a set-up and tear-down that can be done in steps, a visibility flag
 * and an additional render pass. InitFunction completes what PrepareSome has not done yet, and
 * DeInitFunction releases the resources once. Loading, a changed variable and SetVisible all end
 * in ApplyVisibility, which turns the flag into the bitmask for the renderer.
 */
#include "Game/Entities/VaelBaseEntity.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Entities/Physics/RigidBodyState.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"

#include <utility>

V_DEFINE_CLASS(VaelBaseEntity, VisBaseEntity_cl, GameModule);
V_REGISTER_VARIABLES(VaelBaseEntity, VaelBaseEntity_BuildVarList, "Base of the game's entities");

void VaelBaseEntity::VaelBaseEntity_BuildVarList(VARIABLE_LIST& list)
{
  VisBaseEntity_BuildVarList(list);
  list.Add<&VaelBaseEntity::m_IsVisible>("m_IsVisible", "TRUE", "Is currently visible");
}

static void SetBaseEntityActive(VaelBaseEntity& entity, bool active)
{
  entity.SetVisible(active);
  SetRigidBodyEnabled(entity, active);
}

static void ExchangeBaseEntity(VaelSaveGame& stream, VaelBaseEntity& entity)
{
  // Serves both directions: when writing, the flag is stored and set again unchanged; when
  // reading, the stored value replaces it first.
  bool isVisible = entity.IsVisible();
  stream.Exchange(isVisible);
  entity.VaelBaseEntity::SetVisible(isVisible);  // characters restore their collision by themselves
  ExchangeRigidBodyState(stream, entity);
}

static const bool s_IsBaseEntityKindRegistered =
    RegisterObjectKind<VaelBaseEntity>({SetBaseEntityActive, ExchangeBaseEntity});

// Life

bool VaelBaseEntity::PrepareSome()
{
  // The short circuit keeps PrepareResources from being called again once it has returned false.
  m_IsPrepared = m_IsPrepared || !PrepareResources();
  return !m_IsPrepared;
}

void VaelBaseEntity::InitFunction()
{
  // Does all remaining steps at once, so that the entity is complete before the base class
  // initialises it, even if nobody called PrepareSome.
  while (PrepareSome())
  {}
  VisBaseEntity_cl::InitFunction();
}

void VaelBaseEntity::DeInitFunction()
{
  // The flag is set before the loop, so a second call skips the release.
  if (!std::exchange(m_IsReleased, true))
  {
    while (ReleaseResources())
    {}
  }
  VisBaseEntity_cl::DeInitFunction();
}

void VaelBaseEntity::Serialize(VArchive& archive)
{
  VisBaseEntity_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  archive.ExchangeBoolAsInt(m_IsVisible);
  ApplyVisibility();
}

void VaelBaseEntity::OnVariableValueChanged(VisVariable_cl* variable, const char* text)
{
  VisBaseEntity_cl::OnVariableValueChanged(variable, text);
  if (std::string_view(variable->GetName()) == "m_IsVisible")
    ApplyVisibility();
}

// Passes of a frame

void VaelBaseEntity::RunParallelRenderThink()
{
  static const int element = GetProfilingElementId(kNoProfilingElement, "\tParalell Render Think Entity");
  const VProfilingScope profiling(element);
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    auto* entity = VCast<VaelBaseEntity>(VisElementManager_cl::GetElement(i));
    // The flag starts as true and the base version clears it, so a class without an override costs
    // one call per entity.
    if (entity && entity->m_WantsRenderThink && entity->IsInLoadedZone())
      entity->ParallelRenderThink();
  }
}

// Looks

void VaelBaseEntity::SetVisible(bool visible)
{
  const bool wasVisible = std::exchange(m_IsVisible, visible);
  ApplyVisibility();
  // Subclasses hear only of real changes, and after the new state is applied.
  if (visible != wasVisible)
    OnVisibilityChanged(visible);
}

// Applies the visibility. If a highlight draws the entity itself, it may hide the normal mesh. This doesn't apply to
// VampiricHighlight, which the vision controls.
void VaelBaseEntity::ApplyVisibility()
{
  SetVisibleBitmask(m_IsVisible ? ~0u : 0u);
  if (auto* highlight = FindComponent<AlternativeRendering>(); highlight && !VCast<VampiricHighlight>(highlight))
    highlight->ApplyState();
}
