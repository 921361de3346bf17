#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>

class VisBaseEntity_cl;
class VisPath_cl;
class VisTypedEngineObject_cl;
struct hkvVec3;

// What game code asks of the engine as a whole. Main thread only.
class VisGame_cl
{
public:
  // Makes an entity of a class by name, places it, gives it its model, sets its variables and initialises it. Null when
  // no entity has such a class, or when there is no model of a name that isn't empty.
  static VisBaseEntity_cl* CreateEntity(const char* className, const hkvVec3& position, const char* model = "",
                                        const std::map<VString, VString>* variables = nullptr);
  static void RemoveEntity(VisBaseEntity_cl* entity);  // at the end of the frame; null is fine
  static VisPath_cl* SearchPath(const char* key);  // the first path with that key that belongs to the scene, or null

  // Calls the target's MessageFunction at once; a null target gets nothing. Messages.h has the ids.
  static void SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA = 0, intptr_t paramB = 0);

  // The last finished picture with everything on it, 24 bit; ".png" and ".bmp". False after a warning.
  static bool SaveScreenShot(const char* path, bool alpha = false, bool withInterface = true);
};
