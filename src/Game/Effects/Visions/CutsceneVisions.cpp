/*
 * Defines two visions as sets of fixed values that the base class asks for when it initialises a
 * vision. The drunk one changes bloom, focus and screen mask. The angelic one also replaces the
 * colour grading and gives angels a highlight, a component that it adds to the entity and removes
 * again when the base class resets it.
 */
#include "Game/Effects/Visions/CutsceneVisions.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Effects/Visions/VisionLooks.h"
#include "Game/GUI/Hud/ScreenMaskHandle.h"

V_DEFINE_CLASS(DrunkVision, BaseVision, GameModule);
V_REGISTER_VARIABLES(DrunkVision, BaseVision_BuildVarList, "Drunk vision effect");
V_DEFINE_CLASS(AngelVision, BaseVision, GameModule);
V_REGISTER_VARIABLES(AngelVision, BaseVision_BuildVarList, "Angel vision effect");

// Drunk

void DrunkVision::ModifyBloomParameters(BloomSettings& settings) const
{
  constexpr VisionBloom kBloom{
      .thresholdMax = 0.2f, .outputMin = 0.5f, .outputMax = 1.0f, .applyScale = 1.2f, .spare = {0.0f, 0.1f}};
  kBloom.Apply(settings);
}

void DrunkVision::ModifyViewParameters(CameraViewParameters& parameters) const
{
  SetVisionFocus(parameters, 2500.0f);
}

VSmartPtr<ScreenMaskHandle> DrunkVision::CreateScreenMask() const
{
  return WavingMask{.technique = "Contortion_DrunkVision", .maxSpeed = 0.5f, .height = 0.35f, .size = 0.5f}.Create();
}

// Angels

const char* AngelVision::GetGradingTexture() const
{
  return "Textures/cg_vampirevision.dds";
}

void AngelVision::ModifyBloomParameters(BloomSettings& settings) const
{
  constexpr VisionBloom kBloom{
      .thresholdMax = 0.05f, .outputMin = 0.4f, .outputMax = 0.6f, .applyScale = 0.75f, .spare = {0.0075f, 0.45f}};
  kBloom.Apply(settings);
}

void AngelVision::ModifyViewParameters(CameraViewParameters& parameters) const
{
  SetVisionFocus(parameters, 3500.0f);
}

VSmartPtr<ScreenMaskHandle> AngelVision::CreateScreenMask() const
{
  return WavingMask{.technique = "Contortion_AngelVision", .maxSpeed = 0.45f, .height = 1.0f, .size = 3.5f}.Create();
}

static bool IsAngel(const VisBaseEntity_cl& entity)
{
  // The mesh's file name alone marks an angel, in upper or lower case, so renaming a model can
  // take away its glow. An entity without a mesh is none.
  const VDynamicMesh* mesh = entity.GetMesh();
  return mesh && (mesh->GetFilename().ContainsI("char_lirethfields") || mesh->GetFilename().ContainsI("char_angel"));
}

// Highlights angels. An existing highlight is kept, because a new one is visible through walls only from its second
// frame on.
void AngelVision::ApplyToObject(VisBaseEntity_cl& entity, float factor)
{
  if (!IsAngel(entity))
    return;
  // The base class calls this every frame, so the factor counts only in the frame that creates the
  // highlight.
  if (const auto* shown = entity.FindExactComponent<AngelicHighlight>(); shown && shown->IsShown())
    return;
  // A highlight that isn't shown is removed first, so that the entity doesn't end up with two.
  ResetObject(entity);
  const VSmartPtr<AngelicHighlight> highlight = new AngelicHighlight;
  if (entity.AddComponent(highlight))
    highlight->Configure({.rim = {1, 1, 1, 0}, .inverseRim = {0.35f, 0.35f, 0.35f, 0}, .inner = {0.5f, 0.5f, 0.5f, 0}},
                         factor);
}

void AngelVision::ResetObject(VisBaseEntity_cl& entity)
{
  // The exact type leaves any other kind of highlight on the entity untouched.
  if (auto* highlight = entity.FindExactComponent<AngelicHighlight>())
    entity.RemoveComponent(highlight);
}
