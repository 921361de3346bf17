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
  void DebugRender(float opacity = 0.5f) const;
};

// A convex box of the scene that is one space for eyes and ears. Without any, the whole scene is one.
class VisVisibilityZone_cl
{
public:
  int m_Id = 0;
  hkvAlignedBBox m_BoundingBox;
  std::vector<VisPortal_cl*> m_Portals;
  void DebugRender(float opacity = 0.5f) const;
};

// Fog over the distance. Read, changed and written back as a whole.
struct VFogParameters
{
  bool isActive = false;
  VColorRef color;
  float start = 0.0f;  // distance from the eye
  float end = 10000.0f;
  float density = 1.0f;  // at the end
};

struct VSceneEnvironment
{
  VString cubeMap;
  float cubeMapStrength = 1.0f;
  VString sky;                             // a name
  std::optional<VLightGrid_cl> lightGrid;  // of scenes with an ambient colour
  VFogParameters fog;
};

// What the engine knows of the running scene.
class IVisSceneManager_cl
{
public:
  virtual ~IVisSceneManager_cl();
  virtual VisObject3D_cl* GetStreamingReferenceSafe() const = 0;  // never null while a scene is loaded

  const std::vector<std::unique_ptr<VisVisibilityZone_cl>>& GetVisibilityZones() const { return m_VisibilityZones; }
  const std::vector<std::unique_ptr<VisPortal_cl>>& GetPortals() const { return m_Portals; }
  void FindVisibilityZones(const hkvVec3& point, std::vector<VisVisibilityZone_cl*>& zones) const;  // appends

  VSceneEnvironment m_Environment;
  VString m_SkyModel;  // file of what is drawn around the eye; "" for none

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
