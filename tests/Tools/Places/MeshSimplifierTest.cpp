#include "Tools/Places/Geometry/MeshSimplifier.h"

#include <cmath>
#include <numbers>
#include <numeric>

#include <gtest/gtest.h>

namespace
{
constexpr int kSides = 16;
constexpr float kLength = 200, kRadius = 2;

// A bar with sharp edges: each side has vertices and a column of the baked light of its own.
VMeshData MakeBar()
{
  VMeshData mesh;
  for (int side = 0; side < kSides; ++side)
  {
    const auto getDirection = [&](float edge) {
      const float angle = (static_cast<float>(side) + edge) * 2 * std::numbers::pi_v<float> / kSides;
      return hkvVec3(std::cos(angle), std::sin(angle), 0);
    };
    const auto first = static_cast<uint32_t>(mesh.vertices.size());
    for (const int edge : {0, 1})
      for (const float height : {0.0f, kLength})
      {
        // The next side's first edge must lie in the very same place.
        const int corner = (side + edge) % kSides;
        const float angle = static_cast<float>(corner) * 2 * std::numbers::pi_v<float> / kSides;
        const hkvVec3 position(std::cos(angle) * kRadius, std::sin(angle) * kRadius, height);
        mesh.vertices.push_back({position, getDirection(0.5f), {0, 0, 1, 1}, {}});
        mesh.lightmapCoords.push_back({static_cast<float>(side), height / kLength});
      }
    for (const uint32_t corner : {0, 1, 2, 2, 1, 3})
      mesh.indices.push_back(first + corner);
  }
  return mesh;
}
}

TEST(MeshSimplifierTest, ThinBarsLoseEdgesButNeitherThicknessNorLight)
{
  VMeshData mesh = MakeBar();
  const std::vector<MeshSimplifier::Indices> pieces = SplitIntoPieces(mesh, mesh.indices);
  ASSERT_EQ(pieces.size(), 1u);

  const MeshSimplifier::Indices simple = MeshSimplifier(mesh, pieces[0]).Simplify(5);

  EXPECT_LE(simple.size(), mesh.indices.size() / 2);
  hkvAlignedBBox box;
  for (size_t i = 0; i < simple.size(); i += 3)
    for (size_t corner = i; corner < i + 3; ++corner)
    {
      box.ExpandToInclude(mesh.vertices[simple[corner]].position);
      EXPECT_EQ(mesh.lightmapCoords[simple[corner]].x, mesh.lightmapCoords[simple[i]].x) << "light of another side";
    }
  EXPECT_EQ(box.GetExtent().z, kLength);
  EXPECT_GT(std::max(box.GetExtent().x, box.GetExtent().y), 1.4f * kRadius);
}
