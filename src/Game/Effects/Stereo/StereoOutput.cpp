/*
 * Composes the finished pictures of both eyes into one screen picture at the end of a stereo
 * frame. The node creates its single effect, which asks the display mode for a pass and a mesh per
 * eye and keeps them, so that Execute only has to draw. With FXAA, the eyes take a detour through
 * a scratch texture. The display mode is held by reference and not owned, so it must still exist
 * whenever the effect is initialised again.
 */
#include "Game/Effects/Stereo/StereoOutput.h"

#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Effects/PostProcess/FXAA.h"
#include "Game/Effects/Stereo/StereoDisplayMode.h"

V_DEFINE_ABSTRACT_CLASS(StereoOutputRendererNode, IVRendererNode, GameModule);
V_DEFINE_ABSTRACT_CLASS(StereoOutputPostProcessor, VPostProcessingBaseComponent, GameModule);
V_REGISTER_VARIABLES(StereoOutputPostProcessor, IVObjectComponent_BuildVarList, "");

// The node

StereoOutputRendererNode::StereoOutputRendererNode(VisRenderContext_cl& screen, const StereoDisplayMode& mode,
                                                   VTextureObject* left, VTextureObject* right)
    : IVRendererNode(&screen)
{
  new StereoOutputPostProcessor(*this, mode, left, right);  // is added to the node as a component
  // This comes after the effect's creation, because it initialises the effects that the node has
  // by then.
  StereoOutputRendererNode::InitializeRenderer();
}

void StereoOutputRendererNode::InitializeRenderer()
{
  IVRendererNode::InitializeRenderer();
  InitializePostProcessors();
}

void StereoOutputRendererNode::DeInitializeRenderer()
{
  for (VPostProcessingBaseComponent* effect : GetPostProcessors())
    effect->DeInitializePostProcessor();
  IVRendererNode::DeInitializeRenderer();
}

// The composition

StereoOutputPostProcessor::StereoOutputPostProcessor(StereoOutputRendererNode& node, const StereoDisplayMode& mode,
                                                     VTextureObject* left, VTextureObject* right)
    : VPostProcessingBaseComponent(&node),
      m_DisplayMode(mode),
      m_UsesFxaa(mode.ForbidsFXAA() && GetGameGlobals()->GetSettings().GetBool("Graphics.FXAA"))
{
  m_Eyes[0].picture = left;
  m_Eyes[1].picture = right;
}

void StereoOutputPostProcessor::InitializePostProcessor()
{
  // A second call must not schedule the effect twice.
  if (!VCast<StereoOutputRendererNode>(GetNode()) || !m_IsActive || m_IsInitialized)
    return;
  ScheduleEffect(*this, GetNode()->GetReferenceContext());
  m_ClearsBeforeComposite = m_DisplayMode.ClearsBeforeComposite();
  for (int eye = 0; eye < m_DisplayMode.GetEyeCount(); ++eye)
  {
    m_Eyes[eye].pass = m_DisplayMode.CreateEyeTechnique(eye);
    m_Eyes[eye].mesh = m_DisplayMode.CreateEyeMesh(eye);
  }
  // The right eye is left without a mesh, so Execute skips it.
  if (!m_Eyes[0].mesh)  // a mode that would need stereo buffers of the driver only shows the left eye
    m_Eyes[0] = {m_Eyes[0].picture, {kEffectsLibrary, "CopyExact"}, VRendererNodeHelper::GetFullScreenQuad()};
  if (m_UsesFxaa)
    InitializeFxaa();
  m_IsInitialized = true;
}

void StereoOutputPostProcessor::DeInitializePostProcessor()
{
  // The flag makes a second call do nothing. The eyes' pictures stay, as only the constructor sets
  // them and a later initialisation needs them.
  if (!std::exchange(m_IsInitialized, false))
    return;
  ReleaseFxaa();
  m_TargetContext->SetRenderLoop(nullptr);
  m_TargetContext->SetUserData(nullptr);
  UnscheduleEffect(*this);
}

void StereoOutputPostProcessor::InitializeFxaa()
{
  int width = 0, height = 0;
  m_TargetContext->GetSize(width, height);
  // The scratch texture has the size of the target, so the combined picture keeps its resolution
  // until FXAA.
  const VSmartPtr<VTextureObject> scratch =
      ScratchTexturePool_cl::GetScratchTexture(width, height, VTextureFormat::Color32);
  m_ScratchContext = new VisRenderContext_cl;
  m_ScratchContext->SetName("StereoOutputPostProcessor : FXAA");
  m_ScratchContext->SetRenderTarget(0, scratch);
  m_Fxaa = FXAA::CreatePass(*scratch);
}

void StereoOutputPostProcessor::ReleaseFxaa()
{
  m_ScratchContext = nullptr;
  m_Fxaa = {};
}

void StereoOutputPostProcessor::Execute()
{
  if (!m_IsActive || !m_IsInitialized)
    return;
  const VPerformanceMarker marker("StereoOutputPostProcessor");
  if (m_ClearsBeforeComposite)
    VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color);
  // With FXAA the eyes are first combined in the scratch texture, and the last step draws the
  // smoothed result into the target.
  if (m_Fxaa)
    m_ScratchContext->Activate();
  for (const Eye& eye : m_Eyes)
    if (eye.pass && eye.mesh)
      DeferrishlyRendererNode::RenderVertices(eye.mesh, *eye.pass.Get(), eye.picture);
  m_Fxaa.DrawInto(*m_TargetContext);
}
