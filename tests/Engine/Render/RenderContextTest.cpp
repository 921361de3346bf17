/*
 * Checks the render context from its camera arithmetic to its targets, and the error reports of
 * the shaders it draws with. The arithmetic tests set a camera or field of view on the main
 * context and compare plain numbers, without drawing a frame. The target tests activate contexts
 * of their own and look at which one is current afterwards. Tests that provoke errors search the
 * collected texts with HasReported and then take the driver's messages so far as expected.
 */
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/ShaderProgram.h"
#include "Engine/Render/Textures/Texture.h"
#include "tests/Support/VideoFixture.h"

namespace
{
class RenderContextTest : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    m_Main = VisRenderContext_cl::GetMainContext();
  }

  // Looks for the part in every collected error, so other reports before or after it do no harm.
  bool HasReported(std::string_view part) const
  {
    return std::ranges::any_of(m_Errors.GetTexts(), [part](const VString& text) { return text.Contains(part); });
  }

  VisRenderContext_cl* m_Main = nullptr;
};
}

TEST_F(RenderContextTest, ProjectsPointsToPixels)
{
  m_Main->GetCamera()->SetPosition({100, 0, 50});
  m_Main->SetFOV(90);
  constexpr float kTop = 120 - 160;  // 45 degrees up with square pixels
  const struct
  {
    // With 90 degrees across 320 pixels, one unit sideways at distance d moves a point by 160 / d
    // pixels. So 400 to the right at distance 200 gives 160 + 320 = 480: points beyond the
    // screen's edge still count as in front. For the point behind the camera the results must stay
    // at zero, where they start.
    hkvVec3 point;
    bool isInFront;
    float x, y, distance;
  } cases[] = {
      {{300, 0, 50}, true, 160, 120, 200},    {{300, 200, 50}, true, 0, 120, 200},  // left
      {{300, -400, 50}, true, 480, 120, 200}, {{300, 0, 250}, true, 160, kTop, 200}, {{0, 0, 50}, false, 0, 0, 0},
  };
  for (const auto& test : cases)
  {
    float x = 0;
    float y = 0;
    float distance = 0;
    EXPECT_EQ(m_Main->Project(test.point, x, y, &distance), test.isInFront);
    EXPECT_NEAR(x, test.x, 0.01f);
    EXPECT_NEAR(y, test.y, 0.01f);
    EXPECT_NEAR(distance, test.distance, 0.01f);
  }
}

TEST_F(RenderContextTest, TheMissingFieldOfViewFollowsFromTheOther)
{
  const struct
  {
    // A zero asks for the angle to be derived from the picture's 320 by 240 pixels: 2 *
    // atan(tan(45) * 240 / 320) = 73.74 degrees. If both angles are given they are kept, even if
    // they do not fit the pixels, as with 145 and 127.
    float horizontal, vertical, shownHorizontal, shownVertical;
  } cases[] = {{90, 0, 90, 73.74f}, {0, 73.74f, 90, 73.74f}, {145, 127, 145, 127}};
  for (const auto& test : cases)
  {
    m_Main->SetFOV(test.horizontal, test.vertical);
    float horizontal = 0;
    float vertical = 0;
    m_Main->GetFOV(horizontal, vertical);
    EXPECT_NEAR(horizontal, test.shownHorizontal, 0.01f);
    EXPECT_NEAR(vertical, test.shownVertical, 0.01f);
  }
}

TEST_F(RenderContextTest, AZoomAsksForMoreDetailAlsoInShadows)
{
  const hkvVec3 point = m_Main->GetCamera()->GetPosition() + hkvVec3(1000, 0, 0);
  const VSmartPtr<VisRenderContext_cl> shadow = new VisRenderContext_cl;
  // The shadow context gets no field of view of its own. It must follow the zoom of the context it
  // refers to.
  shadow->SetReferenceContext(m_Main);
  m_Main->SetFOV(90);
  const float usual = m_Main->GetSquaredDetailDistance(point);
  m_Main->SetFOV(120);
  // A view wider than the usual one must not lower the detail.
  EXPECT_FLOAT_EQ(m_Main->GetSquaredDetailDistance(point), usual);
  m_Main->SetFOV(26);
  // The tangent of half the angle falls from 1 to tan(13) = 0.23, and its square to 0.053, which
  // is below the bound of 0.1.
  EXPECT_LT(m_Main->GetSquaredDetailDistance(point), usual * 0.1f);
  EXPECT_FLOAT_EQ(shadow->GetSquaredDetailDistance(point), m_Main->GetSquaredDetailDistance(point));
}

TEST_F(RenderContextTest, CameraMatricesHaveTheirAxes)
{
  const VSmartPtr<VisContextCamera_cl> camera = new VisContextCamera_cl;
  camera->SetPosition({10, 20, 30});
  camera->SetRotationMatrix(hkvEulerUtil::ConvertEulerToMat3_Deg(90, 0, 0));  // looks along y, its left is -x
  // Seen from the camera the point is 1 to the right, 5 ahead and 2 up. The first matrix has the
  // axes right, up and backward, which gives (1, 2, -5). The second has right, down and forward,
  // which gives (1, -2, 5).
  const hkvVec3 point = hkvVec3(10, 20, 30) + hkvVec3(1, 5, 2);
  EXPECT_TRUE((camera->GetWorldMatrix().TransformPoint(point) - hkvVec3(1, 2, -5)).IsZero(1e-4f));
  EXPECT_TRUE((camera->GetWorldToCameraTransformation().TransformPoint(point) - hkvVec3(1, -2, 5)).IsZero(1e-4f));
}

TEST_F(RenderContextTest, DrawsIntoTexturesOfEveryFormat)
{
  // One depth texture serves all the contexts, as each color target has the same 8 by 4 pixels.
  const VSmartPtr<VTextureObject> depth = VTextureObject::Create("Depth", 8, 4, VTextureFormat::DepthStencil);
  for (VTextureFormat format :
       {VTextureFormat::Color32, VTextureFormat::Float4, VTextureFormat::Float1, VTextureFormat::Linear32,
        VTextureFormat::Normalized16x4, VTextureFormat::Float2, VTextureFormat::Half4})
  {
    const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
    context->SetRenderTarget(0, VTextureObject::Create("Target", 8, 4, format));
    context->SetDepthStencilTarget(depth);
    EXPECT_TRUE(context->Activate()) << static_cast<int>(format);
    EXPECT_EQ(VisRenderContext_cl::GetCurrentContext(), context);
  }
}

TEST_F(RenderContextTest, RefusesTargetsThatDoNotFit)
{
  EXPECT_EQ(VTextureObject::Create("Nothing", 0, 4, VTextureFormat::Color32), nullptr);
  const VSmartPtr<VisRenderContext_cl> context = new VisRenderContext_cl;
  context->SetName("Odd");
  // A depth texture can not take colors. Activate must refuse it, name the context in its report
  // and leave the previous context current.
  context->SetRenderTarget(0, VTextureObject::Create("Depth", 8, 4, VTextureFormat::DepthStencil));
  EXPECT_FALSE(context->Activate());
  EXPECT_TRUE(HasReported("\"Odd\""));
  EXPECT_EQ(VisRenderContext_cl::GetCurrentContext(), m_Main);
  m_ExpectedDriverMessages = VVideoDevice::GetDebugMessageCount();
}

TEST_F(RenderContextTest, ShaderErrorsNameFileAndLine)
{
  constexpr VShaderText vertexTexts[] = {{"void main() { gl_Position = vec4(0); }", "Good.glsl"}};
  constexpr VShaderText pixelTexts[] = {{"float Half() { return 0.5; }\n", "Common.glsl"},
                                        {"out vec4 result;\nvoid main() { result = Third(); }", "Broken.glsl", 40}};
  EXPECT_EQ(VShaderProgram::Create("Test", vertexTexts, pixelTexts), nullptr);
  EXPECT_TRUE(HasReported("Broken.glsl:41:"));
  m_ExpectedDriverMessages = VVideoDevice::GetDebugMessageCount();
}

TEST(ShaderReportTest, EveryDriversFormIsUnderstood)
{
  constexpr VShaderText texts[] = {{"a\nb\nc", "a.glsl"}, {"d\ne", "b.glsl", 10}};
  const struct
  {
    const char* report;
    const char* named;
  } cases[] = {{"0:3(5): error: x", "a.glsl:3: (5): error: x\n"},
               {"0(4) : error C1: x\n", "b.glsl:10: error C1: x\n"},
               {"ERROR: 0:5: x\nERROR: 2 errors", "b.glsl:11: x\nERROR: 2 errors\n"},
               {"0:6: x", "0:6: x\n"}};
  for (const auto& test : cases)
    EXPECT_STREQ(NameShaderFiles(test.report, texts).AsChar(), test.named);
}
