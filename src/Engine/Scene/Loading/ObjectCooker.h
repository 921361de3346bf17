#pragma once

#include "Engine/Scene/Loading/LevelObjects.h"

#include <functional>

class IVObjectComponent;
class VArchive;
struct VLinkRecord;

// Returns whether the object accepts the component. If not, warns with the reason.
bool CanJoin(IVObjectComponent& component, VisTypedEngineObject_cl& owner, const VString& fileName, int line);

// Converts an object record of a level file into the archive format of the object's class. It creates a temporary
// "draft" instance outside the scene, sets its variables and serialises it. The real object must already be positioned,
// because component drafts use it as their owner.
class VObjectCooker
{
public:
  // Returns the target of a link, or warns and returns null.
  using TargetFinder = std::function<VisTypedEngineObject_cl*(int64_t id, int line)>;
  VObjectCooker(const VString& fileName, TargetFinder findTarget)
      : m_FileName(fileName),
        m_FindTarget(std::move(findTarget))
  {}

  void WriteObject(VArchive& archive, const VObjectRecord& record, const VisTypedEngineObject_cl& object) const;
  void WriteComponent(VArchive& archive, const VComponentRecord& record, VisTypedEngineObject_cl& owner) const;

  // Warns about components that the object refuses, and about each property that does not survive the class's
  // Serialize.
  void CheckProperties(const VObjectRecord& record) const;

private:
  void CheckRoundTrip(VisTypedEngineObject_cl& draft, const std::vector<VPropertyRecord>& properties) const;
  void AddNode(VisPath_cl& path, const VPathNodeRecord& record) const;
  void SetProperties(VTypedObject& draft, const std::vector<VPropertyRecord>& properties) const;
  void Link(VisTypedEngineObject_cl& draft, const VLinkRecord& record) const;

  const VString& m_FileName;
  TargetFinder m_FindTarget;
};
