/*
 * Draws a small scene through the tiled light pass, the non-tiled one or both, and compares the
 * picture with light calculated on the CPU. A test adds its passes first, then its lights, and
 * calls DrawsAllLights, which renders a frame, reads it back and sums GetExpectedLight over the
 * lights that exist at that moment. Because leftover lights would count in that sum, tests that
 * try several lights in turn remove each before adding the next. Other tests only look at the
 * brightest pixel, at logged shader errors, at settings read from an archive, or at helper
 * functions called directly.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Game/App/GameModule.h"
#include "Game/Effects/Components/VaelLightData.h"
#include "Game/Rendering/Lights/LightShaders.h"
#include "Game/Rendering/Lights/VaelLights.h"
#include "Game/Rendering/Lights/VaelLightsNonTiled.h"
#include "tests/Support/LitYard.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

#include <filesystem>
#include <functional>

namespace
{
using enum VisLightType;

class LightPassesTest : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    // The temporary folder is added ahead of the shipped data. Tests rely on this to put an empty
    // shader library in the place of a real one.
    Vision::File.AddDataDirectory(m_Data.GetPath(), true);
    Vision::File.AddDataDirectory((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data").c_str());
    Vision::RegisterModule(&GameModule);
    m_Yard = std::make_unique<LitYard>();
  }

  void TearDown() override
  {
    // The yard goes before the base class shuts down, in the reverse order of SetUp.
    m_Yard = nullptr;
    VideoFixture::TearDown();
  }

  // The non-tiled pass keeps its default ShadowOnly setting here, so a light without a shadow is
  // left to the tiled pass. If both drew it, DrawsAllLights would find twice the expected light.
  void AddBothPasses()
  {
    m_NonTiled = new VaelLightsNonTiled(m_Yard->GetNode());
    m_Tiled = new VaelLights(m_Yard->GetNode());
    m_Tiled->SetVariable("TileWidth", "48");
    m_Tiled->SetVariable("TileHeight", "36");
  }
  void AddNonTiledPassAlone()
  {
    m_NonTiled = new VaelLightsNonTiled(m_Yard->GetNode());
    // With ShadowOnly off this pass also draws lights that have no shadow, which it must do when
    // there are no tiles.
    m_NonTiled->SetVariable("ShadowOnly", "FALSE");
  }

  // Returns the light that a pixel should get, without shadows and textures.
  hkvVec4 GetExpectedLight(const LitYard::Pixel& pixel, const VisLightSource_cl& light) const
  {
    // Diffuse light is the multiplier times the cosine between the normal and the way to the
    // light. Point and spot lights fade with (1 - distance / radius) squared, so half the radius
    // leaves 0.25. Spots also fade linearly in the cosine, from 1 on the axis to 0 at the edge of
    // the cone. The clamps to zero keep surfaces that face away, or lie out of reach, from
    // subtracting light.
    const hkvVec3 way = light.GetPosition() - pixel.position;
    const hkvVec3 toLight = light.GetType() == Directional ? -light.GetDirection() : way.GetNormalized();
    float strength = light.GetMultiplier() * std::max(toLight.Dot(pixel.normal), 0.0f);
    if (light.GetType() != Directional)
      strength *= std::pow(std::max(1 - way.GetLength() / light.GetRadius(), 0.0f), 2.0f);
    // This is the cosine of half the cone's angle, about 0.707 for 90 degrees. It is computed for
    // each light but used for spots alone.
    const float k = std::cos(light.GetProjectionAngle() / 2 / kDegreesPerRadian);
    if (light.GetType() == Spot)
      strength *= std::max((-toLight.Dot(light.GetDirection()) - k) / (1 - k), 0.0f);
    const hkvVec3 color = hkvVec3(light.GetColor().r, light.GetColor().g, light.GetColor().b) * (strength / 255);
    const hkvVec3 halfway = (toLight + (m_Yard->GetEye() - pixel.position).GetNormalized()).GetNormalized();
    // The highlight comes from the angle between the normal and the direction halfway between
    // light and eye. It goes into w as a single brightness, weighted from the colour after
    // falloff, so it fades together with the diffuse part.
    const float mirrored = std::pow(std::max(halfway.Dot(pixel.normal), 0.0f), LitYard::kExponent);
    return {color, light.m_NoSpecular ? 0 : color.Dot({0.299f, 0.587f, 0.114f}) * mirrored};
  }

  // Draws the lights, and compares every pixel. The function returns the share of the light that reaches a position.
  testing::AssertionResult DrawsAllLights(const std::function<float(const hkvVec3&)>& getShare = nullptr)
  {
    m_Yard->Draw();
    const std::vector<hkvVec4> drawn = m_Yard->ReadLight();
    float brightest = 0.0f;
    for (size_t i = 0; i < drawn.size(); ++i)
    {
      const LitYard::Pixel& pixel = m_Yard->GetPixels()[i];
      hkvVec4 expected;
      for (const VisLightSource_cl* light : VisLightSource_cl::GetLights())
        expected = expected + GetExpectedLight(pixel, *light);
      // A share of 1 expects the full light, 0 expects darkness, and a negative one skips the
      // pixel. The share scales the highlight as well as the colour.
      const float share = getShare ? getShare(pixel.position) : 1.0f;
      if (share < 0.0f)  // the expected value is unknown
        continue;
      expected = expected * share;
      const hkvVec4 error = drawn[i] - expected;
      const float size = expected.GetXyz().GetLength();
      // The limits are joined as "not within" instead of "greater than", so that a NaN in the
      // picture fails too. The highlight's limit grows with the size of the colour, not with the
      // highlight itself: a colour of length 1 allows an error of 0.022 in colour and 0.032 in w.
      if (!(error.GetXyz().GetLength() <= 0.002f + 0.02f * size && std::abs(error.w) <= 0.002f + 0.03f * size))
        return testing::AssertionFailure()
               << "pixel " << i % kWidth << ", " << i / kWidth << " has red " << drawn[i].x << " for " << expected.x
               << ", highlight " << drawn[i].w << " for " << expected.w;
      brightest = std::max(brightest, size);
    }
    // A black picture would match a light that reaches nothing, so success also needs at least one
    // pixel where visible light was expected.
    return brightest > 0.01f ? testing::AssertionSuccess() : testing::AssertionFailure() << "no light is in the view";
  }

  float GetBrightest() const
  {
    m_Yard->Draw();
    // Only the red channel is compared, so a light without any red would count as dark.
    return std::ranges::max(m_Yard->ReadLight(), {}, &hkvVec4::x).x;
  }

  void ExpectLightsOfAllKinds()
  {
    struct Case
    {
      const char* what;
      VisLightType type;
      hkvVec3 position;
      float radius;
      // Cases that leave out the last two values shine straight down with a cone of 90 degrees.
      hkvVec3 direction = {0, 0, -1};
      float angle = 90.0f;
    };
    // Many cases put the edge of a light's volume close to the camera, where a volume may be cut
    // by the near plane or seen from inside. The spot whose side passes the camera starts at x =
    // -1000 and y = 1010; at x = 0 its cone reaches 1000 to each side, so its edge runs at y = 10.
    // The moon's position and radius have no effect on the expected light.
    const Case cases[] = {
        {"a lamp ahead", Point, {600, 100, 80}, 300},
        {"a lamp at the wall, in the top of the view", Point, {1400, -300, 600}, 400},
        {"a lamp around the camera", Point, {-50, 0, 150}, 900},
        {"a lamp whose rim is just before the camera", Point, {506, 0, 200}, 500},
        {"a lamp just behind the camera's side", Point, {-5, 1550, 200}, 1500},
        {"a steep spot", Spot, {700, 0, 300}, 600, {0, 0.001f, -1}, 100},
        {"a wide spot", Spot, {500, -200, 150}, 500, {0, 0, -1}, 160},
        {"a spot along the view", Spot, {-100, 0, 250}, 3000, {1, 0, -0.1f}, 30},
        {"a spot whose side passes the camera", Spot, {-1000, 1010, 200}, 4000, {1, 0, 0}, 90},
        {"a spot towards the camera", Spot, {1200, 100, 400}, 1100, {-1, 0, -0.5f}, 40},
        {"the moon", Directional, {}, 1, {0.5f, 0.3f, -1}},
    };
    for (const Case& test : cases)
    {
      VisLightSource_cl* light = m_Yard->AddLight(test.type, test.position, test.radius, test.direction, test.angle);
      light->SetColor({255, 128, 40});
      light->SetMultiplier(3.0f);
      EXPECT_TRUE(DrawsAllLights()) << test.what;
      // Without this, the next case would be compared with the sum of both lights.
      m_Yard->RemoveLights();
    }
  }

  // Writes a picture of two pixels: black, then white.
  void WriteHalvedPicture(const char* name) const
  {
    constexpr uint8_t kFile[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 1, 0, 24, 32, 0, 0, 0, 255, 255, 255};
    // The size is passed along because the bytes contain zeros, which would end a C string.
    m_Data.Write(name, {reinterpret_cast<const char*>(kFile), sizeof kFile});
  }

  TempFolder m_Data;
  std::unique_ptr<LitYard> m_Yard;
  // Stays null when only the non-tiled pass is added, so a test may use it only after
  // AddBothPasses.
  VaelLights* m_Tiled = nullptr;
  VaelLightsNonTiled* m_NonTiled = nullptr;
};

TEST_F(LightPassesTest, TilesShowEveryLightWhole)
{
  AddBothPasses();
  ExpectLightsOfAllKinds();
}

TEST_F(LightPassesTest, VolumesShowEveryLightWhole)
{
  AddNonTiledPassAlone();
  ExpectLightsOfAllKinds();
}

// The 45 lights are 11 directional ones, 17 points and 17 spots, and the picture must equal their
// sum. A light that was left out, or drawn once for each of several tiles, would break it. The
// second draw shows that nothing piles up from the frame before.
TEST_F(LightPassesTest, EachOfManyLightsIsDrawnOnce)
{
  AddBothPasses();
  for (int i = 0; i < 45; ++i)
  {
    const auto step = static_cast<float>(i);
    const VisLightType type = i < 11 ? Directional : i % 2 ? Point : Spot;
    // Directional lights reach the whole scene, so they get a multiplier of 0.01 and add up to
    // 0.11 at most. The sine spreads the others between -300 and 300 across the view while they
    // move away from x = 520 to 1180.
    m_Yard->AddLight(type, {300 + 20 * step, 300 * std::sin(step), 200}, 500)->SetMultiplier(i < 11 ? 0.01f : 1.0f);
  }
  EXPECT_TRUE(DrawsAllLights());
  EXPECT_TRUE(DrawsAllLights()) << "in the next frame";
}

// The non-tiled pass marks pixels in the stencil. With 1 + 253 small lights before it, the last
// light is the 255th, and marks left over from the first one would cut a hole into it. The small
// lights must not reach any visible surface, since the picture has to equal that of the last light
// alone, bit for bit.
TEST_F(LightPassesTest, NoLightIsKeptOffByTheMarksOfAnother)
{
  AddNonTiledPassAlone();
  m_Yard->AddLight(Point, {400, 0, 170}, 60);
  for (int i = 0; i < 253; ++i)  // enough lights to use all values of the stencil
    m_Yard->AddLight(Point, {400, 300, 170}, 10);
  const auto draw = [&] {
    m_Yard->Draw();
    return m_Yard->ReadLight();
  };
  m_Yard->AddLight(Point, {1400, 0, 100}, 600);  // behind the first light
  const std::vector<hkvVec4> afterMany = draw();
  m_Yard->RemoveLights();
  m_Yard->AddLight(Point, {1400, 0, 100}, 600);
  EXPECT_TRUE(afterMany == draw());
}

TEST_F(LightPassesTest, AClippingBoxKeepsALightIn)
{
  AddBothPasses();
  for (const VisLightType type : {Point, Directional})
    // One box is around the camera, the other in front of it.
    for (const char* nearCorner : {"-100.3/-200.3/-10", "500.3/-200.3/-10"})
    {
      VisLightSource_cl* light = m_Yard->AddLight(type, {600, 0, 300}, 2000, {0.5f, 0.3f, -1});
      light->SetVariable("ClipMin", nearCorner);
      light->SetVariable("ClipMax", "900.3/300.3/400");
      // The box is widened by 10 on its outside only. With an upper x of 900.3, a pixel at 895
      // must be fully lit, one at 905 is skipped, and one at 915 must be dark, provided the other
      // two axes are inside.
      hkvAlignedBBox around = light->GetClippingBox();
      around.AddBoundary(10.0f);
      const auto getShare = [&](const hkvVec3& place) {
        return light->GetClippingBox().Contains(place) ? 1.0f : around.Contains(place) ? -1.0f : 0.0f;
      };
      EXPECT_TRUE(DrawsAllLights(getShare)) << nearCorner;
      m_Yard->RemoveLights();
    }
}

TEST_F(LightPassesTest, TilesFollowTheViewAndTheirSettings)
{
  AddBothPasses();
  m_Yard->AddLight(Point, {600, 900, 80}, 500);
  m_Yard->AddLight(Spot, {500, -100, 200}, 500);
  EXPECT_TRUE(DrawsAllLights());

  // LookFrom follows each change of the angles or the projection, even when the eye and the
  // direction stay the same.
  m_Yard->GetNode()->SetFieldOfView(125, 0);
  m_Yard->LookFrom({0, 100, 300}, {1, 0.2f, -0.4f});
  EXPECT_TRUE(DrawsAllLights()) << "with wider angles";

  hkvMat4 projection;
  // This matrix spans 70 degrees while the node's own angles are still 125, so tiles that were cut
  // from the angles would not match the picture.
  projection.setPerspectiveProjectionMatrixFromFovX(70, 4.0f / 3, 1, 32000);
  m_Yard->GetNode()->SetCustomProjection(projection);
  m_Yard->LookFrom({0, 100, 300}, {1, 0.2f, -0.4f});
  EXPECT_TRUE(DrawsAllLights()) << "while the projection is not yet that of the angles";

  // A height that makes no sense must still leave a grid that covers each pixel.
  m_Tiled->SetVariable("TileHeight", "-5");
  EXPECT_TRUE(DrawsAllLights()) << "with tiles of one row";
}

TEST_F(LightPassesTest, VolumesFollowAProjectionThatLooksPastTheMiddle)
{
  AddNonTiledPassAlone();
  hkvMat4 projection;
  // The two ranges, -0.3 to 1.1 and -0.7 to 0.3, have their middles at 0.4 and -0.2. A volume
  // placed as if the view were symmetric would therefore miss its pixels.
  projection.setPerspectiveProjectionMatrix(-0.3f, 1.1f, -0.7f, 0.3f, 1, 32000);
  m_Yard->GetNode()->SetCustomProjection(projection);
  m_Yard->LookFrom({0, 0, 200}, {1, 0, 0});
  m_Yard->AddLight(Point, {600, -200, 80}, 300);
  EXPECT_TRUE(DrawsAllLights());
}

TEST_F(LightPassesTest, LightsFadeWithTheirDistance)
{
  AddBothPasses();
  VisLightSource_cl* light = m_Yard->AddLight(Point, {600, 0, 200}, 600);
  light->m_FadeOutStart = 300;
  light->m_FadeOutEnd = 700;
  // A quarter fits a linear fade at a distance of 600: (700 - 600) / (700 - 300). With the end
  // moved to 600 below, the same light has just gone out.
  EXPECT_TRUE(DrawsAllLights([](const hkvVec3&) { return 0.25f; }));
  light->m_FadeOutEnd = 600;
  EXPECT_EQ(GetBrightest(), 0.0f);
}

TEST_F(LightPassesTest, TheRenderDistanceOnlyLeavesOutTiles)
{
  AddBothPasses();
  VisLightSource_cl* light = m_Yard->AddLight(Point, {600, 0, 60}, 600);
  const float brightest = GetBrightest();
  VaelLightData& data = VaelLightData::GetOrCreate(*light);
  data.m_RenderDistance = 100;
  // The short render distance removes the light from some tiles, which must show as a difference.
  // The brightest pixel keeps its exact value, so the light is cut off and not dimmed.
  EXPECT_FALSE(DrawsAllLights());
  EXPECT_EQ(GetBrightest(), brightest);

  m_Tiled->SetVariable("LightDistanceOptimization", "FALSE");
  EXPECT_TRUE(DrawsAllLights());
  // Drawing with the optimization off has replaced the 100 that was set above.
  EXPECT_EQ(data.m_RenderDistance, -1.0f);
}

TEST_F(LightPassesTest, SingleLightsHaveTexturesAndMayBeMatt)
{
  AddNonTiledPassAlone();
  WriteHalvedPicture("halved.tga");
  for (const VisLightType type : {Spot, Point})
  {
    VisLightSource_cl* light = m_Yard->AddLight(type, {900, 0, 300}, 2000, {1, 0, 0}, 90);
    // The expected highlight is then 0, so a pass that ignored the flag would fail here.
    light->m_NoSpecular = true;
    EXPECT_TRUE(DrawsAllLights());

    light->m_ProjectionTexture = "halved.tga";  // the right half of the picture lights the right half of the wall
    EXPECT_TRUE(DrawsAllLights([](const hkvVec3& place) {
      const float ahead = place.x - 900;
      // At 90 degrees the picture spans y from -ahead to ahead, which puts the centres of its two
      // pixels at half of that on either side. Between the centres black blends into white, so
      // this strip is skipped. For x = 1400, ahead is 500: y = 300 must be dark, y = -300 fully
      // lit, and y = 0 is not compared.
      return ahead < -1 || place.y > ahead * 0.51f ? 0.0f : ahead > 1 && place.y < ahead * -0.51f ? 1.0f : -1.0f;
    }));

    light->m_ProjectionTexture = "";
    light->m_AttenuationTexture = "halved.tga";
    light->SetRadius(750);  // puts the wall into the last quarter of the radius
    // In the last quarter the usual falloff would leave at most 0.25 squared, or 0.0625. Nearly
    // full brightness means that the white half of the texture has taken its place.
    EXPECT_NEAR(GetBrightest(), 1.0f, 0.05f);
    m_Yard->RemoveLights();
  }
}

TEST_F(LightPassesTest, MissingShadersCostTheirLightsOnly)
{
  // The empty libraries have to be written before the passes are created. The spot then stays dark
  // in both passes, while the frame itself still gets drawn.
  m_Data.Write("ShaderLibsInferred/VaelLights_NonTiled.ShaderLib", "");
  m_Data.Write("ShaderLibs/VaelLights.ShaderLib", "");
  AddBothPasses();
  m_NonTiled->SetVariable("ShadowOnly", "FALSE");
  m_Yard->AddLight(Spot, {600, 0, 200}, 600);
  EXPECT_EQ(GetBrightest(), 0.0f);
  const auto& texts = m_Errors.GetTexts();
  EXPECT_EQ(
      std::ranges::count_if(texts,
                            [](const VString& text) {
                              // Only the end of a message is compared, so whatever stands before
                              // it does not matter.
                              return std::string_view(text).ends_with("Could not compile technique Deferred_SpotLight");
                            }),
      4);
}

TEST_F(LightPassesTest, LightsDoWithoutTheirClippingVolumes)
{
  // Spots must keep their full light without this library, since it is a help to the pass and not
  // a condition for drawing.
  m_Data.Write("shaders/LightClippingVolumes.ShaderLib", "");
  AddNonTiledPassAlone();
  m_Yard->AddLight(Spot, {600, 0, 200}, 600);
  EXPECT_TRUE(DrawsAllLights());
}

TEST_F(LightPassesTest, PassesComeOutOfAnArchiveWithTheirSettings)
{
  const VSmartPtr<VaelLights> tiled = new VaelLights;
  const VSmartPtr<VaelLightsNonTiled> nonTiled = new VaelLightsNonTiled;
  tiled->SetVariable("DebugTiles", "TRUE");
  tiled->SetVariable("LightDistanceOptimization", "FALSE");
  tiled->SetVariable("TileHeight", "32");
  nonTiled->SetVariable("ShadowOnly", "FALSE");
  const VSmartPtr<InferredRenderingSystem> saved = new InferredRenderingSystem;
  saved->AddComponent(tiled);
  saved->AddComponent(nonTiled);
  VClipboard clipboard("Test");
  // The archive is a temporary that ends with this statement, so writing is finished before the
  // clipboard is opened for reading.
  VArchive("Test", clipboard.OpenForWriting("node").get()).WriteObject(saved);

  VSmartPtr<InferredRenderingSystem> loaded;
  VArchive("Test", clipboard.OpenForReading("node").get()).Exchange(loaded);
  ASSERT_TRUE(loaded && loaded->GetPostProcessors().size() == 2);
  const VaelLights& read = *loaded->FindExactComponent<VaelLights>();
  // DebugTiles was TRUE but comes back as 0, so it is not stored with the pass. TileWidth was
  // never set and shows its default of 128.
  EXPECT_EQ(std::tuple(read.DebugTiles, read.LightDistanceOptimization, read.TileWidth, read.TileHeight),
            std::tuple(0, 0, 128, 32));
  EXPECT_FALSE(loaded->FindExactComponent<VaelLightsNonTiled>()->ShadowOnly);
}

// Creates its pass, and uses it twice while a node is drawing. Records the width of the picture that the pass has
// received.
class OwnLightLoop : public IVisRenderLoop_cl
{
public:
  // The size is set to 1 before each use. The first use in a frame replaces it with the view's
  // value, whose inverse is the picture's width; the second leaves it alone and records 1. The
  // technique is created once and kept, so that both frames ask the same shader.
  void OnDoRenderLoop(void*) override
  {
    if (!m_Technique)
      m_Technique =
          VisShaders_cl::CreateTechnique("Own", nullptr, nullptr, 0, VisShaders_cl::LoadShaderLibrary("Own.ShaderLib"));
    auto& shader = *VCast<VaelLightExtShader>(m_Technique->GetPass(0));
    for (int use = 0; use < 2; ++use)
    {
      shader.m_View.inverseTextureSize.Set(1.0f);
      shader.AskDrawCallback(VDrawnObject::Other, nullptr);
      m_Widths.push_back(std::lround(1.0f / *shader.GetConstantBuffer(VShaderStage::Pixel).GetRegister(0)));
    }
  }

  VSmartPtr<VCompiledTechnique> m_Technique;
  std::vector<long> m_Widths;
};

TEST_F(LightPassesTest, LightShadersOfMaterialsFollowTheViewOnceAFrame)
{
  m_Data.Write("Own.ShaderLib", R"(@include "shaders/Common.ShaderLib"
@technique "Own"
@pass vertex=fullScreen class=VaelLightExtShader
@const InvTexSizeMask)");
  const VSmartPtr<OwnLightLoop> loop = new OwnLightLoop;
  m_Yard->GetNode()->GetCompositionContext()->SetRenderLoop(loop);
  // The library must be written before this first frame, because the loop loads it while drawing.
  m_Yard->Draw();
  m_Yard->Draw();
  EXPECT_EQ(loop->m_Widths, (std::vector<long>{kWidth, 1, kWidth, 1}));
}

TEST_F(LightPassesTest, TheCameraIsInsideAVolumeJustBeforeItsNearPlaneIs)
{
  // The checks below pass only a light and a position, so the near plane has to come from the
  // active context.
  ASSERT_TRUE(m_Yard->GetNode()->GetViewContext()->Activate());  // the margin is 1.5 / cos 45 = 2.12
  const VisLightSource_cl& point = *m_Yard->AddLight(Point, {}, 100);
  EXPECT_TRUE(IsCameraInsideLightVolume(point, {0, 102.1f, 0}));
  EXPECT_FALSE(IsCameraInsideLightVolume(point, {0, 102.2f, 0}));
  const VisLightSource_cl& spot = *m_Yard->AddLight(Spot, {}, 100, {1, 0, 0});
  // At x = 50 a cone of 90 degrees reaches 50 to the side. The margin counts at a right angle to
  // that side: (52.9 - 50) * 0.707 = 2.05 is within 2.12, while 53.1 gives 2.19.
  EXPECT_TRUE(IsCameraInsideLightVolume(spot, {50, 52.9f, 0}));
  EXPECT_FALSE(IsCameraInsideLightVolume(spot, {50, 53.1f, 0}));
  EXPECT_FALSE(IsCameraInsideLightVolume(spot, {102.2f, 0, 0}));
}

TEST_F(LightPassesTest, PassesThatLeaveTheirNodeDrawNoMore)
{
  AddBothPasses();
  m_Yard->AddLight(Point, {600, 0, 200}, 600);
  m_Yard->Draw();
  m_Yard->GetNode()->GetContextContainer().PerformVisibility();  // simulates culling in progress
  m_Yard->GetNode()->RemoveComponent(m_Tiled);
  // The remaining pass still draws shadowed lights only, so the picture goes dark until ShadowOnly
  // is turned off.
  EXPECT_EQ(GetBrightest(), 0.0f);
  m_NonTiled->SetVariable("ShadowOnly", "FALSE");
  EXPECT_TRUE(DrawsAllLights());
}

TEST_F(LightPassesTest, ALightKeepsTheDataThatItsLevelGaveIt)
{
  VisLightSource_cl* placed = m_Yard->AddLight(Point, {}, 100);
  auto* data = new VaelLightData;
  placed->AddComponent(data);
  // GetOrCreate must find the component that is already attached and not add a second one.
  EXPECT_EQ(&VaelLightData::GetOrCreate(*placed), data);

  VisLightSource_cl* plain = m_Yard->AddLight(Point, {}, 100);
  EXPECT_EQ(&VaelLightData::GetOrCreate(*plain), &VaelLightData::GetOrCreate(*plain));
  EXPECT_EQ(VaelLightData::GetOrCreate(*plain).GetLight(), plain);
}
}
