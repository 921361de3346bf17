#include "Game/App/Program/GameMain.h"

int main(int argumentCount, char** arguments)
{
  return EndProcess(RunGame({arguments + 1, arguments + argumentCount}));
}
