#pragma once

#include "Tools/Characters/FigureMesh.h"
#include "Tools/Textures/TextureMaker.h"

// Bakes colour with ambient occlusion, normals and gloss from the figure's distance function into the mesh's atlas.
TexturePictures BakeTextures(const Figure& figure, const FigureMesh& mesh);
