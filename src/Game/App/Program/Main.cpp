#include "Game/App/Program/GameMain.h"

#include <cstdlib>

int main(int argumentCount, char** arguments)
{
  // Xlib calls exit() in the middle of a frame when it loses the display. Destructors would then wait for ever.
  std::atexit([] { EndProcess(EXIT_FAILURE); });
  return EndProcess(RunGame({arguments + 1, arguments + argumentCount}));
}
