#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <memory>

class Cutscene;
class VisBaseEntity_cl;
class VisObject3D_cl;
class VisPathNode_cl;

// Follows a position that a level names by text. It holds no references, so delete it before its target can be
// destroyed.
class PositionTracker
{
public:
  virtual ~PositionTracker() = default;
  virtual hkvVec3 GetPosition() const = 0;
  virtual void GetOrientation(hkvVec3& position, hkvQuat& rotation) const = 0;
  virtual VisPathNode_cl* GetPathNode() const { return nullptr; }  // the node that it is on, if any
  virtual VisObject3D_cl* GetObject() const { return nullptr; }    // the object that it follows, if any
  virtual const char* GetBoneName() const { return nullptr; }      // "" for an entity's pivot
  virtual bool HasExplicitBone() const { return false; }           // true if the text named the bone
  virtual VString GetZoneName() const { return ""; }               // the zone named in a marker's text
};

// Returns null if the text does not resolve. The forms are:
//
//   <object>                                   an entity at its bone "Head", if it has one
//   <entity>,<bone>  <entity>,Pivot
//   <path>  <path>,<node>                      without a node the last one
//   Marker:x,y,z[#comment|@zone][,<place>]    relative to the place, if there is one
//   Calculate:1,,<place>                       the ground below it
//   Calculate:2,x|y|z,<place>                  moved along the axes of the place's object
//   Calculate:4,,<path>,<node>                 1 m further on the way of the cutscene's enemy
std::unique_ptr<PositionTracker> CreatePositionTracker(const char* text, Cutscene* cutscene = nullptr);

// For objects in hand. Null without the object or the bone; an empty name means the head.
std::unique_ptr<PositionTracker> CreateBonePositionTracker(VisBaseEntity_cl* entity, std::string_view boneName,
                                                           bool isExplicit = true);
std::unique_ptr<PositionTracker> CreatePositionTrackerFromObject(VisObject3D_cl* object);

// The ground up to 10 m below the position, or the position itself.
hkvVec3 DropToGround(const hkvVec3& position, const VisBaseEntity_cl* ignored = nullptr);
