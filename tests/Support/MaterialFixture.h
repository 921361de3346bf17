/*
 * Builds surfaces from generated mesh files and materials from test XML, so that a test can check
 * which shader passes, constants and textures a surface ends up with. SetUp registers the game
 * module and adds the test's folder and the game's data. A test then loads materials, installs the
 * provider if it needs one, makes surfaces and inspects their passes with the static helpers.
 * TearDown undoes this before the video part is shut down.
 */
#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Game/App/GameModule.h"
#include "Game/Rendering/Materials/MaterialManager.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

#include <filesystem>

#include <gmock/gmock.h>

// Uses the game's shaders and pictures with the test's own materials, and meshes of one triangle.
class MaterialFixture : public VideoFixture
{
protected:
  void SetUp() override
  {
    VideoFixture::SetUp();
    Vision::RegisterModule(&GameModule);
    Vision::File.AddDataDirectory(m_Data.GetPath(), true);
    Vision::File.AddDataDirectory((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "Data").c_str());
  }

  void TearDown() override
  {
    // The provider and the loaded resources go first, while the video set up by the base class
    // still exists.
    IVisShaderProvider_cl::ResetCurrent();
    PurgeAllResourceManager();
    for (const VString& directory : Vision::File.GetDataDirectories())
      Vision::File.RemoveDataDirectory(directory.AsChar());
    VideoFixture::TearDown();
  }

  void LoadMaterials(const VString& materials)
  {
    // Each call writes the same file, so the text must contain every material that the test needs
    // at that time.
    m_Data.Write("materialsvael.xml", VString("<materials>") + materials + "</materials>");
    m_Materials.LoadAll();
  }

  static InferredShaderProvider& InstallProvider()
  {
    auto* provider = new InferredShaderProvider;
    IVisShaderProvider_cl::SetCurrent(provider);
    return *provider;
  }

  struct SurfaceRecipe
  {
    const char* name;
    const char* userData = "";
    const char* model = "thing.model";
    const char* normalTexture = "";
    uint8_t transparency = 0;
    bool isSkinned = false;
  };
  VisSurface_cl& MakeSurface(const SurfaceRecipe& recipe)
  {
    VMeshData mesh;
    mesh.vertices.resize(3);
    mesh.indices = {0, 1, 2};
    mesh.boundingBox.ExpandToInclude(hkvVec3());
    VSubmeshData& submesh = mesh.submeshes.emplace_back();
    submesh.surfaceName = recipe.name;
    submesh.userData = recipe.userData;
    submesh.normalTexture = recipe.normalTexture;
    submesh.transparency = recipe.transparency;
    submesh.indexCount = 3;
    if (recipe.isSkinned)
    {
      // One weight entry per vertex and a single bone are enough to make the mesh skinned.
      mesh.boneWeights.resize(3);
      mesh.skeleton.bones.emplace_back();
    }
    // The counter is shared by all tests in the process, so each mesh gets a new path, such as
    // models_0/thing.model and then models_1/thing.model. A repeated path could return a mesh that
    // was loaded earlier.
    static int modelCount = 0;
    const VString name = FormatString("models_%i/%s", modelCount++, recipe.model);
    const std::vector<uint8_t> file = MakeMeshFile(mesh);
    m_Data.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    return *VDynamicMesh::LoadFromFile(name.AsChar())->GetSurfaces()[0];
  }

  static VCompiledShaderPass& GetPass(const VisSurface_cl& surface, int slot = VisSurface_cl::kTechnique_Initial)
  {
    return *surface.GetTechnique(slot)->GetPass(0);
  }

  // Empty if the pass doesn't have the constant.
  static std::vector<float> GetConstant(const VCompiledShaderPass& pass, const char* name)
  {
    const IVConstantBuffer& buffer = pass.GetConstantBuffer(VShaderStage::Pixel);
    const VShaderConstantTable::Constant* constant = buffer.GetTable().FindConstant(name);
    const float* values = constant ? buffer.GetRegister(constant->firstRegister) : nullptr;
    // A register holds four floats, so a constant of two registers gives eight values. Without the
    // constant both ends are null, which makes an empty vector.
    return {values, values + (constant ? constant->registerCount * 4 : 0)};
  }
  // The lengths must match too, so an absent constant fails against a list that isn't empty.
  static auto Holds(std::vector<float> values) { return testing::Pointwise(testing::FloatNear(1e-4f), values); }

  static VTextureObject* GetTexture(VCompiledShaderPass& pass, const char* sampler)
  {
    const int index = pass.GetSamplerIndexByName(VShaderStage::Pixel, sampler);
    // A negative index turns into a huge size_t, so at() throws instead of reading outside the
    // list.
    return pass.GetSamplers(VShaderStage::Pixel).at(static_cast<size_t>(index)).texture;
  }

  std::vector<std::string> GetWarnings() const
  {
    std::vector<std::string> texts;
    for (const VString& text : m_Errors.GetTexts())
      texts.emplace_back(text);
    return texts;
  }

  TempFolder m_Data;
  MaterialManager m_Materials;
};
