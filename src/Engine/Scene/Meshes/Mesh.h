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
  None = 0,  // full bright
  Lightmap = 1,
  LightGrid = 2,
  DirectedLightmap = 8
};

enum VSurfaceFlags : unsigned int
{
  kSurface_NoDynamicShadow = 0x1,
  kSurface_LightCoords = 0x2,
  kSurface_Skinned = 0x4,
  kSurface_Distortion = 0x10000,  // this and the ones below: drawn in a pass of their own
  kSurface_BeforeSky = 0x20000,
  kSurface_AfterEntities = 0x40000,
  kSurface_LightGeometry = 0x80000
};

// A texture by file, which is loaded when somebody looks at it, or as an object.
class VTextureLink
{
public:
  VTextureLink();
  VTextureLink(const VTextureLink& other);
  VTextureLink& operator=(const VTextureLink& other);
  ~VTextureLink();

  const VString& GetFileName() const { return m_FileName; }  // as given; "" for none
  void SetFileName(const VString& fileName);
  VTextureObject* GetTexture() const;  // null when there is none, or it can't be loaded
  void SetTexture(VTextureObject* texture);
  explicit operator bool() const { return !m_FileName.IsEmpty(); }

private:
  VString m_FileName;
  mutable VSmartPtr<VTextureObject> m_Texture;
  mutable bool m_IsLoaded = true;  // or has failed to
};

// The look of a part of a mesh, as the renderer and gameplay see and change it. The shader provider makes its
// techniques from the name and the user data.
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
  VisSurface_cl(const VisSurface_cl& other);  // shares textures and techniques until one of the two changes them
  VisSurface_cl& operator=(const VisSurface_cl&) = delete;
  ~VisSurface_cl() override;

  const VString& GetName() const { return m_Name; }  // as the artist wrote it: material, footsteps and echo go by it
  VBaseMesh* GetMesh() const { return m_Mesh; }      // null once that is gone
  void SetMesh(VBaseMesh* mesh) { m_Mesh = mesh; }

  VString m_UserData;  // "base=gold;GlowColor=1,0,0"
  VTextureLink m_Textures[kSurfaceTextureCount];
  std::vector<VTextureLink> m_AuxiliaryTextures;
  VTextureLink& GetTexture(VSurfaceTexture slot) { return m_Textures[static_cast<int>(slot)]; }
  const VTextureLink& GetTexture(VSurfaceTexture slot) const { return m_Textures[static_cast<int>(slot)]; }

  VSurfaceState m_State;  // transparency, double-sided, depth write
  float m_AlphaTestThreshold = 0.5f;
  VLightingMethod m_LightingMethod = VLightingMethod::LightGrid;
  unsigned int m_Flags = 0;  // VSurfaceFlags

  // Shaders
  void SetEffect(VCompiledEffect* effect, const VTechniqueConfig* config = nullptr);  // null: the provider chooses
  VCompiledEffect* GetEffect() const { return m_Effect; }
  void KeepEffect(VCompiledEffect* effect);  // for the provider, which sets the techniques itself
  VCompiledTechnique* GetTechnique() const { return m_Technique; }  // what it is drawn with at present
  void SetTechnique(VCompiledTechnique* technique);
  VCompiledTechnique* GetTechnique(int slot) const { return m_Techniques[slot]; }  // or null
  void SetTechnique(int slot, VCompiledTechnique* technique);
  void ReleaseTechniques();
  int m_AssignmentMarker = 0;  // the provider's

private:
  VString m_Name;
  VBaseMesh* m_Mesh;
  VSmartPtr<VCompiledEffect> m_Effect;
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VCompiledTechnique> m_Techniques[kTechniqueCount];
};

// The look of one entity in place of its mesh's.
class VisSurfaceTextureSet_cl : public VRefTarget
{
public:
  // With copies its surfaces are its own and may be changed freely; else they are the mesh's, and only the textures
  // that are set here differ.
  VisSurfaceTextureSet_cl(VBaseMesh* mesh, bool copiesSurfaces);
  ~VisSurfaceTextureSet_cl() override;

  VBaseMesh* GetMesh() const { return m_Mesh; }
  const std::vector<VSmartPtr<VisSurface_cl>>& GetSurfaces() const { return m_Surfaces; }  // one a submesh
  VTextureObject* GetTexture(int surface, VSurfaceTexture slot) const;
  void SetTexture(int surface, VSurfaceTexture slot, VTextureObject* texture);  // null: the surface's again

private:
  VSmartPtr<VBaseMesh> m_Mesh;
  bool m_OwnsSurfaces;
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
  std::vector<VSmartPtr<VTextureObject>> m_Textures;  // kSurfaceTextureCount a surface
};

// Triangles with surfaces, shared by name.
class VBaseMesh : public VManagedResource
{
public:
  ~VBaseMesh() override;

  virtual bool IsDynamic() const = 0;                                          // of entities, which move
  const hkvAlignedBBox& GetBoundingBox() const { return m_Data.boundingBox; }  // model space
  const VMeshData& GetData() const { return m_Data; }
  const std::vector<VSmartPtr<VisSurface_cl>>& GetSurfaces() const { return m_Surfaces; }  // one a submesh
  const hkvAlignedBBox& GetSubmeshBox(int submesh) const { return m_SubmeshBoxes[static_cast<size_t>(submesh)]; }
  void AddFiles(VResourceSnapshot& snapshot) const;  // its own and those of its textures
  const VMeshTree& GetTree() const;                  // finds triangles; made at its first use

  VSmartPtr<VRefTarget> m_DeviceData;  // the renderer's, for as long as the mesh is loaded

protected:
  explicit VBaseMesh(const char* fileName);
  virtual bool ReadData(VMeshData& data);  // from the file
  bool Reload() override;
  void Unload() override;
  void OnLoaded() override;

private:
  VMeshData m_Data;
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
  std::vector<hkvAlignedBBox> m_SubmeshBoxes;
  mutable std::unique_ptr<VMeshTree> m_Tree;
};

// The model of entities.
class VDynamicMesh : public VBaseMesh
{
public:
  static IVResourceManager& GetManager();
  static VDynamicMesh* LoadFromFile(const char* fileName);  // null after one warning

  bool IsDynamic() const override { return true; }
  VisSkeleton_cl* GetSkeleton() const { return m_Skeleton; }  // null when it has no bones

protected:
  bool Reload() override;
  void Unload() override;
  void OnLoaded() override;

private:
  explicit VDynamicMesh(const char* fileName) : VBaseMesh(fileName) {}
  VSmartPtr<VisSkeleton_cl> m_Skeleton;
};

// What Vision::Callbacks.OnModelLoaded carries. The model's surfaces have their shaders already.
class VModelLoadedData : public IVisCallbackDataObject_cl
{
public:
  VModelLoadedData(VisCallback_cl* sender, VDynamicMesh* mesh) : IVisCallbackDataObject_cl(sender), m_Mesh(mesh) {}
  VDynamicMesh* m_Mesh;
};
