#pragma once

#include "Engine/Base/Math/Bounds.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/Meshes/Skeleton.h"

#include <cstdint>
#include <vector>

class VArchive;

struct VMeshVertex
{
  hkvVec3 position;
  hkvVec3 normal;
  hkvVec4 tangent;   // w is -1 where the texture is mirrored; bitangent = w * (normal x tangent)
  hkvVec2 texCoord;  // v grows downwards
};

struct VBoneWeights
{
  uint8_t bones[4] = {0, 0, 0, 0};
  uint8_t weights[4] = {255, 0, 0, 0};  // sum 255
};

// The triangles of one surface. The name and user data select the material and must be kept as authored.
struct VSubmeshData
{
  VString surfaceName;
  VString userData;
  VString diffuseTexture;  // "" for none; also for the textures below
  VString normalTexture;
  VString glossTexture;
  uint8_t transparency = 0;  // 0 none, 2 alpha, 4 alpha test
  uint32_t firstIndex = 0;
  uint32_t indexCount = 0;
  int8_t levelOfDetail = -1;  // -1 for none
  float nearDistance = 0.0f;  // minimum camera distance at which the submesh is drawn
  float farDistance = 0.0f;   // maximum camera distance; 0 for no limit
  bool IsDrawnAt(float squaredDistance) const
  {
    return squaredDistance >= nearDistance * nearDistance &&
           (farDistance <= 0.0f || squaredDistance < farDistance * farDistance);
  }
};

// The "MESH" chunk of a model file.
class VMeshData
{
public:
  hkvAlignedBBox boundingBox;  // the creator of the mesh must set it
  std::vector<VSubmeshData> submeshes;
  std::vector<VMeshVertex> vertices;
  std::vector<hkvVec2> lightmapCoords;    // one for each vertex, or empty
  std::vector<VBoneWeights> boneWeights;  // one for each vertex, or empty
  std::vector<uint32_t> indices;          // three for each triangle
  VSkeletonData skeleton;                 // stored in a chunk of its own; most meshes have no bones

  void Serialize(VArchive& archive);  // reading fails on out-of-range indices and non-finite numbers

private:
  void ExchangeSubmeshes(VArchive& archive);
  void ExchangeVertices(VArchive& archive, uint32_t flags);
  bool IsSound() const;
};

bool LoadMeshFile(const char* fileName, VMeshData& mesh);  // searches the data directories; false after a warning
std::vector<uint8_t> MakeMeshFile(VMeshData& mesh);        // returns a whole file with the mesh and its skeleton

// Preloads mesh files on a worker. While the task exists, LoadMeshFile takes each finished mesh from it once.
class VMeshReadingTask : public VThreadedTask
{
public:
  explicit VMeshReadingTask(std::vector<VString> fileNames) : m_FileNames(std::move(fileNames)) {}
  ~VMeshReadingTask() override;  // the task must have finished
  void Run() override;

private:
  std::vector<VString> m_FileNames;
};
