/*
 * Smooths the picture in two passes that share one context. FXAA_FindEdges draws the source into
 * m_EdgeContext, then the smoothing pass draws into the same colour and depth targets.
 * Initialisation needs a provider of the anti-aliasing input; without one, the effect stays
 * uninitialised and Execute does nothing.
 */
#include "Game/Effects/PostProcess/FXAA.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/RenderOrder.h"

V_DEFINE_CLASS(FXAA, VaelFinalPostProcessor, GameModule);
V_REGISTER_VARIABLES(FXAA, VaelFinalPostProcessor_BuildVarList, "Fast approXimate Anti Aliasing");

FXAA::FXAA(InferredRenderingSystem* node) : VaelFinalPostProcessor(node, RenderOrder::kFXAA) {}

void FXAA::Serialize(VArchive& archive)
{
  VaelFinalPostProcessor::Serialize(archive);
  uint8_t version = 2;
  archive.Exchange(version, m_IsActive);
  // Archives before version 2 contain no node at this point. Reading one would consume the data
  // that follows.
  if (version >= 2)
    ExchangeNode(archive);
}

static EffectPass CreateSmoothingPass(const char* technique, VTextureObject& source)
{
  const EffectPass pass("ShaderLibs/ToneMapping.ShaderLib", technique);
  const hkvVec2 size = GetTextureSize(source);
  pass.SetTexture(0, &source);
  // The size of one pixel in texture coordinates: 1/1920 and 1/1080 for a source of 1920 x 1080.
  pass.Set("fxaaQualityRcpFrame", {1.0f / size.x, 1.0f / size.y, 0, 0});
  return pass;
}

EffectPass FXAA::CreatePass(VTextureObject& source)
{
  return CreateSmoothingPass("FXAA", source);
}

void FXAA::InitializePostProcessor()
{
  VaelFinalPostProcessor::InitializePostProcessor();
  VTextureObject* source = GetNodeToInitializeOn(*this) ? FindInputProvider(AntiAliasSource) : nullptr;
  // The flag stays false here, so Execute returns early.
  if (!source)
    return;
  CreateTargetContext();
  m_FindEdges = CreateSmoothingPass("FXAA_FindEdges", *source);
  m_Smooth = CreatePass(*source);
  m_EdgeContext =
      CreateEffectContext(*GetSystem(), "FXAA : Edges", m_RenderTarget,
                          ScratchTexturePool_cl::GetScratchTexture(m_Width, m_Height, VTextureFormat::DepthStencil, 0));
  m_IsInitialized = true;
}

void FXAA::DeInitializePostProcessor()
{
  m_FindEdges = m_Smooth = {};
  m_EdgeContext = nullptr;
  ReleaseTargetContext();
  m_IsInitialized = false;
  VaelFinalPostProcessor::DeInitializePostProcessor();
}

void FXAA::Execute()
{
  if (!m_IsInitialized)
    return;
  const VPerformanceMarker marker("FXAA");
  if (IsLast())
    ExecuteDrawDebug();  // drawn into the source, so that the lines are smoothed, too
  m_FindEdges.DrawInto(*m_EdgeContext);
  // Has no context of its own: it relies on DrawInto having left the edge context active.
  m_Smooth.Draw();
  m_TargetContext->Activate();
  if (IsLast())
    ExecuteSceneFinished();
}
