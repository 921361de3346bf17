#pragma once

#include "Tools/Sounds/Music/Score.h"

// Plays all tracks and mixes them in a hall, with the piece's loudness. A loop has no seam and an exact number of
// samples.
StereoWave PerformPiece(const MusicPiece& piece);
