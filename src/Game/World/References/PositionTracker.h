#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <memory>

class Cutscene;
class VisBaseEntity_cl;
class VisObject3D_cl;
class VisPathNode_cl;

// Provides the current position of an object or place to which a level refers. It doesn't keep its target alive, so
// delete it before the target can be destroyed.
class PositionTracker
{
public:
  virtual ~PositionTracker() = default;
  virtual hkvVec3 GetPosition() const = 0;
  virtual void GetOrientation(hkvVec3& position, hkvQuat& rotation) const = 0;
  // Node of a path if the text refers to one, otherwise null.
  virtual VisPathNode_cl* GetPathNode() const { return nullptr; }
  virtual VisObject3D_cl* GetObject() const { return nullptr; }  // object that the tracker follows, or null
  virtual const char* GetBoneName() const { return nullptr; }    // "" for the pivot of an entity
  virtual bool HasExplicitBone() const { return false; }         // true if the text contains the name of the bone
  virtual VString GetZoneName() const { return ""; }             // zone in the text of a marker
};

// Returns null if the text can't be resolved. It may have these forms:
//
//   <object>                                   an entity at its bone "Head", if it has one
//   <entity>,<bone>  <entity>,Pivot
//   <path>  <path>,<node>                      without a node the last one
//   Marker:x,y,z[#comment|@zone][,<place>]    relative to the place, if there is one
//   Calculate:1,,<place>                       the ground below it
//   Calculate:2,x|y|z,<place>                  moved along the axes of the place's object
//   Calculate:4,,<path>,<node>                 1 m further on the way of the cutscene's enemy
std::unique_ptr<PositionTracker> CreatePositionTracker(const char* text, Cutscene* cutscene = nullptr);

// Creates a tracker for an entity. Returns null if the entity or the bone is missing. An empty name means the head.
std::unique_ptr<PositionTracker> CreateBonePositionTracker(VisBaseEntity_cl* entity, std::string_view boneName,
                                                           bool isExplicit = true);
std::unique_ptr<PositionTracker> CreatePositionTrackerFromObject(VisObject3D_cl* object);

// Returns the ground below the position if it is at most 10 m away, otherwise the position itself.
hkvVec3 DropToGround(const hkvVec3& position, const VisBaseEntity_cl* ignored = nullptr);
