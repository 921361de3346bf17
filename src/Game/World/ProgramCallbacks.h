#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <cstdint>

class Cutscene;
class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

// Callback data that consists of one object: a cover, an annotation box, or a zone, where null is the main layer.
class ObjectCallbackData : public IVisCallbackDataObject_cl
{
public:
  ObjectCallbackData(VisCallback_cl* sender, VisTypedEngineObject_cl* object)
      : IVisCallbackDataObject_cl(sender),
        m_Object(object)
  {}
  VisTypedEngineObject_cl* m_Object;
};

class EntityEventData : public IVisCallbackDataObject_cl
{
public:
  EntityEventData(VisCallback_cl* sender, VisBaseEntity_cl* entity)
      : IVisCallbackDataObject_cl(sender),
        m_Entity(entity)
  {}
  VisBaseEntity_cl* m_Entity;
};

// A named event of an animation state machine or a timed job.
class NamedEventData : public IVisCallbackDataObject_cl
{
public:
  NamedEventData(VisCallback_cl* sender, const char* name, intptr_t value)
      : IVisCallbackDataObject_cl(sender),
        m_Name(name),
        m_Value(value)
  {}
  VString m_Name;
  intptr_t m_Value;  // only used for comparisons
};

class CutsceneEndedData : public IVisCallbackDataObject_cl
{
public:
  CutsceneEndedData(VisCallback_cl* sender, Cutscene* cutscene, bool isCancelled)
      : IVisCallbackDataObject_cl(sender),
        m_Cutscene(cutscene),
        m_IsCancelled(isCancelled)
  {}
  Cutscene* m_Cutscene;
  bool m_IsCancelled;
};

class PositionEventData : public IVisCallbackDataObject_cl
{
public:
  PositionEventData(VisCallback_cl* sender, const hkvVec3& position)
      : IVisCallbackDataObject_cl(sender),
        m_Position(position)
  {}
  hkvVec3 m_Position;
};

class SkillActivatedData : public IVisCallbackDataObject_cl
{
public:
  SkillActivatedData(VisCallback_cl* sender, const VString& skillId)
      : IVisCallbackDataObject_cl(sender),
        m_SkillId(skillId)
  {}
  VString m_SkillId;
};

class StagePortalCrossedData : public IVisCallbackDataObject_cl
{
public:
  StagePortalCrossedData(VisCallback_cl* sender, const VString& entered, const VString& left)
      : IVisCallbackDataObject_cl(sender),
        m_Entered(entered),
        m_Left(left)
  {}
  VString m_Entered;  // names of stages
  VString m_Left;
};

// The callbacks through which the game's subsystems notify each other.
struct ProgramCallbacks
{
  VisCallback_cl OnAnimationEvent;     // NamedEventData
  VisCallback_cl OnAnimationFinished;  // AnimationFinishedData
  // NamedEventData with the name "FinishedFadeOut" or "FinishedFadeIn"; the value is the listener's address.
  VisCallback_cl OnJobNotification;
  VisCallback_cl OnAnnotationBoxAdded;  // ObjectCallbackData, like the next callbacks
  VisCallback_cl OnAnnotationBoxRemoved;
  VisCallback_cl OnCoverAdded;
  VisCallback_cl OnCoverRemoved;
  VisCallback_cl OnCamperSpotAdded;
  VisCallback_cl OnCamperSpotRemoved;
  VisCallback_cl OnAIWaypointAdded;
  VisCallback_cl OnAIWaypointRemoved;

  VisCallback_cl OnMovementFinished;  // EntityEventData: the entity has reached its destination
  VisCallback_cl OnMovementStopped;   // EntityEventData: the entity's move has failed or was stopped

  // Events of the avatar
  VisCallback_cl OnSkillActivated;         // SkillActivatedData
  VisCallback_cl OnAvatarTeleportStarted;  // PositionEventData: the position before the teleport
  VisCallback_cl OnTeleportFinished;       // end of a teleport or a move into cover; no data
  VisCallback_cl OnDashFinished;           // no data
  VisCallback_cl OnInstantKillFinished;    // InstantKillFinishedData

  VisCallback_cl OnStagePortalCrossed;  // StagePortalCrossedData

  // Triggered in pairs, before and after each zone is loaded and unloaded. For the main layer, the object is null.
  VisCallback_cl OnBeforeZoneLoaded;
  VisCallback_cl OnAfterZoneLoaded;
  VisCallback_cl OnBeforeZoneUnloaded;
  VisCallback_cl OnAfterZoneUnloaded;

  VisCallback_cl OnCutsceneEnded;     // CutsceneEndedData
  VisCallback_cl OnAvatarTeleported;  // triggered by a cutscene node; no data
};

extern ProgramCallbacks g_Callbacks;

// Passes events of the animation state machines on to OnAnimationEvent.
void ForwardAnimationEvent(const char* name, intptr_t value);
