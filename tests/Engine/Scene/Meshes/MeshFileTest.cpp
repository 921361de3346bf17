/*
 * Checks that mesh files give back what was written and that bad ones are refused. A small mesh of
 * two triangles is turned into bytes, damaged in some tests, and read again through the file
 * system or directly as chunks. The last test covers the task that reads meshes ahead and hands
 * each result to one later load.
 */
#include "Engine/Base/Files/ChunkFile.h"
#include "Engine/Scene/Meshes/MeshFile.h"
#include "tests/Support/HeardErrors.h"
#include "tests/Support/TempFolder.h"

#include <cstring>

#include <gtest/gtest.h>

namespace
{
// Four vertices and six indices, split between two submeshes: the floor uses indices 0 to 2, the
// leaves 3 to 5. The damaging tests count on these numbers.
VMeshData MakeTwoTriangles()
{
  VMeshData mesh;
  mesh.boundingBox = {{0, 0, 0}, {100, 100, 0}};
  mesh.vertices.resize(4);
  mesh.vertices[2].position = {100, 100, 0};
  mesh.vertices[3].tangent = {1, 0, 0, -1};
  mesh.indices = {0, 1, 2, 0, 2, 3};
  VSubmeshData floor;
  floor.surfaceName = "wood_hall_oak01";
  floor.userData = "base=gold;GlowColor=1,0,0";
  floor.diffuseTexture = "Textures\\wood_hall_oak01_diff.zct";
  floor.indexCount = 3;
  // A copy of the floor, so the texture, the user data and the index count of 3 carry over.
  VSubmeshData leaves = floor;
  leaves.surfaceName = "plan_room_leaf01";
  leaves.transparency = 4;
  leaves.firstIndex = 3;
  leaves.levelOfDetail = 1;
  leaves.farDistance = 1200;
  mesh.submeshes = {floor, leaves};
  return mesh;
}

// Built from a range, the string keeps zero bytes instead of ending at the first one.
std::string AsText(const std::vector<uint8_t>& bytes)
{
  return {bytes.begin(), bytes.end()};
}

class MeshFileTest : public testing::Test
{
protected:
  MeshFileTest() { Vision::File.AddDataDirectory(m_Folder.GetPath()); }
  ~MeshFileTest() override { Vision::File.RemoveDataDirectory(m_Folder.GetPath()); }

  bool Load(const std::vector<uint8_t>& file)
  {
    m_Folder.Write("some.model", AsText(file));
    return LoadMeshFile("some.model", m_Mesh);
  }

  TempFolder m_Folder;
  HeardErrors m_Errors;
  VMeshData m_Mesh;
};
}

TEST_F(MeshFileTest, GivesBackWhatWasWritten)
{
  VMeshData mesh = MakeTwoTriangles();
  mesh.lightmapCoords = {{0, 0}, {0.5f, 0}, {0.5f, 0.25f}, {0, 0.25f}};
  mesh.boneWeights.resize(4);
  // The two weights add up to 255, the most that a byte can hold.
  mesh.boneWeights[1] = {{3, 4, 0, 0}, {200, 55, 0, 0}};
  ASSERT_TRUE(Load(MakeMeshFile(mesh)));

  EXPECT_EQ(m_Mesh.boundingBox.m_vMax, mesh.boundingBox.m_vMax);
  EXPECT_EQ(m_Mesh.indices, mesh.indices);
  EXPECT_EQ(m_Mesh.vertices[2].position, mesh.vertices[2].position);
  EXPECT_EQ(m_Mesh.vertices[3].tangent, mesh.vertices[3].tangent);
  EXPECT_EQ(m_Mesh.lightmapCoords, mesh.lightmapCoords);
  EXPECT_EQ(m_Mesh.boneWeights[1].weights[1], 55);
  ASSERT_EQ(m_Mesh.submeshes.size(), 2u);
  EXPECT_EQ(m_Mesh.submeshes[0].userData, "base=gold;GlowColor=1,0,0");
  // The floor sets no level of detail, and this default has to survive the file as well.
  EXPECT_EQ(m_Mesh.submeshes[0].levelOfDetail, -1);
  EXPECT_EQ(m_Mesh.submeshes[1].transparency, 4);
  EXPECT_EQ(m_Mesh.submeshes[1].farDistance, 1200.0f);
}

TEST_F(MeshFileTest, PassesOverChunksThatItDoesNotKnow)
{
  VMeshData mesh = MakeTwoTriangles();
  // The unknown chunk comes first and its data is three bytes long, so the reader must find its
  // way past it to reach the mesh.
  const VChunk chunks[] = {{"NOTE", {1, 2, 3}}, MakeChunk("MESH", mesh)};
  EXPECT_TRUE(Load(WriteChunks(chunks)));
  EXPECT_EQ(m_Mesh.vertices.size(), 4u);
}

TEST_F(MeshFileTest, RefusesWhatPointsOutsideItself)
{
  // Each case breaks one limit: index 4 with only vertices 0 to 3, a submesh that starts at 6
  // where the six indices end, and two indices where a triangle needs three. In the case that
  // wraps around, 0xfffffffd + 3 is 0 in 32 bits, so a plain sum would seem to fit.
  const struct
  {
    const char* what;
    void (*damage)(VMeshData& mesh);
  } kCases[] = {
      {"index behind the vertices", [](VMeshData& mesh) { mesh.indices[4] = 4; }},
      {"submesh behind the indices", [](VMeshData& mesh) { mesh.submeshes[1].firstIndex = 6; }},
      {"submesh that wraps around", [](VMeshData& mesh) { mesh.submeshes[1].firstIndex = 0xfffffffdu; }},
      {"half a triangle", [](VMeshData& mesh) { mesh.submeshes[0].indexCount = 2; }},
  };
  for (const auto& row : kCases)
  {
    SCOPED_TRACE(row.what);
    VMeshData mesh = MakeTwoTriangles();
    row.damage(mesh);
    m_Errors.Forget();
    EXPECT_FALSE(Load(MakeMeshFile(mesh)));
    // A refused file must not leave half a mesh behind.
    EXPECT_TRUE(m_Mesh.vertices.empty());
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
  }
}

// Even if any part is missing or overwritten, loading must end with a result and must not read beyond the file.
TEST_F(MeshFileTest, SurvivesDamagedFiles)
{
  VMeshData mesh = MakeTwoTriangles();
  const std::vector<uint8_t> whole = MakeMeshFile(mesh);
  // A cut of up to three bytes might take away nothing but padding, so such sizes aren't tried.
  constexpr size_t kLongestPadding = 3;
  for (size_t size = 0; size + kLongestPadding < whole.size(); ++size)
  {
    std::vector<uint8_t> file(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(size));
    // Bytes 4 to 7 hold the file's size. Setting them to the shortened size gets the file past
    // that comparison, so the checks on the chunks have to notice the cut. Shorter files have no
    // room for the field.
    if (size >= 8)
    {
      const uint32_t claimed = static_cast<uint32_t>(size);
      std::memcpy(&file[4], &claimed, sizeof claimed);
    }
    std::vector<VChunk> chunks;
    EXPECT_FALSE(ReadChunks(file, "cut", chunks)) << size;
  }
  // Steps of two with four bytes overwritten also hit the halves of neighbouring fields. A damaged
  // file may still be accepted, but then its indices must stay within its vertices.
  for (size_t i = 0; i + 4 <= whole.size(); i += 2)
  {
    std::vector<uint8_t> file = whole;
    std::memset(&file[i], 0xff, 4);
    std::vector<VChunk> chunks;
    VMeshData read;
    if (!ReadChunks(file, "overwritten", chunks) || !ReadChunk(chunks[0], read))
      continue;
    for (uint32_t index : read.indices)
      ASSERT_LT(index, read.vertices.size());
  }
}

TEST_F(MeshFileTest, TakesOnceWhatATaskHasReadAhead)
{
  VMeshData mesh = MakeTwoTriangles();
  ASSERT_TRUE(Load(MakeMeshFile(mesh)));
  {
    VMeshReadingTask reading({"some.model", "damaged.model"});
    m_Folder.Write("damaged.model", "?");
    reading.Run();
    // The task reports the damaged file while reading ahead; the load that follows fails without
    // telling it again.
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u);
    EXPECT_FALSE(LoadMeshFile("damaged.model", m_Mesh));
    EXPECT_EQ(m_Errors.GetTexts().size(), 1u) << "told once";
    // With the file emptied, the next load can succeed only with what was read ahead.
    m_Folder.Write("some.model", "");
    m_Mesh = VMeshData();
    EXPECT_TRUE(LoadMeshFile("some.model", m_Mesh));
    EXPECT_EQ(m_Mesh.indices, mesh.indices);
    // The first load took the result away, so this one goes to the empty file and fails.
    EXPECT_FALSE(LoadMeshFile("some.model", m_Mesh));
    // Reads both files again, so that unclaimed results are waiting when the task ends. They must
    // go with it, or the load below would meet a stale failure instead of the new file.
    reading.Run();
  }
  m_Folder.Write("some.model", AsText(MakeMeshFile(mesh)));
  EXPECT_TRUE(LoadMeshFile("some.model", m_Mesh)) << "the task has taken what it read along";
}
