/*
 * Builds surfaces from small material definitions and checks the constants and textures that their
 * shader passes hold afterwards. A test loads definitions or has MakePass write a shader library
 * of its own, moves time on with UpdateScene or draws with DrawAndGetNumber, and then reads the
 * result back from the pass. The time steps are binary fractions, so that sums of many steps stay
 * exact. The last test calls ComputeThreeDirLights directly and needs no fixture.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RendererNode.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Game/Effects/Components/SelectionComponent.h"
#include "Game/Rendering/Materials/CharacterShaderPass.h"
#include "Game/Rendering/Materials/ContortionShaderPasses.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "tests/Support/MaterialFixture.h"

#include <cmath>

class ShaderPassTest : public MaterialFixture
{
protected:
  void SetUp() override
  {
    MaterialFixture::SetUp();
    InstallProvider();
    VisCallback_cl startUpComplete;
    startUpComplete.RegisterCallback(&m_Materials);
    startUpComplete.TriggerCallbacks();
  }

  // Makes the pass of a surface whose shaders have this class and these declarations.
  template <typename Pass>
  Pass& MakePass(const char* declarations, const char* userData = "")
  {
    // Each Pass type has a counter of its own, because a static in a template exists once per
    // instantiation. It goes on counting across tests.
    static int libraryCount = 0;
    const VString library = FormatString("Own%i.ShaderLib", libraryCount++);
    m_Data.Write(library, FormatString("@code v\nvoid main() { gl_Position = vec4(0.0); }\n@code p\nvoid main() {}\n"
                                       "@effect \"Own\"\n@pass vertex=v pixel=p class=%s\n%s\n",
                                       Pass::s_Type.GetClassName(), declarations));
    LoadMaterials(
        FormatString("<material prefix='own'><shaders><pass><lib>%s</lib><effect>Own</effect></pass></shaders>"
                     "</material>",
                     library.AsChar()));
    return dynamic_cast<Pass&>(GetPass(MakeSurface({"own", userData})));
  }

  static void UpdateScene(float seconds)
  {
    Vision::GetTimer()->SetFixedStep(seconds);
    Vision::GetTimer()->Update();
    Vision::Callbacks.OnUpdateSceneFinished.TriggerCallbacks();
  }

  static int DrawAndGetNumber(VCompiledShaderPass& pass, VDrawnObject kind, VTypedObject* object)
  {
    pass.AskDrawCallback(kind, object);
    // The constant holds the number divided by 255, for example 2 as 0.00784, so it is scaled back
    // and rounded.
    return static_cast<int>(std::lround(GetConstant(pass, "PerObjectData")[0] * 255));
  }
};

TEST_F(ShaderPassTest, PassesOfDifferentDefinitionsAreNotEqual)
{
  LoadMaterials("<material prefix='a'/><material prefix='b'/>");
  // The names differ in their third token alone, so the comparison has to cover the whole list of
  // definitions.
  const VCompiledShaderPass& pass = GetPass(MakeSurface({"a_a_a"}));
  EXPECT_TRUE(pass.IsEqual(GetPass(MakeSurface({"a_a_a"}))));
  EXPECT_FALSE(pass.IsEqual(GetPass(MakeSurface({"a_a_b"}))));
}

TEST_F(ShaderPassTest, EachEntityGetsANumberThatMeansNothingElse)
{
  // The value "yes" doesn't count as true here: this pass still hands out numbers, while the one
  // with "True" gives 255.
  VCompiledShaderPass& pass = GetPass(MakeSurface({"x", "NoOutline=yes"}));
  VCompiledShaderPass& plain = GetPass(MakeSurface({"x", "NoOutline=True"}));
  const VSmartPtr<VisBaseEntity_cl> entity = new VisBaseEntity_cl;
  int last = 0;
  // The numbers run from 2 to 253, which makes 252, so the loop reaches 253 from whatever number
  // the count stands at.
  for (int number = 0; number < 253 && last < 253; ++number)
    last = DrawAndGetNumber(pass, VDrawnObject::Entity, entity);
  EXPECT_EQ(last, 253);  // 254 is the avatar
  EXPECT_EQ(DrawAndGetNumber(pass, VDrawnObject::Entity, entity), 2);
  EXPECT_EQ(DrawAndGetNumber(pass, VDrawnObject::Other, nullptr), 1);
  EXPECT_EQ(DrawAndGetNumber(plain, VDrawnObject::Entity, entity), 255);
  entity->AddComponent(new SelectionComponent);
  EXPECT_EQ(DrawAndGetNumber(plain, VDrawnObject::Entity, entity), 0);
  entity->DisposeObject();
}

TEST_F(ShaderPassTest, PassesReadTheBuffersOfTheNodeThatIsDrawn)
{
  struct Node : DeferrishlyRendererNode
  {
    VTextureObject* GetGBuffer(int /*index*/) const override { return buffer; }
    void Renew() { buffer = VTextureObject::Create("buffer", 8, 8, VTextureFormat::Half4); }
    VSmartPtr<VTextureObject> buffer;
  };
  const auto getBuffer = [](const VisSurface_cl& surface) {
    return GetTexture(GetPass(surface, VisSurface_cl::kTechnique_Composition), "LightingBuffer");
  };
  const VSmartPtr<Node> left = new Node, right = new Node;
  // Made before either node has a buffer, so its pass can't simply keep what it found at creation.
  const VisSurface_cl& early = MakeSurface({"x"});
  for (Node* node : {left.Get(), right.Get(), right.Get()})
  {
    if (node->buffer)  // simulates another size of the window
      RendererDeInitializedCallback.TriggerCallbacks();
    node->Renew();
    VisRenderer_cl::RenderNode(*node);
    EXPECT_EQ(getBuffer(early), node->buffer);
    EXPECT_EQ(getBuffer(MakeSurface({"x"})), node->buffer);
  }
}

TEST_F(ShaderPassTest, OnlyWaterGoesOnMovingAndStaysInItsBounds)
{
  MakeSurface({"wood"});
  Vision::Callbacks.OnUpdateSceneFinished.TriggerCallbacks();
  EXPECT_FALSE(Vision::Callbacks.OnUpdateSceneFinished.HasHandlers());

  const VCompiledShaderPass& water = GetPass(MakeSurface({"wate", "WaveMaxSpeed=0.5;WaveScaleSize=0"}));
  std::vector<float> lastLines;
  for (int frame = 1; frame <= 41; ++frame)
  {
    UpdateScene(0.25f);
    const std::vector<float> drops = GetConstant(water, "DropParameters"), lines = GetConstant(water, "LineParameters");
    for (const float place : {drops[0], drops[1], drops[8], drops[9], lines[0], lines[1], lines[4], lines[5]})
      EXPECT_TRUE(place >= 0.0f && place < 1.0f) << place;
    for (const size_t ring : {2, 4, 6, 10, 12, 14})
      EXPECT_TRUE(drops[ring] >= 4 * -0.25f && drops[ring] <= 4 * 1.9375f && drops[ring + 1] == 4.0f) << drops[ring];
    // std::exchange returns the lines of the frame before; in the first frame that is an empty
    // vector, which differs anyway.
    EXPECT_NE(std::exchange(lastLines, lines), lines);
  }
  // 41 steps of 0.25 s are 10.25 s; times the speed 0.5 that is 5.125, of which the fraction 0.125
  // remains. The second value is the sine of 0.125 pi.
  EXPECT_THAT(GetConstant(water, "TimeParameters"), Holds({0.125f, 0.38268f, 0, 0}));
  EXPECT_THAT(GetConstant(water, "WaveParameters"), Holds({0.5f, 0.8f, 1, 0}));
}

TEST_F(ShaderPassTest, SamplersGetThePicturesThatTheMaterialNames)
{
  // Moss is declared but its file is missing, which costs one warning. Rust has no sampler, so its
  // file is not asked for and no second warning appears.
  auto& pass = MakePass<InferredLitShaderPass>("@sampler Dirt\n@sampler Moss",
                                               "Dirt=Textures/IdentitySkinning.tga;Moss=lost.tga;Rust=unread.tga");
  EXPECT_THAT(GetTexture(pass, "Dirt")->GetName(), testing::HasSubstr("IdentitySkinning"));
  EXPECT_FALSE(GetTexture(pass, "Moss"));
  EXPECT_THAT(GetWarnings(), testing::ElementsAre(testing::HasSubstr("lost.tga")));
}

TEST_F(ShaderPassTest, AShellRipplesAtTheSpeedOfItsMaterialOverTheBlurOfSurfaces)
{
  auto& shell = MakePass<UvVolumeShaderPass>(
      "@const TimeParameters\n@const RippleParameters\n@const InvTexSizeMask\n"
      "@sampler SceneTexture\n@sampler BlurredSceneTexture",
      "ScaleSpeed=0.5");
  UpdateScene(0.25f);
  UpdateScene(0.25f);
  EXPECT_THAT(GetConstant(shell, "TimeParameters"), Holds({0.25f, 1, 0.83581f, 0.18738f}));
  EXPECT_THAT(GetConstant(shell, "RippleParameters"), Holds({0.5f, 0.5f, 0, 0}));

  const auto makePicture = [] { return VTextureObject::Create("copy", 8, 4, VTextureFormat::Color32); };
  // Three separate pictures show which one the pass binds: the third, not the second, becomes
  // BlurredSceneTexture.
  const VSmartPtr<VTextureObject> scene = makePicture(), blurred = makePicture(), surfaceBlurred = makePicture();
  shell.SetSceneTextures(scene, blurred, surfaceBlurred, 8, 4);
  EXPECT_EQ(GetTexture(shell, "SceneTexture"), scene);
  EXPECT_EQ(GetTexture(shell, "BlurredSceneTexture"), surfaceBlurred);
  EXPECT_THAT(GetConstant(shell, "InvTexSizeMask"), Holds({0.125f, 0.25f, 1, 2}));
}

TEST_F(ShaderPassTest, TheInterfaceFollowsTheGamma)
{
  const auto& pass = MakePass<GuiShaderPass>("@const GammaModRcp");
  // Called after the pass exists, so the static setter has to reach passes already made. The
  // constant is 1 / 1.25 = 0.8.
  GuiShaderPass::SetGammaOfAll(1.25f);
  EXPECT_THAT(GetConstant(pass, "GammaModRcp"), Holds({0.8f, 0, 0, 0}));
}

TEST_F(ShaderPassTest, PlantsKnowTheWindThatTheArtistGaveThem)
{
  const auto& plant = MakePass<VegetationShaderPass>("@vconst VegetationParams", "VegetationParams=1,2,3");
  UpdateScene(0.25f);
  EXPECT_EQ(plant.m_Wind, hkvVec4(1, 2, 3, 0));
  EXPECT_EQ(plant.m_BaseZ, hkvVec4(0, 0, 0, 0));
}

TEST(ThreeDirLightsTest, LampsTakeTheColoursOfThePlaceAndNeverStayDark)
{
  const auto compute = [](const std::array<hkvVec3, 6>& colors, float minimum) {
    return ComputeThreeDirLights({300, 0, 0}, hkvMat3(), colors, {minimum, 8, 12, 1.25f});
  };
  const ThreeDirLights inTheDark = compute({}, 0.01f);
  EXPECT_NEAR(inTheDark[0].z, -0.57735f, 1e-4f);  // from above
  // The colours are the minimum times a factor: 0.01 * 8 = 0.08, 0.01 * 1.25 = 0.0125 and 0.01 *
  // 12 = 0.12.
  EXPECT_NEAR(inTheDark[1].x, 0.08f, 1e-5f);
  EXPECT_NEAR(inTheDark[3].y, 0.0125f, 1e-5f);
  EXPECT_NEAR(inTheDark[4].z, 0.12f, 1e-5f);
  EXPECT_EQ(compute({}, 0.0f)[1], hkvVec4(0, 0, 0, 1));

  // Only the key light uses the red light from the left. The other lights copy its colour.
  const ThreeDirLights red = compute({{{}, {}, {0.3f, 0, 0}}}, 0.01f);
  // A third of the 0.3 arrives, and 0.1 times 8 and 12 gives 0.8 and 1.2.
  EXPECT_NEAR(red[1].x, 0.8f, 1e-4f);
  EXPECT_NEAR(red[4].x, 1.2f, 1e-4f);
  // The minimum isn't added per channel: with red present, green stays 0 instead of 0.0125.
  EXPECT_EQ(red[3].y, 0.0f);
}
