/*
 * Checks how the render setup builds its renderer nodes for one or two eyes and replaces them
 * after changes of size, settings or display mode. Resize and UseTwoEyes trigger the replacement;
 * the tests then compare the new nodes, cameras, contexts, pictures and memory with what they
 * expect or with the state before. A replacement ends the life of the old node, so the tests fetch
 * the current one again through GetNode. The small classes at the top play an added effect and a
 * stereo display.
 */
#include "Engine/Render/PostProcess.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/GameModule.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Rendering/DisplayMode.h"
#include "Game/Rendering/InferredDepthFog.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/RenderingTest.h"

#include <gmock/gmock.h>

// An effect that the game adds for a limited time.
class TestVision : public VPostProcessingBaseComponent
{
  V_DECLARE_CLASS

public:
  bool MovesToNextNode() const override { return true; }
  // The other effect must be a TestVision too, as the result of the cast is used at once.
  void CopyParametersFrom(VPostProcessingBaseComponent* other) override { m_Mode = VCast<TestVision>(other)->m_Mode; }
  int m_Mode = 0;
};
V_DEFINE_CLASS(TestVision, VPostProcessingBaseComponent, GameModule);

namespace
{
class TwoEyes : public DisplayMode
{
public:
  TwoEyes() { m_EyeCount = 2; }
  void GetEyeResolution(int& width, int& height) const override { std::tie(width, height) = std::pair(160, 180); }
  // Eye 0 lies at +3 and eye 1 at -3 along y, which puts them 6 apart.
  hkvVec3 GetEyeOffset(int eye) const override { return {0, eye == 0 ? 3.0f : -3.0f, 0}; }
  bool UsesHeadCamera() const override { return true; }
  hkvVec3 GetHeadOrientation() const override { return {m_HeadYaw, 0, 0}; }
  VSmartPtr<IVRendererNode> CreateOutputNode(VisRenderContext_cl& screen, VTextureObject* left,
                                             VTextureObject* right) override
  {
    // Plain pointers for comparison, which don't keep the textures alive.
    m_Pictures = {left, right};
    return new IVRendererNode(&screen);
  }

  float m_HeadYaw = 0.0f;
  std::vector<VTextureObject*> m_Pictures;
};

class RenderSetupTest : public RenderingTest
{
protected:
  RenderSetup& GetSetup() { return GetApp().GetRenderSetup(); }

  TwoEyes& UseTwoEyes()
  {
    auto* mode = new TwoEyes;
    GetSetup().m_DisplayModeNumber = 1;
    // The setup takes ownership, so the returned reference is valid only until the next mode is
    // set.
    EXPECT_TRUE(GetSetup().SetDisplayMode(std::unique_ptr<DisplayMode>(mode)));
    GetSetup().CreateRendererNodesInferred();
    return *mode;
  }

  void Resize(int width, int height)
  {
    GetSettings().SetInt("Screen.Width", width);
    GetSettings().SetInt("Screen.Height", height);
    GetApp().OnGraphicSettingsChanged(true, false);
  }
};
}

TEST_F(RenderSetupTest, CompletesAndLimitsTheFieldOfView)
{
  // A missing angle follows from the shape 16:9, as in 90 * 9 / 16 = 50.625. Too large a pair
  // shrinks in proportion until the larger angle is 135. The last two requests hold no usable
  // angle and must keep the result of the case before, so the order of the cases matters.
  const struct
  {
    hkvVec2 request;
    hkvVec2 result;
  } cases[] = {{{90, 0}, {90, 50.625f}},   {{0, 70}, {124.44f, 70}}, {{200, 100}, {135, 67.5f}},
               {{100, 200}, {67.5f, 135}}, {{0, 0}, {67.5f, 135}},   {{NAN, 0}, {67.5f, 135}}};
  for (const auto& [request, result] : cases)
  {
    GetSetup().SetFieldOfView(request.x, request.y);
    EXPECT_NEAR(GetSetup().GetDisplayMode()->GetHorizontalFov(), result.x, 0.01f);
    EXPECT_NEAR(GetSetup().GetDisplayMode()->GetVerticalFov(), result.y, 0.01f);
  }
}

TEST_F(RenderSetupTest, GivesTheInterfaceACanvasOfThePicturesShape)
{
  // The canvas covers at least 1920 x 1080 and grows on one side to the window's shape: 400 x 200
  // gives 2160 x 1080, and 320 x 240 gives 1920 x 1440.
  const struct
  {
    int width, height;
    hkvVec2 canvas;
  } cases[] = {{320, 180, {1920, 1080}}, {400, 200, {2160, 1080}}, {320, 240, {1920, 1440}}};
  for (const auto& [width, height, canvas] : cases)
  {
    Resize(width, height);
    const DisplayMode& mode = *GetSetup().GetDisplayMode();
    EXPECT_LT((mode.GetGuiResolution(0) - canvas).GetLength(), 0.01f);
    EXPECT_NEAR(mode.GetGuiViewport(0).width, static_cast<float>(width), 0.01f);
    EXPECT_NEAR(mode.GetGuiViewport(0).height, static_cast<float>(height), 0.01f);
  }
}

TEST_F(RenderSetupTest, RecoversFromNewSizesAndSettingsWithoutALeak)
{
  AddStatic(MakeWall(300));
  AddLight({200, 0, 0}, 400);
  const auto changeEverything = [&] {
    // The last entry goes back to kWidth, so both runs end in the same state and can be compared.
    for (const auto& [width, filter] : {std::pair(500, "anisotropic"), {64, "bilinear"}, {kWidth, "trilinear"}})
    {
      // Does the same as dragging the window's border.
      VVideoDevice::SetMode({width, width * 9 / 16, false, VVerticalSync::Off});
      DrawFrames();
      EXPECT_EQ(GetNode().GetSceneColorTarget()->GetWidth(), width);
      EXPECT_GT(GetPixel(width / 2, width * 9 / 32).r, 30);
      GetSettings().Set("Graphics.TextureFilter", filter);
      GetApp().OnGraphicSettingsChanged(false, true);
      DrawFrames();
      EXPECT_GT(GetPixel(width / 2, width * 9 / 32).r, 30);
    }
    return std::tuple(VDeviceTexture::GetTotalMemory(), VisRenderer_cl::GetContextContainer().GetContextCount(),
                      GetCamera().GetRefCount());
  };
  const size_t before = VDeviceTexture::GetTotalMemory();  // memory of the interface's pictures
  const auto first = changeEverything();
  // The first run sets the measure; the second must add no memory, context or reference to the
  // camera.
  EXPECT_EQ(changeEverything(), first);
  const VTextureObject& target = *GetNode().GetSceneColorTarget();
  EXPECT_LT(std::get<0>(first), before + 12 * target.GetMemorySize());  // the large picture must be freed completely
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

// Shadows, reflections, grading, exposure and fog depend on the node or on its shader provider, which are both
// replaced.
TEST_F(RenderSetupTest, ShowsTheSameMuseumAfterANewSize)
{
  GetApp().UnloadScene();
  ASSERT_TRUE(LoadScene("Museum/Nocturne"));
  FindObjectsByKey("opening")->DisposeObject();  // the opening dialogue would disturb the test
  ZoneSceneManager::Get()->ReloadZones();        // otherwise the foyer behind the door could be loaded at any time
  Vision::GetTimer()->SetFixedStep(0.25f);
  DrawFrames(24);  // enough frames for the grading to fade in
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    if (auto* character = VCast<GrannyEntity>(VisElementManager_cl::GetElement(i)))
      character->SetVisible(false);  // hides the characters, because they move
  }
  Vision::GetTimer()->SetFixedStep(0.0001f);  // keeps everything from swaying
  VaelGame::Get()->PushBlock(BlockKind::CameraManager);
  GetCamera().SetPosition({655, -700, 170});
  GetCamera().SetOrientation({90, 0, 0});  // looks at the service door, where nothing sways
  const auto takePicture = [&] {
    // Textures that are still streaming would change both the picture and the memory, so they are
    // finished first.
    TextureStreamingManager::Get()->Flush();
    GetGameGlobals()->GetGameTimer().SetFixedStep(0.25f);  // ends all fades
    DrawFrames(8);
    return std::pair(m_Picture.pixels, VDeviceTexture::GetTotalMemory());
  };
  const auto [before, memoryBefore] = takePicture();
  Resize(200, 200);
  // Draws in the square size, so that the nodes for it are really used before they are replaced
  // again.
  DrawFrames();
  Resize(kWidth, kHeight);
  const auto [after, memoryAfter] = takePicture();
  int changes = 0;
  for (size_t i = 0; i < before.size(); ++i)
    changes += std::abs(before[i] - after[i]) > 4;
  // Differences up to 4 are ignored, and the values that differ more must number fewer than half a
  // percent of the pixel count.
  EXPECT_LT(changes, kWidth * kHeight / 200);
  EXPECT_LE(memoryAfter, memoryBefore);
  EXPECT_THAT(m_Errors.GetTexts(), testing::IsEmpty());
}

TEST_F(RenderSetupTest, NewNodesTakeOverVisionsAndParameters)
{
  auto* vision = new TestVision;
  vision->m_Mode = 3;
  GetNode().AddComponent(vision);
  GetNode().AddComponent(new BufferProviderPostProcessor);
  GetNode().FindComponent<InferredDepthFog>()->SetVariable("RadialFog", "FALSE");
  // A weak pointer becomes null when the old node dies, which shows that nothing holds on to it.
  const VWeakPtr<InferredRenderingSystem> old = &GetNode();

  GetSetup().CreateRendererNodesInferred();
  EXPECT_FALSE(old);
  EXPECT_EQ(GetNode().FindComponent<TestVision>()->m_Mode, 3);
  EXPECT_FALSE(GetNode().FindComponent<InferredDepthFog>()->RadialFog);
  EXPECT_FALSE(GetNode().FindComponent<BufferProviderPostProcessor>());
}

TEST_F(RenderSetupTest, ReplacesNodesThatOthersInstall)
{
  // A node that is put into slot 5 must be cleared away again, while slot 1 holds the setup's own
  // node.
  VisRenderer_cl::SetRendererNode(5, new IVRendererNode);
  EXPECT_FALSE(VisRenderer_cl::GetRendererNode(5));
  EXPECT_EQ(VisRenderer_cl::GetRendererNode(1), &GetNode());
}

TEST_F(RenderSetupTest, ShowsOnePictureWhenTheModeCantBeHad)
{
  GetSettings().Set("Screen.Stereo3D.Mode", "rift");  // no headset is connected
  GetApp().OnGraphicSettingsChanged(false, true);
  EXPECT_EQ(GetSetup().m_DisplayModeNumber, 0);
  EXPECT_EQ(GetSetup().GetRendererNodes().size(), 1u);
}

TEST_F(RenderSetupTest, GivesEachEyeItsOwnView)
{
  VisContextCamera_cl& mainCamera = GetCamera();
  mainCamera.SetPosition({100, 0, 0});
  for (const bool isSwapped : {false, true})
  {
    GetSettings().Set("Screen.Stereo3D.SwapEyes", isSwapped ? "true" : "false");
    TwoEyes& mode = UseTwoEyes();
    mode.m_HeadYaw = 90.0f;
    DrawFrames();
    for (int eye = 0; eye < 2; ++eye)
    {
      const InferredRenderingSystem* node = GetSetup().GetRendererNodes().at(static_cast<size_t>(eye));
      // Swapping turns the signs round: eye 0 is at 3 and eye 1 at -3, or the reverse.
      const float side = (eye == 0) != isSwapped ? 3.0f : -3.0f;
      EXPECT_EQ(VisRenderer_cl::GetRendererNode(eye + 1), node);
      EXPECT_EQ(mode.m_Pictures[static_cast<size_t>(eye)], node->GetReferenceContext()->GetRenderTarget(0));
      // The head's turn of 90 degrees moves the sideways offset from y to -x, so eye 0 stands at
      // 97 when not swapped.
      EXPECT_LT((node->GetViewContext()->GetCamera()->GetPosition() - hkvVec3(100 - side, 0, 0)).GetLength(), 0.01f);
      // The offset for the depth of the window.
      EXPECT_NEAR(node->GetViewContext()->GetProjectionMatrix().At(0, 2), side * 0.0444f / 3, 0.001f);
    }
    EXPECT_EQ(GetApp().GetScreenWidth(), 160);
    EXPECT_NE(&GetCamera(), &mainCamera);
  }

  // Applying the settings again drops the test's mode, and the main camera and the single context
  // must come back.
  GetApp().OnGraphicSettingsChanged(false, true);
  DrawFrames();
  EXPECT_EQ(&GetCamera(), &mainCamera);
  EXPECT_EQ(GetNode().GetViewContext()->GetCamera(), &mainCamera);
  EXPECT_FALSE(VisRenderer_cl::GetRendererNode(2) || VisRenderer_cl::GetRendererNode(3));
  EXPECT_EQ(VisRenderer_cl::GetContextContainer().GetContextCount(), 1);
}

TEST_F(RenderSetupTest, TakesTheScreenForAWindowBySettingAndMode)
{
  // With "auto" the mode decides, and of the numbers tried just 2 asks for the window; "on" and
  // "off" ignore the mode. The last case leaves "on" set for the picture below.
  const struct
  {
    const char* setting;
    int mode;
    bool isWindow;
  } cases[] = {{"auto", 0, false}, {"auto", 2, true}, {"auto", 7, false}, {"off", 2, false}, {"on", 0, true}};
  for (const auto& [setting, mode, isWindow] : cases)
  {
    GetSettings().Set("Screen.Stereo3D.Window", setting);
    GetSetup().m_DisplayModeNumber = mode;
    EXPECT_EQ(GetSetup().UseStereoWindow(), isWindow) << setting << mode;
  }

  // The spot of light must be at the projected position in the new, narrower view.
  GetApp().OnGraphicSettingsChanged(false, true);
  AddStatic(MakeWall(300));
  // The lamp hangs 20 in front of the wall and 106 to the right, so its spot has a slope of about
  // 106 / 300 = 0.35. It is expected halfway to the border, which makes about 0.71 at the border
  // itself.
  AddLight({280, -106, 0}, 40);
  DrawFrames(2);
  EXPECT_GT(GetLight(kMiddleX + kWidth / 4, kMiddleY).x, 0.1f);
}
