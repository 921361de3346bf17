#pragma once

#include "Engine/Scene/MeshFile.h"
#include "Engine/Scene/Resource.h"

#include <memory>
#include <vector>

class VDynamicMesh;
class VTextureObject;

// The look of a part of a mesh, as the renderer and gameplay see and change it.
class VisSurface_cl : public VRefTarget
{
public:
  VisSurface_cl(VDynamicMesh* mesh, const VSubmeshData& data);

  const VString& GetName() const { return m_Name; }  // chooses material, footsteps and echo
  VDynamicMesh* GetMesh() const { return m_Mesh; }

  VString m_UserData;
  VString m_TextureNames[3];  // diffuse, normal, gloss
  int m_Transparency = 0;
  bool m_IsDoubleSided = false;

private:
  VString m_Name;
  VDynamicMesh* m_Mesh;
};

// Surfaces that one entity has in place of its mesh's own.
class VisSurfaceTextureSet_cl : public VRefTarget
{
public:
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
};

// The model of entities, shared by name.
class VDynamicMesh : public VManagedResource
{
public:
  static VDynamicMesh* LoadFromFile(const char* fileName);  // null after one warning

  const hkvAlignedBBox& GetBoundingBox() const { return m_Data.boundingBox; }  // model space
  const VMeshData& GetData() const { return m_Data; }
  const std::vector<VSmartPtr<VisSurface_cl>>& GetSurfaces() const { return m_Surfaces; }

protected:
  bool Reload() override;
  void Unload() override;

private:
  using VManagedResource::VManagedResource;
  VMeshData m_Data;
  std::vector<VSmartPtr<VisSurface_cl>> m_Surfaces;
};
