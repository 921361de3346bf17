#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Render/RenderState.h"
#include "Engine/Scene/Meshes/MeshFile.h"
#include "Engine/Scene/Resource.h"

#include <memory>
#include <vector>

class VBaseMesh;
class VCompiledEffect;
class VCompiledTechnique;
class VMeshTree;
class VTechniqueConfig;
class VTextureObject;
class VisSkeleton_cl;

enum class VSurfaceTexture
{
  Diffuse = 0,
  Normal = 1,
  Gloss = 2
};
inline constexpr int kSurfaceTextureCount = 3;

enum class VLightingMethod
{
  None = 0,  // unlit
  Lightmap = 1,
  LightGrid = 2,
  DirectedLightmap = 8
};

enum VSurfaceFlags : unsigned int
{
  kSurface_NoDynamicShadow = 0x1,
  kSurface_LightCoords = 0x2,
  kSurface_Skinned = 0x4,
  kSurface_Distortion = 0x10000,  // this flag and the following ones select a special pass
  kSurface_BeforeSky = 0x20000,
  kSurface_AfterEntities = 0x40000,
  kSurface_LightGeometry = 0x80000
};

// A texture given either as an object or by file name; a file is loaded on first use.
class VTextureLink
{
public:
  VTextureLink();
  VTextureLink(const VTextureLink& other);
  VTextureLink& operator=(const VTextureLink& other);
  ~VTextureLink();

  const VString& GetFileName() const { return m_FileName; }  // name as given; "" for none
  void SetFileName(const VString& fileName);
  VTextureObject* GetTexture() const;  // null if there is none or it can't be loaded
  void SetTexture(VTextureObject* texture);
  explicit operator bool() const { return !m_FileName.IsEmpty(); }

private:
  VString m_FileName;
  mutable VSmartPtr<VTextureObject> m_Texture;
  mutable bool m_IsLoaded = true;  // stays true after a failed load
};

// The material of a submesh. The shader provider creates its techniques from the name and the user data.
class VisSurface_cl : public VRefTarget
{
public:
  static constexpr int kTechniqueCount = 7;
  enum TechniqueSlot
  {
    kTechnique_Initial = 0,
    kTechnique_Composition = 1,
    kTechnique_ShadowFill = 2
  };

  VisSurface_cl(VBaseMesh* mesh, const VSubmeshData& data);
  VisSurface_cl(const VisSurface_cl& other);  // shares textures and techniques until either side changes them
  VisSurface_cl& operator=(const VisSurface_cl&) = delete;
  ~VisSurface_cl() override;

  const VString& GetName() const { return m_Name; }  // selects the material, and with it footstep sounds and echo
  VBaseMesh* GetMesh() const { return m_Mesh; }      // null after the mesh is deleted
  void SetMesh(VBaseMesh* mesh) { m_Mesh = mesh; }

  VString m_UserData;  // "base=gold;GlowColor=1,0,0"
  VTextureLink m_Textures[kSurfaceTextureCount];
  std::vector<VTextureLink> m_AuxiliaryTextures;
  VTextureLink& GetTexture(VSurfaceTexture slot) { return m_Textures[static_cast<int>(slot)]; }
  const VTextureLink& GetTexture(VSurfaceTexture slot) const { return m_Textures[static_cast<int>(slot)]; }

  VSurfaceState m_State;  // transparency, double-sided drawing and depth write
  float m_AlphaTestThreshold = 0.5f;
  VLightingMethod m_LightingMethod = VLightingMethod::LightGrid;
  unsigned int m_Flags = 0;  // VSurfaceFlags

  // Shaders
  void SetEffect(VCompiledEffect* effect, const VTechniqueConfig* config = nullptr);  // null lets the provider choose
  void KeepEffect(VCompiledEffect* effect);  // only stores the effect; for providers that set the techniques themselves
  VCompiledTechnique* GetTechnique() const { return m_Technique; }  // the currently active technique
  void SetTechnique(VCompiledTechnique* technique);
  VCompiledTechnique* GetTechnique(int slot) const { return m_Techniques[slot]; }  // null if there is none
  void SetTechnique(int slot, VCompiledTechnique* technique);
  void ReleaseTechniques();
  int m_AssignmentMarker = 0;  // for the shader provider

private:
  VString m_Name;
  VBaseMesh* m_Mesh;
  VSmartPtr<VCompiledEffect> m_Effect;
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VCompiledTechnique> m_Techniques[kTechniqueCount];
};

// Overrides a mesh's surfaces or textures for one entity.
class VisSurfaceTextureSet_cl : public VRefTarget
{
public:
  // With copiesSurfaces the set owns copies of the surfaces, which may be changed freely. Otherwise it shares the
  // mesh's surfaces and overrides only textures.
  VisSurfaceTextureSet_cl(VBaseMesh* mesh, bool copiesSurfaces);
  ~VisSurfaceTextureSet_cl() override;

  VBaseMesh* GetMesh() const { return m_Mesh; }
  const std::vector<VSmartPtr<VisSurface_cl>>& GetSurfaces() const { return m_Surfaces; }  // one for each submesh
  VTextureObject* GetTexture(int surface, VSurfaceTexture slot) const;
  // Null restores the surface's own texture.
  void SetTexture(int surface, VSurfaceTexture slot, VTextureObject* texture);

private:
  VSmartPtr<VBaseMesh> m_Mesh;
  bool m_OwnsSurfaces;
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
  std::vector<VSmartPtr<VTextureObject>> m_Textures;  // kSurfaceTextureCount entries for each surface
};

// A mesh resource: triangles and their surfaces, shared by file name.
class VBaseMesh : public VManagedResource
{
public:
  ~VBaseMesh() override;

  virtual bool IsDynamic() const = 0;  // true for entity models, false for static geometry
  const hkvAlignedBBox& GetBoundingBox() const { return m_Data.boundingBox; }  // model space
  const VMeshData& GetData() const { return m_Data; }
  const std::vector<VSmartPtr<VisSurface_cl>>& GetSurfaces() const { return m_Surfaces; }  // one for each submesh
  const hkvAlignedBBox& GetSubmeshBox(int submesh) const { return m_SubmeshBoxes[static_cast<size_t>(submesh)]; }
  void AddFiles(VResourceSnapshot& snapshot) const;  // adds the mesh's own file and those of its textures
  const VMeshTree& GetTree() const;                  // the bounding-volume hierarchy; built on first use

  VSmartPtr<VRefTarget> m_DeviceData;  // the renderer's GPU buffers, kept while the mesh is loaded

protected:
  explicit VBaseMesh(const char* fileName);
  virtual bool ReadData(VMeshData& data);  // reads the mesh from its file
  bool Reload() override;
  void Unload() override;
  void OnLoaded() override;

private:
  VMeshData m_Data;
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
  std::vector<hkvAlignedBBox> m_SubmeshBoxes;
  mutable std::unique_ptr<VMeshTree> m_Tree;
};

// The mesh of an entity.
class VDynamicMesh : public VBaseMesh
{
public:
  static IVResourceManager& GetManager();
  static VDynamicMesh* LoadFromFile(const char* fileName);  // null after one warning
  // Creates a replacement for a file that is missing or damaged. Returns false if there is none.
  using StandInFunction = bool (*)(const VString& fileName, VMeshData& mesh);
  static void SetStandIn(StandInFunction function) { s_MakeStandIn = function; }

  bool IsDynamic() const override { return true; }
  VisSkeleton_cl* GetSkeleton() const { return m_Skeleton; }  // null if the mesh has no bones

protected:
  bool Reload() override;
  void Unload() override;
  void OnLoaded() override;

private:
  explicit VDynamicMesh(const char* fileName) : VBaseMesh(fileName) {}
  bool ReadData(VMeshData& data) override;
  static inline StandInFunction s_MakeStandIn = nullptr;
  VSmartPtr<VisSkeleton_cl> m_Skeleton;
};

// The data of Vision::Callbacks.OnModelLoaded. The model's surfaces already have their shaders.
class VModelLoadedData : public IVisCallbackDataObject_cl
{
public:
  VModelLoadedData(VisCallback_cl* sender, VDynamicMesh* mesh) : IVisCallbackDataObject_cl(sender), m_Mesh(mesh) {}
  VDynamicMesh* m_Mesh;
};
