#include "Tools/Places/Geometry/MeshSimplifier.h"

#include <cmath>
#include <numbers>
#include <numeric>

#include <gtest/gtest.h>

namespace
{
constexpr int kSides = 16;
constexpr float kLength = 200, kRadius = 2;

// Makes a bar with sharp edges. Each side has its own vertices and its own column of baked light.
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
        // The first edge of the next side must have exactly the same position.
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

// Makes a board with a frame and a middle that is a little deeper. Each of its nine faces has its own column of baked
// light.
VMeshData MakeSunkenPanel()
{
  struct Corner
  {
    float x, z;
  };
  constexpr Corner kRings[][4] = {{{0, 0}, {100, 0}, {100, 80}, {0, 80}},
                                  {{10, 10}, {90, 10}, {90, 70}, {10, 70}},
                                  {{12, 12}, {88, 12}, {88, 68}, {12, 68}}};
  constexpr float kDepths[] = {0, 0, 2};
  constexpr hkvVec3 kForwards(0, -1, 0);
  VMeshData mesh;
  const auto addFace = [&](std::initializer_list<std::pair<int, int>> corners, const hkvVec3& normal) {
    const auto first = static_cast<uint32_t>(mesh.vertices.size());
    for (const auto& [ring, corner] : corners)
    {
      mesh.vertices.push_back(
          {{kRings[ring][corner].x, kDepths[ring], kRings[ring][corner].z}, normal, {1, 0, 0, 1}, {}});
      mesh.lightmapCoords.push_back({static_cast<float>(first / 4), 0});
    }
    for (const uint32_t corner : {0, 2, 1, 0, 3, 2})
      mesh.indices.push_back(first + corner);
  };
  addFace({{2, 0}, {2, 1}, {2, 2}, {2, 3}}, kForwards);
  constexpr hkvVec3 kInwards[] = {{0, 0, 1}, {-1, 0, 0}, {0, 0, -1}, {1, 0, 0}};
  for (const int ring : {0, 1})
    for (int side = 0; side < 4; ++side)
      addFace({{ring, side}, {ring, (side + 1) % 4}, {ring + 1, (side + 1) % 4}, {ring + 1, side}},
              ring == 0 ? kForwards : (kForwards + kInwards[side]).GetNormalized());
  return mesh;
}
}

TEST(MeshSimplifierTest, TheMiddleOfAPanelTakesNoLightFromItsRim)
{
  VMeshData mesh = MakeSunkenPanel();
  const MeshSimplifier::Indices simple = MeshSimplifier(mesh, mesh.indices).Simplify(5);
  EXPECT_LT(simple.size(), mesh.indices.size());
  for (size_t i = 0; i < simple.size(); i += 3)
  {
    hkvVec3 middle;
    for (size_t corner = i; corner < i + 3; ++corner)
      middle += mesh.vertices[simple[corner]].position / 3.0f;
    if (std::abs(middle.x - 50) > 25 || std::abs(middle.z - 40) > 20)
      continue;
    for (size_t corner = i; corner < i + 3; ++corner)
      EXPECT_EQ(mesh.lightmapCoords[simple[corner]].x, 0.0f) << "of a triangle around " << middle.x << " " << middle.z;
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
