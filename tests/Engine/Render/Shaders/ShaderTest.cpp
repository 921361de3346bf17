/*
 * Checks shader libraries from text to pixel: small libraries are written to a temporary folder,
 * loaded, turned into techniques and drawn over the whole target, so that one pixel shows what the
 * shader computed. Load puts a shared vertex program before the text of a test, Make wraps a
 * single pixel expression into a technique, and Draw applies its first pass and reads the centre.
 * The tests then change constants, textures, tags or states and compare colours, or read the
 * collected errors. Default filter, depth bias and the values of VShaderGlobals are set through
 * static calls, so they carry over from one draw to the next.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

namespace
{
constexpr VColorRef kRed{255, 0, 0};
constexpr VColorRef kGreen{0, 255, 0};
constexpr VColorRef kBlue{0, 0, 255};
constexpr VColorRef kBlack{0, 0, 0};

constexpr const char* kVertexCode = R"(
@code vertex
void main() { gl_Position = World * vec4(VertexPosition, 1); }
)";

// A subclass of passes, like those of the game.
class CountingPass : public VCompiledShaderPass
{
  V_DECLARE_CLASS

public:
  // Both registers look up their constant by name. The library of the test declares Tint but not
  // Missing, which gives one of each kind.
  void PostCompileFunction() override
  {
    m_Tint.Init(*this, "Tint");
    m_Missing.Init(*this, "Missing");
  }

  VConstantBufferRegister m_Tint;
  VConstantBufferRegister m_Missing;
};
// The library picks this class with "class=CountingPass" on its pass line.
V_DEFINE_CLASS(CountingPass, VCompiledShaderPass, Vision::EngineModule);
}

class ShaderTest : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    ASSERT_TRUE(Vision::File.AddDataDirectory(m_Folder.GetPath(), true));
    glGenVertexArrays(1, &m_VertexArray);
    glGenBuffers(1, &m_Buffer);
    glBindVertexArray(m_VertexArray);
    glBindBuffer(GL_ARRAY_BUFFER, m_Buffer);
    // The corners (-1, 1), (3, 1) and (-1, -3) enclose the square from -1 to 1, so one triangle
    // reaches every pixel. The tests of depth and culling depend on the common depth of 0 and on
    // the winding.
    constexpr float kWholeTarget[] = {-1, 1, 0, 3, 1, 0, -1, -3, 0};  // clockwise
    glBufferData(GL_ARRAY_BUFFER, sizeof kWholeTarget, kWholeTarget, GL_STATIC_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(0);
  }

  VShaderEffectLib* Load(const std::string& text)
  {
    const std::string name = "test" + std::to_string(m_LibraryCount++) + ".ShaderLib";
    m_Folder.Write(name, kVertexCode + text);
    return VisShaders_cl::LoadShaderLibrary(name.c_str());
  }

  // Makes a technique with one pass, whose pixels are the result of the expression.
  VSmartPtr<VCompiledTechnique> Make(const std::string& expression, const std::string& inputs = "",
                                     const char* tags = "", const std::string& states = "")
  {
    // The inputs follow the pass line, so their constants and samplers belong to this pass, while
    // states stand on the line itself.
    VShaderEffectLib* library =
        Load("@code pixel\nout vec4 result;\nvoid main() { result = " + expression +
             "; }\n@technique \"Test\"\n@pass vertex=vertex pixel=pixel " + states + "\n" + inputs);
    const VTechniqueConfig config(tags);
    return VisShaders_cl::CreateTechnique("Test", nullptr, &config, 0, library);
  }

  void DrawTriangle(VCompiledShaderPass& pass)
  {
    // A failed assertion ends only this function, not the test that called it.
    ASSERT_TRUE(pass.Apply());
    glBindVertexArray(m_VertexArray);
    glDrawArrays(GL_TRIANGLES, 0, 3);
  }

  VColorRef Draw(VCompiledTechnique* technique)
  {
    // A missing technique gives a colour that no test expects, so the comparison fails without a
    // null pointer being read.
    if (!technique)
      return {1, 2, 3};
    DrawFrame([&] { DrawTriangle(*technique->GetPass(0)); });
    return GetPixel(kWidth / 2, kHeight / 2);
  }

  TempFolder m_Folder;
  static inline int m_LibraryCount = 0;  // makes names unique, because libraries stay loaded
  unsigned int m_VertexArray = 0;
  unsigned int m_Buffer = 0;
};

TEST_F(ShaderTest, SetsConstantsByNameAndRegister)
{
  // Registers follow the order of declaration: Unused takes 0, Colors 1 to 3 and Tint 4. The eight
  // numbers fill two elements of Colors, so Colors[1] is (0, 1, 0, 0). Tint and One start at zero,
  // which leaves green.
  const VSmartPtr<VCompiledTechnique> technique = Make(
      "Colors[1] + Tint + One[0]", "@const Unused=9\n@const Colors[3]=1,0,0,0,0,1,0,0\n@const Tint\n@const One[N]");
  IVConstantBuffer& constants = technique->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel);
  EXPECT_EQ(constants.GetTable().FindByName("Unused"), 0);
  EXPECT_EQ(constants.GetTable().FindByName("Colors"), 1);
  EXPECT_EQ(constants.GetTable().FindByName("Tint"), 4);
  EXPECT_EQ(constants.GetTable().FindByName("Nothing"), -1);
  EXPECT_EQ(Draw(technique), kGreen);

  constexpr float kPureBlue[] = {0, 0, 1, 0};
  // Register 2 is Colors[1], because the array starts at 1.
  constants.SetRegisters(2, kPureBlue, 1);
  EXPECT_EQ(Draw(technique), kBlue);
  // Added to the blue of Colors[1], the first four numbers give (1, 0, 0). Tint has a single
  // register, so the fives must be dropped; in One[0] they would turn the sum white.
  constexpr float kPureRed[] = {1, 0, -1, 0, 5, 5, 5, 5};
  EXPECT_TRUE(constants.SetSingleParameterF("Tint", kPureRed, 2));
  EXPECT_EQ(Draw(technique), kRed);
  EXPECT_FALSE(constants.SetSingleParameterF("Nothing", kPureRed));
  constants.SetRegisters(-1, kPureRed, 1);
  constants.SetRegisters(5, kPureRed, 1);
  EXPECT_EQ(Draw(technique), kRed);
}

TEST_F(ShaderTest, KeepsSurplusNumbersOutOfTheNextConstant)
{
  // Tint holds four numbers and gets seven. If they were written on, the last three would make
  // Next (1, 0, 0) and the picture red.
  const VSmartPtr<VCompiledTechnique> technique = Make("Next", "@const Tint\n@const Next=0,1,0");
  EXPECT_TRUE(technique->GetPass(0)->UpdateShaderParam("Tint", "1,0,0,1,1,0,0"));
  EXPECT_EQ(Draw(technique), kGreen);
}

TEST_F(ShaderTest, GivesEveryTechniqueItsOwnConstants)
{
  VShaderEffectLib* library = Load(
      "@code pixel\nout vec4 result; void main() { result = Tint; }\n"
      "@technique \"Own\"\n@pass vertex=vertex pixel=pixel class=CountingPass\n@const Tint=0,1,0");
  const auto create = [&](const char* parameters) {
    return VisShaders_cl::CreateTechnique("Own", parameters, nullptr, 0, library);
  };
  // Parameters replace the defaults of the library for this technique alone. Names without a
  // constant must not stop its creation.
  const VSmartPtr<VCompiledTechnique> first = create("Tint=1,0,0;Nobody=5;Name=word");
  const VSmartPtr<VCompiledTechnique> second = create(nullptr);
  CountingPass* pass = VCast<CountingPass>(second->GetPass(0));
  ASSERT_TRUE(pass);
  EXPECT_TRUE(pass->m_Tint.IsPresent());
  EXPECT_FALSE(pass->m_Missing.IsPresent());
  // Setting a constant that the shader lacks must do nothing.
  pass->m_Missing.Set(1);
  EXPECT_EQ(Draw(first), kRed);
  EXPECT_EQ(Draw(second), kGreen);
  EXPECT_FALSE(first->GetPass(0)->IsEqual(*pass));
  // The clone is taken while Tint is still green, so the change to blue must reach neither it nor
  // the first technique.
  const VSmartPtr<VCompiledTechnique> copy = second->Clone();
  EXPECT_TRUE(copy->GetPass(0)->IsEqual(*pass));
  pass->m_Tint.Set(0, 0, 1);
  EXPECT_EQ(Draw(first), kRed);
  EXPECT_EQ(Draw(second), kBlue);
  EXPECT_EQ(Draw(copy), kGreen);
}

TEST_F(ShaderTest, ChoosesByTags)
{
  // COUNT must come from a tag, both for the program and for the size of Array; COUNT=3 gives a
  // blue of 3 / 3 = 1. RED replaces the result and also brings in the sampler, and SHADOW selects
  // the second technique of the effect.
  constexpr const char* kText = R"(
@code pixel
out vec4 result;
void main()
{
  result = vec4(0, 0, float(COUNT) / 3.0, 0);
#ifdef RED
  result = vec4(1, 0, 0, 0);
#endif
}
@code other
out vec4 result;
void main() { result = texture(Picture, vec2(0.5)) + vec4(0, 1, 0, 0); }
@effect "Tagged" passtype=2
@pass vertex=vertex pixel=pixel
@const Array[COUNT]
@sampler Picture if=RED
@effect "Tagged" tags=SHADOW
@pass name=ShadowFill vertex=vertex pixel=other
@sampler Picture)";
  VShaderEffectLib* library = Load(kText);
  const VSmartPtr<VCompiledEffect> effect = VisShaders_cl::CreateEffect("Tagged", "", 0, library);
  ASSERT_TRUE(effect);
  EXPECT_EQ(effect->GetDefaultTechnique()->GetPassType(), 2);
  const auto find = [&](const char* tags, const char* globalTags = "") {
    const VTechniqueConfig config(tags);
    const VTechniqueConfig globalConfig(globalTags);
    return effect->FindCompatibleTechnique(&config, &globalConfig);
  };
  const VSmartPtr<VCompiledTechnique> blue = find("COUNT=3;NOBODY_ASKS");
  EXPECT_EQ(Draw(blue), kBlue);
  EXPECT_EQ(blue->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).GetTable().registerCount, 3);
  EXPECT_EQ(blue->GetPass(0)->GetSamplerCount(VShaderStage::Pixel), 0);
  // COUNT comes from the global tags here, so both sets of tags have to be joined.
  const VSmartPtr<VCompiledTechnique> red = find("RED", "COUNT=1");
  EXPECT_EQ(Draw(red), kRed);
  EXPECT_EQ(red->GetPass(0)->GetSamplerIndexByName(VShaderStage::Pixel, "Picture"), 0);
  // Nothing is bound to Picture, which must read as zero in red and blue for the added green to
  // stand alone.
  const VSmartPtr<VCompiledTechnique> shadow = find("SHADOW;RED");
  EXPECT_EQ(Draw(shadow), kGreen);
  EXPECT_EQ(shadow->GetPass(0)->GetName(), "ShadowFill");
  EXPECT_TRUE(m_Errors.GetTexts().empty());
  EXPECT_EQ(find(""), nullptr) << "COUNT is missing";
}

TEST_F(ShaderTest, NamesFileAndLineOfMistakes)
{
  constexpr const char* kText = R"(@code pixel
out vec4 result;
void main()
{
  result = nonsense;
}
@technique "Broken"
@pass vertex=vertex pixel=pixel shine=1
@pass vertex=none pixel=pixel
what is this
@unknown)";
  // The include takes the first line, so the text moves down by one: "result = nonsense;" is its
  // fifth line and the sixth of the file. Lines of the included file don't count.
  m_Folder.Write("Broken.ShaderLib", std::string("@include \"Other.ShaderLib\"\n") + kText);
  m_Folder.Write("Other.ShaderLib", kVertexCode);
  // Neither the leading slash nor the case matters for finding the file, and messages keep the
  // name of the first call.
  VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary("/broken.shaderlib");
  ASSERT_TRUE(library);
  EXPECT_EQ(VisShaders_cl::LoadShaderLibrary("Broken.ShaderLib"), library);
  for (int i = 0; i < 2; ++i)
    EXPECT_EQ(VisShaders_cl::CreateTechnique("Broken", nullptr, nullptr, 0, library), nullptr);
  // This refers to the live list, so the count at the end sees what is added after Forget.
  const std::vector<VString>& texts = m_Errors.GetTexts();
  ASSERT_EQ(texts.size(), 4u) << "the program is tried once";
  EXPECT_EQ(texts[0], "/broken.shaderlib:9: \"shine=1\" has no meaning here");
  EXPECT_EQ(texts[1], "/broken.shaderlib:11: this line belongs to no \"@code\"");
  EXPECT_EQ(texts[2], "/broken.shaderlib:12: \"@unknown\" is unknown");
  EXPECT_TRUE(texts[3].Contains("/broken.shaderlib:6: ")) << texts[3].AsChar();

  m_Errors.Forget();
  for (int i = 0; i < 2; ++i)
  {
    EXPECT_EQ(VisShaders_cl::LoadShaderLibrary("None.ShaderLib"), nullptr);
    EXPECT_EQ(VisShaders_cl::CreateTechnique("None", nullptr, nullptr, 0, library), nullptr);
  }
  EXPECT_EQ(texts.size(), 2u) << "one for each missing thing";
}

TEST_F(ShaderTest, ReadsTexturesOfEveryType)
{
  constexpr const char* kInputs =
      "@sampler Flat filter=nearest srgb=1\n@sampler Volume texture=3d filter=linear address=clamp\n"
      "@sampler Cube texture=cube";
  const VSmartPtr<VCompiledTechnique> technique = Make(
      "vec4(texture(Flat, vec2(0.5)).r, texture(Volume, vec3(0.5)).g, texture(Cube, vec3(0, 0, -1)).b, 1)", kInputs);
  VCompiledShaderPass& pass = *technique->GetPass(0);
  EXPECT_EQ(Draw(technique), kBlack) << "nothing bound";

  // The volume is two slices deep and its level is written in one go, so it needs both pixels.
  constexpr uint8_t kGrey[] = {188, 188, 188, 255, 188, 188, 188, 255};
  const VSmartPtr<VTextureObject> flat = VTextureObject::Create("Flat", 1, 1, VTextureFormat::Color32, kGrey);
  const VSmartPtr<VTextureObject> volume =
      VTextureObject::Create("Volume", {1, 1, VTextureFormat::Color32, 1, VTextureType::Volume, 2});
  volume->GetDeviceTexture()->WriteLevel(0, kGrey);
  const VSmartPtr<VTextureObject> cube =
      VTextureObject::Create("Cube", {1, 1, VTextureFormat::Color32, 1, VTextureType::Cube});
  for (int face = 0; face < 6; ++face)
    cube->GetDeviceTexture()->WriteLevel(0, face == 5 ? kGrey : kGrey + 3, face);
  pass.SetTexture("Flat", flat);
  pass.SetTexture("Volume", volume);
  pass.SetTexture("Cube", cube);
  pass.SetTexture("Nothing", cube);
  // Flat has srgb=1, so 188 is decoded: 188 / 255 = 0.737 is about 0.503 as linear light, or 128
  // of 255. The other samplers hand on 188 unchanged.
  const VColorRef color = Draw(technique);
  EXPECT_NEAR(color.r, 128, 2) << "as linear light";
  EXPECT_EQ(color.g, 188);
  EXPECT_EQ(color.b, 188);

  pass.SetTexture("Flat", volume);
  EXPECT_EQ(Draw(technique).r, 0) << "a texture of another type is none";
}

// On a software driver, anisotropic filtering of a shadow map can take minutes a frame.
TEST_F(ShaderTest, ASoftwareDriverUsesAnisotropyOnlyWithMipLevels)
{
  const VSmartPtr<VCompiledTechnique> technique = Make("texture(Picture, gl_FragCoord.xy)", "@sampler Picture");
  const auto getAnisotropy = [&](int levels) {
    technique->GetPass(0)->SetTexture("Picture",
                                      VTextureObject::Create("Picture", {4, 4, VTextureFormat::Color32, levels}));
    GLint sampler = 0, anisotropy = 0;
    DrawFrame([&] {
      DrawTriangle(*technique->GetPass(0));
      // The binding is read inside the frame, right after the draw that made it.
      glGetIntegeri_v(GL_SAMPLER_BINDING, 0, &sampler);
    });
    glGetSamplerParameteriv(static_cast<GLuint>(sampler), GL_TEXTURE_MAX_ANISOTROPY_EXT, &anisotropy);
    return anisotropy;
  };
  VisRenderStates_cl::SetDefaultFilter(VTextureFilter::Anisotropic, 8);
  EXPECT_EQ(getAnisotropy(3), 8);
  EXPECT_EQ(getAnisotropy(1), VGraphics::IsSoftware() ? 1 : 8);
  VisRenderStates_cl::SetDefaultFilter(VTextureFilter::Default, 1);
}

TEST_F(ShaderTest, ReadsTheTargetThatItDrawsInto)
{
  const VSmartPtr<VCompiledTechnique> fill = Make("vec4(0.2, 0.4, 0.6, 1)");
  // Each draw moves the channels round: (0.2, 0.4, 0.6) becomes (0.4, 0.6, 0.2), then (0.6, 0.2,
  // 0.4), which is (153, 51, 102). If the second turn read the target as it was before the first,
  // the result would be (102, 153, 51).
  const VSmartPtr<VCompiledTechnique> turn =
      Make("texture(Scene, gl_FragCoord.xy * ContextSize.zw).gbra", "@sampler Scene filter=nearest");
  VShaderGlobals::SetView(*VisRenderContext_cl::GetMainContext());
  turn->GetPass(0)->SetTexture("Scene", VisRenderContext_cl::GetMainContext()->GetRenderTarget(0));
  DrawFrame([&] {
    DrawTriangle(*fill->GetPass(0));
    DrawTriangle(*turn->GetPass(0));
    DrawTriangle(*turn->GetPass(0));
  });
  EXPECT_EQ(GetPixel(9, 9), VColorRef(153, 51, 102));
}

TEST_F(ShaderTest, KeepsStatesOfPassesAndSurfaces)
{
  // Both triangles lie at the same depth and green writes it first, so red shows only if its
  // comparison accepts equal depth.
  const VSmartPtr<VCompiledTechnique> green = Make("vec4(0, 1, 0, 0.5)", "", "", "depth=always write=1");
  const VSmartPtr<VCompiledTechnique> red =
      Make("vec4(1, 0, 0, 0.5)", "", "", "depth=less blend=surface write=surface");
  VCompiledShaderPass& pass = *red->GetPass(0);
  // Changes to the pass stay between calls, so the steps below build on each other. The second
  // draw uses the vertex array that DrawTriangle leaves bound.
  const auto drawOver = [&](const VSurfaceState* surface) {
    DrawFrame([&] {
      DrawTriangle(*green->GetPass(0));
      ASSERT_TRUE(pass.Apply(surface));
      glDrawArrays(GL_TRIANGLES, 0, 3);
    });
    return GetPixel(9, 9);
  };
  EXPECT_EQ(drawOver(nullptr), kGreen) << "not nearer";
  pass.m_DepthStencil.depthComparison = VComparison::LessEqual;
  EXPECT_EQ(drawOver(nullptr), kRed);
  pass.m_Rasterizer.culling = VCulling::Clockwise;
  EXPECT_EQ(drawOver(nullptr), kGreen);
  pass.m_Rasterizer.culling = VCulling::CounterClockwise;
  // Red is added in full to the green below it; weighted by its alpha of 0.5, it would be half as
  // strong.
  const VSurfaceState additive{.transparency = 6};
  EXPECT_EQ(drawOver(&additive), VColorRef(255, 255, 0));
  // This bias pushes red behind green. The static bias is added to it, and 0.01 - 0.01 = 0 makes
  // the depths equal again.
  pass.m_Rasterizer.depthBias = 0.01f;
  EXPECT_EQ(drawOver(nullptr), kGreen);
  VisRenderStates_cl::SetDepthBias(-0.01f);
  EXPECT_EQ(drawOver(nullptr), kRed);
  VisRenderStates_cl::SetDepthBias(0.0f);
  pass.m_Rasterizer.depthBias = 0.0f;
  // Depth, culling and bias would let red through here, so green proves that no colour is written.
  pass.DisablePixelShader();
  EXPECT_EQ(drawOver(nullptr), kGreen);
}

TEST_F(ShaderTest, HandsOnTheValuesOfObjects)
{
  // Red comes from the fade, green from the constant and blue from the sixth grid colour. They
  // start as 1, 1 and 0, which is yellow, and are then reversed to leave blue.
  const VSmartPtr<VCompiledTechnique> technique =
      Make("vec4(FadeAlpha.x, Number.x, LightGridColors[5].b, 1)", "@const Number=1 per=object", "", "lightgrid=1");
  EXPECT_TRUE(technique->GetPass(0)->UsesLightGrid());
  EXPECT_EQ(Draw(technique), VColorRef(255, 255, 0));
  VShaderGlobals::SetFadeAlpha(0.0f);
  VShaderGlobals::SetLightGridColors({hkvVec3(), {}, {}, {}, {}, {0, 0, 1}});
  constexpr float kNothing[] = {0, 0, 0, 0};
  technique->GetPass(0)->GetConstantBuffer(VShaderStage::Pixel).SetRegisters(0, kNothing, 1);
  EXPECT_EQ(Draw(technique), kBlue);

  hkvMat4 half;
  // The mirrored corners (1, 1), (-3, 1) and (1, -3) still cover the target, so only culling can
  // leave it black.
  half.At(0, 0) = -1.0f;
  VShaderGlobals::SetWorldMatrix(half);
  EXPECT_EQ(Draw(technique), kBlack) << "a mirrored triangle shows its back";
  VShaderGlobals::SetWorldMatrix(hkvMat4());
  VShaderGlobals::SetFadeAlpha(1.0f);
}

TEST_F(ShaderTest, ATechniqueWithoutPassesIsLeftOut)
{
  // The word "@pas" opens no pass, so the technique stays empty.
  VShaderEffectLib* library = Load("@technique \"Test\"\n@pas vertex=vertex\n");
  EXPECT_FALSE(VisShaders_cl::CreateTechnique("Test", nullptr, nullptr, 0, library));
}
