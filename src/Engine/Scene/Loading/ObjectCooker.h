#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"

#include <functional>

class VArchive;
struct VLinkRecord;

// Brings what a level's file says about an object into an archive, in the form that the object's class reads. For that
// it makes a draft of the class, which never joins the scene, sets its variables and lets it write itself. The object
// itself must stand in its place already: drafts of components belong to it, and some look around from there.
class VObjectCooker
{
public:
  // The finder gives the target of a link, or null after a warning.
  using TargetFinder = std::function<VisTypedEngineObject_cl*(int64_t id, int line)>;
  VObjectCooker(const VString& fileName, TargetFinder findTarget)
      : m_FileName(fileName),
        m_FindTarget(std::move(findTarget))
  {}

  void WriteObject(VArchive& archive, const VObjectRecord& record, const VisTypedEngineObject_cl& object) const;
  void WriteComponent(VArchive& archive, const VComponentRecord& record, VisTypedEngineObject_cl& owner) const;

  // Warns about each property of the object and its components that does not survive the class's Serialize.
  void CheckProperties(const VObjectRecord& record) const;

private:
  void CheckRoundTrip(VisTypedEngineObject_cl& draft, const std::vector<VPropertyRecord>& properties) const;
  void AddNode(VisPath_cl& path, const VPathNodeRecord& record) const;
  void SetProperties(VTypedObject& draft, const std::vector<VPropertyRecord>& properties) const;
  void Link(VisTypedEngineObject_cl& draft, const VLinkRecord& record) const;

  const VString& m_FileName;
  TargetFinder m_FindTarget;
};
