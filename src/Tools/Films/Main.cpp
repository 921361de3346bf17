// Makes a video from stills of the game and its sounds.
//
//   VaelFilms STORYBOARD.xml STILLS DATA FILM.wmv

#include "Tools/Films/Storyboard.h"

#include <cstdio>
#include <stdexcept>

int main(int argumentCount, char** arguments)
try
{
  if (argumentCount != 5)
    throw std::runtime_error("usage: VaelFilms STORYBOARD.xml STILLS DATA FILM.wmv");
  Storyboard(arguments[1], arguments[2], arguments[3]).WriteFilm(arguments[4]);
  return 0;
}
catch (const std::exception& error)
{
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
