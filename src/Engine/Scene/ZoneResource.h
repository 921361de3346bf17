#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/LightGrid.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <list>
#include <optional>
#include <vector>

struct VExposure  // tone-mapping exposure
{
  bool isAutomatic = true;
  float minimum = 0.0f;
  float maximum = 0.0f;
};

enum class VZoneProgress : int32_t
{
  NotLoaded = 0,
  ReadingFile = 1,
  CreatingObjects = 2,
  Loaded = 3
};

// A streaming zone: a file of objects that is loaded and unloaded as a whole while the scene runs.
class VisZoneResource_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  ~VisZoneResource_cl() override;

  VString m_Name;      // spelled as in the scene file; may be empty
  VString m_FileName;  // "Museum/yard.zone"
  hkvAlignedBBox m_BoundingBox;
  VZoneProgress m_Progress = VZoneProgress::NotLoaded;
  std::optional<VLightGrid_cl> m_LightGrid;  // set if the zone has its own ambient colour
  float m_LastUseTime = 0.0f;                // time on the clock VManagedResource::g_fGlobalTime

  // Returns a copy of the list of the zone's live objects, in the order in which they joined.
  std::vector<VisTypedEngineObject_cl*> GetObjects() const { return {m_Objects.begin(), m_Objects.end()}; }

private:
  friend class VisTypedEngineObject_cl;
  std::list<VisTypedEngineObject_cl*> m_Objects;
};
