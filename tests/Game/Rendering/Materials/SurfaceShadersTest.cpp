/*
 * Renders small scenes and reads pixels back to check what surfaces look like: their light,
 * mirroring, transparency and fading. The camera looks along the x axis, so a wall at a greater
 * distance lies behind one at a smaller distance. Objects stay in the scene for a whole test, so
 * one that would be in the way later is hidden with a visibility mask or an opacity of 0.
 */
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Game/Rendering/Materials/CharacterShaderPass.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "tests/Support/RenderingTest.h"

// Draws walls in front of the camera, without lamps.
class SurfaceShadersTest : public RenderingTest
{
protected:
  static constexpr uint8_t kAlphaTest = 4;

  hkvVec4 DrawAndGetColor(int x = kMiddleX)
  {
    DrawFrames(2);
    return GetSceneColor(x, kMiddleY);
  }

  // Sets a white cube map.
  void SetWhiteSurroundings()
  {
    // SetCubeMap gets just the name, so m_CubeMap holds the texture while the test runs. One texel
    // for each face needs no more than the four bytes of white.
    m_CubeMap = Vision::GetTextureManager().CreateRenderableCubeMap("white", 1, VTextureFormat::Color32);
    const uint8_t white[] = {255, 255, 255, 255};
    for (int face = 0; face < 6; ++face)
      m_CubeMap->GetDeviceTexture()->WriteLevel(0, white, face);
    BaseShaderProvider::GetCurrent()->SetCubeMap("white", 1.0f);
  }

  int CountRedPixels()  // counts the red pixels in a square of 8 x 8
  {
    DrawFrames();
    int count = 0;
    for (int i = 0; i < 64; ++i)
      count += GetSceneColor(kMiddleX + i % 8, kMiddleY + i / 8).x > 0.5f;
    return count;
  }

  VSmartPtr<VTextureObject> m_CubeMap;
};

TEST_F(SurfaceShadersTest, SurfacesShowTheLightOfTheirPlaceAndTheirOwn)
{
  // 51 of 255 is a light of 0.2. The expected values build on it: 0.2 + 0.3 = 0.5 with the Ambient
  // note, 0.2 + 4 = 4.2 with a glow. A texture value of 128 is about 0.215 in linear light.
  GetEnvironment().lightGrid = VLightGrid_cl({51, 51, 51});
  const struct
  {
    Look look;
    float red;
  } cases[] = {{{"simp"}, 0.2f},
               {{"simp", "", "128,128,128,255.col"}, 0.2f * 0.215f},
               {{"conc", "Ambient=0.3,0,0"}, 0.5f},
               {{"emis", "GlowColor=4,0,0"}, 4.2f},
               {{"emis", "GlowColor=4,0,0;base=noemis;noreplace=true"}, 0.2f},
               {{"ulem"}, 1.0f},
               {{"plan_bush"}, 0.22f}};
  for (const auto& test : cases)
  {
    VisStaticMeshInstance_cl* wall = AddStatic(MakeWall(300), test.look);
    EXPECT_NEAR(DrawAndGetColor().x, test.red, 0.005f) << test.look.name << " " << test.look.userData;
    wall->SetVisibleBitmask(0);
  }
}

TEST_F(SurfaceShadersTest, PolishMirrorsAtFlatAnglesAndMetalAlwaysInItsOwnColour)
{
  SetWhiteSurroundings();
  VisStaticMeshInstance_cl* marble = AddStatic(MakeWall(300), {"marble"});
  EXPECT_NEAR(DrawAndGetColor().x, 0.05f * 0.8f, 0.003f);
  marble->SetVisibleBitmask(0);
  // A floor just below the camera is seen at a flat angle; five pixels below the middle it must
  // mirror about ten times as much as the wall did.
  AddStatic({{0, -1000, -20}, {2000, 1000, -10}}, {"marble"});
  DrawFrames();
  EXPECT_GT(GetSceneColor(kMiddleX, kMiddleY + 5).x, 0.4f);

  AddStatic(MakeWall(100), {"brass", "", "255,0,0,255.col"});
  const hkvVec4 brass = DrawAndGetColor();
  EXPECT_GT(brass.x, 0.9f);
  EXPECT_EQ(brass.y, 0.0f);
}

TEST_F(SurfaceShadersTest, WhatIsBehindShowsThroughHolesGlassAndWhatFades)
{
  AddStatic(MakeWall(300), {"emis", "GlowColor=1,0,0"});
  VisStaticMeshInstance_cl* holes = AddStatic(MakeWall(200), {"simp", "", "255,255,255,100.col", kAlphaTest});
  EXPECT_EQ(CountRedPixels(), 64);
  holes->SetVisibleBitmask(0);

  VisBaseEntity_cl* box = AddEntity({150, 0, 0}, 50);
  // Fading leaves out whole pixels: of 64, an opacity of 0.25 keeps 16 and lets 48 show the red
  // wall.
  for (const auto& [opacity, count] : {std::pair(1.0f, 0), {0.5f, 32}, {0.25f, 48}})
  {
    box->SetOpacity(opacity);
    EXPECT_EQ(CountRedPixels(), count) << opacity;
  }
  box->SetOpacity(0.0f);

  // An alpha of 51 is 0.2, so each side lets 0.8 of the red through. ReflMod=0 keeps reflections
  // out of the sum.
  AddStatic(MakeWall(100), {"glas", "ReflMod=0", "0,0,0,51.col"});
  EXPECT_NEAR(DrawAndGetColor().x, 0.8f * 0.8f, 0.01f);  // the light passes through the front and the back
}

// Sets the point that the player's camera looks at. The game does so in each frame, too.
struct Gaze : IVisCallbackHandler_cl
{
  Gaze() { Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this); }
  void OnHandleCallback(IVisCallbackDataObject_cl*) override { VShaderGlobals::SetSeenPoint(avatar); }
  const hkvVec3* avatar = nullptr;
};

// A wholly transparent figure would seem to stand in the avatar.
TEST_F(SurfaceShadersTest, OnlyThePartOfAFadedObjectThatHidesTheAvatarIsTransparent)
{
  Gaze gaze;
  const hkvVec3 behind(250, 0, 0), elsewhere(150, 0, 250), before(100, 0, 0);
  AddStatic(MakeWall(300), {"emis", "GlowColor=1,0,0"});
  AddEntity({150, 0, 0}, 50)->SetOpacity(0.25f);
  // Away from the avatar the box is drawn solid, so no red pixel shows. An avatar in front of the
  // box still gives 48.
  for (const auto& [avatar, count] : {std::pair(&behind, 48), {&elsewhere, 0}, {&before, 48}, {nullptr, 48}})
  {
    gaze.avatar = avatar;
    EXPECT_EQ(CountRedPixels(), count);
  }
}

TEST_F(SurfaceShadersTest, ThinThingsGiveWayBetweenTheCameraAndTheAvatar)
{
  Gaze gaze;
  const hkvVec3 behind(250, 0, 0), elsewhere(0, 0, 250);
  AddStatic(MakeWall(300), {"emis", "GlowColor=1,0,0"});
  VisStaticMeshInstance_cl* ladder = AddStatic({{100, -20, -20}, {110, 20, 20}}, {"simp_thin"});
  for (const char* thing : {"ladder", "lamp"})
  {
    // Unlike a faded object, a thin one stays solid when there is no avatar, and in front of the
    // avatar it vanishes completely: 64 instead of 48.
    for (const auto& [avatar, count] : {std::pair(&behind, 64), {&elsewhere, 0}, {nullptr, 0}})
    {
      gaze.avatar = avatar;
      EXPECT_EQ(CountRedPixels(), count) << thing;
    }
    ladder->SetVisibleBitmask(0);
    AddEntity({150, 0, 0}, 50, {"simp_thin"});
  }
}

TEST_F(SurfaceShadersTest, TwoSidedSurfacesAreLitFromTheSideThatIsSeen)
{
  AddStatic({{-300, -300, -300}, {300, 300, 300}}, {"plaster"});  // the camera is inside
  AddStatic({{200, 50, -50}, {210, 150, 50}}, {"plaster"});
  DrawFrames();
  const VTextureObject& normals = *GetNode().GetGBuffer(IVRendererNode::kGBuffer_Normals);
  // The middle shows the inner side of the big box, whose normal must be turned round; the left
  // sample shows the outer side of the small one, which needs no turn.
  for (const int x : {kMiddleX, kMiddleX / 2})
    EXPECT_NEAR(ReadTexel(normals, x, kMiddleY).x, 0.0f, 0.01f) << x;  // the normal points towards -x
}

TEST_F(SurfaceShadersTest, CharactersShowInTheDark)
{
  VisBaseEntity_cl* figure = AddEntity({150, 0, 0}, 50, {"char"});
  EXPECT_EQ(DrawAndGetColor().x, 0.0f);
  VCompiledTechnique* technique = figure->GetSurface(0)->GetTechnique(VisSurface_cl::kTechnique_Composition);
  // Until the pass knows its entity the figure stays black, and after that it shows without any
  // lamp.
  VCast<CharacterShaderPass>(technique->GetPass(0))->SetEntity(figure);
  EXPECT_GT(DrawAndGetColor().x, 0.03f);
}

TEST_F(SurfaceShadersTest, TheStandInIsSeenWithoutAnyLight)
{
  // The library doesn't exist. What is drawn instead shows red and blue alike and no green.
  m_Data.Write("materialsvael_dlc1.xml",
               "<materials><material prefix='lost'><shaders><pass><lib>Lost</lib></pass>"
               "</shaders></material></materials>");
  MaterialManager::Get()->LoadAll();
  AddStatic(MakeWall(300), {"lost"});
  const hkvVec4 color = DrawAndGetColor();
  EXPECT_TRUE(color.x > 0.05f && color.y == 0.0f && color.z == color.x);
}
