#pragma once

class VMeshData;

// Adds simpler versions of the solid submeshes with many triangles. They are drawn from the distance at which the
// difference is about a pixel.
void AddLevelsOfDetail(VMeshData& mesh);
