/*
 * Checks the renderer node itself: its view, its effects and their warnings, its buffers, its
 * restart, its archive and its lights at half size. Some tests build a node of their own, while
 * others change the fixture's node and draw frames, because changes to effects and view are worked
 * in as frames run. Pictures and light values are compared before and after a change, so the first
 * measurement has to precede the switch.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Render/PostProcess.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/TimeOfDay.h"
#include "Game/Rendering/InferredDepthFog.h"
#include "tests/Support/RenderingTest.h"

#include <array>

#include <gmock/gmock.h>

namespace
{
class InferredRenderingSystemTest : public RenderingTest
{
protected:
  // Forgets all recorded texts after counting, including those that did not match. So a call
  // covers only what came since the last one, and two warnings from the same step cannot be
  // counted one after the other.
  int CountWarnings(const char* part)
  {
    const auto count =
        std::ranges::count_if(m_Errors.GetTexts(), [&](const VString& text) { return text.Contains(part); });
    m_Errors.Forget();
    return static_cast<int>(count);
  }
};

// Records its calls in a text.
class Effect : public VPostProcessingBaseComponent
{
public:
  // Passing the node to the base class is enough to add the effect, so tests need not call
  // AddComponent. The diary is kept by reference and must outlive the effect.
  Effect(IVRendererNode& node, std::string& diary, char name, float priority)
      : VPostProcessingBaseComponent(&node),
        m_Diary(diary),
        m_Name(name)
  {
    m_Priority = priority;
    m_RequiredBuffers = 0x100;
  }
  void MakeFinalStage() { m_IsFinalStage = true; }
  void InitializePostProcessor() override
  {
    m_IsInitialized = true;
    m_Diary += m_Name;
  }
  void DeInitializePostProcessor() override { m_IsInitialized = false; }
  void OnComponentsChanged() override { m_Diary += {'(', m_Name, ')'}; }

private:
  std::string& m_Diary;
  char m_Name;
};
}

TEST_F(InferredRenderingSystemTest, CompletesTheFieldOfViewAsItIsDrawn)
{
  // The vertical angle follows from the tangent of the horizontal one: tan(45°) * 9 / 16 gives
  // 58.72 degrees, whatever height was requested. A missing horizontal angle is first taken as 60
  // * 16 / 9 = 106.67, and the height then comes out as 74.15. With an aspect of 0, two given
  // angles stay as they are, and a missing width comes from the tangent: 58.72 high gives 90.
  const struct
  {
    float aspect;
    hkvVec2 request;
    hkvVec2 drawn;
  } cases[] = {{16.0f / 9, {90, 50.6f}, {90, 58.72f}},
               {16.0f / 9, {0, 60}, {106.67f, 74.15f}},
               {16.0f / 9, {60, 0}, {60, 35.98f}},
               {0, {100, 40}, {100, 40}},
               {0, {0, 58.72f}, {90, 58.72f}}};
  for (const auto& [aspect, request, drawn] : cases)
  {
    const VSmartPtr<InferredRenderingSystem> node = new InferredRenderingSystem(nullptr, false, aspect);
    // Starts from other angles, so that the request is a real change.
    node->SetFieldOfView(20, 20);
    node->SetFieldOfView(request.x, request.y);
    node->SetFieldOfView(request.x * 1.00001f, request.y);  // the difference is too small for a change
    hkvVec2 angles;
    node->GetFinalFieldOfView(angles.x, angles.y);
    EXPECT_LT((angles - drawn).GetLength(), 0.02f) << angles.x << " " << angles.y;
    node->GetInitialPassContext()->GetFOV(angles.x, angles.y);
    EXPECT_LT((angles - drawn).GetLength(), 0.02f);
  }
}

TEST_F(InferredRenderingSystemTest, KeepsAllItsContextsOnOneView)
{
  DrawFrames();
  GetNode().SetClipPlanes(5, 1000);
  GetApp().RequestFieldOfView(60);
  DrawFrames(2);
  hkvMat4 projection;
  projection.setPerspectiveProjectionMatrixFromFovX(60, 16.0f / 9, 5, 1000);
  const IVRenderContextContainer& contexts = GetNode().GetContextContainer();
  const VTextureObject* toneMapped =
      GetNode().GetRenderTargetPool().GetRenderTarget(RenderTargetPool::kTarget_ToneMappedPicture);
  for (int i = 0; i < contexts.GetContextCount(); ++i)
  {
    const VisRenderContext_cl& context = *contexts.GetContext(i);
    // Contexts that draw into the tone-mapped picture are left out: for them the condition ends
    // the loop before the first element.
    for (int element = 0; element < 16 && context.GetRenderTarget(0) != toneMapped; ++element)
      EXPECT_NEAR(context.GetProjectionMatrix().m[element], projection.m[element], 1e-3f) << context.GetName();
  }
  // Half the width of the view at the far plane: 1000 * tan(30°) = 577.35.
  EXPECT_NEAR(GetNode().GetRendererNodeHelper().GetFarCorners()[2].x, 577.35f, 0.1f);
}

TEST_F(InferredRenderingSystemTest, StartsEffectsByPriorityAndTellsTheOlderOnes)
{
  static std::string diary;  // static, because it is still used after the end of the node
  // Added in the order c, a, b but started as a, b, c: the lower priority goes first, and equal
  // ones keep the order in which they were added.
  new Effect(GetNode(), diary, 'c', 3);
  new Effect(GetNode(), diary, 'a', 1);
  auto* second = new Effect(GetNode(), diary, 'b', 1);
  DrawFrames(2);
  EXPECT_EQ(diary, "abc");

  GetNode().RemoveComponent(second);
  new Effect(GetNode(), diary, 'd', 2);
  DrawFrames(2);
  // The new effect is started first, then each older one is told once, although there were both a
  // removal and an addition. The new one is not told of its own arrival.
  EXPECT_EQ(diary, "abcd(c)(a)");

  GetNode().RemovePostprocessors();
  // The buffer that the effects asked for must still be required after they are gone.
  EXPECT_TRUE(GetNode().GetRequiredBuffers() & 0x100);
}

TEST_F(InferredRenderingSystemTest, WarnsUnlessItHasOneFinalStage)
{
  static std::string diary;
  DrawFrames();
  EXPECT_EQ(CountWarnings("Final Stage"), 0);
  (new Effect(GetNode(), diary, 'a', 1))->MakeFinalStage();
  DrawFrames(2);
  // Two frames were drawn, yet the warning must come only once.
  EXPECT_EQ(CountWarnings("has more than one Final Stage"), 1);

  const auto* provider = new BufferProviderPostProcessor(&GetNode());
  const auto* internal = new InferredFinalResolve(&GetNode());
  GetNode().RemovePostprocessors();
  // These two survive the removal of the effects. Neither counts as a final stage, so the next
  // frames must warn that there is none.
  EXPECT_THAT(GetNode().GetPostProcessors(), testing::ElementsAre(provider, internal));
  DrawFrames(2);
  EXPECT_EQ(CountWarnings("has no Final Stage"), 1);
}

TEST_F(InferredRenderingSystemTest, RefusesEffectsThatDontBelong)
{
  const VSmartPtr<IVRendererNode> plainNode = new IVRendererNode;
  EXPECT_FALSE(plainNode->AddComponent(new InferredDepthFog));
  EXPECT_EQ(CountWarnings("can only be added to deferred renderers"), 1);
  // Only this way in is closed to the class; the test above attaches one through its constructor.
  EXPECT_FALSE(GetNode().AddComponent(new InferredFinalResolve));
  EXPECT_EQ(CountWarnings("only used internally"), 1);
}

TEST_F(InferredRenderingSystemTest, KeepsACopyOfItsColorsWhileSomebodyNeedsIt)
{
  // Only the addresses serve as keys, to tell one user from another.
  const int keys[2] = {};
  for (const int* key : {&keys[0], &keys[0], &keys[1]})
    GetNode().SetRequiresResolvedColorBuffer(key, true);
  // The first key asked twice but one release is enough, so users are remembered and not counted.
  // The buffer stays because the second key still needs it, and goes with the last one. Asking for
  // it after that returns null and warns.
  GetNode().SetRequiresResolvedColorBuffer(&keys[0], false);
  EXPECT_FALSE(GetNode().IsResolvedColorBufferRequired(&keys[0]));
  EXPECT_TRUE(GetNode().GetResolvedColorBuffer());
  GetNode().SetRequiresResolvedColorBuffer(&keys[1], false);
  EXPECT_FALSE(GetNode().GetResolvedColorBuffer());
  EXPECT_EQ(CountWarnings("without calling SetRequiresResolvedColorBuffer"), 1);
}

TEST_F(InferredRenderingSystemTest, ClearsTheLightOnceAFrame)
{
  const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetRenderTarget(0, GetNode().GetSceneColorTarget());
  context->SetRenderTarget(1, GetNode().GetGBuffer(IVRendererNode::kGBuffer_Lighting));
  VVideoDevice::BeginFrame();
  context->Activate();
  // Both rounds lie in one frame and paint both targets white. The first call blackens the light,
  // the second must leave it white, and the scene colour must stay untouched each time.
  for (const hkvVec4& expected : {hkvVec4(0, 0, 0, 0), hkvVec4(1, 1, 1, 1)})
  {
    VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 0b11, {1, 1, 1, 1});
    GetNode().ClearLightingBufferOnce();
    EXPECT_EQ(GetLight(0, 0), expected);
    EXPECT_EQ(GetSceneColor(0, 0), hkvVec4(1, 1, 1, 1));
  }
}

TEST_F(InferredRenderingSystemTest, DrawsTheSamePictureAfterBeginningAnew)
{
  AddStatic(MakeWall(300));
  AddLight({200, 0, 0}, 400);
  DrawFrames(2);
  const VColorRef before = GetPixel(kMiddleX, kMiddleY);
  // Bright enough that a picture gone black would miss the tolerance of 12 below.
  ASSERT_GT(before.r, 30);
  const std::function<void()> causes[] = {[] { Vision::Callbacks.OnReInitializeRenderer.TriggerCallbacks(); },
                                          [&] { GetNode().SetUseHDR(false); },
                                          [&] { GetNode().SetReferenceContext(nullptr); }};
  for (const auto& cause : causes)
  {
    // Holding the old target keeps its address from being used again, so a different pointer
    // proves that a new target was made.
    const VSmartPtr<VTextureObject> oldTarget = GetNode().GetSceneColorTarget();
    cause();
    DrawFrames();
    EXPECT_NE(GetNode().GetSceneColorTarget(), oldTarget);
    EXPECT_EQ(IVisShaderProvider_cl::GetCurrent(), GetNode().GetShaderProvider());
    EXPECT_NEAR(GetPixel(kMiddleX, kMiddleY).r, before.r, 12);
  }
  EXPECT_EQ(CountWarnings(""), 0);
}

TEST_F(InferredRenderingSystemTest, TakesTheAmbientColorFromItselfOrTheHour)
{
  struct Noon : VTimeOfDay
  {
    // Does nothing, so that the hour and its colour stand still.
    void Update(float) override {}
    VColorRef GetAmbientColor() const override { return {255, 255, 0}; }
  };
  GetNode().SetVariable("AmbientColor", "0/0/1");
  DrawFrames();
  EXPECT_EQ(VisRenderer_cl::GetGlobalAmbientColor(), hkvVec3(0, 0, 1));
  GetNode().SetTimeOfDay(new Noon);
  // The hour's colour must win although the node still has its own. Its bytes of 255 arrive as
  // 1.0.
  DrawFrames();
  EXPECT_EQ(VisRenderer_cl::GetGlobalAmbientColor(), hkvVec3(1, 1, 0));
}

TEST_F(InferredRenderingSystemTest, ComesOutOfAnArchiveReadyToDraw)
{
  const VSmartPtr<InferredRenderingSystem> saved = new InferredRenderingSystem;
  saved->SetVariable("ExposureMode", "STAGE");
  saved->SetVariable("ExposureLumMax", "3");
  saved->SetVariable("UseHDR", "FALSE");
  saved->AddComponent(new InferredDepthFog);
  VClipboard clipboard("Test");
  // The archive and its stream end with this statement, so the writing is finished before the
  // clipboard is opened for reading.
  VArchive("Test", clipboard.OpenForWriting("node").get()).WriteObject(saved);
  const auto stream = clipboard.OpenForReading("node");
  VSmartPtr<InferredRenderingSystem> loaded;
  VArchive("Test", stream.get()).Exchange(loaded);
  ASSERT_TRUE(loaded);
  // Nobody has initialized the loaded node by hand; reading it must do that too.
  EXPECT_TRUE(loaded->IsInitialized() && !loaded->GetUseHDR());
  EXPECT_EQ(loaded->m_ExposureMode, InferredRenderingSystem::ExposureMode::Stage);
  EXPECT_EQ(loaded->m_ExposureLumMax, 3.0f);
  EXPECT_EQ(loaded->GetPostProcessors().size(), 1u);
}

TEST_F(InferredRenderingSystemTest, LightsOfHalfTheSizeGiveAboutTheSameLightUpToTheEdgesOfThings)
{
  constexpr int kBoxEdge = kMiddleX + 20;
  AddStatic(MakeWall(400));
  AddEntity({225, 0, 0}, 50);
  AddLight({100, 0, 0}, 600);
  const auto measure = [&] {
    // Measures the middle of the box, two pixels inside its edge, two pixels outside on the wall,
    // and the corner of the picture. A texel of half size spans two pixels each way, so careless
    // scaling would mix box and wall at the edge.
    DrawFrames(3);
    return std::array{GetLight(kMiddleX, kMiddleY).x, GetLight(kBoxEdge - 2, kMiddleY).x,
                      GetLight(kBoxEdge + 2, kMiddleY).x, GetLight(kWidth - 1, kHeight - 1).x};
  };
  const auto whole = measure();
  // Without a clear step in brightness at the edge, the comparison would not notice such mixing.
  EXPECT_GT(whole[1], whole[2] * 1.5f);
  GetNode().SetHalfSizeLighting(true);
  const auto half = measure();
  for (size_t i = 0; i < whole.size(); ++i)
    EXPECT_NEAR(half[i], whole[i], whole[i] * 0.1f) << i;
}

// A moulding of one pixel on a dark wall must not break up into dashes. It crosses the rows of pixels slowly.
TEST_F(InferredRenderingSystemTest, LightsOfHalfTheSizeShowThinLinesWhole)
{
  constexpr float kRoll = 3.0f;
  AddStatic(MakeWall(225));
  AddStatic({{219, -400, 60}, {225, 400, 61}});
  // The light is only 9 in front of the wall and far below, so it grazes the wall but shines
  // straight on the underside of the moulding. That makes a bright line on a dark ground.
  AddLight({216, 0, -150}, 1000);
  // With a roll of 3 degrees the line shifts by one row about every 19 columns, so it meets the
  // coarser rows of half-size light in different positions.
  GetCamera().Set(hkvEulerUtil::ConvertEulerToMat3_Deg(0, 0, kRoll), {});
  const auto measure = [&] {
    DrawFrames(3);
    std::vector<float> brightest;
    for (int x = kMiddleX - 60; x < kMiddleX + 60; x += 5)
    {
      float& light = brightest.emplace_back(0.0f);
      // The line drifts about three rows up and down from the middle of its range, and these 18
      // rows contain it throughout. Taking the brightest pixel of each column leaves the drift
      // out, while a gap in the line still shows as one low value.
      for (int y = kMiddleY - 52; y < kMiddleY - 34; ++y)
        light = std::max(light, GetLight(x, y).x);
    }
    return brightest;
  };
  const std::vector<float> whole = measure();
  GetNode().SetHalfSizeLighting(true);
  const std::vector<float> half = measure();
  for (size_t i = 0; i < whole.size(); ++i)
    EXPECT_NEAR(half[i], whole[i], whole[i] * 0.15f) << i;
}
