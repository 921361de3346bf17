#pragma once

#include "Tools/Sounds/Effects/RecipeBook.h"
#include "Tools/Sounds/Music/Score.h"

// The XML text of the game's event file. Throws a SoundSourceError for a sound that neither recipes nor score make.
std::string MakeEventFile(const RecipeBook& book, const std::vector<MusicPiece>& pieces);
