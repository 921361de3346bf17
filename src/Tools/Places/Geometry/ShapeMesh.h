#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"
#include "Tools/Places/Baking/BakedLight.h"

// Converts a shape, or the listed triangles of it, to a mesh with one submesh for each finish.
VMeshData MakeMesh(const Shape& shape, const std::vector<uint32_t>* triangles = nullptr,
                   const BakedLight* light = nullptr);

// Converts a shape's collision geometry to a mesh that is never drawn.
VMeshData MakeSolidMesh(const Shape& shape);
