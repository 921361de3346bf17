#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <cstdint>

class VisBaseEntity_cl;
class VisTypedEngineObject_cl;

// Message ids for VisGame_cl::SendMsg, with its parameters A and B. Parameters that are not listed are 0.
enum VisMessage : int
{
  VAEL_MSG_SMART_OBJECT_EVENT = 1,  // A: const int*, 2 new event sequence, 0 interaction finished
  VAEL_MSG_HIT = 2,                 // A: const HitRecord*
  VAEL_MSG_SAVE_STATE = 3,  // the save stream is current; not forwarded to components, which get their own message
  VAEL_MSG_LOAD_STATE = 4,  // like VAEL_MSG_SAVE_STATE
  VAEL_MSG_SENSOR_MODIFICATION_ENABLE = 5,  // A: const std::string*, the modification's name
  VAEL_MSG_SENSOR_MODIFICATION_DISABLE = 6,
  VAEL_MSG_QUIP = 7,  // A: const std::string*, copied by the receiver
  VAEL_MSG_MASS_CONFUSION = 8,
  VAEL_MSG_BONE_PROXY_BINDING = 9,   // A: VSkeletalBoneProxyObject*, B: bone index
  VAEL_MSG_BONE_MATRIX = 10,         // A: bone index, B: float[16] to fill, by columns
  VAEL_MSG_CONTACT = 10000,          // A: the contact report, B: its size
  VAEL_MSG_LIST_LINKS = 11003,       // A: std::vector<ObjectLink>* to append to
  VAEL_MSG_MAY_LINK = 11004,         // A: ObjectLink*, whose isAllowed is the answer
  VAEL_MSG_LINKED = 11005,           // A: const ObjectLink*
  VAEL_MSG_UNLINKED = 11006,         // A: const ObjectLink*
  VAEL_MSG_DROPDOWN_VALUES = 11009,  // A: const char*, the list's name, B: the texts to append to
  VAEL_MSG_TRIGGER = 65537,          // A: source component, B: target component
};

// A link slot of an object, which a level file can connect to another object, such as a door's second wing.
struct ObjectLink
{
  VString name;  // display name
  VString id;    // the name used in level files
  int type = 0;
  int index = 0;
  VisTypedEngineObject_cl* target = nullptr;
  bool isAllowed = false;
};

enum class HitKind : int32_t
{
  Ordinary = 0,
  Stun = 1,  // for 2 s
  BullRush = 2,
  Stomp = 3
};

struct HitRecord
{
  VisBaseEntity_cl* hittingObject = nullptr;  // the grenade; null for bullets
  VisBaseEntity_cl* sender = nullptr;         // the shooter
  HitKind kind = HitKind::Ordinary;
  int32_t damagePoints = 0;
  int32_t damageHits = 0;  // above 1: damage over time
  hkvVec3 position = hkvVec3::Unset();
  hkvVec3 direction = hkvVec3::Unset();  // direction of the hit, or the normal of the surface that was hit

  VisBaseEntity_cl* GetAttacker() const { return sender ? sender : hittingObject; }
};
