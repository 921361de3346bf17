/*
 * Reads and writes model files, which consist of chunks: one for the mesh and an optional one for
 * the skeleton. The same Serialize code runs in both directions, and after reading it checks the
 * numbers and index ranges before the mesh is accepted. LoadMeshFile first looks in a shared table
 * that VMeshReadingTask fills on a worker, and reads the file itself if the table has no result. A
 * lock guards that table, but it is not held while a file is read.
 */
#include "Engine/Scene/Meshes/MeshFile.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/ChunkFile.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace
{
// These flags tell which data the vertices have.
constexpr uint32_t kHasLightmapCoords = 1;
constexpr uint32_t kHasBones = 2;

constexpr const char* kMeshChunk = "MESH";
constexpr const char* kSkeletonChunk = "MODL";

size_t GetVertexSize(uint32_t flags)
{
  // This must match what ExchangeVertices transfers for one vertex, because the sum is passed on
  // as the element size of the stored count.
  return sizeof(VMeshVertex) + (flags & kHasLightmapCoords ? sizeof(hkvVec2) : 0) +
         (flags & kHasBones ? sizeof(VBoneWeights) : 0);
}

void ExchangeSubmesh(VArchive& archive, VSubmeshData& submesh)
{
  for (VString* text : {&submesh.surfaceName, &submesh.userData, &submesh.diffuseTexture, &submesh.normalTexture,
                        &submesh.glossTexture})
    ExchangeShortText(archive, *text);
  archive.Exchange(submesh.transparency, submesh.firstIndex, submesh.indexCount);
  archive.ExchangeRaw(&submesh.levelOfDetail, sizeof submesh.levelOfDetail);
  archive.Exchange(submesh.nearDistance, submesh.farDistance);
}

bool IsInside(const VSubmeshData& submesh, size_t indexCount)
{
  // The subtraction can't wrap, because the first test has already limited firstIndex, whereas
  // adding two 32-bit values could. With 12 indices, a submesh at 9 may have 3 indices but not 6.
  return submesh.firstIndex <= indexCount && submesh.indexCount <= indexCount - submesh.firstIndex &&
         submesh.indexCount % 3 == 0;
}

bool IsFinite(const VMeshVertex& vertex)
{
  // The texture coordinates and the tangent's w are packed into a vector only to check them with
  // the same function.
  return vertex.position.IsValid() && vertex.normal.IsValid() && vertex.tangent.GetXyz().IsValid() &&
         hkvVec3(vertex.texCoord.x, vertex.texCoord.y, vertex.tangent.w).IsValid();
}

// Returns whether all vertices refer to existing bones, also where the weight is 0, and whether their weights have the
// right sum. Without a skeleton they don't matter.
bool HasSoundBones(const VMeshData& mesh)
{
  constexpr int kWholeWeight = 255;
  const size_t boneCount = mesh.skeleton.bones.size();
  // The sum is formed as an int, so it doesn't wrap at 256: weights of 200 and 55 pass, 128 and
  // 128 fail. A mesh with a skeleton but no weights passes as well.
  const auto hasBones = [&](const VBoneWeights& weights) {
    return std::ranges::all_of(weights.bones, [&](uint8_t bone) { return bone < boneCount; }) &&
           std::accumulate(std::begin(weights.weights), std::end(weights.weights), 0) == kWholeWeight;
  };
  return boneCount == 0 || std::ranges::all_of(mesh.boneWeights, hasBones);
}
}

void VMeshData::Serialize(VArchive& archive)
{
  // When writing, the flags follow from which arrays are filled. When reading, the exchange below
  // replaces them with the stored ones, and these decide which arrays ExchangeVertices creates.
  uint32_t flags = (lightmapCoords.empty() ? 0 : kHasLightmapCoords) | (boneWeights.empty() ? 0 : kHasBones);
  archive.Exchange(boundingBox.m_vMin, boundingBox.m_vMax);
  archive.Exchange(flags);
  ExchangeSubmeshes(archive);
  ExchangeVertices(archive, flags);
  indices.resize(static_cast<size_t>(archive.ExchangeCount(static_cast<int32_t>(indices.size()), sizeof(uint32_t))));
  archive.ExchangeRaw(indices.data(), indices.size() * sizeof(uint32_t));
  // The check has to wait until everything is read, because submeshes are compared with the
  // indices and indices with the vertices.
  if (archive.IsLoading() && !archive.HasFailed() && !IsSound())
    archive.SetFailed();
}

void VMeshData::ExchangeSubmeshes(VArchive& archive)
{
  // The count is stored in 16 bits, which limits a mesh to 65535 submeshes. Resizing changes
  // nothing when writing.
  uint16_t count = static_cast<uint16_t>(submeshes.size());
  archive.ExchangeRaw(&count, sizeof count);
  submeshes.resize(count);
  for (VSubmeshData& submesh : submeshes)
    ExchangeSubmesh(archive, submesh);
}

void VMeshData::ExchangeVertices(VArchive& archive, uint32_t flags)
{
  const int32_t stored = archive.ExchangeCount(static_cast<int32_t>(vertices.size()), GetVertexSize(flags));
  const size_t count = static_cast<size_t>(stored);
  vertices.resize(count);
  lightmapCoords.resize(flags & kHasLightmapCoords ? count : 0);
  boneWeights.resize(flags & kHasBones ? count : 0);
  // The data is interleaved: each vertex is followed by its own lightmap coordinates and bone
  // weights, if present. Changing this order changes the file format.
  for (size_t i = 0; i < count; ++i)
  {
    archive.ExchangeRaw(&vertices[i], sizeof(VMeshVertex));
    if (!lightmapCoords.empty())
      archive.ExchangeRaw(&lightmapCoords[i], sizeof(hkvVec2));
    if (!boneWeights.empty())
      archive.ExchangeRaw(&boneWeights[i], sizeof(VBoneWeights));
  }
}

bool VMeshData::IsSound() const
{
  const auto isInside = [this](const VSubmeshData& submesh) { return IsInside(submesh, indices.size()); };
  const auto isVertex = [this](uint32_t index) { return index < vertices.size(); };
  // Two submeshes of 9 indices at 0 and 3 both lie inside a buffer of 12, but their sum of 18
  // shows that they overlap. Unused indices are allowed. The sum has 64 bits so that large 32-bit
  // counts can't wrap it.
  uint64_t usedIndices = 0;  // can't exceed the number of indices, because each triangle belongs to one submesh
  for (const VSubmeshData& submesh : submeshes)
    usedIndices += submesh.indexCount;
  return boundingBox.m_vMin.IsValid() && boundingBox.m_vMax.IsValid() && std::ranges::all_of(vertices, IsFinite) &&
         usedIndices <= indices.size() && std::ranges::all_of(submeshes, isInside) &&
         std::ranges::all_of(indices, isVertex);
}

static const VChunk* FindChunk(const std::vector<VChunk>& chunks, const char* id)
{
  // The first chunk with the id wins. The pointer leads into the vector and is valid only while
  // that stays unchanged.
  const auto chunk = std::ranges::find_if(chunks, [&](const VChunk& candidate) { return candidate.Is(id); });
  return chunk == chunks.end() ? nullptr : &*chunk;
}

static bool ReadMeshFile(const char* fileName, VMeshData& mesh)
{
  bool found = false;
  const std::vector<uint8_t> file = Vision::File.ReadAll(fileName, &found);
  if (!found)
  {
    VisError_cl::Warning("LoadMeshFile: %s is missing", fileName);
    return false;
  }
  std::vector<VChunk> chunks;
  if (!ReadChunks(file, fileName, chunks))
    return false;
  const VChunk* meshChunk = FindChunk(chunks, kMeshChunk);
  const VChunk* skeletonChunk = FindChunk(chunks, kSkeletonChunk);
  // The order matters: HasSoundBones compares the weights with the skeleton, which must have been
  // read by then. A file without a skeleton chunk is fine.
  if (meshChunk && ReadChunk(*meshChunk, mesh) && (!skeletonChunk || ReadChunk(*skeletonChunk, mesh.skeleton)) &&
      HasSoundBones(mesh))
    return true;
  VisError_cl::Warning("LoadMeshFile: %s %s", fileName, meshChunk ? "is damaged" : "holds no mesh");
  // A failed read can leave the mesh partly filled, so the caller gets an empty one instead.
  mesh = VMeshData();
  return false;
}

// Reading ahead

namespace
{
struct MeshesAhead
{
  struct Result
  {
    VMeshData mesh;
    bool isGood;
  };
  VCriticalSection lock;
  std::map<VString, Result> results;  // indexed by the requested name
};

MeshesAhead& GetMeshesAhead()
{
  // The table is never deleted, so tasks destroyed during program exit can still use it.
  static MeshesAhead& ahead = *new MeshesAhead;
  return ahead;
}
}

VMeshReadingTask::~VMeshReadingTask()
{
  MeshesAhead& ahead = GetMeshesAhead();
  const VLock lock(ahead.lock);
  // Drops the results nobody asked for. Names already taken by LoadMeshFile are simply not found.
  for (const VString& fileName : m_FileNames)
    ahead.results.erase(fileName);
}

void VMeshReadingTask::Run()
{
  MeshesAhead& ahead = GetMeshesAhead();
  for (const VString& fileName : m_FileNames)
  {
    MeshesAhead::Result result;
    // Failures are stored too, so LoadMeshFile can report them without reading the file and
    // warning again. Reading happens before the lock is taken, which keeps other threads from
    // waiting for the disk.
    result.isGood = ReadMeshFile(fileName.AsChar(), result.mesh);
    const VLock lock(ahead.lock);
    ahead.results.insert_or_assign(fileName, std::move(result));
  }
}

bool LoadMeshFile(const char* fileName, VMeshData& mesh)
{
  MeshesAhead& ahead = GetMeshesAhead();
  {
    const VLock lock(ahead.lock);
    // Extracting removes the entry, so the mesh can be moved out instead of copied, and a later
    // request reads the file again. A file the worker hasn't finished yet is not waited for but
    // read below, after the lock is released.
    if (const auto result = ahead.results.extract(fileName))
    {
      mesh = std::move(result.mapped().mesh);
      return result.mapped().isGood;
    }
  }
  return ReadMeshFile(fileName, mesh);
}

std::vector<uint8_t> MakeMeshFile(VMeshData& mesh)
{
  std::vector<VChunk> chunks = {MakeChunk(kMeshChunk, mesh)};
  // The chunk is left out for a mesh without bones, which ReadMeshFile accepts.
  if (!mesh.skeleton.bones.empty())
    chunks.push_back(MakeChunk(kSkeletonChunk, mesh.skeleton));
  return WriteChunks(chunks);
}
