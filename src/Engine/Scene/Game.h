#pragma once

#include <cstdint>

class VisBaseEntity_cl;
class VisPath_cl;
class VisTypedEngineObject_cl;
struct hkvVec3;

// What game code asks of the engine as a whole. Main thread only.
class VisGame_cl
{
public:
  // Makes an entity of a class by name, places it, gives it its model and initialises it. Null when there is no such
  // class, or no model of a name that isn't empty.
  static VisBaseEntity_cl* CreateEntity(const char* className, const hkvVec3& position, const char* model = "");
  static void RemoveEntity(VisBaseEntity_cl* entity);  // at the end of the frame; null is fine
  static VisPath_cl* SearchPath(const char* key);  // the first path with that key that belongs to the scene, or null

  // Calls the target's MessageFunction at once; a null target gets nothing. Messages.h has the ids.
  static void SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA = 0, intptr_t paramB = 0);

  // The last finished picture with everything on it, 24 bit; ".png" and ".bmp". False after a warning.
  static bool SaveScreenShot(const char* path, bool alpha = false, bool withInterface = true);
};
