/*
 * Compiles the shader libraries in the data folder next to the test program, first each technique
 * by itself and then chosen techniques with sets of tags. Failures do not stop the run at the
 * first broken technique, and whatever the fixture has logged as an error is reported at the end.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Shaders/ShaderEffectLib.h"
#include "Game/App/GameModule.h"
#include "tests/Support/VideoFixture.h"

#include <filesystem>

using ShaderLibraryTest = VideoFixture;

// Compiles every technique of every library, without tags and with all tags that callers combine.
TEST_F(ShaderLibraryTest, EverythingCompiles)
{
  // Each compilation starts with these counts, also those without tags. A case can name a count
  // again, as with BLUR_STAGES=15, and that is added after them.
  constexpr const char* kCounts = "NUM_LIGHTS=2;NUM_INSTANCES=1;BLUR_STAGES=4;NUM_RADII=1;NUM_PASSES=8";
  struct Case
  {
    const char* technique;
    // Each string is one compilation, with its tags joined by semicolons. "BLOOM" and
    // "BLOOM;BLOOM_EMISSIVE_ONLY" thus build the same technique twice.
    std::vector<const char*> tags;
  };
  const Case cases[] = {
      {"InitialPass",
       {"ALPHATEST;FADES;VMATERIAL_NORMALMAP", "FADES;VERTEX_SKINNED_TEXTURE;VMATERIAL_NORMALMAP",
        "GIVES_WAY;VMATERIAL_NORMALMAP"}},
      {"InitialPass", {"SpecificShadowmapFill;ESM_DEPTH;VERTEX_SKINNED_TEXTURE;ALPHATEST"}},
      {"CompositionPass",
       {"VMATERIAL_REFMAP;VMATERIAL_GLOWMAP_ADDITIVE;LIGHTMAP;VERTEX_LIGHTUV", "VMATERIAL_CUBE_REFLECTION;LIGHTGRID",
        "VMATERIAL_REFMAP;VMATERIAL_CUBE_REFLECTION;THREEDIRLIGHTING;VERTEX_SKINNED_TEXTURE",
        "VMATERIAL_REFMAP;LOW_DETAIL;LIGHTGRID"}},
      {"vMaterial", {"ALPHATEST;VERTEX_SKINNED_TEXTURE", "BLENDING_PREMULTIPLIEDALPHA;VMATERIAL_NORMALMAP"}},
      {"ToneMapping_Target_NoGrading", {"BLOOM", "BLOOM;BLOOM_EMISSIVE_ONLY"}},
      {"ToneMapping_Target_GradingDouble", {"BLOOM;FXAA"}},
      {"VampiricHighlight", {"MANUAL_DEPTH_CHECK;VERTEX_SKINNED_TEXTURE"}},
      {"AngelicHighlight", {"MANUAL_DEPTH_CHECK;VERTEX_SKINNED_TEXTURE"}},
      {"Outline_DCF", {"LOW_DETAIL"}},
      {"Bloom_Combine", {"BLUR_STAGES=15;MANUAL_COMBINE"}},
      {"Copy_Geometry", {"VERTEX_SKINNED_TEXTURE;HACK_BLOW_UP"}},
      {"DeferredShadingSSVO", {"NUM_RADII=2;COMPRESSED_DEPTH"}},
      {"DeferredShadingSSAO", {"NUM_PASSES=64;NORMAL_BUFFER_AVAILABLE;SUPPORTS_SHEARED_MATRIX"}},
      {"RenderVolume", {"NO_VIEW_TRANSFORM"}},
      {"CopyTextureAnaglyph", {"Greyscale;LuminanceEqualization"}},
      {"UvVolume", {"HACK_BLOW_UP;VERTEX_SKINNED_TEXTURE"}},
  };
  const std::filesystem::path data = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data";
  ASSERT_TRUE(Vision::File.AddDataDirectory(data.c_str()));
  Vision::RegisterModule(&GameModule);
  const auto compile = [&](VShaderEffectLib* library, const VString& name, std::string_view tags) {
    VTechniqueConfig config(kCounts);
    config.AddInclusionTags(tags);
    // An expectation and not an assertion, so that one run lists all techniques that fail,
    // together with their tags.
    EXPECT_TRUE(VisShaders_cl::CreateTechnique(name.AsChar(), nullptr, &config, 0, library))
        << name.AsChar() << " " << tags;
  };
  for (const auto& file : std::filesystem::recursive_directory_iterator(data))
  {
    if (file.path().extension() != ".ShaderLib")
      continue;
    // Libraries are loaded by their path within the data directory, so the folder's own path is
    // cut off.
    const std::string name = std::filesystem::relative(file.path(), data);
    VShaderEffectLib* library = VisShaders_cl::LoadShaderLibrary(name.c_str());
    // Stops here, because the loop below would read the technique names through a null pointer.
    ASSERT_TRUE(library) << name;
    for (const VString& technique : library->GetTechniqueNames())
      compile(library, technique, "");
  }
  // These cases pass no library, so they come after the loop that has loaded them.
  for (const Case& test : cases)
    for (const char* tags : test.tags)
      compile(nullptr, test.technique, tags);
  // Catches messages that were logged even though a technique was created.
  for (const VString& text : m_Errors.GetTexts())
    ADD_FAILURE() << text.AsChar();
}
