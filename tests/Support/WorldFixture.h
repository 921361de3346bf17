/*
 * Draws boxes in flat colours through the engine's real render loop, so that a test can check
 * visibility by looking for colours in the picture. SetUp writes a small shader library into a
 * temporary data folder and installs a provider that gives this shader to surfaces. AddEntity and
 * AddStatic write model files into the same folder and load them, and DrawWorld renders the
 * registered contexts into the picture of VideoFixture.
 */
#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Render/RenderContainer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Game.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/SceneManager.h"
#include "tests/Support/TempFolder.h"
#include "tests/Support/VideoFixture.h"

// A world of boxes in plain colours. The main camera is at the origin, looks along x and sees 90 degrees.
class WorldFixture : public VideoFixture
{
protected:
  void SetUp() override
  {
    // The device comes first, because the steps below set up rendering on it.
    VideoFixture::SetUp();
    Vision::File.AddDataDirectory(m_Folder.GetPath(), true);
    // The pixel shader writes Tint without light or texture. With cull=none both sides of a
    // triangle are drawn, so AddBox need not care about winding.
    m_Folder.Write("Plain.ShaderLib", R"(
@code vertex
void main() { gl_Position = ViewProjection * World * vec4(VertexPosition, 1); }
@code pixel
out vec4 result;
void main() { result = vec4(Tint.rgb, 1); }
@technique "Plain" passtype=1
@pass vertex=vertex pixel=pixel cull=none
@const Tint
)");
    m_Provider = new PlainShaders;
    IVisShaderProvider_cl::SetCurrent(m_Provider);
    m_Main = VisRenderContext_cl::GetMainContext();
    m_Main->SetFOV(90);
    m_Main->SetVisibilityCollector(new VaelVisibilityCollector);
    m_Main->SetRenderLoop(new VisionRenderLoop_cl);
    VisRenderer_cl::GetContextContainer().AddContext(m_Main);
  }

  // Undoes SetUp from the end: the objects go while the context, the provider and the data folder
  // are still there, and the device closes last.
  void TearDown() override
  {
    for (const VSmartPtr<VisTypedEngineObject_cl>& object : m_Objects)
      object->DisposeObject();
    m_Objects.clear();
    VisElementManager_cl::EndFrame();
    VisRenderer_cl::GetContextContainer().RemoveContext(m_Main);
    IVisShaderProvider_cl::ResetCurrent();
    Vision::File.RemoveDataDirectory(m_Folder.GetPath());
    VideoFixture::TearDown();
  }

  // Makes a model of boxes, each with its own surface. The user data is the colour.
  VString MakeModel(const char* userData, const std::vector<hkvAlignedBBox>& boxes)
  {
    VMeshData mesh;
    for (const hkvAlignedBBox& box : boxes)
      AddBox(mesh, box, userData);
    static int modelCount = 0;  // makes names unique, because models remain after a test
    const VString name = FormatString("box%i.model", modelCount++);
    const std::vector<uint8_t> file = MakeMeshFile(mesh);
    m_Folder.Write(name, {reinterpret_cast<const char*>(file.data()), file.size()});
    return name;
  }

  VisBaseEntity_cl* AddEntity(const char* color, const hkvVec3& position, float size = 20)
  {
    // The box is built around zero and the entity moves it, so the position is the centre. A size
    // of 20 gives corners at -10 and 10.
    const float half = size * 0.5f;
    const VString model = MakeModel(color, {{{-half, -half, -half}, {half, half, half}}});
    VisBaseEntity_cl* entity = VisGame_cl::CreateEntity("VisBaseEntity_cl", position, model.AsChar());
    m_Objects.emplace_back(entity);
    return entity;
  }

  // The instance gets no position of its own, so the boxes are given where they should stand in
  // the world.
  VisStaticMeshInstance_cl* AddStatic(const char* color, const std::vector<hkvAlignedBBox>& boxes)
  {
    auto* instance = new VisStaticMeshInstance_cl;
    instance->SetMesh(VStaticMesh::LoadFromFile(MakeModel(color, boxes).AsChar()));
    m_Objects.emplace_back(instance);
    return instance;
  }

  void DrawWorld()
  {
    DrawFrame([] { VisRenderer_cl::RenderContextsOfNoNode(); });
  }
  VaelVisibilityCollector& GetCollector() const
  {
    // The cast is unchecked and relies on the collector that SetUp gave to the main context.
    return *static_cast<VaelVisibilityCollector*>(m_Main->GetVisibilityCollector());
  }

  // The colours travel as text: MakeModel stores them as user data of the surface, and
  // PlainShaders passes that on as the parameters of the technique.
  static constexpr const char* kRed = "Tint=1,0,0";
  static constexpr const char* kGreen = "Tint=0,1,0";
  static constexpr const char* kBlue = "Tint=0,0,1";

  TempFolder m_Folder;
  VisRenderContext_cl* m_Main = nullptr;

private:
  class PlainShaders : public IVisShaderProvider_cl
  {
  public:
    void SetEffect(VisSurface_cl& surface, VCompiledEffect*, const VTechniqueConfig*) override
    {
      // The given effect and configuration are ignored, so each surface gets the same technique
      // and differs only in its user data.
      surface.SetTechnique(VisShaders_cl::CreateTechnique("Plain", surface.m_UserData.AsChar(), nullptr, 0,
                                                          VisShaders_cl::LoadShaderLibrary("Plain.ShaderLib")));
    }
    void ResetAllModels(int) override {}
    void ResetModel(VDynamicMesh&) override {}
    void ResetStaticMeshes(int) override {}
    VString GetDefaultParamStringForSurface(const VisSurface_cl&) override { return ""; }
  };

  static void AddBox(VMeshData& mesh, const hkvAlignedBBox& box, const char* userData)
  {
    VSubmeshData submesh;
    submesh.surfaceName = "simp_box";
    submesh.userData = userData;
    // Boxes share one vertex and one index list. The second box starts at index 36 and vertex 8,
    // because each box adds 36 indices and 8 vertices.
    submesh.firstIndex = static_cast<uint32_t>(mesh.indices.size());
    const auto first = static_cast<uint32_t>(mesh.vertices.size());
    // The three low bits of i choose between minimum and maximum for x, y and z. Corner 5 is
    // binary 101: maximum x, minimum y, maximum z.
    for (int i = 0; i < 8; ++i)
      mesh.vertices.push_back({{i & 1 ? box.m_vMax.x : box.m_vMin.x, i & 2 ? box.m_vMax.y : box.m_vMin.y,
                                i & 4 ? box.m_vMax.z : box.m_vMin.z},
                               {0, 0, 1},
                               {1, 0, 0, 1},
                               {0, 0}});
    // Two triangles for each side, in the order bottom, top, minimum y, maximum y, minimum x,
    // maximum x. The first six indices use corners 0 to 3, which all have the minimum z.
    for (const uint32_t index :
         {0, 1, 3, 0, 3, 2, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4, 2, 3, 7, 2, 7, 6, 0, 2, 6, 0, 6, 4, 1, 3, 7, 1, 7, 5})
      mesh.indices.push_back(first + index);
    // Counts only what this box added, so it must come after the loop.
    submesh.indexCount = static_cast<uint32_t>(mesh.indices.size()) - submesh.firstIndex;
    mesh.submeshes.push_back(submesh);
    mesh.boundingBox.ExpandToInclude(box);
  }

  VSmartPtr<PlainShaders> m_Provider;
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};
