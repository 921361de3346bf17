#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>

class VisBaseEntity_cl;
class VisPath_cl;
class VisTypedEngineObject_cl;
struct hkvVec3;

// General engine services for game code. Main thread only.
class VisGame_cl
{
public:
  // Creates an entity by class name, sets its position, model and variables, and initialises it. Returns null if the
  // class is unknown or the named model is missing.
  static VisBaseEntity_cl* CreateEntity(const char* className, const hkvVec3& position, const char* model = "",
                                        const std::map<VString, VString>* variables = nullptr);
  static void RemoveEntity(VisBaseEntity_cl* entity);  // deferred to the end of the frame; null is ignored
  static VisPath_cl* SearchPath(const char* key);      // first path with that key in the scene, or null

  // Calls the target's MessageFunction immediately; a null target is ignored. The ids are in Messages.h.
  static void SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA = 0, intptr_t paramB = 0);

  // Saves the last presented frame, interface included, as a 24-bit ".png" or ".bmp". Warns and returns false on
  // failure.
  static bool SaveScreenShot(const char* path, bool alpha = false, bool withInterface = true);
};
