/*
 * Checks how the final stage turns the light of a scene into pixels: which effect draws to the
 * screen, then exposure, brightness, dithering, grading tables and their fades. The fixture fills
 * the picture with m_Light just before the sky and reads pixels near the middle, so expected
 * values can be worked out by hand. Link objects stand for the neighbours of the tone mapper and
 * exchange pictures with it by bits. Tests that rebuild the renderer node must fetch the tone
 * mapper again through GetToneMapper, since the former one belonged to the old node.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Effects/PostProcess/Bloom.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/RenderingTest.h"

#include <gmock/gmock.h>

namespace
{
using enum VaelFinalPostProcessor::FinalStageBits;

// An effect of the chain that only draws what lies over the picture.
class Link : public VaelFinalPostProcessor
{
public:
  // The priority places the link in the chain; the two sets of bits say which picture it asks for
  // and which ones it offers to others.
  struct Kind
  {
    float priority;
    int inputs;
    int outputs;
  };
  Link(InferredRenderingSystem* node, const Kind& kind) : VaelFinalPostProcessor(node, kind.priority), m_Kind(kind) {}

  int GetRequiredInputs() const override { return m_Kind.inputs; }
  int GetProvidedOutputs() const override { return m_Kind.outputs; }
  VTextureObject* GetOutputTexture(int) const override { return m_RenderTarget; }
  VTextureObject* GetInput() const { return m_SourceTextures[0]; }

  void InitializePostProcessor() override
  {
    VaelFinalPostProcessor::InitializePostProcessor();
    // The source is looked up by the required bits, so it depends on which members are active when
    // the chain is set up.
    m_SourceTextures[0] = FindInputProvider(m_Kind.inputs);
    CreateTargetContext();
    m_IsInitialized = true;
  }
  void DeInitializePostProcessor() override
  {
    // Undoes the steps of the initialization in reverse: first its own context, then the base.
    ReleaseTargetContext();
    VaelFinalPostProcessor::DeInitializePostProcessor();
    m_IsInitialized = false;
  }
  void Execute() override
  {
    // A link in the middle of the chain draws nothing. The last one has to finish the scene, or
    // the hooks for masks and the interface would not be called.
    if (IsLast() && GetTargetContext()->Activate())
      ExecuteSceneFinished();
  }

private:
  Kind m_Kind;
};
// The rising priorities put smoothing before bloom and bloom before blur. Bloom offers only a
// Composite, something laid over a picture, while the other two offer a FullImage.
constexpr Link::Kind kSmoothing{2e8f, AntiAliasSource, FullImage | ColorImage};
constexpr Link::Kind kBloom{3e8f, BloomSource, Composite};
constexpr Link::Kind kBlur{4e8f, ColorImage, FullImage};
}

// A scene with a single colour.
class FinalStageTest : public RenderingTest, public IVisCallbackHandler_cl
{
protected:
  explicit FinalStageTest(const std::string& settings = "") : RenderingTest(settings)
  {
    Vision::Callbacks.OnRenderHook.RegisterCallback(this);
    GetNode().FindComponent<Bloom>()->SetActive(false);  // the tests build their own chain
    // An adapting exposure would change the colours from frame to frame.
    GetToneMapper().m_HasAutomaticExposure = 0;
  }

  // Disables the conversions, so that colours on the screen are the light of the scene.
  void MakeLinear()
  {
    // With an exposure from 0 to 1 and neutral gamma and brightness, a light of 0.2 becomes 0.2 *
    // 255 = 51, the first value of kUngraded.
    GetApp().SetGamma(1.0f);
    GetToneMapper().SetVariable("Brightness", "1");
    GetToneMapper().SetExposure(0.0f, 1.0f);
  }

  void OnHandleCallback(IVisCallbackDataObject_cl* data) override
  {
    const unsigned int hook = static_cast<VRenderHookData*>(data)->m_EntryConst;
    // Clearing at this hook gives the background the test's light, whatever was there before.
    if (hook == kHook_BeforeSky)
      VisRenderLoopHelper_cl::Clear(VisRenderLoopHelper_cl::kClear_Color, 1, hkvVec4(m_Light, 1.0f));
    if (hook == kHook_AfterGrading || hook == kHook_BeforeScreenMasks || hook == kHook_Gui)
      m_Hooks.push_back(hook);
  }

  // Writes a grading table that turns every colour into the given one.
  const char* MakeTable(const char* name, VColorRef color)
  {
    // The eight texels of the 2 x 2 x 2 table are equal, so every lookup gives the same colour,
    // also between texels.
    const std::vector<std::array<uint8_t, 4>> texels(8, {color.r, color.g, color.b, 255});
    // m_Tables keeps the texture alive while the tone mapper finds it by its name.
    m_Tables.push_back(Vision::GetTextureManager().Create3DTextureObject(name, 2, 2, 2, VTextureFormat::Color32));
    m_Tables.back()->GetDeviceTexture()->WriteLevel(0, texels.data());
    return name;
  }

  VaelToneMapping& GetToneMapper() { return *GetToneMappers().front(); }

  testing::AssertionResult Shows(const hkvVec3& expected, int frames = 1)
  {
    DrawFrames(frames);
    const VColorRef pixel = GetPixel(kMiddleX, kMiddleY);
    // Leaves room for rounding: one step off in all three channels is a distance of about 1.73.
    if (hkvVec3(pixel.r, pixel.g, pixel.b).GetDistanceTo(expected) < 2.5f)
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << "shows " << +pixel.r << "," << +pixel.g << "," << +pixel.b;
  }

  hkvVec3 m_Light{0.2f, 0.4f, 0.6f};
  static constexpr hkvVec3 kUngraded{51, 102, 153};
  std::vector<unsigned int> m_Hooks;

private:
  std::vector<VSmartPtr<VTextureObject>> m_Tables;
};

// The chain

TEST_F(FinalStageTest, TheLastFullPictureGoesToTheScreen)
{
  // The order must match the letters in the cases, since members and letters share an index.
  const std::vector<VaelFinalPostProcessor*> members = {&GetToneMapper(), new Link(&GetNode(), kSmoothing),
                                                        new Link(&GetNode(), kBloom), new Link(&GetNode(), kBlur)};
  struct Case
  {
    std::string active;  // tone mapping, smoothing, bloom, depth blur
    std::string onScreen;
  };
  // A full picture replaces what came before, so with depth blur only D draws to the screen. Bloom
  // only adds to a picture, so in "TSB-" smoothing must draw there too, and in "T-B-" the tone
  // mapper.
  const Case cases[] = {{"TSBD", "---D"}, {"TSB-", "-SB-"}, {"T-B-", "T-B-"},
                        {"TS--", "-S--"}, {"T-BD", "---D"}, {"T---", "T---"}};
  for (const Case& test : cases)
  {
    for (size_t i = 0; i < members.size(); ++i)
      members[i]->SetActive(test.active[i] != '-');
    m_Hooks.clear();
    DrawFrames();
    std::string onScreen = test.active;
    // What remains are the letters of the members that share the node's reference context, which
    // is the screen.
    for (size_t i = 0; i < members.size(); ++i)
      if (members[i]->GetTargetContext() != GetNode().GetReferenceContext())
        onScreen[i] = '-';
    EXPECT_EQ(onScreen, test.onScreen) << test.active;
    // Each hook must come once and in this order, whichever member is the last.
    EXPECT_THAT(m_Hooks, testing::ElementsAre(kHook_AfterGrading, kHook_BeforeScreenMasks, kHook_Gui)) << test.active;
  }
}

TEST_F(FinalStageTest, SmoothingGetsThePictureWithItsLuminanceUntilItLeaves)
{
  MakeLinear();
  auto* smoothing = new Link(&GetNode(), kSmoothing);
  DrawFrames();
  ASSERT_TRUE(smoothing->GetInput());
  const hkvVec4 texel = ReadTexel(*smoothing->GetInput(), kMiddleX, kMiddleY);
  EXPECT_LT(texel.GetXyz().GetDistanceTo(m_Light), 0.01f);
  // The luminance is 0.299 * 0.2 + 0.587 * 0.4 + 0.114 * 0.6 = 0.363.
  EXPECT_NEAR(texel.w, 0.363f, 0.01f);

  // With its consumer gone, the tone mapper must draw to the screen itself again.
  GetNode().RemoveComponent(smoothing);
  EXPECT_TRUE(Shows(kUngraded));
}

TEST_F(FinalStageTest, BloomGetsTheBrightPartsAndTheScreenItsPicture)
{
  MakeLinear();
  const auto* bloom = new Link(&GetNode(), kBloom);
  // Draws with the given threshold and returns the blue of the bloom source. The screen must look
  // the same each time, as the bright parts are a separate output.
  const auto getBrightParts = [&](float threshold, bool onlyEmissive) {
    GetToneMapper().SetParameters({threshold, 100.0f, 1.0f, 0.5f}, onlyEmissive);
    EXPECT_TRUE(Shows(kUngraded));
    return ReadTexel(*bloom->GetInput(), kMiddleX, kMiddleY).z;
  };
  // The light's luminance of about 0.36 lies above 0.1 but below 0.5. The clear colour is not
  // emissive, so the last call finds nothing.
  EXPECT_NEAR(getBrightParts(0.1f, false), 0.3f, 0.001f);
  EXPECT_EQ(getBrightParts(0.5f, false), 0.0f);
  EXPECT_EQ(getBrightParts(0.1f, true), 0.0f);
}

TEST_F(FinalStageTest, DebugShapesLieOverThePicture)
{
  VDebugDraw::Triangle({100, 50, -50}, {100, 0, 50}, {100, -50, -50}, {255, 0, 255}, true);
  // The magenta arrives unchanged although the conversions are still on, so the shape is drawn
  // after them.
  EXPECT_TRUE(Shows({255, 0, 255}));
}

// Exposure

TEST_F(FinalStageTest, TheWindowOfLuminancesBecomesBlackToWhite)
{
  MakeLinear();
  struct Case
  {
    float minimum, maximum;
    hkvVec3 color;
  };
  // Each channel becomes (light - minimum) / (maximum - minimum), cut to 0 and 1: in the second
  // case green is (0.4 - 0.3) / 0.2 = 0.5, or 128. A negative minimum counts as 0. A window that
  // is empty or reversed acts as a hard step at its minimum.
  constexpr Case kCases[] = {{0, 2, {25, 51, 76}},
                             {0.3f, 0.5f, {0, 128, 255}},
                             {-1, 1, kUngraded},
                             {0.5f, 0.5f, {0, 0, 255}},
                             {0.3f, 0.1f, {0, 255, 255}}};
  for (const Case& test : kCases)
  {
    ZoneSceneManager::SetExposure({false, test.minimum, test.maximum});
    EXPECT_TRUE(Shows(test.color)) << test.minimum << " to " << test.maximum;
  }

  // The loop ended with the window 0.3 to 0.1, so the colours of 0 to 2 can come only from the
  // variables of the node.
  GetNode().SetVariable("ExposureLumMax", "2");
  GetNode().SetVariable("ExposureMode", "FIXED");
  EXPECT_TRUE(Shows(kCases[0].color));
  EXPECT_FALSE(GetToneMapper().m_HasAutomaticExposure);
}

class DarkScreenTest : public FinalStageTest
{
protected:
  // The values go in as settings because they have to hold from the first frame on, before a test
  // can call a setter.
  DarkScreenTest() : FinalStageTest("Graphics.Brightness=0\nGraphics.Gamma=0.454545") {}
};

TEST_F(DarkScreenTest, BrightnessAndGammaHoldFromTheStartAndChangeAtOnce)
{
  // MakeLinear would overwrite the brightness and gamma under test, so only the exposure is fixed
  // here.
  GetToneMapper().SetExposure(0.0f, 1.0f);
  EXPECT_TRUE(Shows(kUngraded * 0.430f));
  GetApp().SetBrightness(1.0f);
  EXPECT_TRUE(Shows(kUngraded * 1.175f));
  GetApp().SetGamma(2.0f);
  // The gamma applies after the brightness: red is 255 * sqrt(0.2 * 1.175) = 124.
  EXPECT_TRUE(Shows({124, 175, 214}));
}

// With eight bits and no dithering, the whole gradient would have only two colours.
TEST_F(FinalStageTest, ShadesBetweenTwoStepsOfTheScreenStayApart)
{
  MakeLinear();
  for (const float shade : {10.2f, 10.4f, 10.6f, 10.8f})
  {
    m_Light = {0, 0, shade / 255};
    DrawFrames();
    float sum = 0;
    // Averages a block of 16 x 16 pixels. The shades are 0.2 apart and the tolerance is 0.08, so
    // neighbours can't be taken for each other.
    for (int i = 0; i < 16 * 16; ++i)
      sum += GetPixel(kMiddleX + i % 16, kMiddleY + i / 16).b;
    EXPECT_NEAR(sum / 256, shade, 0.08f);
  }
}

// Grading

TEST_F(FinalStageTest, TheWeightMixesTheTablesThatAreThere)
{
  MakeLinear();
  const char* red = MakeTable("red.dds", {200, 0, 0});
  const char* blue = MakeTable("blue.dds", {0, 0, 200});
  struct Case
  {
    const char *first, *second, *weight;
    hkvVec3 color;
  };
  // Weight 0 means the first table and 1 the second, and the ungraded picture stands in for a
  // table that is not there. Half red and half ungraded gives (200 + 51) / 2 = 125 for the red
  // channel.
  const Case cases[] = {{red, "", "1", kUngraded},         {red, "", "0", {200, 0, 0}},
                        {red, "", "0.5", {125, 51, 76}},   {"", blue, "1", {0, 0, 200}},
                        {"", blue, "0", kUngraded},        {red, blue, "1", {0, 0, 200}},
                        {red, blue, "0.25", {150, 0, 50}}, {"missing.dds", "", "0", kUngraded}};
  for (const Case& test : cases)
  {
    GetToneMapper().SetVariable("Grading3DTexture", test.first);
    GetToneMapper().SetVariable("Grading3DTexture2", test.second);
    GetToneMapper().SetVariable("GradingLerp", test.weight);
    EXPECT_TRUE(Shows(test.color)) << test.first << " " << test.second << " " << test.weight;
  }
  // The missing file is reported once, and empty names are no error.
  EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
}

class GradingFadeTest : public FinalStageTest
{
protected:
  GradingFadeTest()
  {
    MakeLinear();
    DrawFrames();  // no time passes in the first frame
    MakeTable("green.dds", {0, 200, 0});
    MakeTable("blue.dds", {0, 0, 200});
    // A fade of no length, so that the tests start with red at full weight.
    Fade(MakeTable("red.dds", {200, 0, 0}), 0);
    EXPECT_TRUE(Shows({200, 0, 0}, 2));
  }
  // Takes the length in frames, so a fade of 4 moves by a quarter per frame.
  void Fade(const char* table, int frames)
  {
    ZoneSceneManager::Get()->SetGradingTexture(table, static_cast<float>(frames) * kFrameTime);
  }
};

TEST_F(GradingFadeTest, GoesEvenlyWhateverTheSpeedOfTheGame)
{
  // The game now runs at a quarter of its speed, but blue must still gain 200 / 4 = 50 per frame.
  // The repeated 200 checks that the fade stops at its end.
  Vision::GetTimer()->SetSlowMotionScale(0.25f);
  Vision::GetTimer()->SetSlowMotion(true);
  Fade("blue.dds", 4);
  for (const float blue : {50.0f, 100.0f, 150.0f, 200.0f, 200.0f})
    EXPECT_TRUE(Shows({200 - blue, 0, blue})) << blue;
  Fade("", 4);
  // After two of four frames, the ungraded picture and the blue table each count half.
  EXPECT_TRUE(Shows((kUngraded + hkvVec3(0, 0, 200)) * 0.5f, 2));
  EXPECT_TRUE(Shows(kUngraded, 2));
}

TEST_F(GradingFadeTest, GoesOnWhileNothingIsDrawn)
{
  Fade("blue.dds", 4);
  VVideoDevice::SetDrawing(false);
  // Three runs without a picture and the one drawn by Shows make up the four frames of the fade.
  GetApp().Run();
  GetApp().Run();
  GetApp().Run();
  VVideoDevice::SetDrawing(true);
  EXPECT_TRUE(Shows({0, 0, 200}));
}

TEST_F(GradingFadeTest, ASecondOneBeginsWithTheStrongerTableAndTakesNoLonger)
{
  Fade("blue.dds", 4);
  DrawFrames(3);
  Fade("green.dds", 400);
  // After three of four frames blue is the stronger table, so red is dropped and green starts from
  // pure blue. A quarter of green after one frame shows that this fade takes 4 frames, not the 400
  // asked for.
  EXPECT_TRUE(Shows({0, 50, 150}));
  EXPECT_TRUE(Shows({0, 200, 0}, 3));
}

TEST_F(GradingFadeTest, GoesOnOnANewRendererNode)
{
  Fade("", 4);
  // Stops halfway, and the new node has to go on from this weight.
  DrawFrames(2);
  GetSettings().SetFloat("Graphics.Brightness", 0.0f);
  GetApp().OnGraphicSettingsChanged(false, true);
  // The first frame of the new node does not move the fade, so it is still at one half. The new
  // brightness dims the ungraded part but not the table.
  EXPECT_TRUE(Shows((kUngraded * 0.430f + hkvVec3(200, 0, 0)) * 0.5f));
  EXPECT_TRUE(Shows(kUngraded * 0.430f, 2));
}

TEST_F(GradingFadeTest, ANewSceneHasNothingOfTheOldColours)
{
  GetApp().UnloadScene();
  ASSERT_TRUE(LoadScene("Test/Empty"));
  EXPECT_TRUE(Shows(kUngraded, 2));
}

TEST_F(FinalStageTest, ANewNodeKeepsAFixedExposure)
{
  // The constructor turned the automatic exposure off on the old node; the new tone mapper has to
  // take that over.
  GetApp().OnGraphicSettingsChanged(false, true);
  DrawFrames(2);
  EXPECT_FALSE(GetToneMapper().m_HasAutomaticExposure);
}

TEST_F(FinalStageTest, AScenesFirstTableGradesItsFirstFrame)
{
  // Does the same as the loading of a scene.
  GetToneMapper().SetGradingTexture(MakeTable("red.dds", {200, 0, 0}), 0.0f);
  // The table has to be there in the very first frame, not after a fade.
  for (int frame = 0; frame < 2; ++frame)
    EXPECT_TRUE(Shows({200, 0, 0}));
}

TEST_F(FinalStageTest, ArchivesKeepTablesAndEyeButNotThePlayersSettings)
{
  const VSmartPtr<VaelToneMapping> saved = new VaelToneMapping;
  saved->SetVariable("Grading3DTexture", MakeTable("red.dds", {200, 0, 0}));
  saved->SetVariable("MinPercentToExpose", "0.5");
  saved->SetVariable("Brightness", "3");
  VClipboard clipboard("test");
  // The archive and its stream live only for this statement, so the writing is finished before the
  // clipboard is opened for reading.
  VArchive("tone", clipboard.OpenForWriting("tone").get()).WriteObject(saved);
  const VSmartPtr<VTypedObject> loaded = VArchive("tone", clipboard.OpenForReading("tone").get()).ReadObject();
  ASSERT_TRUE(VCast<VaelToneMapping>(loaded.Get()));
  EXPECT_EQ(loaded->GetVariable("MinPercentToExpose")->GetValue(*loaded),
            saved->GetVariable("MinPercentToExpose")->GetValue(*saved));
  // The 3 set above must not come back; the loaded object has the default.
  EXPECT_EQ(VCast<VaelToneMapping>(loaded.Get())->m_Brightness, 1.0f);

  // The loaded tone mapper takes the place of the live one, to show that its table works and is
  // not just a stored name.
  GetNode().RemoveComponent(&GetToneMapper());
  GetNode().AddComponent(VCast<VaelToneMapping>(loaded.Get()));
  loaded->SetVariable("GradingLerp", "0");
  EXPECT_TRUE(Shows({200, 0, 0}));
}
