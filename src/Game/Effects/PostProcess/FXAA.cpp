#include "Game/Effects/PostProcess/FXAA.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"

V_DEFINE_CLASS(FXAA, VaelFinalPostProcessor, GameModule);
V_REGISTER_VARIABLES(FXAA, VaelFinalPostProcessor_BuildVarList, "Fast approXimate Anti Aliasing");

FXAA::FXAA(InferredRenderingSystem* node) : VaelFinalPostProcessor(node, 2e8f) {}

void FXAA::Serialize(VArchive& archive)
{
  VaelFinalPostProcessor::Serialize(archive);
  uint8_t version = 2;
  archive.Exchange(version, m_IsActive);
  if (version >= 2)
    ExchangeNode(archive);
}

EffectPass FXAA::CreatePass(VTextureObject& source)
{
  const EffectPass pass("ShaderLibs/ToneMapping.ShaderLib", "FXAA");
  const hkvVec2 size = GetTextureSize(source);
  pass.SetTexture(0, &source);
  pass.Set("fxaaQualityRcpFrame", {1.0f / size.x, 1.0f / size.y, 0, 0});
  return pass;
}

void FXAA::InitializePostProcessor()
{
  VaelFinalPostProcessor::InitializePostProcessor();
  VTextureObject* source = GetNodeToInitializeOn(*this) ? FindInputProvider(AntiAliasSource) : nullptr;
  if (!source)
    return;
  CreateTargetContext();
  m_Pass = CreatePass(*source);
  m_IsInitialized = true;
}

void FXAA::DeInitializePostProcessor()
{
  m_Pass = {};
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
    ExecuteDrawDebug();  // into the source, so that the lines are smoothed too
  m_Pass.DrawInto(*m_TargetContext);
  if (IsLast())
    ExecuteSceneFinished();
}
