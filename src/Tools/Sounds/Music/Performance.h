#pragma once

#include "Tools/Sounds/Music/Score.h"

// Plays all tracks and mixes them in a hall, at the piece's loudness. A loop is seamless and exact to the sample.
StereoWave PerformPiece(const MusicPiece& piece);
