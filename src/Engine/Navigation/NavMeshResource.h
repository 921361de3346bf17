#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Ref.h"
#include "Engine/Navigation/NavMesh.h"

#include <memory>

class VisStaticMeshInstance_cl;

// A loaded navigation mesh.
class VXaitMapNavmesh
{
public:
  VXaitMapNavmesh(const char* fileName, const NavMeshData& data);
  ~VXaitMapNavmesh();

  const VString& GetFilename() const { return m_FileName; }
  const NavMeshContainer* GetNavmeshContainer() const { return &m_Container; }

  void CreateStaticMesh();  // that shows the triangles; hidden at first
  void SetNavmeshVisiblility(bool visible);

private:
  VString m_FileName;
  NavMeshContainer m_Container;
  VSmartPtr<VisStaticMeshInstance_cl> m_StaticMesh;
  bool m_IsVisible = false;
};

// The navigation meshes in load order; a scene has one. Loading and unloading happen on the main thread while no job
// runs.
class VXaitMapNavmeshResourceManager
{
public:
  static VXaitMapNavmeshResourceManager& GlobalManager();

  VXaitMapNavmesh* Load(const char* fileName);  // null: silently without the file, after a warning for a damaged one
  VXaitMapNavmesh* Add(const char* name, const NavMeshData& data);
  void UnloadAll();

  int GetResourceCount() const { return static_cast<int>(m_Meshes.size()); }
  VXaitMapNavmesh* GetResourceByIndex(int index) const;  // null for a bad index

private:
  std::vector<std::unique_ptr<VXaitMapNavmesh>> m_Meshes;
};

const NavMeshContainer* GetSceneNavMesh();  // the container of resource 0; null without one

struct VXaitCallbacks
{
  static VisCallback_cl OnAfterNavMeshLoaded;  // the container is complete
};

// The navigation module as the application starts and stops it.
class VXaitMapEnginePlugin : private IVisCallbackHandler_cl
{
public:
  void Initialize();  // from now on the meshes go with the world, after all other handlers of its end
  void DeInitialize();

private:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  int GetCallbackSortingKey(VisCallback_cl* callback) override;
};
VXaitMapEnginePlugin* GetEnginePlugin_VXaitMapEnginePlugin();
