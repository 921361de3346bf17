/*
 * Builds a house of two zones joined by a doorway and checks in the picture that fog fills the
 * doorway while the far zone is unloaded. The scene's fog is pure red and starts at 9000, far
 * behind the house, so red in the middle comes from the veil. The veil is first measured at rest,
 * then with off-screen drawing, and then while the room loads and unloads.
 */
#include "Engine/Render/Shaders/Shader.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "tests/Support/RenderingTest.h"

using DoorwayVeilsTest = RenderingTest;

TEST_F(DoorwayVeilsTest, ARoomComesOutOfTheFogAndSinksBackIntoIt)
{
  m_Data.Write("Test/House.xml", R"(<Scene version="1">
    <Environment fog="1" fogColor="255/0/0" fogStart="9000" fogEnd="9900"/>
    <Zone name="hall" min="-200/-200/-200" max="200/200/200"/><Zone name="room" min="200/-200/-200" max="600/200/200"/>
    <ZoneSet name="all"><Member zone="hall"/><Member zone="room"/></ZoneSet>
    <VisZone id="1" min="-200/-200/-200" max="200/200/200"/><VisZone id="2" min="200/-200/-200" max="600/200/200"/>
    <Portal from="1" to="2" points="200/-50/-50 200/50/-50 200/50/50 200/-50/50"/></Scene>)");
  for (const char* file : {"Test/hall.zone", "Test/room.zone"})
    m_Data.Write(file, "<ZoneObjects version='1'/>");
  GetApp().UnloadScene();
  ASSERT_TRUE(LoadScene("Test/House"));
  CloseFreeCamera();
  GetCamera().Set(hkvMat3(), {0, 0, 0});
  ZoneResource& room = *ZoneSceneManager::Get()->FindZoneByName("room");
  room.m_IsActive = false;
  ZoneSceneManager::Get()->UnloadInactiveZones();
  DrawFrames();
  const auto getHaze = [this] { return GetSceneColor(kMiddleX, kMiddleY).x / 0.25f; };  // a veil is dimmer than the fog
  EXPECT_NEAR(getHaze(), 1.0f, 0.01f);
  // Beside the doorway there must be no red at all: the veil keeps to the outline of the portal.
  EXPECT_EQ(GetSceneColor(kMiddleX + 60, kMiddleY).x, 0.0f);

  // If a surface reads the scene, all translucent surfaces and the veil are drawn into the off-screen targets.
  m_Data.Write("Test/Prism.ShaderLib",
               "@code v\nvoid main() { gl_Position = vec4(0); }\n@technique \"Prism\" passtype=2\n"
               "@pass vertex=v\n@sampler Scene type=2\n");
  VisStaticMeshInstance_cl* prism = AddStatic({{100, 60, 0}, {101, 70, 10}});
  prism->GetMesh()->GetSurfaces()[0]->ReleaseTechniques();
  prism->GetMesh()->GetSurfaces()[0]->SetTechnique(VisShaders_cl::LoadTechnique("Test/Prism.ShaderLib", "Prism"));
  // Stands 200 behind the doorway, so the haze stays at 1 only if the veil covers it.
  VisBaseEntity_cl* lamp = AddEntity({400, 0, 0}, 50, {.name = "illu_lamp"});
  DrawFrames(3);
  EXPECT_NEAR(getHaze(), 1.0f, 0.01f);
  lamp->SetVisibleBitmask(0);
  prism->SetVisibleBitmask(0);

  for (IVTimer* timer : {Vision::GetTimer(), &GetGameGlobals()->GetGameTimer()})
    timer->SetFixedStep(0.1f);
  for (const bool isWanted : {true, false})
  {
    room.m_IsActive = isWanted;
    for (int frame = 0; frame < 70; ++frame)
    {
      // Seventy steps of 0.1 seconds give each change 7 seconds to finish. At most 0.3 may change
      // in a frame, so the way between 0 and 1 takes at least four frames, and a veil that pops in
      // or out fails.
      const float before = getHaze();
      DrawFrames();
      ASSERT_NEAR(getHaze(), before, 0.3f) << frame;
    }
    EXPECT_EQ(room.IsFullyLoaded(), isWanted);
    EXPECT_NEAR(getHaze(), isWanted ? 0.0f : 1.0f, 0.01f);
  }
}
