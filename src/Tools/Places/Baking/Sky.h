#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

// The night over the house: a dome of clouds with stars and a thin moon, drawn around the eye.
inline constexpr const char* kNightSkyTexture = "Textures/skyb/skyb_night.dds";
VMeshData MakeNightSky();
std::vector<uint8_t> PaintNightSky();  // the file of its texture
