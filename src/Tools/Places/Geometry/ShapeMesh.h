#pragma once

#include "Engine/Scene/Meshes/MeshFile.h"
#include "Tools/Places/Baking/BakedLight.h"

#include <functional>
#include <string>

// Converts a shape, or the listed triangles of it, to a mesh with one submesh for each finish.
VMeshData MakeMesh(const Shape& shape, const std::vector<uint32_t>* triangles = nullptr,
                   const BakedLight* light = nullptr);

// Converts a shape's collision geometry to a mesh that is never drawn. Its surfaces are named after their material and
// the echo of their room, such as "wood_hall".
VMeshData MakeSolidMesh(const Shape& shape, const std::function<std::string(const hkvVec3& point)>& getEcho);
