#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"
#include "Tools/Places/Baking/BakedLight.h"

// A shape, or those of its triangles that the list names, as the mesh of a model file: one submesh for each surface.
VMeshData MakeMesh(const Shape& shape, const std::vector<uint32_t>* triangles = nullptr,
                   const BakedLight* light = nullptr);

// What bodies and shots meet. It is never near enough to be drawn.
VMeshData MakeSolidMesh(const Shape& shape);
