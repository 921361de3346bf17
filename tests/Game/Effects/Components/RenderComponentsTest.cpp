/*
 * Draws highlights, shells and lamps on a cube and judges them mostly by the red of the middle
 * pixel. The cube is white but unlit, so it looks black by itself and red there comes from the
 * component under test. A test attaches a component, configures it, places walls in front if
 * needed and calls DrawRed, which draws before it reads. The visible bitmask of the cube tells
 * whether the component has taken its place or is drawn in addition to it.
 */
#include "Engine/Base/Types/Archive.h"
#include "Engine/Render/RenderLoop.h"
#include "Game/Effects/Components/ThreeDirLighting.h"
#include "Game/Effects/Components/UvShell.h"
#include "Game/Effects/Components/VampiricHighlight.h"
#include "Game/Entities/VaelBaseEntity.h"
#include "Game/Rendering/Materials/CharacterShaderPass.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "tests/Support/RenderingTest.h"

#include <algorithm>

// A white cube in the dark, 300 in front of the camera.
class RenderComponentsTest : public RenderingTest
{
protected:
  // Both rim colors are zero, so the red at the middle of the cube follows the strength given to
  // Configure.
  static constexpr VampiricHighlight::Colors kAllRed{.rim = {}, .inverseRim = {}, .inner = {1, 0, 0, 1}};

  RenderComponentsTest() { AddCube(); }
  // Disposes only of the cube that m_Cube names at the end.
  ~RenderComponentsTest() override { m_Cube->DisposeObject(); }

  // Replaces m_Cube without disposing of the cube before it. The test with the rooms calls it a
  // second time, but only after unloading the scene.
  void AddCube()
  {
    const VString model = MakeModel({{-50, -50, -50}, {50, 50, 50}}, Look());
    m_Cube = VCast<VaelBaseEntity>(VisGame_cl::CreateEntity("VaelBaseEntity", {300, 0, 0}, model.AsChar()));
  }

  // Fails the test if the cube refuses the component. Tests that expect a refusal call
  // AddComponent themselves.
  template <typename T>
  T* Attach()
  {
    T* component = new T;
    EXPECT_TRUE(m_Cube->AddComponent(component));
    return component;
  }

  // Each call draws anew and so moves time on, which the pulse test relies on. A result of 0 can
  // mean a hidden cube or just an unlit one, so tests add IsDrawnAsUsual to tell them apart.
  int DrawRed()
  {
    DrawFrames();
    return GetPixel(kMiddleX, kMiddleY).r;
  }
  bool IsDrawnAsUsual() const { return m_Cube->GetVisibleBitmask() == ~0u; }

  VSmartPtr<VaelBaseEntity> m_Cube;
};

TEST_F(RenderComponentsTest, AHighlightTakesThePlaceOfItsOwnerAndShinesThroughWalls)
{
  AddStatic(MakeWall(100));
  auto* highlight = Attach<VampiricHighlight>();
  EXPECT_FALSE(highlight->IsShown());

  highlight->Configure(kAllRed, false, false, false, 0.5f);
  // Strength 0.5 gives 255 * 0.5, about 128, in spite of the wall between camera and cube.
  EXPECT_NEAR(DrawRed(), 128, 2);
  EXPECT_EQ(m_Cube->GetVisibleBitmask(), 0u);
  // The cube is masked out of the drawing but still has to count as visible.
  EXPECT_TRUE(GetNode().GetVisibilityCollector()->WasVisible(m_Cube));

  m_Cube->RemoveComponent(highlight);
  EXPECT_EQ(DrawRed(), 0);
  EXPECT_TRUE(IsDrawnAsUsual());
}

TEST_F(RenderComponentsTest, WithTheDepthCheckWallsHideItButItsOwnerDoesNot)
{
  // The two true flags switch on the depth check and the drawing of the owner. The cube lies at
  // the same depth as its highlight and must not hide it.
  Attach<VampiricHighlight>()->Configure(kAllRed, true, true, false, 1.0f);
  EXPECT_EQ(DrawRed(), 255);
  EXPECT_TRUE(IsDrawnAsUsual());
  // The cube begins at 250, so a wall at 200 covers it.
  AddStatic(MakeWall(200));
  EXPECT_EQ(DrawRed(), 0);
}

TEST_F(RenderComponentsTest, AHighlightIsSeenInARoomThatNoOpeningLeadsTo)
{
  // Camera and cube get a zone each, with a gap from 100 to 200 and no portal between them.
  m_Data.Write("Test/Rooms.xml", R"(<Scene version="1">
    <VisZone id="1" min="-100/-100/-100" max="100/100/100"/><VisZone id="2" min="200/-100/-100" max="400/100/100"/>
  </Scene>)");
  GetApp().UnloadScene();
  ASSERT_TRUE(LoadScene("Test/Rooms"));
  CloseFreeCamera();
  VisElementManager_cl::EndFrame();
  GetCamera().Set(hkvMat3(), {0, 0, 0});
  AddCube();
  DrawFrames();
  // Without this the test would prove nothing: the cube alone must be culled before the highlight
  // is added.
  ASSERT_FALSE(GetNode().GetVisibilityCollector()->WasVisible(m_Cube));

  Attach<VampiricHighlight>()->Configure(kAllRed, false, false, false, 1.0f);
  EXPECT_EQ(DrawRed(), 255);
}

TEST_F(RenderComponentsTest, AngelsAreHiddenByWalls)
{
  Attach<AngelicHighlight>()->Configure(kAllRed, 1.0f);
  EXPECT_GT(DrawRed(), 100);
  EXPECT_FALSE(IsDrawnAsUsual());
  // Unlike the vampiric highlight without its depth check, this one has to vanish behind a wall.
  AddStatic(MakeWall(200));
  EXPECT_EQ(DrawRed(), 0);
}

TEST_F(RenderComponentsTest, APulseBeatsOnceASecond)
{
  Attach<VampiricHighlight>()->Configure(kAllRed, false, false, true, 1.0f);
  std::vector<int> reds(64);
  // 64 draws cover one whole beat. The draw after them falls on the same phase as the first, so
  // both have to show the same red.
  std::ranges::generate(reds, [this] { return DrawRed(); });
  EXPECT_GT(std::ranges::max(reds), 220);
  EXPECT_LT(std::ranges::min(reds), 70);
  EXPECT_NEAR(DrawRed(), reds.front(), 2);
}

TEST_F(RenderComponentsTest, AHighlightEndsAtItsFarClipAndGrowsWithItsOwner)
{
  auto* highlight = Attach<VampiricHighlight>();
  highlight->Configure(kAllRed, false, false, false, 1.0f);
  // The cube is 300 away and so beyond a far clip of 200. A value of 0 means no limit.
  highlight->SetVariable("m_FarClip", "200");
  EXPECT_EQ(DrawRed(), 0);
  highlight->SetVariable("m_FarClip", "0");
  EXPECT_EQ(DrawRed(), 255);

  // The cube is far below the picture, and only its top is visible.
  m_Cube->SetMesh(VDynamicMesh::LoadFromFile(MakeModel({{-50, -50, 0}, {50, 50, 100}}, Look()).AsChar()));
  // Scaled by 10, the mesh reaches from -900 to -900 + 10 * 100 = 100 and crosses the middle of
  // the picture. Bounds that ignore the scaling would end at -800, and the highlight would be
  // culled.
  m_Cube->SetPosition({300, 0, -900});
  m_Cube->SetScaling({1, 1, 10});
  highlight->ApplyState();
  EXPECT_EQ(DrawRed(), 255);
}

TEST_F(RenderComponentsTest, AnInvisibleOwnerHasNoHighlight)
{
  m_Cube->SetVisible(false);
  auto* highlight = Attach<VampiricHighlight>();
  highlight->Configure(kAllRed, false, false, false, 1.0f);
  EXPECT_EQ(DrawRed(), 0);
  // Configuring a highlight must not bring an invisible owner back.
  EXPECT_EQ(m_Cube->GetVisibleBitmask(), 0u);

  m_Cube->SetVisible(true);
  EXPECT_FALSE(highlight->IsShown()) << "that is for the vision to say";
  // Showing the owner is not enough; the highlight returns only when its state is applied again.
  highlight->ApplyState();
  EXPECT_EQ(DrawRed(), 255);
}

TEST_F(RenderComponentsTest, AShellComesAndGoesWithItsOwner)
{
  auto* shell = Attach<UvShell>();
  for (const bool isActive : {true, false})
    for (const bool isVisible : {false, true})
    {
      shell->SetVariable("m_IsActive", isActive ? "TRUE" : "FALSE");
      m_Cube->SetVisible(isVisible);
      // The shell follows the visibility of its owner without a further call. It is drawn in
      // addition, so the owner's own mask depends on isVisible alone.
      EXPECT_EQ(shell->IsShown(), isActive && isVisible);
      EXPECT_EQ(IsDrawnAsUsual(), isVisible);
    }
}

TEST_F(RenderComponentsTest, AShellIsDrawnByTheDistortionEffect)
{
  auto* shell = Attach<UvShell>();
  DrawFrames(2);
  const VVisibilityBoxList& boxes = GetNode().GetVisibilityCollector()->m_Highlights;
  ASSERT_EQ(boxes.GetCount(), 1);
  EXPECT_EQ(boxes.Get(0)->m_TypeBits, 0x40000u);
  // m_UserData leads from the collected box back to the shell it stands for.
  EXPECT_EQ(boxes.Get(0)->m_UserData, shell);

  const hkvVec4 color = GetSceneColor(kMiddleX, kMiddleY);
  EXPECT_GT(color.z, color.x);
  EXPECT_GT(color.x, color.y);
}

TEST_F(RenderComponentsTest, ANewRendererSwitchesHighlightsOffUntilTheyAreConfiguredAgain)
{
  auto* highlight = Attach<VampiricHighlight>();
  highlight->Configure(kAllRed, false, false, false, 1.0f);
  // The highlight has to give the cube its normal drawing back. Otherwise the cube would stay
  // invisible, with nothing drawn in its place.
  GetApp().OnGraphicSettingsChanged(false, true);
  EXPECT_EQ(DrawRed(), 0);
  EXPECT_TRUE(IsDrawnAsUsual());

  highlight->Configure(kAllRed, false, false, false, 1.0f);
  EXPECT_EQ(DrawRed(), 255);
  EXPECT_TRUE(GetNode().GetVisibilityCollector()->WasVisible(m_Cube));
}

TEST_F(RenderComponentsTest, ALoadedHighlightKnowsThatALevelHasPlacedIt)
{
  auto* placed = Attach<VampiricHighlight>();
  placed->SetVariable("m_EditorHighlightType", "UVGENERATOR");
  placed->SetVariable("m_TypeId", "ART_SELECTION");
  placed->SetVariable("m_RenderOriginal", "TRUE");
  Attach<ThreeDirLighting>();
  VClipboard clipboard("test");
  // Archive and stream are temporaries that end with this statement, so writing is finished before
  // the next line reads.
  VArchive("cube", clipboard.OpenForWriting("cube").get()).WriteObject(m_Cube);
  const VSmartPtr<VTypedObject> copy = VArchive("cube", clipboard.OpenForReading("cube").get()).ReadObject();

  const auto* entity = VCast<VaelBaseEntity>(copy.Get());
  const auto* loaded = entity->FindComponent<VampiricHighlight>();
  ASSERT_TRUE(loaded);
  // Being loaded is what marks a highlight as placed; the one attached by code is not marked.
  EXPECT_TRUE(loaded->IsPlacedInEditor() && !placed->IsPlacedInEditor());
  EXPECT_EQ(loaded->m_EditorHighlightType, VampiricHighlight::HighlightType::UvGenerator);
  EXPECT_EQ(loaded->m_TypeId, AlternativeRendering::RenderingType::Selection);
  EXPECT_TRUE(loaded->m_RenderOriginal);
  EXPECT_FALSE(entity->FindComponent<ThreeDirLighting>()) << "code makes that one";
  // The copy is an entity of its own, which the fixture does not know and cannot dispose of.
  copy->DisposeObject();
}

TEST_F(RenderComponentsTest, ThreeLampsStayWithTheirOwnerWhateverHappensToItsSurfaces)
{
  // Asks for both signs of the lamps: light on a cube that is otherwise dark, and the character
  // pass at the start of its composition technique.
  const auto hasLamps = [&] {
    const VCompiledTechnique* technique = m_Cube->GetSurface(0)->GetTechnique(VisSurface_cl::kTechnique_Composition);
    return DrawRed() > 0 && VCast<CharacterShaderPass>(technique->GetPass(0));
  };
  auto* lighting = Attach<ThreeDirLighting>();
  EXPECT_TRUE(hasLamps());
  // Loading the materials again must not lose the pass.
  MaterialManager::Get()->LoadAll();
  EXPECT_TRUE(hasLamps());

  // The smart pointer keeps the mesh alive while the cube has none. The frame in between lets the
  // component meet an owner without surfaces.
  VSmartPtr<VDynamicMesh> mesh = m_Cube->GetMesh();
  m_Cube->SetMesh(nullptr);
  DrawFrames();
  m_Cube->SetMesh(mesh);
  DrawFrames();
  EXPECT_TRUE(hasLamps());

  m_Cube->RemoveComponent(lighting);
  // Removing the component has to take its texture set off too, which leaves the cube dark again.
  EXPECT_FALSE(m_Cube->GetCustomTextureSet());
  EXPECT_EQ(DrawRed(), 0);
}

TEST_F(RenderComponentsTest, WrongOwnersAreRefused)
{
  EXPECT_FALSE(AddEntity({}, 10)->AddComponent(new UvShell));
  EXPECT_FALSE(AddLight({}, 10)->AddComponent(new ThreeDirLighting));
}
