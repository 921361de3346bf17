#pragma once

#include "Tools/Sounds/Effects/RecipeBook.h"
#include "Tools/Sounds/Music/Score.h"

// Returns the XML text of the game's event file. Throws a SoundSourceError for a sound that is neither in the recipes
// nor in the score.
std::string MakeEventFile(const RecipeBook& book, const std::vector<MusicPiece>& pieces);
