#pragma once

#include <cstdint>

class VisTypedEngineObject_cl;

// What game code asks of the engine as a whole. Main thread only.
class VisGame_cl
{
public:
  // Calls the target's MessageFunction at once; a null target gets nothing. Messages.h has the ids.
  static void SendMsg(VisTypedEngineObject_cl* target, int id, intptr_t paramA = 0, intptr_t paramB = 0);

  // The last finished picture with everything on it, 24 bit; ".png" and ".bmp". False after a warning.
  static bool SaveScreenShot(const char* path, bool alpha = false, bool withInterface = true);
};
