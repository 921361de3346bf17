/*
 * Draws the GUI contexts that are not fixed into a texture and shows it on a curved mesh.
 * UpdateHeadsetPanel builds or drops the panel and redirects the contexts to its render context.
 * During rendering, the GUI hook leads to Draw, which fills the texture, returns to the render
 * context that was current before and draws the mesh there. Texture size and mesh are fixed when
 * the panel is created, so a change of mode or layout needs a new panel.
 */
#include "Game/GUI/HeadsetPanel.h"

#include "Engine/Base/Vision.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Camera.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Effects/PostProcess/EffectPass.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/Rendering/RenderSetup.h"

#include <cmath>

namespace
{
// Creates a part of a cylinder around the eyes, with the aspect ratio of the texture.
VSmartPtr<VisMeshBuffer_cl> CreatePanelMesh(const hkvVec3& center, float degrees, float aspectRatio)
{
  constexpr float kRadius = 100.0f;  // cm
  constexpr uint32_t kSegments = 32;
  // The height follows from the length of the arc, so the picture isn't distorted: 110 degrees are
  // 1.92 radians or 192 cm, and at 16:9 half the height is 54 cm.
  const float arc = degrees / kDegreesPerRadian, halfHeight = 0.5f * kRadius * arc / aspectRatio;
  std::vector<VSimpleVertex> vertices;
  std::vector<uint32_t> indices;
  for (uint32_t i = 0; i <= kSegments; ++i)
  {
    // u runs from the left edge to the right one, so the angle falls from half the arc to minus
    // half the arc.
    const float u = static_cast<float>(i) / kSegments, angle = (0.5f - u) * arc;
    for (const float v : {0.0f, 1.0f})
      vertices.push_back(
          {center + hkvVec3(kRadius * std::cos(angle), kRadius * std::sin(angle), halfHeight * (1.0f - 2.0f * v)),
           {u, v}});
    // Each column has its upper vertex at 2i and its lower one at 2i + 1, so the first segment
    // uses 0, 2, 1 and 1, 2, 3. The last column only closes the segment before it.
    if (i < kSegments)
      indices.insert(indices.end(), {2 * i, 2 * i + 2, 2 * i + 1, 2 * i + 1, 2 * i + 2, 2 * i + 3});
  }
  return VisMeshBuffer_cl::Create(vertices, indices);
}

class HeadsetPanel : public IVisCallbackHandler_cl
{
public:
  HeadsetPanel(const DisplayMode& mode, int layout)
  {
    constexpr float kMenuDegrees = 110.0f, kPlayDegrees = 70.0f;
    const DisplayMode::GuiViewport size = mode.GetGuiViewport(layout);
    m_Context->SetName("HeadsetPanel");
    m_Context->SetRenderTarget(0, VTextureObject::Create("HeadsetPanel", static_cast<int>(size.width),
                                                         static_cast<int>(size.height), VTextureFormat::Color32));
    // The cylinder's axis passes midway between the eyes. Layout 0 is the menu layout and gets the
    // wider panel.
    m_Mesh = CreatePanelMesh((mode.GetEyeOffset(0) + mode.GetEyeOffset(1)) * 0.5f,
                             layout == 0 ? kMenuDegrees : kPlayDegrees, size.width / size.height);
    Vision::Callbacks.OnRenderHook.RegisterCallback(this);
  }

  VisRenderContext_cl* GetContext() const { return m_Context; }
  int GetCallbackSortingKey(VisCallback_cl* /*callback*/) override { return 1; }  // draw the panel after the HUD

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    if (static_cast<VRenderHookData*>(data)->m_EntryConst == kHook_Gui)
      Draw();
  }

  void Draw() const
  {
    // Remembered because activating the panel's context replaces the current one; the mesh must be
    // drawn into this one.
    const VSmartPtr<VisRenderContext_cl> eye = VisRenderContext_cl::GetCurrentContext();
    if (!eye || !m_Pass || !m_Context->Activate())
      return;
    VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 1, {0, 0, 0, 0});
    VGUIManager::GlobalManager().RenderInto(m_Context);
    eye->Activate();

    // The main camera places the mesh, not the context of the eye, so the panel has one position
    // in the world for both eyes.
    const VisContextCamera_cl& body = *GetMainCamera();
    VisRenderLoopHelper_cl::BeginMeshRendering();
    VisRenderLoopHelper_cl::AddMeshStreams(m_Mesh, m_Mesh->GetStreamMask());
    VisRenderLoopHelper_cl::SetMeshTransformation(hkvMat4(body.GetRotationMatrix(), body.GetPosition()));
    VisRenderLoopHelper_cl::BindMeshTexture(0, m_Context->GetRenderTarget(0));
    VisRenderLoopHelper_cl::RenderMesh(*m_Pass.Get());
    VisRenderLoopHelper_cl::EndMeshRendering();
  }

private:
  const VSmartPtr<VisRenderContext_cl> m_Context = new VisRenderContext_cl;
  const EffectPass m_Pass{"ShaderLibs/Stereo.ShaderLib", "HeadsetPanel"};
  VSmartPtr<VisMeshBuffer_cl> m_Mesh;
};

std::unique_ptr<HeadsetPanel> g_HeadsetPanel;
}

// Updates the panel. It contains all contexts except for the fixed ones; these are the HUD, which is drawn into the
// picture of each eye.
void UpdateHeadsetPanel()
{
  const DisplayMode* mode = GetVaelApp()->GetRenderSetup().GetDisplayMode();
  const bool isWanted = mode && mode->RendersGuiToTexture();
  if (!isWanted && !g_HeadsetPanel)
    return;
  // The old panel is kept until the contexts point to the new one or to null, and is destroyed
  // only by the assignment at the end.
  std::unique_ptr<HeadsetPanel> panel =
      isWanted ? std::make_unique<HeadsetPanel>(*mode, GetVaelApp()->m_PlayGuiFlag) : nullptr;
  for (IVGUIContext* context : VGUIManager::GlobalManager().GetContexts())
    if (!context->IsFixed())
      context->SetRenderContext(panel ? panel->GetContext() : nullptr);
  g_HeadsetPanel = std::move(panel);
}

void DrawHeadsetPanel()
{
  if (g_HeadsetPanel)
    g_HeadsetPanel->Draw();
}

void ReleaseHeadsetPanel()
{
  g_HeadsetPanel = nullptr;
}
