/*
 * Draws small scenes with lamps, displays, overrides, decals and cube maps, and compares the
 * middle of the picture or the names of textures with expected ones. Most tests attach a
 * component, let Shows draw, change the state and look again; saved states come from Save and are
 * read back with ExchangeOwnState. The cube map test also reads the captured faces directly, and
 * the last test replaces the fixture's scene with a museum, where lamps have to follow their
 * lights.
 */
#include "Engine/Scene/Particles/Wallmark.h"
#include "Game/Effects/Components/DisplayComponent.h"
#include "Game/Effects/Components/LightGeometry.h"
#include "Game/Effects/Components/MaterialOverride.h"
#include "Game/Effects/Components/VaelDecal.h"
#include "Game/Effects/CubeMapHandle.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/World/Saves/ObjectState.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "tests/Support/RenderingTest.h"

#include <gmock/gmock.h>

namespace
{
class SurfaceComponentsTest : public RenderingTest
{
protected:
  // Compares the colour of the scene, not the pixel on the screen, so expected values may lie
  // above 1, such as 4 for a bright lamp.
  testing::AssertionResult Shows(const hkvVec3& expected)
  {
    DrawFrames(2);
    const hkvVec3 seen = GetSceneColor(kMiddleX, kMiddleY).GetXyz();
    if (seen.GetDistanceTo(expected) < 0.03f)
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << seen.x << " " << seen.y << " " << seen.z;
  }

  // The entity gets the component, and the returned reference owns nothing, so don't use it after
  // the component was removed.
  template <typename Component>
  static Component& Attach(VisBaseEntity_cl* entity)
  {
    auto* component = new Component;
    entity->AddComponent(component);
    return *component;
  }

  // ExchangeOwnState works in both directions: the empty stream takes the state in, and the stream
  // built from its data gives it back when a test passes it to the same function.
  static VaelSaveGame Save(VisTypedEngineObject_cl& component)
  {
    VaelSaveGame stream;
    ExchangeOwnState(stream, component);
    return VaelSaveGame(stream.TakeData());
  }
};
}

TEST_F(SurfaceComponentsTest, ALampGlowsByItsColourAndKeepsItsStateThroughSavesAndReloads)
{
  auto& glow = Attach<LightGeometry>(AddEntity({300, 0, 0}, 100, {.name = "illu_bulb"}));
  glow.SetVariable("BaseColor", "0.4/0/0");
  glow.SetVariable("ColorMultiplierNew", "2.5");
  // The multiplier is not simply applied to the colour: 2.5 arrives as a factor of 2.2925, and 8
  // further down as 4.
  EXPECT_TRUE(Shows({0.4f * 2.2925f, 0, 0}));
  glow.SetVariable("ColorMultiplierNew", "8");
  glow.SetVariable("BaseColor", "1/1/1");
  EXPECT_TRUE(Shows({4, 4, 4}));

  glow.SetStatus(false);
  EXPECT_TRUE(Shows({0, 0, 0}));
  // The state is saved while the lamp is off and read back while it is on, so the darkness at the
  // end can come only from the restored state. Reloading the materials must not light the lamp
  // again.
  VaelSaveGame saved = Save(glow);
  glow.SetStatus(true);
  ExchangeOwnState(saved, glow);
  MaterialManager::Get()->LoadAll();
  EXPECT_TRUE(Shows({0, 0, 0}));
}

TEST_F(SurfaceComponentsTest, ALampSwitchesItsOnAndOffTextures)
{
  // The lamp names just the texture with "on" in it; the name of the dark one has to be derived
  // from that.
  VisBaseEntity_cl* lamp = AddEntity({300, 0, 0}, 100, {.name = "illu_bulb", .diffuse = "/lamp_on_diff.dds"});
  const auto getTexture = [&] { return lamp->GetSurface(0)->GetTexture(VSurfaceTexture::Diffuse).GetFileName(); };
  auto& glow = Attach<LightGeometry>(lamp);
  glow.SetStatus(false);
  EXPECT_EQ(getTexture(), "lamp_off_diff.dds");
  glow.SetStatus(true);
  EXPECT_TRUE(getTexture().View().ends_with("lamp_on_diff.dds"));
}

TEST_F(SurfaceComponentsTest, ADisplayShowsItsTextureWhileItHasPower)
{
  VisBaseEntity_cl* screen = AddEntity({300, 0, 0}, 100, {.name = "emis_display"});
  auto& display = Attach<DisplayComponent>(screen);
  // Saved before a texture is set, so that reading it back has to take the red texture away again.
  VaelSaveGame withoutTexture = Save(display);
  display.SetTexture("255,0,0,255.col");
  EXPECT_TRUE(Shows({1, 0, 0}));
  EXPECT_STREQ(display.GetDisplayTexture(), "255,255,255,255.col");
  VaelSaveGame withTexture = Save(display);
  ExchangeOwnState(withoutTexture, display);
  EXPECT_TRUE(Shows({1, 1, 1}));
  // Brings the red texture back, which the glow below multiplies.
  ExchangeOwnState(withTexture, display);

  auto& glow = Attach<LightGeometry>(screen);
  glow.SetVariable("ColorMultiplierNew", "5");
  EXPECT_TRUE(Shows({2, 0, 0}));
  glow.SetStatus(false);
  EXPECT_THAT(screen->GetSurfaceTexture(0, VSurfaceTexture::Diffuse)->GetName(), testing::HasSubstr("colo_grey90"));
  // Removing the component must undo both the grey texture of the unlit state and the brightening,
  // which leaves the plain red of the display.
  screen->RemoveComponent(&glow);
  EXPECT_TRUE(Shows({1, 0, 0}));
}

TEST_F(SurfaceComponentsTest, AnOverrideGivesEverySurfaceItsMaterial)
{
  Attach<MaterialOverride>(AddEntity({300, 0, 0}, 100)).SetVariable("MaterialString", "base=emis;GlowColor=0,2,0");
  EXPECT_TRUE(Shows({0, 2, 0}));
}

TEST_F(SurfaceComponentsTest, ADecalLiesOnTheWallWhileItIsVisibleAndHeld)
{
  AddStatic(MakeWall(100), {.name = "illu_wall"});
  // A reference to the manager's own list, so its size below is the current one.
  const auto& marks = VWallmarkManager::GlobalManager().GetWallmarks();
  VSmartPtr<VaelDecal> decal = new VaelDecal("0,0,0,255.col");
  decal->SetPlacement({-1, 0, 0}, {100, 0, 0}, 0);
  EXPECT_TRUE(Shows({1, 1, 1}));
  // Showing a visible decal again must not add a second mark.
  for (int i = 0; i < 2; ++i)
    decal->SetVisible(true);
  EXPECT_EQ(marks.size(), 1u);
  EXPECT_TRUE(Shows({0, 0, 0}));
  // Drops the test's reference, the one that holds the decal, and with it the mark must leave the
  // wall.
  decal = nullptr;
  EXPECT_TRUE(Shows({1, 1, 1}));

  decal = new VaelDecal("Textures/deca/deca_poster01_diff.zct");  // the texture is twice as high as wide
  decal->SetPlacement({0, 0, 1}, {0, 0, -500}, 0);
  decal->SetVisible(true);
  const std::array<hkvVec3, 4>& corners = decal->GetWallmark()->GetCorners();
  // The first two corners span the width of 12, the next two the height, 2 * 12 = 24.
  EXPECT_FLOAT_EQ(corners[0].GetDistanceTo(corners[1]), 12);
  EXPECT_FLOAT_EQ(corners[1].GetDistanceTo(corners[2]), 24);
}

TEST_F(SurfaceComponentsTest, ACubeMapCapturesEachDirectionOnceForItsMaterialsAndAgainWhenALightIsSwitched)
{
  // Far above the mirror, so that the mirror is not in the captured pictures and the glowing
  // entities are not in the camera's.
  const hkvVec3 probe(0, 0, 5000);
  auto* behind = AddEntity(probe + hkvVec3(-300, 0, 0), 300, {.name = "illu_behind", .userData = "GlowColor=1,0,0"});
  AddEntity(probe + hkvVec3(0, 300, 0), 300, {.name = "illu_left", .userData = "GlowColor=0,1,0"});
  AddStatic(MakeWall(300), {.name = "gold_mirror", .userData = "CapturedCubeMap=cm_test"});
  // Capturing needs a field of view of its own; the requested one must be unchanged afterwards.
  const hkvVec2 request = GetApp().GetRequestedFieldOfView();
  auto* handle = VCast<CubeMapHandle_cl>(VisGame_cl::CreateEntity("CubeMapHandle_cl", probe, ""));
  handle->m_iBlurPasses = 1;
  handle->m_bGenMipMaps = 1;
  handle->SetCubeMapTexture("cm_test", 32);
  // One frame for each of the six faces has to be enough.
  DrawFrames(6);
  EXPECT_FALSE(handle->IsCapturing());
  EXPECT_EQ(GetApp().GetRequestedFieldOfView(), request);

  const auto readMiddle = [&](int face) {
    std::vector<uint8_t> pixels(32 * 32 * 4);
    handle->GetCubeMap()->GetDeviceTexture()->ReadLevel(0, pixels.data(), face);
    // Four bytes per pixel and 32 pixels per row put the middle at byte (16 * 32 + 16) * 4 = 2112.
    const uint8_t* middle = &pixels[(16 * 32 + 16) * 4];
    return hkvVec3(middle[0], middle[1], middle[2]);
  };
  // Face 0 looks along +x, where nothing stands, face 1 along -x at the red entity and face 2
  // along +y at the green one.
  EXPECT_LT(readMiddle(0).GetLength(), 5);
  EXPECT_LT(readMiddle(1).GetDistanceTo({255, 0, 0}), 5);
  EXPECT_LT(readMiddle(2).GetDistanceTo({0, 255, 0}), 5);
  // The camera looks along +x at the mirror, so the reflection points back along -x and shows the
  // red face.
  const hkvVec4 mirrored = GetSceneColor(kMiddleX, kMiddleY);
  EXPECT_GT(mirrored.x, mirrored.y + 0.2f);

  behind->DisposeObject();
  // Asks for a new capture, without which the faces would keep the picture of the removed entity.
  CubeMapHandle_cl::RefreshZoneOf(*handle);
  DrawFrames(6);
  EXPECT_FALSE(handle->IsCapturing());
  EXPECT_LT(readMiddle(1).GetLength(), 5);
  handle->DisposeObject();
}

TEST_F(SurfaceComponentsTest, TheMuseumsLampsGoDarkWithTheirLights)
{
  GetApp().UnloadScene();
  ASSERT_TRUE(LoadScene("Museum/Nocturne"));
  DrawFrames();
  VisLightSource_cl* light = nullptr;
  LightGeometry* glow = nullptr;
  // Several kinds of objects may share the key; the entity among them leads to both its light and
  // its glow.
  for (VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey("lamp_yard"))
    if (auto* lamp = VCast<VisBaseEntity_cl>(object))
      std::tie(light, glow) = std::pair(FindLightForEntity(lamp), lamp->FindComponent<LightGeometry>());
  ASSERT_TRUE(light && glow);
  // Taken before switching, because turning the light back on has to restore this colour.
  const hkvVec4 color = glow->GetGlowColor();
  VaelGame::Get()->SwitchLightOff(light);
  EXPECT_FALSE(glow->Status);
  VaelGame::Get()->SwitchLightOn(light);
  EXPECT_TRUE(glow->Status);
  EXPECT_LT(glow->GetGlowColor().GetXyz().GetDistanceTo(color.GetXyz()), 0.05f);
}
