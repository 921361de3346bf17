/*
 * Shrinks the scene's colours to half size and blurs them in two passes, first into a scratch
 * target and then back into the buffer that other effects can read. InitializePostProcessor
 * creates both targets and must have succeeded before Execute runs, since Execute uses them
 * without a check.
 */
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/RenderOrder.h"

#include <algorithm>

// Provides a blurred copy of the scene's colours at half size. Only created by its class name.
class BlurProvider : public BufferProviderPostProcessor
{
  V_DECLARE_CLASS

public:
  BlurProvider()
  {
    m_Priority = RenderOrder::kBlurProvider;
    m_RequiredBuffers = kBuffer_SceneColor;
  }

  VTextureObject* GetProvidedBuffer() const override
  {
    // Null before initialisation, so callers must expect that.
    return m_TargetContext ? m_TargetContext->GetRenderTarget(0) : nullptr;
  }

  void InitializePostProcessor() override
  {
    InferredRenderingSystem* node = GetNodeToInitializeOn(*this);
    if (!node)
      return;
    VTextureObject* scene = node->GetSceneColorTarget();
    // 1920 x 1080 becomes 960 x 540. A side of one pixel would become 0, so it stays 1.
    const int width = std::max(scene->GetWidth() / 2, 1), height = std::max(scene->GetHeight() / 2, 1);
    m_SourceTextures[0] = scene;
    // Must come before the sizes are set below, because GetProvidedBuffer needs the context that
    // is scheduled here.
    ScheduleEffect(*this, CreateEffectContext(*node, "BlurProvider",
                                              VTextureObject::Create("BlurFinal", width, height, scene->GetFormat())));
    m_RowsContext = CreateScratchContext(*node, "BlurProvider Temp", width, height, scene->GetFormat(), 0);
    m_Downsample = EffectPass(kEffectsLibrary, "DownsampleHalf");
    m_BlurRows = EffectPass(kEffectsLibrary, "Blur10x2");
    m_BlurColumns = EffectPass(kEffectsLibrary, "Blur2x10");
    // Both targets have the same size, so the provided buffer's size suits both passes.
    for (const EffectPass* pass : {&m_BlurRows, &m_BlurColumns})
      pass->Set("uTextureDims", GetSizeAndInverse(*GetProvidedBuffer()));
    m_IsInitialized = true;
  }

  void DeInitializePostProcessor() override
  {
    UnscheduleEffect(*this);
    m_RowsContext = nullptr;
    m_SourceTextures[0] = nullptr;
    m_Downsample = m_BlurRows = m_BlurColumns = {};
    m_IsInitialized = false;
  }

  void Execute() override
  {
    const VPerformanceMarker marker("BlurProvider");
    m_Downsample.Draw(m_SourceTextures[0]);
    // Reads the half size picture that the first pass left in the provided buffer. The last pass
    // then overwrites it with the result, which is why the rows need a target of their own.
    m_BlurRows.DrawInto(*m_RowsContext, GetProvidedBuffer());
    m_BlurColumns.DrawInto(*m_TargetContext, m_RowsContext->GetRenderTarget(0));
  }

private:
  EffectPass m_Downsample;
  EffectPass m_BlurRows;
  EffectPass m_BlurColumns;
  VSmartPtr<VisRenderContext_cl> m_RowsContext;
};

V_DEFINE_CLASS(BlurProvider, BufferProviderPostProcessor, GameModule);
V_REGISTER_VARIABLES(BlurProvider, IVObjectComponent_BuildVarList, "do _NOT_ activate me!!! (BLUR BUFFER PROVIDER)");
