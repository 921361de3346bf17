#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <memory>
#include <optional>
#include <vector>

class VisObject3D_cl;
class VisVisibilityZone_cl;

// An opening between two visibility zones: a convex polygon.
class VisPortal_cl
{
public:
  std::vector<hkvVec3> m_Vertices;
  VisVisibilityZone_cl* m_Zones[2] = {nullptr, nullptr};  // either may be null
  bool m_IsCovered = false;  // true while something opaque, such as a door, fills the portal
  void DebugRender(float opacity = 0.5f) const;
};

// A convex region used for portal culling and sound propagation. A scene without visibility zones is a single region.
class VisVisibilityZone_cl
{
public:
  int m_Id = 0;
  hkvAlignedBBox m_BoundingBox;
  std::vector<VisPortal_cl*> m_Portals;
  void DebugRender(float opacity = 0.5f) const;
};

// Distance fog. To change a value, read the whole structure and write it back.
struct VFogParameters
{
  bool isActive = false;
  VColorRef color;
  float start = 0.0f;  // distance from the eye
  float end = 10000.0f;
  float density = 1.0f;  // at the end distance
};

struct VSceneEnvironment
{
  VString cubeMap;
  float cubeMapStrength = 1.0f;
  VString sky;                             // name from SkyBoxes.xml
  std::optional<VLightGrid_cl> lightGrid;  // set if the scene has an ambient colour
  VFogParameters fog;
};

// The engine's interface to the running scene.
class IVisSceneManager_cl
{
public:
  virtual ~IVisSceneManager_cl();
  virtual VisObject3D_cl* GetStreamingReferenceSafe() const = 0;  // never null while a scene is loaded

  const std::vector<std::unique_ptr<VisVisibilityZone_cl>>& GetVisibilityZones() const { return m_VisibilityZones; }
  const std::vector<std::unique_ptr<VisPortal_cl>>& GetPortals() const { return m_Portals; }
  // Appends the zones to the list.
  void FindVisibilityZones(const hkvVec3& point, std::vector<VisVisibilityZone_cl*>& zones) const;

  VSceneEnvironment m_Environment;
  VString m_SkyModel;  // model file of the sky box; "" for none

protected:
  friend class VSceneFile;
  std::vector<std::unique_ptr<VisVisibilityZone_cl>> m_VisibilityZones;
  std::vector<std::unique_ptr<VisPortal_cl>> m_Portals;
};

namespace Vision
{
IVisSceneManager_cl* GetSceneManager();  // null between scenes
void SetSceneManager(IVisSceneManager_cl* manager);
}
