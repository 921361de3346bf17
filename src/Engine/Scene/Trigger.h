#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"

#include <vector>

class VisTriggerTargetComponent_cl;

// A trigger source, which fires its targets in link order. Components are identified by their ID strings. Links are not
// archived; they come from the level file.
class VisTriggerSourceComponent_cl : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  explicit VisTriggerSourceComponent_cl(const char* id = "") { SetComponentIDText(id); }
  ~VisTriggerSourceComponent_cl() override;

  void LinkTo(VisTriggerTargetComponent_cl* target);  // links both sides; a duplicate link is ignored
  void Unlink(VisTriggerTargetComponent_cl* target);
  int GetTargetCount() const { return static_cast<int>(m_Targets.size()); }
  VisTriggerTargetComponent_cl* GetTarget(int index) const { return m_Targets[static_cast<size_t>(index)]; }

  // Fires every target in order, allowing for changes to the list. Recursive calls are ignored.
  void TriggerAllTargets();

private:
  std::vector<VisTriggerTargetComponent_cl*> m_Targets;
  bool m_IsFiring = false;
};

// A trigger target. It sends VAEL_MSG_TRIGGER to its owner when a source fires.
class VisTriggerTargetComponent_cl : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  explicit VisTriggerTargetComponent_cl(const char* id = "") { SetComponentIDText(id); }
  ~VisTriggerTargetComponent_cl() override;

  void OnTrigger(VisTriggerSourceComponent_cl* source);
  const std::vector<VisTriggerSourceComponent_cl*>& GetSources() const { return m_Sources; }

private:
  friend class VisTriggerSourceComponent_cl;
  std::vector<VisTriggerSourceComponent_cl*> m_Sources;
};

enum class VTriggerShape : int32_t
{
  Box = 0,
  Sphere = 1,
  Cylinder = 2
};

// A volume that detects the special entity (the avatar) and observed entities entering and leaving. It has the sources
// "OnAvatarEnter", "OnAvatarLeave", "OnObjectEnter" and "OnObjectLeave". An entity that is disposed or no longer
// observed leaves without firing anything.
class TriggerBoxEntity_cl : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  TriggerBoxEntity_cl();
  static void TriggerBoxEntity_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void ThinkFunction() override;

  static void SetSpecialEntity(VisBaseEntity_cl* entity);  // null for none
  static void AddObservedEntity(VisBaseEntity_cl* entity);
  static void RemoveObservedEntity(VisBaseEntity_cl* entity);
  // While this is 1, the special entity neither enters nor leaves boxes. Its new position is evaluated when the value
  // returns to 0.
  static void SetSpecialEntityTeleporting(int teleporting);

  bool ContainsPoint(const hkvVec3& point) const;  // tests the exact shape, boundary included
  hkvAlignedBBox GetLocalBox() const;              // relative to the position; encloses a sphere
  hkvAlignedBBox GetWorldBox() const;              // encloses the whole shape
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetEntitiesInside() const { return m_Inside; }
  void SetEntitiesInside(std::vector<VWeakPtr<VisBaseEntity_cl>> entities) { m_Inside = std::move(entities); }

  // A box that is not watching forgets the entities inside, and fires nothing.
  void SetWatching(bool isWatching);
  bool IsWatching() const { return GetThinkFunctionStatus() && !IsDisposed(); }

  VTriggerShape m_Shape = VTriggerShape::Box;
  hkvVec3 m_Size{100, 100, 100};  // full edge lengths, centred on the position; x is a cylinder's diameter
  float m_Radius = 50.0f;         // radius of a sphere
  bool m_IsOriented = false;      // the box rotates with the entity
  bool m_RemoveAfterTrigger = false;

protected:
  bool m_IsInside = false;  // for derived classes that watch something else

private:
  enum Event
  {
    kAvatarEnter,
    kAvatarLeave,
    kObjectEnter,
    kObjectLeave,
    kEventCount
  };
  static void ForgetInAllBoxes(const VisBaseEntity_cl* entity);
  void Watch(VisBaseEntity_cl& entity, Event enter, Event leave);
  bool HasPassedThrough(VisBaseEntity_cl& entity, const hkvVec3& center);
  void Fire(Event event);

  VSmartPtr<VisTriggerSourceComponent_cl> m_Sources[kEventCount];
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Inside;  // in the order in which they entered
  struct Place
  {
    VWeakPtr<VisBaseEntity_cl> entity;
    hkvVec3 center;  // of its body
  };
  std::vector<Place> m_LastPlaces;  // where the watched entities were in the previous frame
};
