#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"

#include <cstdint>

class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

// Carries one object: a cover, an annotation box, a zone resource (null for the main layer).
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

// A named event: of an animation's state machine, or of a timed job.
class NamedEventData : public IVisCallbackDataObject_cl
{
public:
  NamedEventData(VisCallback_cl* sender, const char* name, intptr_t value)
      : IVisCallbackDataObject_cl(sender),
        m_Name(name),
        m_Value(value)
  {}
  VString m_Name;
  intptr_t m_Value;  // compared, never followed
};

class StagePortalCrossedData : public IVisCallbackDataObject_cl
{
public:
  StagePortalCrossedData(VisCallback_cl* sender, const VString& entered, const VString& left)
      : IVisCallbackDataObject_cl(sender),
        m_Entered(entered),
        m_Left(left)
  {}
  VString m_Entered;  // stage names
  VString m_Left;
};

// Notices that the game's subsystems send each other.
struct ProgramCallbacks
{
  VisCallback_cl OnAnimationEvent;      // NamedEventData
  VisCallback_cl OnAnimationFinished;   // AnimationFinishedData
  VisCallback_cl OnJobNotification;     // NamedEventData: "FinishedFadeOut", "FinishedFadeIn"; value: who is meant
  VisCallback_cl OnAnnotationBoxAdded;  // ObjectCallbackData, as for all that follow
  VisCallback_cl OnAnnotationBoxRemoved;
  VisCallback_cl OnCoverAdded;
  VisCallback_cl OnCoverRemoved;

  VisCallback_cl OnMovementFinished;  // EntityEventData: it has reached its destination
  VisCallback_cl OnMovementStopped;   // EntityEventData: its move has failed or was stopped

  VisCallback_cl OnStagePortalCrossed;  // StagePortalCrossedData

  // Strictly in pairs for each zone, and for the main layer with a null object.
  VisCallback_cl OnBeforeZoneLoaded;
  VisCallback_cl OnAfterZoneLoaded;
  VisCallback_cl OnBeforeZoneUnloaded;
  VisCallback_cl OnAfterZoneUnloaded;

  // Those of characters, the avatar, cutscenes and the guards' world join them here, with the classes of their data.
};

extern ProgramCallbacks g_Callbacks;

// The event callback of the animation state machines: raises OnAnimationEvent.
void ForwardAnimationEvent(const char* name, intptr_t value);
