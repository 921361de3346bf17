#pragma once

#include "Engine/Base/Bounds.h"
#include "Engine/Base/Color.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <vector>

enum class VZoneProgress : int32_t
{
  NotLoaded = 0,
  ReadingFile = 1,
  CreatingObjects = 2,
  Loaded = 3
};

// A file of objects that is loaded and unloaded as a whole while the scene runs.
class VisZoneResource_cl : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  VisZoneResource_cl();
  ~VisZoneResource_cl() override;

  VString m_Name;      // as the scene's file spells it; may be empty
  VString m_FileName;  // "Museum/yard.zone"
  hkvAlignedBBox m_BoundingBox;
  VZoneProgress m_Progress = VZoneProgress::NotLoaded;
  bool m_HasAmbient = false;
  VColorRef m_Ambient;
  float m_LastUseTime = 0.0f;  // of the resource clock

  // Its living objects in the order in which they joined; the zone holds a reference on each.
  void AddObject(VisTypedEngineObject_cl* object);
  void RemoveObject(VisTypedEngineObject_cl* object);
  const std::vector<VSmartPtr<VisTypedEngineObject_cl>>& GetObjects() const { return m_Objects; }

private:
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};
