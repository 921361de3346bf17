/*
 * Takes characters from their text to the finished mesh and checks each stage. ParsePerson turns
 * text into a Person or reports a fault, ExtractSurface and SimplifySurface make a skin from a
 * distance function, and MakeCharacterModel builds a mesh whose submeshes each carry a level of
 * detail. The model tests read that mesh through its index ranges, so they see what the triangles
 * use.
 */
#include "Engine/Animation/HumanoidRig.h"
#include "Tools/Characters/CharacterModel.h"
#include "Tools/Characters/Figure/Volumes.h"
#include "Tools/Characters/Meshing/Charts.h"
#include "tests/Support/HeardErrors.h"

#include <map>
#include <numeric>
#include <set>

#include <gtest/gtest.h>

namespace
{
TEST(PersonTest, AFaultNamesItsLine)
{
  for (const char* line : {"hat #101010", "skin #12345", "skin #12345g", "build girth", "build girth 9", "face girth 1",
                           "textures body 500", "name guard"})
  {
    HeardErrors errors;
    EXPECT_FALSE(ParsePerson(std::string("name char_a\n// a comment\n") + line, "a.person")) << line;
    ASSERT_EQ(errors.GetTexts().size(), 1u);
    EXPECT_TRUE(errors.GetTexts()[0].Contains("a.person(3)"));
  }
}

TEST(SurfaceTest, AHollowBallBecomesOneClosedSkin)
{
  // Negative between the radii 10 and 20, positive in the hollow: at radius 20 it gives |20 - 15|
  // - 5 = 0, at the centre 15 - 5 = 10. Both walls are zero surfaces, but only the outer one, at
  // 20, may remain.
  const auto shell = [](const hkvVec3& p) { return std::abs(p.GetLength() - 15) - 5; };
  Surface surface = ExtractSurface(shell, {{-30, -30, -30}, {30, 30, 30}}, 1);
  SimplifySurface(surface, 400, [](const hkvVec3& p) { return p; });
  EXPECT_NEAR(surface.GetTriangleCount(), 400, 10);
  // T triangles have 3T / 2 edges, so 400 triangles need 202 corners. A second skin left inside
  // would add 2 more.
  EXPECT_EQ(surface.positions.size(), surface.GetTriangleCount() / 2 + 2);  // Euler's formula for a sphere
  for (size_t triangle = 0; triangle < surface.GetTriangleCount(); ++triangle)
  {
    EXPECT_NEAR(surface.GetCorner(triangle, 0).GetLength(), 20, 0.1);
    EXPECT_GT(surface.GetAreaNormal(triangle).Dot(surface.GetCenter(triangle)), 0);
  }
}

// Counts, for each point of a fine grid over the texture, the triangles of the submesh that cover it. Triangles that
// only touch a point don't count.
std::vector<int> CountCover(const VMeshData& mesh, const VSubmeshData& submesh, int size)
{
  // A point on the edge between two neighbours lies within the margin of both, so neither counts
  // it and a shared edge isn't taken for an overlap.
  constexpr float kMargin = 0.6f;  // in points of the grid
  std::vector<int> cover(static_cast<size_t>(size * size));
  for (uint32_t first = submesh.firstIndex; first < submesh.firstIndex + submesh.indexCount; first += 3)
  {
    std::array<hkvVec2, 3> corners;
    for (uint32_t i = 0; i < 3; ++i)
      corners[i] = mesh.vertices[mesh.indices[first + i]].texCoord * static_cast<float>(size);
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
    const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
    // The cells are indexed unchecked, so texture coordinates must be at least 0 and below 1.
    for (int y = static_cast<int>(top); y <= static_cast<int>(bottom); ++y)
      for (int x = static_cast<int>(left); x <= static_cast<int>(right); ++x)
      {
        float inside[2] = {1e6f, 1e6f};  // one value for each winding order of the corners
        for (size_t i = 0; i < 3; ++i)
        {
          const hkvVec2 edge = corners[(i + 1) % 3] - corners[i];
          const hkvVec2 way = hkvVec2(static_cast<float>(x), static_cast<float>(y)) - corners[i];
          // The cross product divided by the edge's length is the signed distance from the edge.
          // For corners (0,0), (10,0), (0,10) and the point (2,2) the distances are 2, 4.2 and 2,
          // so inside[0] is 2 and the point counts. The small addend keeps an edge of length zero
          // from dividing by zero.
          const float distance = (edge.x * way.y - edge.y * way.x) / (edge.GetLength() + 1e-6f);
          inside[0] = Min(inside[0], distance);
          inside[1] = Min(inside[1], -distance);
        }
        cover[static_cast<size_t>(y * size + x)] += Max(inside[0], inside[1]) > kMargin;
      }
  }
  return cover;
}

// If two places share a texel, one is painted in the colour of the other: ears would get spots of hair.
TEST(CharacterModelTest, NoTwoPlacesShareATexel)
{
  const std::optional<Person> person =
      ParsePerson("name char_a\ntextures head 128 body 128\nshirt\ntrousers\nshoes\ncoat\nhair swept", "");
  ASSERT_TRUE(person);
  const VMeshData mesh = MakeCharacterModel(*person).mesh;
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    const std::vector<int> cover = CountCover(mesh, submesh, 1024);
    // Without this lower bound, a mesh that covers nothing would pass the check for overlaps.
    EXPECT_GT(std::ranges::count(cover, 1), 150'000) << submesh.surfaceName.AsChar();
    EXPECT_EQ(std::ranges::count_if(cover, [](int count) { return count > 1; }), 0) << submesh.surfaceName.AsChar();
  }
}

TEST(CharacterModelTest, EveryLevelIsAWholeSkinnedBodyInTheRestPose)
{
  using namespace HumanoidRig;
  const std::optional<Person> person =
      ParsePerson("name char_a\ntextures head 128 body 128\nshirt\ntrousers\nshoes\ncoat\nhair short", "");
  ASSERT_TRUE(person);
  const VMeshData mesh = MakeCharacterModel(*person).mesh;

  std::map<int, std::set<int>> bonesOfLevel;
  std::map<int, uint32_t> trianglesOfLevel;
  for (const VSubmeshData& submesh : mesh.submeshes)
  {
    trianglesOfLevel[submesh.levelOfDetail] += submesh.indexCount / 3;
    for (const uint32_t index : std::span(mesh.indices).subspan(submesh.firstIndex, submesh.indexCount))
    {
      const VMeshVertex& vertex = mesh.vertices[index];
      const VBoneWeights& weights = mesh.boneWeights[index];
      ASSERT_EQ(std::accumulate(weights.weights, weights.weights + 4, 0), 255);
      ASSERT_TRUE(Min(vertex.texCoord.x, vertex.texCoord.y) > 0 && Max(vertex.texCoord.x, vertex.texCoord.y) < 1);
      // Slots with weight 0 are checked as well, so an unused slot must also name a joint that is
      // near.
      for (size_t i = 0; i < 4; ++i)
      {
        // A vertex that follows a distant bone would become a spike.
        const Joint& joint = GetSkinJoints()[weights.bones[i]];
        ASSERT_LT(vertex.position.GetDistanceTo(joint.position), joint.position.z < 100 ? 75 : 42) << joint.name;
        bonesOfLevel[submesh.levelOfDetail].insert(weights.bones[i]);
      }
    }
  }
  for (const int level : {0, 1, 2})
    for (const int bone : {kHead, kLeftHand, kRightHand, kLeftToeBase, kRightToeBase})
      EXPECT_TRUE(bonesOfLevel[level].contains(bone)) << level << " " << bone;
  // The bones beyond those of the body are required in level 0 only; the coarser levels may drop
  // them.
  for (int bone = kBodyBoneCount; bone < kBoneCount; ++bone)
    EXPECT_TRUE(bonesOfLevel[0].contains(bone)) << bone;
  EXPECT_NEAR(trianglesOfLevel[0], 6000, 100);
  EXPECT_NEAR(trianglesOfLevel[2], 660, 60);
}
}
