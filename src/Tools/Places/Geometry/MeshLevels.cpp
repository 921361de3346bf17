#include "Tools/Places/Geometry/MeshLevels.h"

#include "Engine/Scene/Meshes/MeshFile.h"
#include "Tools/Places/Geometry/MeshSimplifier.h"

#include <algorithm>
#include <iterator>

namespace
{
using Indices = std::vector<uint32_t>;

constexpr struct
{
  float distance;  // cm from the camera to the border of the submesh
  float error;     // cm
} kDetailLevels[] = {{250, 0.8f}, {800, 2.5f}, {1600, 5.0f}, {3200, 10.0f}};

// Returns triangles without area at the outermost vertices. The game measures distances to the centre of a submesh's
// box, so all levels need the same box. Then exactly one of them is drawn at any distance.
Indices MakeBoxKeepers(const VMeshData& mesh, const Indices& indices)
{
  Indices keepers;
  for (int axis = 0; axis < 3; ++axis)
  {
    const auto [low, high] =
        std::ranges::minmax(indices, {}, [&](uint32_t index) { return mesh.vertices[index].position[axis]; });
    keepers.insert(keepers.end(), {low, low, low, high, high, high});
  }
  return keepers;
}

float GetRadius(const VMeshData& mesh, const Indices& indices)
{
  hkvAlignedBBox box;
  for (const uint32_t index : indices)
    box.ExpandToInclude(mesh.vertices[index].position);
  return (box.m_vMax - box.m_vMin).GetLength() * 0.5f;
}

void AddLevelsOfSubmesh(VMeshData& mesh, size_t submesh)
{
  // Indices that a level must save, because it costs an additional surface with shaders.
  constexpr size_t kLeastSaving = 100 * 3;
  constexpr float kShareOfRadius = 0.6f;  // share of the box's radius; the corners of a submesh's box are mostly empty
  const VSubmeshData original = mesh.submeshes[submesh];
  const auto first = mesh.indices.begin() + original.firstIndex;
  const Indices indices(first, first + original.indexCount);
  const Indices keepers = MakeBoxKeepers(mesh, indices);
  const float reach = GetRadius(mesh, indices) * kShareOfRadius;
  std::vector<MeshSimplifier> pieces;
  for (const Indices& piece : SplitIntoPieces(mesh, indices))
    pieces.emplace_back(mesh, piece);
  for (const auto& [distance, error] : kDetailLevels)
  {
    if (original.farDistance > 0.0f && reach + distance >= original.farDistance)
      return;
    Indices simple;
    for (MeshSimplifier& piece : pieces)
      std::ranges::copy(piece.Simplify(error), std::back_inserter(simple));
    const size_t finerCount = mesh.submeshes[submesh].indexCount;
    if (simple.size() + std::max(kLeastSaving, finerCount / 8) > finerCount)
      continue;
    simple.insert(simple.end(), keepers.begin(), keepers.end());
    VSubmeshData level = original;
    level.levelOfDetail = 1;  // keeps the level out of ray tests and collision
    level.firstIndex = static_cast<uint32_t>(mesh.indices.size());
    level.indexCount = static_cast<uint32_t>(simple.size());
    level.nearDistance = mesh.submeshes[submesh].farDistance = reach + distance;
    submesh = mesh.submeshes.size();
    mesh.submeshes.push_back(level);
    mesh.indices.insert(mesh.indices.end(), simple.begin(), simple.end());
  }
}
}

void AddLevelsOfDetail(VMeshData& mesh)
{
  constexpr uint8_t kOpaque = 0, kCutOut = 4;
  const size_t count = mesh.submeshes.size();
  for (size_t i = 0; i < count; ++i)
    if ((mesh.submeshes[i].transparency == kOpaque || mesh.submeshes[i].transparency == kCutOut) &&
        mesh.submeshes[i].indexCount > 0)
      AddLevelsOfSubmesh(mesh, i);
}
