/*
 * Checks which techniques and passes the shader provider gives to a surface, and with which
 * numbers and textures. The tests install the provider and material definitions, make surfaces
 * from a name, notes and a model, and read back constants, samplers and warnings. Damaged or
 * missing shaders must still leave a surface with a technique that can be drawn.
 */
#include "Engine/Render/Textures/Texture.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Rendering/Materials/CharacterShaderPass.h"
#include "tests/Support/MaterialFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;

using ShaderProviderTest = MaterialFixture;
constexpr int kComposition = VisSurface_cl::kTechnique_Composition;

TEST_F(ShaderProviderTest, OpaqueSurfacesGetTwoTechniquesWithTheNumbersOfTheirMaterial)
{
  InstallProvider().SetCubeMap("Textures/cubemaps/muse/cm_muse.dds", 0.5f);
  VisSurface_cl& surface = MakeSurface({.name = "lamp", .userData = "RoomProbe=1,2,3", .transparency = 4});
  surface.m_AlphaTestThreshold = 0.25f;
  // The definition arrives after the surface, so the values checked below can't stem from a choice
  // made at its creation.
  LoadMaterials(
      "<material prefix='lamp'><specular active='true'><mul>0.4</mul><exp>24</exp></specular>"
      "<reflection active='true'><mul>0.8</mul></reflection><emissive active='true'><mul>3</mul></emissive>"
      "<customparams><param><name>DynShadows</name><value>no</value></param></customparams></material>");

  EXPECT_EQ(surface.GetTechnique()->GetName(), "InitialPass");
  EXPECT_EQ(surface.GetTechnique(kComposition)->GetName(), "CompositionPass");
  EXPECT_EQ(surface.m_Flags, kSurface_NoDynamicShadow);
  EXPECT_THAT(GetConstant(GetPass(surface), "AlphaThreshold"), Holds({0.25f, 0, 0, 0}));
  EXPECT_THAT(GetConstant(GetPass(surface), "gMaterialIndex"), Holds({254, 0, 0, 0}));
  // The third value is the reflection's 0.8 times the 0.5 given to SetCubeMap.
  EXPECT_THAT(GetConstant(GetPass(surface, kComposition), "MaterialParams"), Holds({0.4f, 24, 0.4f, 0}));
  EXPECT_THAT(GetConstant(GetPass(surface, kComposition), "GlowColor"), Holds({3, 3, 3, 0}));
  EXPECT_THAT(GetConstant(GetPass(surface, kComposition), "RoomProbe"), Holds({1, 2, 3, 0}));
  EXPECT_THAT(GetWarnings(), ElementsAre());
}

TEST_F(ShaderProviderTest, TheGamesMaterialsBringTheirShaders)
{
  m_Materials.LoadAll();
  InstallProvider();
  // A null composition stands for a surface without that technique, which is expected to report
  // pass type 2 instead of 1. The model or the base note can bring in shaders that the name
  // doesn't ask for, as with "clot" and "meta".
  const struct
  {
    SurfaceRecipe surface;
    const char* initial;
    const char* composition;
  } cases[] = {{{"glas_room_pane"}, "vMaterial", nullptr},
               {{"illu_halo"}, "Halo", nullptr},
               {{"ulem_shaft"}, "LightShaft", nullptr},
               {{"ligh_beam"}, "Light", nullptr},
               {{"wate_room_pond"}, "WaterInitial", "CompositionPass"},
               {{"plan_room_bush"}, "VegetationInitial", "VegetationComposition"},
               {{"clot", "", "char_guard.model"}, "CharacterInitial", "CharacterComposition"},
               {{"meta", "base=weapon;noreplace=true"}, "CharacterInitial", "CharacterComposition"},
               {{"night", "", "skyb_night.model"}, "InitialPass", "Sky"}};
  for (const auto& test : cases)
  {
    SCOPED_TRACE(test.surface.name);
    const VisSurface_cl& surface = MakeSurface(test.surface);
    const VCompiledTechnique* composition = surface.GetTechnique(kComposition);
    EXPECT_STREQ(surface.GetTechnique()->GetName().AsChar(), test.initial);
    // EXPECT_STREQ takes two null pointers as equal, so a missing technique matches the null in
    // the table.
    EXPECT_STREQ(composition ? composition->GetName().AsChar() : nullptr, test.composition);
    EXPECT_EQ(surface.GetTechnique()->GetPassType(), test.composition ? 1 : 2);
  }
  EXPECT_FALSE(MakeSurface({"DAMNED XAIT NAVMESH MATERIAL"}).GetTechnique());
  EXPECT_THAT(GetWarnings(), ElementsAre());
}

TEST_F(ShaderProviderTest, SkinnedCharactersFollowTheirBonesInAllThreeTechniques)
{
  m_Materials.LoadAll();
  InstallProvider();
  const VisSurface_cl& surface = MakeSurface({.name = "body", .model = "char_guard.model", .isSkinned = true});
  // A slot without the skinning stream would draw the body without its bones' motion, for example
  // its shadow in slot 2.
  for (const int slot : {0, 1, 2})
    EXPECT_TRUE(GetPass(surface, slot).GetStreamMask() & kStream_Skinning) << slot;
  EXPECT_TRUE(VCast<CharacterShaderPass>(&GetPass(surface, kComposition)));
  EXPECT_EQ(GetConstant(GetPass(surface, kComposition), "ThreeDirLighting").size(), 20u);
  EXPECT_TRUE(VCast<VShadowMapFillShaderPass>(&GetPass(surface, 2))->m_EsmParameters.IsPresent());
}

TEST_F(ShaderProviderTest, GlassKnowsTheShapeOfItsNormalMap)
{
  m_Materials.LoadAll();
  InstallProvider();
  VisSurface_cl& glass = MakeSurface({"glas"});
  glass.GetTexture(VSurfaceTexture::Normal).SetTexture(VTextureObject::Create("n", 512, 256, VTextureFormat::Color32));
  // Drops the effect made with the old normal map, so that the next GetPass works the shape out
  // again: 256 / 512 = 0.5.
  glass.SetEffect(nullptr);
  EXPECT_THAT(GetConstant(GetPass(glass), "RefractParallaxParameters"), Holds({0.5f, 1, 0.15f, 0}));
  EXPECT_THAT(GetConstant(GetPass(MakeSurface({"glas", "MaxRefrUv=0.3"})), "RefractParallaxParameters"),
              Holds({1, 1, 0.3f, 0}));
}

TEST_F(ShaderProviderTest, SurfacesMirrorTheScenesCubeMapUnlessTheyNameOne)
{
  InstallProvider();
  LoadMaterials("");
  VCompiledShaderPass& usual = GetPass(MakeSurface({"x"}), kComposition);
  VCompiledShaderPass& own = GetPass(MakeSurface({"x", "CubeMap=Textures/cubemaps/sanc/cm_sanc.dds"}), kComposition);
  EXPECT_THAT(GetTexture(usual, "CubeMap")->GetName(), HasSubstr("cm_muse"));
  // Scene names match by exact case: "cinema" isn't known, so cm_muse comes back instead of the
  // cm_tuto set just before.
  for (const auto& [scene, file] : {std::pair("Cinema", "cm_tuto"), {"cinema", "cm_muse"}, {"Bunker", "cm_bunk"}})
  {
    SetCubemapCommand(ConsoleArgs({"SetCubemap", scene}));
    // Without a scene name the command must leave the cube map as it is.
    SetCubemapCommand(ConsoleArgs({"SetCubemap"}));
    EXPECT_THAT(GetTexture(usual, "CubeMap")->GetName(), HasSubstr(file));
    EXPECT_THAT(GetTexture(own, "CubeMap")->GetName(), HasSubstr("cm_sanc"));
  }
}

TEST_F(ShaderProviderTest, MissingAndDamagedShadersGiveAStandInAndOneWarningWithThePlace)
{
  m_Data.Write("Bad.ShaderLib", "@code v\nvoid main() { nonsense; }\n@effect \"Bad\"\n@pass vertex=v\n");
  const auto define = [](const char* prefix, const char* pass, const char* library, const char* effect) {
    return FormatString(
        "\n<material prefix='%s'><shaders><pass id='%s'><lib>%s</lib><effect>%s</effect></pass></shaders>"
        "</material>",
        prefix, pass, library, effect);
  };
  InstallProvider();
  LoadMaterials(define("a", "initial", "None.ShaderLib", "X") + define("b", "composition", "Bad.ShaderLib", "X") +
                define("c", "initial", "Bad.ShaderLib", "Bad"));
  // Each name comes twice, because a repeated failure may not add a second warning.
  for (const char* name : {"a", "b", "c", "a", "b", "c"})
    EXPECT_EQ(MakeSurface({name}).GetTechnique()->GetName(), "StandIn") << name;
  EXPECT_THAT(GetWarnings(),
              ElementsAre("Failed to load shader library None.ShaderLib (materialsvael.xml:2)",
                          "Failed to create effect 'X' (materialsvael.xml:3)", HasSubstr("Bad.ShaderLib:2")));
  // The damaged shader makes the driver complain on purpose, so the messages counted up to here
  // are the expected ones.
  m_ExpectedDriverMessages = VVideoDevice::GetDebugMessageCount();
}
