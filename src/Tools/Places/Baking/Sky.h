#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"

// The night sky: a dome of clouds with stars and a crescent moon, drawn around the camera.
inline constexpr const char* kNightSkyTexture = "Textures/skyb/skyb_night.dds";
VMeshData MakeNightSky();
std::vector<uint8_t> PaintNightSky();  // returns the texture file's content
