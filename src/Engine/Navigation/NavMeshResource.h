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

  void CreateStaticMesh();  // creates a hidden mesh that shows the triangles
  void SetNavmeshVisiblility(bool visible);

private:
  VString m_FileName;
  NavMeshContainer m_Container;
  VSmartPtr<VisStaticMeshInstance_cl> m_StaticMesh;
  bool m_IsVisible = false;
};

// The navigation meshes in load order. A scene has one. Meshes are loaded and unloaded on the main thread while no job
// runs.
class VXaitMapNavmeshResourceManager
{
public:
  static VXaitMapNavmeshResourceManager& GlobalManager();

  VXaitMapNavmesh* Load(const char* fileName);  // null if the file is missing, or, after a warning, damaged
  VXaitMapNavmesh* Add(const char* name, const NavMeshData& data);
  void UnloadAll();

  int GetResourceCount() const { return static_cast<int>(m_Meshes.size()); }
  VXaitMapNavmesh* GetResourceByIndex(int index) const;  // null for a bad index

private:
  std::vector<std::unique_ptr<VXaitMapNavmesh>> m_Meshes;
};

const NavMeshContainer* GetSceneNavMesh();  // the container of the first mesh; null if there is none

struct VXaitCallbacks
{
  static VisCallback_cl OnAfterNavMeshLoaded;  // raised when the container is complete
};

// The application starts and stops the navigation module through this class.
class VXaitMapEnginePlugin : private IVisCallbackHandler_cl
{
public:
  void Initialize();  // from this call on, the meshes are unloaded with the world, after all other handlers of its end
  void DeInitialize();

private:
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  int GetCallbackSortingKey(VisCallback_cl* callback) override;
};
VXaitMapEnginePlugin* GetEnginePlugin_VXaitMapEnginePlugin();
