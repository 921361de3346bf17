/*
 * Draws small worlds and meshes with the render loop and checks which pixels they reach. Most
 * tests place colored things, call DrawWorld and compare pixels with places worked out from the 90
 * degree view. One test bypasses the world and hands a mesh to VisRenderLoopHelper_cl between
 * BeginMeshRendering and EndMeshRendering. The light test draws nothing and asks only which boxes
 * could throw a shadow into the view.
 */
#include "Engine/Render/MeshBuffer.h"
#include "tests/Support/WorldFixture.h"

namespace
{
constexpr VColorRef kRedPixel{255, 0, 0};
constexpr VColorRef kGreenPixel{0, 255, 0};
constexpr VColorRef kBluePixel{0, 0, 255};
constexpr VColorRef kBlackPixel{0, 0, 0};
}

class RenderLoopTest : public WorldFixture
{};

TEST_F(RenderLoopTest, ThingsStandWhereTheyBelong)
{
  // The box's middle is 100 to the left at distance 200, so it shows at column 160 - 160 * 100 /
  // 200 = 80.
  AddStatic(kRed, {{{200, 90, -10}, {220, 110, 10}}});  // left
  AddEntity(kGreen, {200, -100, 0});
  // Lies on the same line of sight as the green one: 150 / 300 equals 100 / 200, so both are
  // centred on column 240. Being farther away and scaled down, it has no rim that could stick out.
  VisBaseEntity_cl* hidden = AddEntity(kBlue, {300, -150, 0});  // behind the green one
  hidden->SetScaling({0.9f, 0.9f, 0.9f});
  DrawWorld();
  EXPECT_EQ(GetPixel(80, 120), kRedPixel);
  EXPECT_EQ(GetPixel(240, 120), kGreenPixel);
  EXPECT_EQ(GetPixel(160, 120), kBlackPixel);
  EXPECT_EQ(FindColor(kBluePixel).count, 0);
}

TEST_F(RenderLoopTest, EntitiesFollowTheirSwitches)
{
  VisBaseEntity_cl* entity = AddEntity(kGreen, {200, 0, 0});
  const auto isSeen = [&] {
    DrawWorld();
    return GetPixel(160, 120) == kGreenPixel;
  };
  EXPECT_TRUE(isSeen());
  // With the filter mask as it starts, bit 2 is enough. The filter 1 then shares no bit with 2,
  // but it shares one with 3.
  entity->SetVisibleBitmask(2);
  EXPECT_TRUE(isSeen());
  m_Main->SetRenderFilterMask(1);
  EXPECT_FALSE(isSeen());
  entity->SetVisibleBitmask(3);
  EXPECT_TRUE(isSeen());
  entity->SetOpacity(0);
  EXPECT_FALSE(isSeen());
  // Must be undone before the next switch is tested, or the entity would stay hidden for the wrong
  // reason. It is 200 away, between the clip distances 150 and 250.
  entity->SetOpacity(1);
  entity->SetFarClipDistance(150);
  EXPECT_FALSE(isSeen());
  entity->SetFarClipDistance(250);
  EXPECT_TRUE(isSeen());
}

// The submesh is cut into chunks. All visible ones must be drawn.
TEST_F(RenderLoopTest, LargeMeshesLoseOnlyWhatIsOutOfSight)
{
  VMeshData mesh;
  constexpr int kColumns = 100;
  for (int y = 0; y <= kColumns; ++y)
    for (int x = 0; x <= kColumns; ++x)
      mesh.vertices.push_back(
          {{static_cast<float>(x * 20 - 1000), static_cast<float>(y * 20 - 1000), -50}, {}, {}, {}});
  for (uint32_t y = 0; y < kColumns; ++y)
    for (uint32_t x = 0; x < kColumns; ++x)
    {
      // A row has one vertex more than it has squares, so the vertex above is kColumns + 1 further
      // on. The square at x = 2, y = 1 starts at 101 + 2 = 103, and its opposite corner is 103 +
      // 102 = 205.
      const uint32_t corner = y * (kColumns + 1) + x;
      for (const uint32_t index : {0u, 1u, kColumns + 2u, 0u, kColumns + 2u, kColumns + 1u})
        mesh.indices.push_back(corner + index);
    }
  VSubmeshData floor;
  floor.userData = kRed;
  floor.indexCount = static_cast<uint32_t>(mesh.indices.size());
  mesh.submeshes = {floor};
  mesh.boundingBox = {{-1000, -1000, -50}, {1000, 1000, -50}};
  const std::vector<uint8_t> file = MakeMeshFile(mesh);
  m_Folder.Write("floor.model", {reinterpret_cast<const char*>(file.data()), file.size()});
  auto* instance = new VisStaticMeshInstance_cl;
  const VSmartPtr<VisStaticMeshInstance_cl> holder = instance;
  instance->SetMesh(VStaticMesh::LoadFromFile("floor.model"));
  // Without many chunks the loop below could not show that some are left out and others kept.
  EXPECT_GT(VisMeshBuffer_cl::GetFromMesh(*instance->GetMesh())->GetChunks(0).size(), 50u);

  for (const float yaw : {0.0f, 33.0f, 180.0f, 250.0f})
  {
    m_Main->GetCamera()->SetOrientation({yaw, 0, 0});
    DrawWorld();
    // The floor's edge is 1000 away straight ahead, which gives row 120 + 160 * 50 / 1000 = 128.
    // Towards a corner it is farther away and the edge rises a little, hence the tolerance.
    EXPECT_NEAR(FindColor(kRedPixel).top, 129, 4) << yaw;
    // Row 140 shows the floor 400 ahead and up to 400 to each side. That is well inside its 1000
    // units at every yaw, so a black pixel means that a visible chunk was dropped.
    for (int y = 140; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        ASSERT_EQ(GetPixel(x, y), kRedPixel) << yaw << ": a hole at " << x << "/" << y;
  }
  instance->DisposeObject();
}

TEST_F(RenderLoopTest, MeshesAreDrawnWithWhatTheirBracketSays)
{
  // The shader uses World alone, without a camera, so positions are given directly in clip space.
  // Culling and the depth test are off, and the nearest filter keeps the two texels pure.
  m_Folder.Write("Bracket.ShaderLib", R"(
@code vertex
out vec2 texCoord;
void main() { texCoord = VertexTexCoord; gl_Position = World * vec4(VertexPosition, 1); }
@code pixel
in vec2 texCoord;
out vec4 result;
void main() { result = texture(Picture, texCoord); }
@technique "Bracket"
@pass vertex=vertex pixel=pixel cull=none depth=always
@sampler Picture filter=nearest
)");
  const auto technique = VisShaders_cl::CreateTechnique("Bracket", nullptr, nullptr, 0,
                                                        VisShaders_cl::LoadShaderLibrary("Bracket.ShaderLib"));
  ASSERT_TRUE(technique);
  constexpr uint8_t kPixels[] = {255, 0, 0, 255, 0, 255, 0, 255};
  const auto picture = VTextureObject::Create("Picture", 2, 1, VTextureFormat::Color32, kPixels);
  constexpr VSimpleVertex kQuad[] = {
      {{-1, 1, 0}, {0, 0}}, {{1, 1, 0}, {1, 0}}, {{1, -1, 0}, {1, 1}}, {{-1, -1, 0}, {0, 1}}};
  constexpr uint32_t kIndices[] = {0, 1, 2, 0, 2, 3};
  const auto quad = VisMeshBuffer_cl::Create(kQuad, kIndices);
  DrawFrame([&] {
    VisRenderLoopHelper_cl::BeginMeshRendering();
    VisRenderLoopHelper_cl::AddMeshStreams(quad, quad->GetStreamMask());
    VisRenderLoopHelper_cl::BindMeshTexture(0, picture);
    // Halves the quad, so it covers columns 80 to 239 and rows 60 to 179. The last pixel checked,
    // (40, 220), would be drawn without this.
    VisRenderLoopHelper_cl::SetMeshTransformation(hkvMat4(hkvMat3({0.5f, 0, 0}, {0, 0.5f, 0}, {0, 0, 1}), {}));
    // Draws one triangle, starting at the second, which has the indices 0, 2, 3. The pixel (230,
    // 70) belongs to the first and stays black.
    VisRenderLoopHelper_cl::RenderMesh(*technique->GetPass(0), 1, 1);  // the lower left half
    VisRenderLoopHelper_cl::EndMeshRendering();
  });
  EXPECT_EQ(GetPixel(90, 170), kRedPixel);
  EXPECT_EQ(GetPixel(190, 170), kGreenPixel);
  EXPECT_EQ(GetPixel(230, 70), kBlackPixel);
  EXPECT_EQ(GetPixel(40, 220), kBlackPixel);
}

TEST_F(RenderLoopTest, ShadowsThatCanNotReachTheViewAreLeftOut)
{
  VisFrustum_cl view;
  view.Set({0, 0, 0}, hkvMat3(), 90, 90, 1, 1000);
  const hkvVec3 lamp(500, 2000, 0);  // on the left
  // Keeps its result for the comparisons that follow, so it must run before canReach.
  VisRenderLoopHelper_cl::ComputeLightFrustumDistances(lamp, view);
  const auto canReach = [](const hkvVec3& place) {
    return VisRenderLoopHelper_cl::CompareLightFrustumDistances({place - hkvVec3(5, 5, 5), place + hkvVec3(5, 5, 5)});
  };
  EXPECT_TRUE(canReach({500, 0, 0}));
  // At x = 500 the view ends at y = 500, so this box and the next are both outside. Only the side
  // on which the lamp stands makes the difference.
  EXPECT_TRUE(canReach({500, 1000, 0}));    // between lamp and view
  EXPECT_FALSE(canReach({500, -1000, 0}));  // its shadow falls away from the view
}
