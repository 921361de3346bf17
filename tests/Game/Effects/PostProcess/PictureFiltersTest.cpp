/*
 * Runs single passes of the tone mapping library on a picture of 16 x 16 pixels and checks the
 * result, by reading texels for the smoothing and by counting drawn pixels for the brightness
 * check.
 */
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Visibility/Visibility.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"
#include "tests/Support/RenderingTest.h"

namespace
{
// A picture with a slightly slanting edge, white above and black below.
class PictureFiltersTest : public RenderingTest
{
protected:
  static constexpr int kSize = 16;

  PictureFiltersTest()
  {
    std::vector<uint32_t> pixels;
    // The white part is 6 rows high in the first four columns and one row higher in every next
    // four, up to 9. That makes 4 * (6 + 7 + 8 + 9) = 120 white and 136 black pixels, the counts
    // expected below.
    for (int i = 0; i < kSize * kSize; ++i)
      pixels.push_back(i / kSize < 6 + i % kSize / 4 ? ~0u : 0u);
    m_Source->GetDeviceTexture()->WriteLevel(0, pixels.data());
    m_Context->SetRenderTarget(0, MakePicture());
    m_Context->Activate();
  }

  static VSmartPtr<VTextureObject> MakePicture()
  {
    return VTextureObject::Create("Picture", kSize, kSize, VTextureFormat::Linear32);
  }

  VCompiledShaderPass& MakePass(const char* name, const char* parameters = nullptr)
  {
    VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("ShaderLibs/ToneMapping.ShaderLib");
    // The member keeps the technique alive, so the returned pass stays valid until the next
    // MakePass.
    m_Technique = VisShaders_cl::CreateTechnique(name, parameters, nullptr, 0, library);
    return *m_Technique->GetPass(0);
  }

  void Draw(VCompiledShaderPass& pass)
  {
    DeferrishlyRendererNode::RenderVertices(VRendererNodeHelper::GetFullScreenQuad(), pass, m_Source);
  }

  const VSmartPtr<VTextureObject> m_Source = MakePicture();
  const VSmartPtr<VisRenderContext_cl> m_Context = new VisRenderContext_cl;
  VSmartPtr<VCompiledTechnique> m_Technique;
};
}

TEST_F(PictureFiltersTest, SmoothingTurnsAStairIntoASlope)
{
  // 0.0625 is 1 / 16, the size of one pixel of the picture.
  Draw(MakePass("FXAA", "fxaaQualityRcpFrame=0.0625,0.0625"));
  const auto get = [&](int x, int y) { return ReadTexel(*m_Context->GetRenderTarget(0), x, y).x; };
  EXPECT_EQ(get(8, 4), 1.0f);
  EXPECT_EQ(get(8, 11), 0.0f);
  EXPECT_GT(get(7, 7), 0.1f);  // this pixel was black before
  EXPECT_LT(get(8, 7), 0.9f);  // this pixel was white before
}

TEST_F(PictureFiltersTest, TheBrightnessCheckLeavesThePixelsOfItsRange)
{
  auto& pass = dynamic_cast<HistogramOcclusionCheckShaderPass&>(MakePass("Histogram_OcclusionCheck"));
  for (const auto& [from, to, expected] : {std::tuple(0.0f, 0.5f, 136), {0.5f, 1024.0f, 120}, {0.2f, 0.8f, 0}})
  {
    SetPassParameter2F(pass, from, to);
    VOcclusionQuery query;
    query.Begin();
    Draw(pass);
    query.End();
    // If no result arrives, -1 can't pass for the expected 0.
    int count = -1;
    query.TakeResult(count, true);
    EXPECT_EQ(count, expected) << from;
  }
}
