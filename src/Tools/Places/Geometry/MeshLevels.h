#pragma once

class VMeshData;

// Gives the dense solid submeshes simpler versions, which take their place from the distance at which the difference
// is about a pixel.
void AddLevelsOfDetail(VMeshData& mesh);
