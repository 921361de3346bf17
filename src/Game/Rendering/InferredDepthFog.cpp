/*
 * Draws distance fog as a full-screen pass that reads the linear depth and writes to the scene
 * colour target. InitializePostProcessor schedules the effect and builds the technique, Execute
 * draws it, and DeInitializePostProcessor releases both. The technique depends on the multisample
 * type and RadialFog, which select the shader variant, and on size and field of view, which are
 * mere parameters. A second component, for the final resolve, can't be attached by hand.
 */
#include "Game/Rendering/InferredDepthFog.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/SceneManager.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

V_DEFINE_CLASS(InferredDepthFog, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(InferredDepthFog, InferredDepthFog_BuildVarList, "Depth Fog");
V_DEFINE_CLASS(InferredFinalResolve, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(InferredFinalResolve, IVObjectComponent_BuildVarList, "");

// The type is an index into the table, not a number of samples: 2 gives "MSAA_SAMPLES=4" and 0
// gives no tag. Values outside the table give "ERROR" instead of reading past its end.
const char* GetMultisampleTag(int multisampleType)
{
  constexpr const char* kTags[] = {"", "MSAA_SAMPLES=2", "MSAA_SAMPLES=4", "MSAA_SAMPLES=8", "MSAA_SAMPLES=16"};
  return multisampleType >= 0 && multisampleType < std::ssize(kTags) ? kTags[multisampleType] : "ERROR";
}

// Fog

InferredDepthFog::InferredDepthFog(InferredRenderingSystem* node) : VPostProcessingBaseComponent(node)
{
  m_Priority = RenderOrder::kDepthFog;
  m_RequiredBuffers = kBuffer_Depth;
}

InferredDepthFog::~InferredDepthFog() = default;

void InferredDepthFog::InferredDepthFog_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&InferredDepthFog::RadialFog, VULPTYPE_BOOL>("RadialFog", "TRUE",
                                                        "Measure distance using eye distance or view space depth");
}

void InferredDepthFog::OnVariableValueChanged(VisVariable_cl* /*variable*/, const char* /*text*/)
{
  // Before initialisation, there is no context to take the shader parameters from. The new value
  // isn't lost, since InitializePostProcessor builds the technique with it.
  if (!m_IsInitialized)
    return;
  // Reduces the value to 0 or 1.
  RadialFog = RadialFog == 1;
  CreateTechnique();
}

bool InferredDepthFog::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  // The base class checks first, and its error text is passed on unchanged if it refuses.
  if (!VPostProcessingBaseComponent::CanAttachToObject(object, errorText))
    return false;
  if (VCast<InferredRenderingSystem>(object))
    return true;
  errorText += "Component can only be added to deferred renderers.";
  return false;
}

void InferredDepthFog::CopyParametersFrom(VPostProcessingBaseComponent* other)
{
  if (const auto* fog = VCast<InferredDepthFog>(other))
    SetVariable("RadialFog", fog->RadialFog ? "TRUE" : "FALSE");
}

void InferredDepthFog::SetActive(bool active)
{
  VPostProcessingBaseComponent::SetActive(active);
  // The flag belongs to the scene's environment, not to this component, and Execute reads it from
  // there.
  if (IVisSceneManager_cl* scene = Vision::GetSceneManager())
    scene->m_Environment.fog.isActive = active;
}

void InferredDepthFog::InitializePostProcessor()
{
  InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
  // Without a suitable node, the component stays uninitialised, and Execute does nothing for lack
  // of a technique.
  if (!node)
    return;
  ScheduleEffect(*this, CreateEffectContext(*node, "DeferredShadingDepthFog", node->GetSceneColorTarget(),
                                            node->GetDepthStencilTarget()));
  m_SourceTextures[0] = node->GetLinearDepth();
  // Must follow the scheduling above, because GetShaderParameters reads the size and the angles
  // from m_TargetContext.
  CreateTechnique();
  m_IsInitialized = true;
}

void InferredDepthFog::DeInitializePostProcessor()
{
  UnscheduleEffect(*this);
  m_Technique = nullptr;
  // Drops the reference to the node's depth texture, so that this component doesn't keep it alive.
  m_SourceTextures[0] = nullptr;
  m_IsInitialized = false;
}

VString InferredDepthFog::GetShaderParameters() const
{
  int width = 0;
  int height = 0;
  m_TargetContext->GetSize(width, height);
  hkvVec2 angles;
  m_TargetContext->GetFOV(angles.x, angles.y);
  // Halves the angles and converts them to radians: 90 degrees become about 0.785.
  angles = angles * (0.5f / kDegreesPerRadian);
  return FormatString("InvTexSize=%.8f,%.8f,0,0;Fov=%.8f,%.8f", 1.0f / static_cast<float>(width),
                      1.0f / static_cast<float>(height), angles.x, angles.y);
}

void InferredDepthFog::CreateTechnique()
{
  // Both tags choose a compiled variant, so a change of either needs a new technique, unlike the
  // parameters.
  VTechniqueConfig config(GetMultisampleTag(GetNode()->GetMultisampleType()));
  if (RadialFog)
    config.AddInclusionTag("FOG_RADIAL");
  m_Technique = VisShaders_cl::LoadTechnique("ShaderLibs/Effects.ShaderLib", "DistanceFog", &config,
                                             GetShaderParameters().AsChar());
}

// The arguments are ignored, as the angles are read from the target context again. Updating the
// parameters is enough; the technique itself stays.
void InferredDepthFog::SetFOV(float /*fovX*/, float /*fovY*/)
{
  if (m_Technique)
    m_Technique->ApplyParameters(GetShaderParameters());
}

void InferredDepthFog::Execute()
{
  const IVisSceneManager_cl* scene = Vision::GetSceneManager();
  // The technique is checked last but matters most for the call below, which would dereference a
  // null pointer without it.
  if (!scene || !scene->m_Environment.fog.isActive || Vision::Editor.IsInEditor() || !m_Technique)
    return;
  const VPerformanceMarker marker("InferredDepthFog");
  DeferrishlyRendererNode::RenderVertices(VRendererNodeHelper::GetFullScreenQuad(), *m_Technique->GetPass(0),
                                          m_SourceTextures[0]);
}

// Final resolve

InferredFinalResolve::~InferredFinalResolve()
{
  // Names the class explicitly, because a virtual call in a destructor wouldn't reach a subclass
  // anyway.
  InferredFinalResolve::DeInitializePostProcessor();
}

// Refuses each object without looking at it and leaves the reason in the error text.
bool InferredFinalResolve::CanAttachToObject(VisTypedEngineObject_cl* /*object*/, VString& errorText)
{
  errorText += "InferredFinalResolve is only used internally and should not be explicitly attached to renderer nodes.";
  return false;
}

// Also runs from the destructor, so it can be called a second time for an effect that was already
// unscheduled.
void InferredFinalResolve::DeInitializePostProcessor()
{
  UnscheduleEffect(*this);
  m_IsInitialized = false;
}

void InferredFinalResolve::Execute()
{
  const VPerformanceMarker marker("InferredFinalResolve");
}
