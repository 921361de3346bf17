/*
 * Checks the effects that are drawn after the solid world: sky, particles and wall marks. DrawOver
 * renders the scene and then the effect within one frame, so the effect meets the colours and
 * depths that the scene has left. The tests then compare single pixels or areas with positions
 * worked out from the view, in which an object at distance d and offset y appears 160 * y / d
 * pixels from the centre at x = 160. Positive y is on the left.
 */
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Particles/Wallmark.h"
#include "tests/Support/WorldFixture.h"

#include <filesystem>

namespace
{
class SkyScene : public IVisSceneManager_cl
{
public:
  SkyScene() { Vision::SetSceneManager(this); }
  VisObject3D_cl* GetStreamingReferenceSafe() const override { return nullptr; }
};
}

class WorldEffectsTest : public WorldFixture
{
protected:
  void SetUp() override
  {
    WorldFixture::SetUp();
    // The data folder is found beside the running program, whatever the working directory is. The
    // link in /proc exists on Linux.
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    Vision::File.AddDataDirectory((program / "Data").c_str());  // contains the shaders
  }

  // Draws the scene, then the effects.
  template <typename Draw>
  void DrawOver(Draw draw)
  {
    DrawFrame([&] {
      VisRenderer_cl::RenderContextsOfNoNode();
      draw();
    });
  }
};

TEST_F(WorldEffectsTest, SkyStandsBehindEverything)
{
  SkyScene scene;
  // The sky must follow the camera, which stands outside of this box, and lose against the house
  // although its faces are nearer.
  scene.m_SkyModel = MakeModel(kBlue, {{{-50, -50, -50}, {50, 50, 50}}});  // smaller than the distance to the house
  AddStatic(kRed, {{{5000, 0, -1000}, {5100, 5000, 1000}}});
  m_Main->GetCamera()->SetPosition({1000, 0, 0});
  DrawOver([] { VisRenderLoopHelper_cl::RenderSky(); });
  // The house covers y = 0 to 5000, the left half of the picture. Its height of 1000 at a distance
  // of 4000 gives 40 pixels above the centre, so the corner at the top still shows sky.
  EXPECT_EQ(GetPixel(80, 120), VColorRef(255, 0, 0));
  EXPECT_EQ(GetPixel(240, 120), VColorRef(0, 0, 255));
  EXPECT_EQ(GetPixel(0, 0), VColorRef(0, 0, 255));
}

TEST_F(WorldEffectsTest, ParticlesFaceTheEye)
{
  m_Folder.Write("particles/part_test.xml",
                 "<effect><group rate='0' burst='1' life='10 10' speed='0 0' size='0:20 1:20' alpha='0:1 1:1' "
                 "color='0,255,0,255' order='0x200'/></effect>");
  const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile("particles/part_test.xml");
  ASSERT_TRUE(file);
  const VSmartPtr<VisParticleEffect_cl> open = file->CreateParticleEffectInstance({100, 0, 0});
  const VSmartPtr<VisParticleEffect_cl> hidden = file->CreateParticleEffectInstance({300, 100, 0});
  AddStatic(kRed, {{{200, 40, -50}, {210, 100, 50}}});
  // The effects emit their single particle in this step; with a speed of 0 it stays where it is.
  VisParticleGroupManager_cl::Update(0.1f);
  VParticleGroupList groups;
  DrawOver([&] {
    VisRenderLoopHelper_cl::CollectParticleGroups(GetCollector(), groups);
    // The groups have the order 0x200, so this call must leave them in the list for the one below.
    VisRenderLoopHelper_cl::RenderParticleGroups(groups, 0x100);
    EXPECT_EQ(groups.GetCount(), 2);
    EXPECT_EQ(groups.Get(1)->GetEffect(), open);  // the nearest comes last
    VisRenderLoopHelper_cl::RenderParticleGroups(groups, 0x200);
  });
  const Area area = FindColor({0, 255, 0});
  // Half the size of 20 at a distance of 100 gives 16 pixels to each side: 144 to 175 across, and
  // 120 - 16 = 104 at the top.
  EXPECT_NEAR(area.left, 144, 1);
  EXPECT_NEAR(area.right, 175, 1);
  EXPECT_NEAR(area.top, 104, 1);
  // The far particle appears at 160 - 160 * 100 / 300 = 106, where the wall stands in front of it.
  EXPECT_EQ(GetPixel(106, 120), VColorRef(255, 0, 0));
  open->DisposeObject();
  hidden->DisposeObject();
}

TEST_F(WorldEffectsTest, ParticlesOfOneEffectKeepTheirOrderWhereverTheyFly)
{
  m_Folder.Write("particles/part_two.xml",
                 "<effect><group rate='0' burst='1' life='10 10' speed='100 100' direction='1/0/0' spread='0'/>"
                 "<group rate='0' burst='1' life='10 10' speed='100 100' direction='-1/0/0' spread='0'/></effect>");
  const auto file = VisParticleGroupManager_cl::GlobalManager().LoadFromFile("particles/part_two.xml");
  ASSERT_TRUE(file);
  const VSmartPtr<VisParticleEffect_cl> effect = file->CreateParticleEffectInstance({500, 0, 0});
  VisParticleGroupManager_cl::Update(0.1f);
  // Group 0 flies away from the first eye but towards the second. Sorting by the distance of the
  // particles would swap the groups between the two views, so the order within the effect has to
  // win.
  for (const float eye : {0.0f, 1000.0f})
  {
    m_Main->GetCamera()->SetPosition({eye, 0, 0});
    m_Main->GetCamera()->SetOrientation({eye > 0.0f ? 180.0f : 0.0f, 0, 0});
    DrawOver([&] {
      VParticleGroupList groups;
      VisRenderLoopHelper_cl::CollectParticleGroups(GetCollector(), groups);
      ASSERT_EQ(groups.GetCount(), 2);
      EXPECT_EQ(groups.Get(0), effect->GetGroup(0)) << "seen from x = " << eye;
    });
  }
  effect->DisposeObject();
}

TEST_F(WorldEffectsTest, MarksLieOnTheirWall)
{
  AddStatic(kRed, {{{200, -200, -200}, {210, 200, 200}}});
  constexpr uint8_t kPixels[] = {0, 255, 0, 255, 0, 0, 255, 255};
  const auto picture = VTextureObject::Create("Mark", 2, 1, VTextureFormat::Color32, kPixels);
  // The rows give the direction out of the wall and the reach to each side: 40 along y and 20
  // along z. Pixels 135 and 185 lie 31 units left and right of the centre, inside the mark, while
  // row 140 lies 25 below it, on the bare wall.
  const auto mark = VWallmarkManager::GlobalManager().CreateWallmark(
      picture, 2, {200, 0, 0}, hkvMat3({-1, 0, 0}, {0, 40, 0}, {0, 0, 20}), {255, 255, 255}, 0, 0);
  ASSERT_TRUE(mark);
  DrawOver([] { VisRenderLoopHelper_cl::RenderWallMarks(); });
  EXPECT_EQ(GetPixel(135, 120), VColorRef(0, 255, 0));
  EXPECT_EQ(GetPixel(185, 120), VColorRef(0, 0, 255));
  EXPECT_EQ(GetPixel(160, 140), VColorRef(255, 0, 0));
  // The manager is global, so the mark would otherwise stay for later tests.
  mark->Remove();
}
