#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/VString.h"

#include <memory>

class Cutscene;
class VisObject3D_cl;
class VisPathNode_cl;

// Knows where a place is at this moment that a level names by text. It keeps nothing alive: drop it before what it
// follows can go.
class PositionTracker
{
public:
  virtual ~PositionTracker() = default;
  virtual hkvVec3 GetPosition() const = 0;
  virtual void GetOrientation(hkvVec3& position, hkvQuat& rotation) const = 0;
  virtual VisPathNode_cl* GetPathNode() const { return nullptr; }  // on which it stands
  virtual VisObject3D_cl* GetObject() const { return nullptr; }    // that it follows
  virtual const char* GetBoneName() const { return nullptr; }      // "" for an entity's pivot
  virtual bool HasExplicitBone() const { return false; }           // the text has named it
  virtual VString GetZoneName() const { return ""; }               // written into a marker's text
};

// Null when the text names no place:
//
//   <object>                                   an entity at its bone "Head", if it has one
//   <entity>,<bone>  <entity>,Pivot
//   <path>  <path>,<node>                      without a node the last one
//   Marker:x,y,z[#comment][@zone][,<place>]    relative to the place, if there is one
//   Calculate:1,,<place>                       the ground below it
//   Calculate:2,x|y|z,<place>                  moved along the axes of the place's object
std::unique_ptr<PositionTracker> CreatePositionTracker(const char* text, Cutscene* cutscene = nullptr);
