/*
 * Tests the screen effects on small scenes by comparing brightness, colours and widths of edges at
 * chosen pixels, and the eye adaptation also by plain numbers. Objects with greater y appear
 * further left, and the eye looks along +x. Choose changes a setting and has the renderer node
 * rebuilt, so effects must be fetched with Get afterwards and lose nothing a test still needs only
 * if it configures them after that call. Frames are drawn before anything is read, often more than
 * one, because some effects need time or earlier results.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Effects/Components/VaelerLensFlare.h"
#include "Game/Effects/Components/VolumetricSpotComponent.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/PostProcess/ContortionEffects.h"
#include "Game/Effects/PostProcess/LensFlareEffects.h"
#include "Game/Effects/PostProcess/VaelOfField.h"
#include "Game/Effects/PostProcess/VaelOutline.h"
#include "Game/Effects/PostProcess/VaelSSAO.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "tests/Support/RenderingTest.h"

namespace
{
// Each test activates only the effect that it tests.
class ScreenEffectsTest : public RenderingTest
{
protected:
  static constexpr Look kGlowing{.name = "illu_bulb", .userData = "GlowColor=4,4,4"};
  static constexpr Look kDimlyGlowing{.name = "illu_wall", .userData = "GlowColor=0.5,0.5,0.5"};

  // With a fixed exposure, brightness can be compared between frames.
  ScreenEffectsTest() { Get<VaelToneMapping>().m_HasAutomaticExposure = 0; }

  template <typename Effect>
  Effect& Get()
  {
    // Looks the effect up anew each time, as a rebuilt node has other components. The node must
    // have such an effect, since the result is used without a check.
    return *GetNode().FindComponent<Effect>();
  }

  void Choose(const char* key, const char* value)
  {
    GetSettings().Set(key, value);
    GetApp().OnGraphicSettingsChanged(false, true);
  }

  // Returns the number of pixels in a row or column that are neither as dark nor as bright as its ends.
  int CountInBetween(int fromX, int fromY, int toX, int toY) const
  {
    // Only green is compared. A margin of 8 at both ends ignores small differences, and ends of
    // nearly equal brightness give 0.
    const auto [low, high] = std::minmax({GetPixel(fromX, fromY).g, GetPixel(toX, toY).g});
    int count = 0;
    for (int y = fromY; y <= toY; ++y)
      for (int x = fromX; x <= toX; ++x)
        count += GetPixel(x, y).g > low + 8 && GetPixel(x, y).g < high - 8;
    return count;
  }

  // Saves the effect, and loads it without a node.
  template <typename Effect>
  static VSmartPtr<Effect> Copy(Effect& effect)
  {
    VClipboard clipboard("effects");
    {
      // The block ends the archive and its stream, so the writing is complete before the reading
      // starts.
      const auto out = clipboard.OpenForWriting("effect");
      VArchive archive("effect", out.get());
      effect.Serialize(archive);
    }
    const VSmartPtr<Effect> copy = VCast<Effect>(effect.GetTypeId()->CreateInstance());
    const auto in = clipboard.OpenForReading("effect");
    VArchive archive("effect", in.get());
    copy->Serialize(archive);
    EXPECT_FALSE(archive.HasFailed());
    return copy;
  }
};
}

// Bloom

TEST_F(ScreenEffectsTest, LampsGlowAndLitSurfacesOnlyWhenAsked)
{
  AddEntity({300, 120, 0}, 40, kGlowing);
  // This one does not glow; it is bright only by the light added next, which bloom has to ignore
  // while EmissiveOnly is set.
  AddEntity({300, -120, 0}, 40);
  AddLight({200, -120, 0}, 1000)->SetMultiplier(6);
  const auto getGlow = [&](int x) { return GetPixel(x, kMiddleY - 16).g; };  // brightness just above each lamp
  DrawFrames(3);
  EXPECT_GT(getGlow(kMiddleX - 66), 20);
  EXPECT_LT(getGlow(kMiddleX + 66), 3);

  Get<Bloom>().SetVariable("EmissiveOnly", "FALSE");
  DrawFrames(3);
  EXPECT_GT(getGlow(kMiddleX + 66), 20);

  // A point 40 pixels to the side of the lamp, which gets brighter when the blur is drawn out into
  // streaks.
  const int beside = GetPixel(kMiddleX - 66 - 40, kMiddleY).g;
  Get<Bloom>().SetVariable("BlurStreaks", "TRUE");
  DrawFrames(3);
  EXPECT_GT(GetPixel(kMiddleX - 66 - 40, kMiddleY).g, beside + 5);
}

TEST_F(ScreenEffectsTest, AnOverrideOfBloomCanBeEndedAfterTheNodeWasRebuilt)
{
  DrawFrames();
  // Starts from the current settings, so the override differs in one value only.
  BloomSettings vision = Get<Bloom>().GetSettings();
  vision.BloomThresholdMax = 0.5f;
  Get<Bloom>().ApplySettings(vision);
  Choose("Graphics.FXAA", "true");
  DrawFrames(2);
  // The new node still has the override, and the parameter is 1 / 0.5 = 2.
  EXPECT_EQ(Get<VaelToneMapping>().GetBloomParameters().y, 2.0f);
  // The snapshot must hold the values from before the override, although this node was built while
  // the override was active.
  Get<Bloom>().ApplySettings(Get<Bloom>().GetSnapshot());
  EXPECT_EQ(Get<VaelToneMapping>().GetBloomParameters().y, 0.4f);
}

// Depth of field and anti-aliasing

// Sets the focus just before the picture is drawn, because the player's camera changes it in every frame.
class FocusHolder : public IVisCallbackHandler_cl
{
public:
  explicit FocusHolder(VaelOfField& depthOfField) : m_DepthOfField(depthOfField)
  {
    Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  }
  ~FocusHolder() override { Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl*) override
  {
    m_DepthOfField.SetBlurParams({100, m_Distance, 500, 1000, 32});
  }

  float m_Distance = 0.0f;

private:
  // Not owned; the holder must be created after the last rebuild of the node and end before the
  // effect does.
  VaelOfField& m_DepthOfField;
};

TEST_F(ScreenEffectsTest, WhatIsOutOfFocusIsBlurred)
{
  Choose("Graphics.DOF", "high");
  Get<Bloom>().SetActive(false);
  Get<VaelOutline>().SetActive(false);
  // Both boxes end at y = 0, so their edges lie in the middle column, the near one in the upper
  // half and the far one in the lower half. Row 40 thus crosses the near edge and row kHeight - 40
  // the far one.
  AddStatic({{200, 0, 20}, {210, 300, 200}}, kGlowing);
  AddStatic({{2000, 0, -2000}, {2010, 3000, -200}}, kGlowing);
  const auto getEdgeWidth = [&](int y) { return CountInBetween(kMiddleX - 20, y, kMiddleX + 20, y); };
  FocusHolder holder(Get<VaelOfField>());
  const auto focusOn = [&](float distance) {
    holder.m_Distance = distance;
    DrawFrames(2);
  };
  focusOn(200);
  // Counts only inside the near box, whose pixels must keep their brightness right up to the edge
  // while it is in focus.
  EXPECT_EQ(CountInBetween(kMiddleX - 20, 40, kMiddleX - 1, 40), 0);
  EXPECT_GT(getEdgeWidth(kHeight - 40), 4);
  focusOn(2000);
  EXPECT_GT(getEdgeWidth(40), 4);
  // With the focus far away, a pixel next to the far edge must be the same as one deep inside the
  // box.
  EXPECT_EQ(GetPixel(kMiddleX - 2, kHeight - 40), GetPixel(kMiddleX - 20, kHeight - 40));
  EXPECT_EQ(Get<VaelOfField>().GetSampleKernel().size(), 3u);
}

TEST_F(ScreenEffectsTest, SmoothedEdgesReachTheScreenWhateverFollows)
{
  // The slight tilt turns the sides of the box into stairs, which smoothing fills with shades in
  // between.
  AddEntity({300, 0, 0}, 200, kDimlyGlowing)->SetOrientation({0, 0, 5});
  for (const char* depthOfField : {"off", "low"})
    for (const bool smooths : {false, true})
    {
      // Only stored here; the rebuild in Choose below applies both settings together.
      GetSettings().Set("Graphics.DOF", depthOfField);
      Choose("Graphics.FXAA", smooths ? "true" : "false");
      Get<Bloom>().SetActive(false);
      Get<VaelOutline>().SetActive(false);
      // Leaves depth of field in the chain but without a blur, so that shades in between come from
      // smoothing alone.
      Get<VaelOfField>().BlurRadius = 0;
      DrawFrames(2);
      int inBetween = 0;
      for (int y = kMiddleY - 30; y < kMiddleY + 30; ++y)
        inBetween += CountInBetween(kMiddleX + 50, y, kMiddleX + 110, y);
      EXPECT_EQ(inBetween > 20, smooths) << depthOfField << " " << inBetween;
    }
}

// Ambient occlusion

TEST_F(ScreenEffectsTest, EveryKindOfOcclusionShadesTheCreaseAndSparesPlanes)
{
  AddStatic(MakeWall(200), kDimlyGlowing);
  // A floor that meets the wall. Both glow evenly with 0.5, so any darker spot comes from the
  // occlusion.
  AddStatic({{0, -400, -70}, {200, 400, -60}}, kDimlyGlowing);
  constexpr int kCreaseY = kMiddleY + 48;
  Choose("Graphics.SSAO", "high");
  const struct
  {
    const char* method;
    const char* filter;
    const char* blurPasses;
  } cases[] = {{"Volumetric Obscurance", "GAUSSIAN", "2"},
               {"Volumetric Obscurance", "ADAPTIVE", "1"},
               {"Volumetric Obscurance", "BILATERAL_5_SAMPLES", "1"},
               {"Ambient Occlusion", "BILATERAL_9_SAMPLES", "2"}};
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.filter);
    Get<VaelSSAO>().SetVariable("Technique", test.method);
    Get<VaelSSAO>().SetVariable("FilterTechnique", test.filter);
    Get<VaelSSAO>().SetVariable("NumBlurPasses", test.blurPasses);
    DrawFrames(2);
    // Two pixels above the crease must be darker, while the wall far above it and the floor near
    // the eye must keep their 0.5.
    EXPECT_LT(GetSceneColor(kMiddleX, kCreaseY - 2).x, 0.46f);
    EXPECT_NEAR(GetSceneColor(kMiddleX, 40).x, 0.5f, 0.02f);
    EXPECT_NEAR(GetSceneColor(kMiddleX, kHeight - 14).x, 0.5f, 0.03f);
  }
  Get<VaelSSAO>().SetVariable("DebugMode", "TRUE");
  DrawFrames(2);
  // The debug picture shows the occlusion itself, where an open plane is 1 instead of the 0.5 of
  // its glow.
  EXPECT_NEAR(GetSceneColor(kMiddleX, 40).x, 1.0f, 0.03f);
  EXPECT_TRUE(m_Errors.GetTexts().empty());
}

// Lens flares

TEST_F(ScreenEffectsTest, AFlareShowsAfterTenQueriesAndGoesBehindAWall)
{
  VisLightSource_cl* light = AddLight({400, 0, 0}, 1000);
  // Turns the light towards the eye.
  light->SetOrientation({180, 0, 0});
  const VSmartPtr<VaelerLensFlare> flare = new VaelerLensFlare;
  flare->LensFlareTexture = "255,255,255,255.col";
  light->AddComponent(flare);
  VaelLightData::GetOrCreate(*light).UpdateLinkedComponents();
  const auto run = [&](int frames) {
    for (int i = 0; i < frames; ++i)
      DrawFrames();  // reading the picture waits for the occlusion queries
    return Get<LensFlareEffects>().GetIntensity(*light);
  };
  // Nine frames are too few for a result, so the flare must still be dark.
  EXPECT_EQ(run(9), 0.0f);
  // The strength falls evenly with the distance: 1000 * 90 / 58.7 is about 1533, so at 400 it is
  // 2.5 * (1 - 0.26) = 1.85.
  EXPECT_NEAR(run(50), 2.5f * (1.0f - 400.0f / (1000.0f * 90.0f / 58.7f)), 0.02f);
  EXPECT_GT(GetPixel(kMiddleX + 30, kMiddleY).g, 50);

  // The wall at 300 stands between the eye and the light at 400, and the flare has to fade out
  // completely.
  AddStatic(MakeWall(300));
  EXPECT_EQ(run(30), 0.0f);
  EXPECT_LT(GetPixel(kMiddleX + 30, kMiddleY).g, 3);
}

// Volume lights

// Close to the eye the air must not shine, because it would hide everything.
TEST_F(ScreenEffectsTest, TheAirOfASpotShinesAtADistanceWhileItIsOn)
{
  const auto getMiddle = [this] {
    DrawFrames(2);
    return GetSceneColor(kMiddleX, kMiddleY).x;
  };
  VisLightSource_cl* light = AddLight({400, 0, 200}, 600, VisLightType::Spot);
  light->SetProjectionAngle(40);
  // Points the spot straight down, so its cone crosses the view 200 below the light and reaches
  // about 200 * tan(20) = 73 to each side. The pixel 60 to the right of the middle lies outside of
  // it.
  light->SetOrientation({0, 90, 0});
  light->AddComponent(new VolumetricSpotComponent);
  EXPECT_GT(getMiddle(), 0.02f);
  EXPECT_EQ(GetSceneColor(kMiddleX + 60, kMiddleY).x, 0.0f);
  // Moves the eye into the cone, where the air must be dark.
  GetCamera().SetPosition({400, 0, 0});
  EXPECT_EQ(getMiddle(), 0.0f);
  GetCamera().SetPosition({});
  // Switches the light off, now with the eye back at a distance, so the darkness is not due to
  // closeness.
  light->Trigger();
  EXPECT_EQ(getMiddle(), 0.0f);

  light = AddLight({0, 0, 1500}, 3000, VisLightType::Spot);  // the eye is inside the cone, far from its border
  light->SetProjectionAngle(60);
  light->SetOrientation({0, 90, 0});
  light->AddComponent(new VolumetricSpotComponent);
  EXPECT_GT(getMiddle(), 0.02f);
}

// Outlines

TEST_F(ScreenEffectsTest, NearThingsGetADarkLineAndTheSelectedOneAColouredOne)
{
  AddStatic(MakeWall(240), kDimlyGlowing);
  // Box and wall have the same glow, so a difference along the edge can come only from the
  // outline.
  VisBaseEntity_cl* box = AddEntity({120, 0, 0}, 40, kDimlyGlowing);
  // Searches ten pixels around the right edge of the box for the one with the darkest or brightest
  // blue, starting from the middle of the box, because the exact column of the line doesn't
  // matter.
  const auto findAlongEdge = [&](auto isBetter) {
    hkvVec4 best = GetSceneColor(kMiddleX, kMiddleY);
    for (int x = kMiddleX + 28; x < kMiddleX + 38; ++x)
      if (const hkvVec4 color = GetSceneColor(x, kMiddleY); isBetter(color.z, best.z))
        best = color;
    return best;
  };
  for (const char* detail : {"low", "high"})
  {
    Choose("Graphics.MipLevel", detail);
    DrawFrames(2);
    EXPECT_LT(findAlongEdge(std::less()).z, 0.35f) << detail;
    // Without a selection nothing along the edge may be brighter than the glow.
    EXPECT_NEAR(findAlongEdge(std::greater()).z, 0.5f, 0.01f) << detail;
  }

  box->AddComponent(new SelectionComponent);
  DrawFrames(20);
  const hkvVec4 line = findAlongEdge(std::greater());
  EXPECT_GT(line.z, line.y + 0.3f);
}

// Distortion

TEST_F(ScreenEffectsTest, DistortionReadsThisFramesSceneAndMasksComeLast)
{
  // The swap pixel shader reads the scene and returns blue, red, green in place of red, green,
  // blue. One pass turns the red wall green and a second one turns green into blue, so a colour
  // tells how often it was swapped.
  m_Data.Write("Test/Swap.ShaderLib", R"(
@code placed
void main() { gl_Position = ViewProjection * World * vec4(VertexPosition, 1); }
@code flat
void main() { gl_Position = vec4(VertexPosition.xy * ContextSize.zw * vec2(2, -2) + vec2(-1, 1), 0, 1); }
@code swap
out vec4 result;
void main() { result = vec4(texelFetch(SceneTexture, ivec2(gl_FragCoord.xy), 0).brg, 1); }
@technique "Surface" passtype=2
@pass vertex=placed pixel=swap class=ContortionSurfaceShaderPass write=0
@sampler SceneTexture
@technique "Mask"
@pass vertex=flat pixel=swap class=ContortionShaderPass depth=always write=0 cull=none
@sampler BaseTexture
@sampler SceneTexture
)");
  AddStatic(MakeWall(500), {.name = "illu_wall", .userData = "GlowColor=1,0,0"});
  VisSurface_cl& pane = *AddStatic({{300, -50, -50}, {301, 50, 50}})->GetMesh()->GetSurfaces()[0];
  pane.ReleaseTechniques();
  pane.SetTechnique(VisShaders_cl::LoadTechnique("Test/Swap.ShaderLib", "Surface"));
  // The flag goes with the replaced technique: the pane must be drawn when the scene behind it can
  // already be read.
  pane.m_Flags |= kSurface_Distortion;
  // If the pane read its own result of an earlier frame, the colour would change from frame to
  // frame.
  for (int frame = 0; frame < 3; ++frame)
  {
    DrawFrames();
    EXPECT_EQ(GetSceneColor(kMiddleX, kMiddleY).GetXyz(), hkvVec3(0, 1, 0));  // the colours are swapped exactly once
  }

  const VSmartPtr<VisScreenMask_cl> mask = new VisScreenMask_cl("255,255,255,255.col");
  mask->SetTargetSize(kWidth, kHeight);
  mask->SetTechnique(VisShaders_cl::LoadTechnique("Test/Swap.ShaderLib", "Mask"));
  Get<ContortionEffects>().AddScreenMask(*mask);
  DrawFrames(2);
  // In the middle the mask swaps what the pane has already swapped, which gives blue. In the
  // corner there is no pane, so the wall is swapped once.
  EXPECT_EQ(GetSceneColor(kMiddleX, kMiddleY).GetXyz(), hkvVec3(0, 0, 1));
  EXPECT_EQ(GetSceneColor(10, 10).GetXyz(), hkvVec3(0, 1, 0));
}

TEST_F(ScreenEffectsTest, TheBlurProviderOffersASoftHalfSizeCopy)
{
  // Covers the left half of the view, so there is an edge in the middle column.
  AddStatic({{300, 0, -600}, {310, 600, 600}}, kDimlyGlowing);
  const VSmartPtr<BufferProviderPostProcessor> provider =
      VCast<BufferProviderPostProcessor>(VArchive::MakeByName("BlurProvider").Get());
  GetNode().AddComponent(provider);
  DrawFrames(2);
  const VTextureObject& blurred = *provider->GetProvidedBuffer();
  EXPECT_EQ(blurred.GetWidth(), kWidth / 2);
  EXPECT_NEAR(ReadTexel(blurred, 10, 40).x, 0.5f, 0.01f);
  // The middle column of the half-size copy lies on the edge, where the blur mixes the 0.5 with
  // the dark side.
  EXPECT_NEAR(ReadTexel(blurred, kWidth / 4, 40).x, 0.21f, 0.06f);
}

// Archives

TEST_F(ScreenEffectsTest, ArchivesKeepTheParameters)
{
  const struct
  {
    const char* type;
    const char* variable;
    const char* value;
  } cases[] = {{"Bloom", "BloomApplyExponent", "2"},  {"VaelOfField", "PassCount", "7"},
               {"VaelSSAO", "VOSamples", "12"},       {"VaelSSAO", "Amount", "3"},
               {"VaelOutline", "DepthBarrier", "40"}, {"FilmGrain", "Strength", "0.5"}};
  for (const auto& test : cases)
  {
    const VSmartPtr<VPostProcessingBaseComponent> effect =
        VCast<VPostProcessingBaseComponent>(VArchive::MakeByName(test.type).Get());
    ASSERT_TRUE(effect->SetVariable(test.variable, test.value));
    const VisVariable_cl& variable = *effect->GetVariable(test.variable);
    const VString before = variable.GetValue(*effect);
    // The value must differ from that of a new object, or a copy that lost it would pass as well.
    EXPECT_NE(before, variable.GetValue(*VSmartPtr<VTypedObject>(VArchive::MakeByName(test.type).Get()))) << test.type;
    EXPECT_EQ(variable.GetValue(*Copy(*effect)), before) << test.type;
  }
}

// Eye adaptation

TEST(AdaptExposureTest, MovesTheWindowTowardsMostPixels)
{
  const AdaptationSettings settings{.bucketExponent = 1, .histogramMax = 48, .speedUp = 1, .speedDown = 0.5f};
  const ExposureWindow start{0, 4, 2};
  LuminanceHistogram::Counts counts{};
  // Without measured pixels the window has to stay as it is.
  EXPECT_EQ(AdaptExposure(start, counts, settings, 1).maximum, 4);

  // Of 100 pixels, 80 lie in the buckets 10 and 11, which span 10 to 12, and the window closes in
  // on them.
  counts[10] = counts[11] = 40;
  counts[40] = 20;
  const ExposureWindow brighter = AdaptExposure(start, counts, settings, 1);
  EXPECT_FLOAT_EQ(brighter.minimum, 10);
  EXPECT_FLOAT_EQ(brighter.maximum, 12);
  // The middle is the mean of the bucket centres: (40 * 10.5 + 40 * 11.5 + 20 * 40.5) / 100 =
  // 16.9.
  EXPECT_NEAR(brighter.middle, 16.9f, 0.001f);
  // The eye adapts to the dark at half the speed.
  EXPECT_FLOAT_EQ(AdaptExposure({20, 40, 30}, counts, settings, 1).maximum, 26);

  AdaptationSettings dropping = settings;
  // Dropping the upper quarter removes the 20 pixels of bucket 40 but leaves both others whole, so
  // the middle is (10.5 + 11.5) / 2 = 11.
  dropping.dropUpperShare = 0.25f;
  EXPECT_FLOAT_EQ(AdaptExposure(start, counts, dropping, 1).middle, 11);
}

TEST_F(ScreenEffectsTest, TheEyeAdaptsOnceEveryBucketIsMeasured)
{
  AddStatic(MakeWall(300), kDimlyGlowing);
  VaelToneMapping& toneMapper = Get<VaelToneMapping>();
  DrawFrames(2);
  // No histogram may exist while the exposure is fixed.
  EXPECT_FALSE(toneMapper.GetHistogram());

  toneMapper.m_HasAutomaticExposure = 1;
  // Long steps let 27.5 seconds of adaptation pass in 110 frames.
  Vision::GetTimer()->SetFixedStep(0.25f);
  for (int frame = 0; frame < 110; ++frame)
  {
    DrawFrames();
    // Checked in every frame, because adapting to a half-measured histogram would push the maximum
    // below the wall's 0.5 for a while.
    ASSERT_GT(toneMapper.m_MaximumExposure, 0.49f) << frame;
  }
  EXPECT_NEAR(toneMapper.m_MaximumExposure, 0.52f, 0.04f);
  // The wall has a single brightness, so one bucket must hold the pixels of the whole screen.
  EXPECT_EQ(std::ranges::max(toneMapper.GetHistogram()->GetCounts()), kWidth * kHeight);

  toneMapper.SetVariable("DebugOutput", "TRUE");
  DrawFrames();
  EXPECT_NE(GetPixel(30, 49), GetPixel(30, 60));
}
