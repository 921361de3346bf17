#pragma once

#include "Tools/Characters/Figure/Paint.h"

// Paints flushed cheeks, dark sockets, lashes, brows, lips and stubble over the plain skin.
void PaintFace(const Figure& figure, const hkvVec3& p, Paint& skin);
float GetFaceRelief(const Figure& figure, const hkvVec3& p);  // furrows of the forehead
hkvVec3 GetEyeColor(const Figure& figure, const hkvVec3& p);
