#include "Engine/Render/Shader.h"
#include "Game/Rendering/RenderCallbacks.h"
#include "tests/Game/Rendering/RenderingTest.h"

namespace
{
// Surfaces in plain colours, whatever the game's materials would make of them.
class InferredRenderLoopsTest : public RenderingTest
{
protected:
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
    return VisShaders_cl::CreateTechnique(name, VFormat("Tint=%s", tint).AsChar(), nullptr, 0,
                                          VisShaders_cl::LoadShaderLibrary("Test/Plain.ShaderLib"));
  }

  VisSurface_cl& AddOpaque(const hkvAlignedBBox& box, const char* tint)
  {
    VisSurface_cl& surface = *AddStatic(box)->GetMesh()->GetSurfaces()[0];
    surface.SetTechnique(VisSurface_cl::kTechnique_Initial, Create("Depth", tint));
    surface.SetTechnique(VisSurface_cl::kTechnique_Composition, Create("Color", tint));
    return surface;
  }

  void AddTranslucent(const hkvAlignedBBox& box, const char* technique, const char* tint, int transparency)
  {
    VisSurface_cl& surface = *AddStatic(box)->GetMesh()->GetSurfaces()[0];
    surface.ReleaseTechniques();
    surface.SetTechnique(Create(technique, tint));
    surface.m_State.transparency = transparency;
  }

  void ExpectColor(int x, int y, const hkvVec3& color)
  {
    const hkvVec4 seen = GetSceneColor(x, y);
    EXPECT_LT((seen.GetXyz() - color).GetLength(), 0.01f) << seen.x << " " << seen.y << " " << seen.z;
  }
};
}

TEST_F(InferredRenderLoopsTest, WritesTheDistanceOfTheNearestSurface)
{
  AddOpaque({{900, -100, -100}, {1000, 100, 100}}, "1,0,0");
  DrawFrames();
  EXPECT_NEAR(ReadTexel(*GetNode().GetLinearDepth(), kMiddleX, kMiddleY).x * 32000.0f, 900.0f, 0.5f);
  EXPECT_NEAR(ReadTexel(*GetNode().GetLinearDepth(), 0, 0).x, 1.0f, 0.004f);
  ExpectColor(kMiddleX, kMiddleY, {1, 0, 0});
}
