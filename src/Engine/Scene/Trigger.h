#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Entity.h"

#include <vector>

class VisTriggerTargetComponent_cl;

// Sets off its targets, in the order in which they were linked. Components are told apart by their ID texts. Links are
// not archived: the level's file has them.
class VisTriggerSourceComponent_cl : public IVObjectComponent
{
  V_DECLARE_CLASS

public:
  explicit VisTriggerSourceComponent_cl(const char* id = "") { SetComponentIDText(id); }
  ~VisTriggerSourceComponent_cl() override;

  void LinkTo(VisTriggerTargetComponent_cl* target);  // both sides; a second link to one target does nothing
  void Unlink(VisTriggerTargetComponent_cl* target);
  int GetTargetCount() const { return static_cast<int>(m_Targets.size()); }
  VisTriggerTargetComponent_cl* GetTarget(int index) const { return m_Targets[static_cast<size_t>(index)]; }

  // Every target in order; the count is read again after each. While it runs, being fired again does nothing.
  void TriggerAllTargets();

private:
  std::vector<VisTriggerTargetComponent_cl*> m_Targets;
  bool m_IsFiring = false;
};

// Tells its owner, by message 65537, that a source has gone off.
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

// A space that notices who comes and goes: the special entity (the avatar) and the observed ones. Each box has the
// sources "OnAvatarEnter", "OnAvatarLeave", "OnObjectEnter" and "OnObjectLeave". Who is disposed, or watched no longer,
// leaves without setting off anything.
class TriggerBoxEntity_cl : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  TriggerBoxEntity_cl();
  static void TriggerBoxEntity_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void ThinkFunction() override;

  static void SetSpecialEntity(VisBaseEntity_cl* entity);  // or none
  static void AddObservedEntity(VisBaseEntity_cl* entity);
  static void RemoveObservedEntity(VisBaseEntity_cl* entity);
  // While 1 the special entity neither enters nor leaves; back at 0 its new place counts once.
  static void SetSpecialEntityTeleporting(int teleporting);

  bool ContainsPoint(const hkvVec3& point) const;  // by the shape, borders included
  hkvAlignedBBox GetLocalBox() const;              // around the position; of a sphere, the box that holds it
  hkvAlignedBBox GetWorldBox() const;              // holds the whole shape
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetEntitiesInside() const { return m_Inside; }

  VTriggerShape m_Shape = VTriggerShape::Box;
  hkvVec3 m_Size{100, 100, 100};  // whole edge lengths of the box around the position; a cylinder's x is its diameter
  float m_Radius = 50.0f;         // of a sphere
  bool m_IsOriented = false;      // boxes turn with the entity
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
  bool IsWatching() const { return GetThinkFunctionStatus() && !IsDisposed(); }
  void Watch(VisBaseEntity_cl& entity, Event enter, Event leave);
  void Fire(Event event);

  VSmartPtr<VisTriggerSourceComponent_cl> m_Sources[kEventCount];
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Inside;  // in the order in which they came
};
