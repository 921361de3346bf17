/*
 * Draws small scenes through the inferred renderer and reads texels back to pin down its depth,
 * blending, hooks, occlusion queries and fog. Plain shaders written into the test data stand in
 * for materials, so the expected colours can be worked out by hand. A test places its surfaces,
 * lets DrawFrames run the passes and then reads a target.
 */
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Scene/Fog.h"
#include "Game/Rendering/InferredDepthFog.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "tests/Support/RenderingTest.h"

#include <gmock/gmock.h>

namespace
{
// Draws surfaces in plain colours instead of the game's materials.
class InferredRenderLoopsTest : public RenderingTest
{
protected:
  // The techniques share one vertex shader with an invariant gl_Position, so the depth and colour
  // passes compute exactly the same depth for a surface. The mirror shader swaps the channels of
  // the scene it reads, which tells its output from the plain background: 0.8, 0.4, 0.2 becomes
  // 0.4, 0.2, 0.8.
  InferredRenderLoopsTest()
  {
    m_Data.Write("Test/Plain.ShaderLib", R"(
@code vertex
invariant gl_Position;
void main() { gl_Position = ViewProjection * World * vec4(VertexPosition, 1); }
@code depth
layout(location = 1) out vec4 depthAndObject;
void main() { depthAndObject = vec4(gl_FragCoord.z); }
@code color
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 transmittance;
void main() { result = transmittance = Tint; }
@code mirror
out vec4 result;
void main() { result = vec4(texelFetch(Scene, ivec2(gl_FragCoord.xy), 0).gbr, 1); }
@technique "Depth"
@pass vertex=vertex pixel=depth
@technique "Color"
@pass vertex=vertex pixel=color write=0
@const Tint
@technique "Glass" passtype=2
@pass vertex=vertex pixel=color write=0 blend=surface
@const Tint
@technique "Prism" passtype=2
@pass vertex=vertex pixel=mirror write=0 blend=surface
@sampler Scene type=2
)");
  }

  static VSmartPtr<VCompiledTechnique> Create(const char* name, const char* tint)
  {
    return VisShaders_cl::CreateTechnique(name, FormatString("Tint=%s", tint).AsChar(), nullptr, 0,
                                          VisShaders_cl::LoadShaderLibrary("Test/Plain.ShaderLib"));
  }

  // Replaces the techniques of both passes, since depth and colour are drawn separately.
  VisSurface_cl& AddOpaque(const hkvAlignedBBox& box, const char* tint)
  {
    VisSurface_cl& surface = *AddStatic(box)->GetMesh()->GetSurfaces()[0];
    surface.SetTechnique(VisSurface_cl::kTechnique_Initial, Create("Depth", tint));
    surface.SetTechnique(VisSurface_cl::kTechnique_Composition, Create("Color", tint));
    return surface;
  }

  // The mesh's own techniques go first, so that the surface is drawn only by the blended one. The
  // transparency type then decides how its colour is mixed with what lies behind.
  void AddTranslucent(const hkvAlignedBBox& box, const char* technique, const char* tint, int transparency)
  {
    VisSurface_cl& surface = *AddStatic(box)->GetMesh()->GetSurfaces()[0];
    surface.ReleaseTechniques();
    surface.SetTechnique(Create(technique, tint));
    surface.m_State.transparency = transparency;
  }

  // The tolerance holds for the length of the whole difference, not for each channel.
  void ExpectColor(int x, int y, const hkvVec3& color)
  {
    const hkvVec4 seen = GetSceneColor(x, y);
    EXPECT_LT((seen.GetXyz() - color).GetLength(), 0.01f) << seen.x << " " << seen.y << " " << seen.z;
  }
};

// Registers itself on construction and hands each call to a function. The callback keeps using
// this object and the function may refer to locals of the test, so declare a listener after
// everything it captures.
class Listener : public IVisCallbackHandler_cl
{
public:
  Listener(VisCallback_cl& callback, std::function<void(IVisCallbackDataObject_cl*)> hear) : m_Hear(std::move(hear))
  {
    callback.RegisterCallback(this);
  }
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override { m_Hear(data); }

private:
  std::function<void(IVisCallbackDataObject_cl*)> m_Hear;
};

constexpr int kMultiplied = 1;  // numbers of transparency types
constexpr int kAlpha = 2;
constexpr int kAdded = 3;
}

TEST_F(InferredRenderLoopsTest, WritesTheDistanceOfTheNearestSurface)
{
  AddOpaque({{900, -100, -100}, {1000, 100, 100}}, "1,0,0");
  DrawFrames();
  // Depth is stored as a fraction of 32000, so a surface at 900 reads 0.028. Where nothing stands,
  // as in the corner, it reads 1.
  EXPECT_NEAR(ReadTexel(*GetNode().GetLinearDepth(), kMiddleX, kMiddleY).x * 32000.0f, 900.0f, 0.5f);
  EXPECT_NEAR(ReadTexel(*GetNode().GetLinearDepth(), 0, 0).x, 1.0f, 0.004f);
  ExpectColor(kMiddleX, kMiddleY, {1, 0, 0});
}

TEST_F(InferredRenderLoopsTest, KeepsFarWallsBehindTheirPictures)
{
  for (const float distance : {2000.0f, 2000.0f, 2000.0f})  // the order must not matter
    AddOpaque(MakeWall(distance), "1,0,0");
  // The front of the picture is only 3 nearer than the walls at 2000, so little depth precision is
  // left to separate them. Walls are added before and after it to cover both orders.
  AddOpaque({{1997, -300, -300}, {2000, 300, 300}}, "0,1,0");
  for (const float distance : {2000.0f, 2000.0f, 2000.0f})
    AddOpaque(MakeWall(distance), "1,0,0");
  DrawFrames();
  ExpectColor(kMiddleX, kMiddleY, {0, 1, 0});
}

TEST_F(InferredRenderLoopsTest, LeavesNothingOfTheLastPictureWithoutASky)
{
  AddOpaque(MakeWall(500), "1,0,0");
  DrawFrames();
  // Nothing stands on this side and no sky paints over the old pixels, so red would remain if the
  // target were not cleared.
  GetCamera().SetDirection({-1, 0, 0});
  DrawFrames();
  ExpectColor(kMiddleX, kMiddleY, {0, 0, 0});
}

TEST_F(InferredRenderLoopsTest, RaisesTheHooksInTheirOrder)
{
  // Marks the separate callback in the same list as the render hooks, which shows its place among
  // them.
  constexpr unsigned int kDepthIsThere = 1;
  std::vector<unsigned int> hooks;
  const Listener depth(PrepareForLightingCallback, [&](auto*) { hooks.push_back(kDepthIsThere); });
  const Listener passes(Vision::Callbacks.OnRenderHook,
                        [&](auto* data) { hooks.push_back(static_cast<VRenderHookData*>(data)->m_EntryConst); });
  DrawFrames();
  // If fewer hooks were raised, this fills the list up with zeros and the comparison fails.
  hooks.resize(16);  // the remaining hooks belong to the final stage
  EXPECT_THAT(hooks, testing::ElementsAre(kDepthIsThere, 8, 0x4000, 32, 0x80000000, 0x2, 0x80, 0x20000000, 0x100, 0x200,
                                          0x800, 0x8000, 0x10000, 0x20000, 0x40000000, 0x80000));
}

// A prism in a corner reads the scene. So all translucent surfaces use the off-screen targets.
TEST_F(InferredRenderLoopsTest, BlendsTheSameOnAndOffTheScreen)
{
  AddOpaque(MakeWall(500), "0.8,0.4,0.2");
  AddOpaque({{100, -40, -5}, {110, -30, 5}}, "0,0,1");
  AddTranslucent({{400, -200, -100}, {401, 200, 100}}, "Glass", "0,1,0,0.5", kAlpha);
  AddTranslucent({{300, -200, -100}, {301, 200, 100}}, "Glass", "0.5,0.5,1,1", kMultiplied);
  AddTranslucent({{200, -200, -50}, {201, 200, 50}}, "Glass", "2,0,0,0.5", kAdded);
  for (const bool hasPrism : {false, true})
  {
    if (hasPrism)
      AddTranslucent({{100, 80, 40}, {101, 110, 60}}, "Prism", "", kAlpha);
    DrawFrames(3);
    // From back to front, alpha turns the wall's 0.8, 0.4, 0.2 into 0.4, 0.7, 0.1; multiplying
    // gives 0.2, 0.35, 0.1; adding 2 * 0.5 red gives 1.2, 0.35, 0.1. Red above 1 must survive in
    // both ways of drawing.
    ExpectColor(kMiddleX, kMiddleY, {1.2f, 0.35f, 0.1f});
    // The opaque blue box is nearer than all the glass, so the glass must be hidden here, also
    // when it is drawn off-screen.
    ExpectColor(kMiddleX + 54, kMiddleY, {0, 0, 1});
    ExpectColor(2, 2, hasPrism ? hkvVec3(0.4f, 0.2f, 0.8f) : hkvVec3(0.8f, 0.4f, 0.2f));
  }
}

TEST_F(InferredRenderLoopsTest, SkyKeepsNoMaterialOfWhatHasCrossedIt)
{
  VisBaseEntity_cl* lamp = AddEntity({300, 0, 0}, 50, {.name = "illu_bulb"});
  // The material number lies in the fourth channel of the normals: 254 for the lamp and 255 for
  // the sky. The 254 must not remain once the lamp has moved aside.
  const auto getMaterial = [&] { return ReadTexel(*GetNode().GetGBuffer(IVRendererNode::kGBuffer_Normals), kMiddleX, kMiddleY).w * 255.0f; };
  DrawFrames(2);
  EXPECT_NEAR(getMaterial(), 254.0f, 0.1f);
  lamp->SetPosition({300, 200, 0});
  DrawFrames(2);
  EXPECT_NEAR(getMaterial(), 255.0f, 0.1f);
}

TEST_F(InferredRenderLoopsTest, SkinnedEntitiesAreDrawnAtRestAndInTheirPose)
{
  struct Figure : VisBaseEntity_cl
  {
    bool HasBonesInWorld() const override { return true; }
    // Returns false while there is no pose, although the figure claims to have bones in the world.
    // The first frames therefore show whether it is still drawn at its own position.
    bool GetSkinningMatrices(std::vector<hkvMat4>& matrices) const override
    {
      matrices = pose;
      return !pose.empty();
    }
    std::vector<hkvMat4> pose;
  };
  const VSmartPtr<Figure> figure = new Figure;
  figure->SetMesh(VDynamicMesh::LoadFromFile(MakeModel({{-20, -20, -20}, {20, 20, 20}}, {.isSkinned = true}).AsChar()));
  figure->SetPosition({300, 0, 0});
  figure->InitFunction();
  const auto isDrawnAt = [&](int x) { return ReadTexel(*GetNode().GetLinearDepth(), x, kMiddleY).x < 0.5f; };
  DrawFrames(2);
  EXPECT_TRUE(isDrawnAt(kMiddleX));

  // The matrix places the bone in the world and is not added to the position at 300. With a view
  // 90 degrees wide, 150 sideways at a distance of 300 is half the way to the border, which is a
  // quarter of the picture's width.
  figure->pose = {hkvMat4(hkvMat3(), {300, -150, 0})};
  DrawFrames(2);
  EXPECT_FALSE(isDrawnAt(kMiddleX));
  EXPECT_TRUE(isDrawnAt(kMiddleX + kWidth / 4));
  figure->DisposeObject();
}

TEST_F(InferredRenderLoopsTest, CopiesTheOpaqueSceneForWhoeverAsks)
{
  AddOpaque(MakeWall(500), "1,0,0");
  // This glass has full alpha and covers the wall, so a copy taken after the translucent surfaces
  // would no longer be pure red.
  AddTranslucent(MakeWall(300), "Glass", "0,1,0,1", kAlpha);
  AddTranslucent(MakeWall(400), "Prism", "", kAlpha);
  GetNode().SetRequiresResolvedColorBuffer(this, true);
  DrawFrames();
  EXPECT_EQ(ReadTexel(*GetNode().GetResolvedColorBuffer(), kMiddleX, kMiddleY).GetXyz(), hkvVec3(1, 0, 0));
}

TEST_F(InferredRenderLoopsTest, AnswersWhetherEntitiesAreHidden)
{
  AddOpaque({{300, 0, -300}, {310, 300, 300}}, "1,0,0");
  VisBaseEntity_cl* hidden = AddEntity({500, 150, 0}, 50);
  VisBaseEntity_cl* seen = AddEntity({500, -150, 0}, 50);
  VaelVisibilityCollector& collector = *GetNode().GetVisibilityCollector();
  // The queries are asked within the frame, at the hook for lighting, and asked again in the
  // second frame. The box covers only the side of positive y, so just one of the two entities is
  // behind it.
  const Listener asker(PrepareForLightingCallback, [&](auto*) {
    collector.RequestOcclusionQuery(hidden);
    collector.RequestOcclusionQuery(seen);
  });
  DrawFrames(2);
  EXPECT_FALSE(collector.PassedOcclusionQuery(hidden));
  EXPECT_TRUE(collector.PassedOcclusionQuery(seen));
}

// Fog

TEST_F(InferredRenderLoopsTest, FogGrowsWithTheDistanceAndSparesTheSky)
{
  AddOpaque({{1000, -2000, -2000}, {1010, 2000, 100}}, "1,0,0");
  AddOpaque({{400, -20, -200}, {410, 20, -100}}, "1,0,0");
  // Fog grows evenly from 500 to 1500. The middle of the wall is 1000 away and gets (1000 - 500) /
  // 1000 = 0.5; at the border the way is about 1412, which gives 0.912. The box at 400 lies before
  // the start and stays red, and the empty top row stays black.
  GetEnvironment().fog = {true, {0, 0, 255}, 500.0f, 1500.0f, 1.0f};
  DrawFrames();
  ExpectColor(kMiddleX, kMiddleY, {0.5f, 0, 0.5f});
  ExpectColor(0, kMiddleY, {0.088f, 0, 0.912f});
  ExpectColor(kMiddleX, kMiddleY + 60, {1, 0, 0});
  ExpectColor(kMiddleX, 0, {0, 0, 0});

  auto* fog = GetNode().FindComponent<InferredDepthFog>();
  // Now the depth along the view direction counts, which is 1000 for the whole wall, so the border
  // gets 0.5 too.
  fog->SetVariable("RadialFog", "FALSE");
  DrawFrames();
  ExpectColor(0, kMiddleY, {0.5f, 0, 0.5f});

  GetApp().RequestFieldOfView(60.0f);  // moves the objects from the border closer to the middle
  fog->SetVariable("RadialFog", "TRUE");
  DrawFrames(2);
  // At 60 degrees the border of the wall is 1000 / cos(30°), about 1155, away, hence a fog of
  // about 0.654.
  ExpectColor(0, kMiddleY, {0.346f, 0, 0.654f});

  // The component and the environment share one switch. Turning the component off must clear it,
  // and clearing it directly must also stop the fog.
  fog->SetActive(false);
  EXPECT_FALSE(GetEnvironment().fog.isActive);
  fog->SetActive(true);
  GetEnvironment().fog.isActive = false;
  DrawFrames();
  ExpectColor(kMiddleX, kMiddleY, {1, 0, 0});
}

TEST_F(InferredRenderLoopsTest, CloudsAreAsThickAsTheWayThroughThem)
{
  constexpr float kGlow = 0.3f, kThickest = 0.85f;  // values of the shader
  AddOpaque(MakeWall(500), "1,0,0");
  const VSmartPtr<VFogObject> cloud = new VFogObject;
  cloud->m_Scaling = {150, 150, 150};
  cloud->m_Parameters = "BaseColor=0,0,1,1";
  // The cloud reaches 100 to each side of its centre along the view. At 250 all 200 count; at 0
  // the camera stands in the middle of it; at 500 the wall cuts off the rear half; at 700 it lies
  // wholly behind the wall.
  const struct
  {
    float place;
    float thickWay;  // cm; way through the fog
  } cases[] = {{250, 200}, {0, 100}, {500, 100}, {700, 0}};
  for (const auto& [place, thickWay] : cases)
  {
    cloud->SetPosition({place, 0, 0});
    DrawFrames();
    // The share of the wall that is hidden approaches 0.85 but never passes it, and a way of 0
    // hides nothing. The wall keeps the rest of its red, while the cloud adds its blue in
    // proportion to what it hides.
    const float hidden = kThickest * (1 - std::exp(-cloud->m_Density * thickWay));
    ExpectColor(kMiddleX, kMiddleY, {1 - hidden, 0, kGlow * hidden});
  }
  // Back where the cloud was thickest, so that one still drawn while inactive would show clearly.
  cloud->SetPosition({250, 0, 0});
  cloud->SetActive(false);
  DrawFrames();
  ExpectColor(kMiddleX, kMiddleY, {1, 0, 0});
  cloud->DisposeObject();
}
