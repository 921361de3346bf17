/*
 * Turns the description of a person into a skinned mesh with three levels of detail and a set of
 * textures for each submesh. Every submesh is built independently from its plan: the figure is
 * sampled into a surface in the modelling pose, its vertices get bone weights, and the inverse of
 * their skinning moves them to the rest pose. The submeshes are built in parallel and only then
 * joined in the order of the plans, so submesh i belongs to texture set i. The proxy mesh is cut
 * out of a finished mesh and relies on that layout.
 */
#include "Tools/Characters/CharacterModel.h"

#include "Tools/Characters/Figure/Weights.h"
#include "Tools/Characters/TextureBaker.h"
#include "Tools/Common/Parallel.h"

#include <algorithm>
#include <numeric>

#include <meshoptimizer.h>

namespace
{
// One submesh of a model. Each level of detail is extracted and baked separately, so that a few hundred triangles keep
// their lapels, buttons and face.
struct SubmeshPlan
{
  const char* name;
  int8_t levelOfDetail;
  std::vector<PartDetail> parts;
  float textureSize;
  float clothThickness;
};

// Level n is drawn from entry n to entry n + 1, so there is one entry more than there are levels.
// Level 1 covers 700 to 1800.
constexpr float kLevelDistances[] = {0, 700, 1800, 0};  // cm from the camera; the last level has no limit

std::vector<SubmeshPlan> GetSubmeshPlans(const Person& person)
{
  constexpr FigurePart kBody = FigurePart::Body, kHead = FigurePart::Head;
  // Body and head have their own submeshes and textures only at level 0. The coarser levels put
  // both parts into one submesh, with smaller textures and thicker cloth.
  return {{"body", 0, {{kBody, 0.55f, 3400}}, person.bodyTextureSize, 1},
          {"head", 0, {{kHead, 0.24f, 2600}}, person.headTextureSize, 1},
          {"lod1", 1, {{kBody, 1, 1400}, {kHead, 0.5f, 600}}, 256, 1.7f},
          {"lod2", 2, {{kBody, 1.5f, 480}, {kHead, 0.9f, 180}}, 128, 3}};
}

// Returns the weights of all vertices. The body's weights are smoothed over the surface, which evens out the steps
// between materials.
std::vector<BoneShares> GetVertexShares(const Figure& figure, const FigureMesh& mesh)
{
  const Surface& surface = mesh.surface;
  std::vector<BoneShares> shares;
  for (size_t i = 0; i < surface.positions.size(); ++i)
  {
    const hkvVec3& p = surface.positions[i];
    const Material material = figure.Sample(mesh.parts[i], p).material;
    shares.push_back(mesh.parts[i] == FigurePart::Head ? GetHeadShares(figure, p, material)
                                                       : GetBodyShares(figure, p, material));
  }

  constexpr float kSmoothingReach = 5;  // cm
  // Sums are written to a copy and read from the original, so the result does not depend on the
  // order of the triangles.
  std::vector<BoneShares> smoothed = shares;
  for (size_t corner = 0; corner < surface.indices.size(); ++corner)
  {
    // The next corner of the same triangle: corner 4 leads to 5, and corner 5 back to 3.
    const uint32_t vertex = surface.indices[corner], other = surface.indices[corner / 3 * 3 + (corner + 1) % 3];
    const float nearness = Rise(kSmoothingReach, 0, surface.positions[vertex].GetDistanceTo(surface.positions[other]));
    // Vertices of the head keep their own shares. The sums of the others grow beyond their
    // original total, which is harmless because ToBoneWeights divides by the sum.
    if (mesh.parts[vertex] == FigurePart::Body)
      for (size_t bone = 0; bone < HumanoidRig::kSkinBoneCount; ++bone)
        smoothed[vertex][bone] += nearness * shares[other][bone];
  }
  return smoothed;
}

// Keeps the four strongest bones. Rounding errors go to the first of them.
VBoneWeights ToBoneWeights(const BoneShares& shares)
{
  std::array<uint8_t, HumanoidRig::kSkinBoneCount> bones;
  std::iota(bones.begin(), bones.end(), 0);
  // The sort is stable, so bones with equal shares stay in the order of their indices and the
  // result is repeatable.
  std::ranges::stable_sort(bones, std::greater(), [&](uint8_t bone) { return shares[bone]; });
  // At least one share must be positive, because the weights are divided by this sum.
  const float sum = shares[bones[0]] + shares[bones[1]] + shares[bones[2]] + shares[bones[3]];

  VBoneWeights result;
  result.bones[0] = bones[0];
  for (size_t i = 1; i < 4; ++i)
  {
    // Weights are rounded down and taken off the first one, which has to start at 255. Shares of
    // 0.5, 0.25, 0.25 and 0 give 63, 63 and 0, and leave 129 for the first. A bone whose weight is
    // 0 is replaced by the first bone.
    result.weights[i] = static_cast<uint8_t>(255 * shares[bones[i]] / sum);
    result.bones[i] = result.weights[i] > 0 ? bones[i] : bones[0];
    result.weights[0] -= result.weights[i];
  }
  return result;
}

// Returns the inverse of skinning, which turns the modelling pose back into the rest pose.
hkvMat4 GetUnposingMatrix(const ModellingPose& pose, const VBoneWeights& weights)
{
  hkvMat4 matrix;
  std::ranges::fill(matrix.m, 0.0f);
  // Uses the rounded weights that are stored in the mesh, not the exact shares, so that skinning
  // with the stored weights leads back to the modelled position.
  for (size_t i = 0; i < 4; ++i)
    for (size_t element = 0; element < std::size(matrix.m); ++element)
      matrix.m[element] += pose.GetMatrix(weights.bones[i]).m[element] * static_cast<float>(weights.weights[i]) / 255;
  matrix.invert();
  return matrix;
}

// Fills only the vertices, weights and indices.
VMeshData MakeSkinnedMesh(const Figure& figure, const FigureMesh& source)
{
  const std::vector<BoneShares> shares = GetVertexShares(figure, source);
  VMeshData mesh;
  // Reading the list backwards reverses the corners of every triangle: a, b, c, d, e, f becomes f,
  // e, d, c, b, a.
  mesh.indices.assign(source.atlas.indices.rbegin(),
                      source.atlas.indices.rend());  // the renderer's front faces are clockwise
  std::vector<Atlas::Vertex> vertices = source.atlas.vertices;
  // The first call reorders the triangles, the second sorts the vertices by their first use and
  // rewrites the indices. The second depends on the final order of triangles, so it has to come
  // last.
  meshopt_optimizeVertexCache(mesh.indices.data(), mesh.indices.data(), mesh.indices.size(), vertices.size());
  meshopt_optimizeVertexFetch(vertices.data(), mesh.indices.data(), mesh.indices.size(), vertices.data(),
                              vertices.size(), sizeof vertices[0]);

  for (const Atlas::Vertex& vertex : vertices)
  {
    // Vertices have moved, but each still knows its source, the index into shares, positions and
    // normals. Weights and vertices are appended in step because they are matched by index.
    const hkvMat4 unpose =
        GetUnposingMatrix(figure.pose, mesh.boneWeights.emplace_back(ToBoneWeights(shares[vertex.source])));
    // The blended matrix may change lengths, so normals and tangents are normalized again.
    mesh.vertices.push_back({unpose.TransformPoint(source.surface.positions[vertex.source]),
                             unpose.TransformDirection(source.normals[vertex.source]).GetNormalized(),
                             {unpose.TransformDirection(source.GetTangent(vertex)).GetNormalized(), 1},
                             vertex.texel * (1 / static_cast<float>(source.textureSize))});
  }
  return mesh;
}

// The range of indices is left open here, since AppendSubmesh knows it only when the submesh is
// joined to the others.
VSubmeshData DescribeSubmesh(const Person& person, const SubmeshPlan& plan, const std::string& texturePath)
{
  VSubmeshData submesh;
  submesh.surfaceName = person.name + (person.bronze || person.harness ? "_metallic_" : "_") + plan.name;
  submesh.diffuseTexture = texturePath + "_diff.zct";
  submesh.normalTexture = texturePath + "_norm.zct";
  submesh.glossTexture = texturePath + "_gloss.zct";
  submesh.levelOfDetail = plan.levelOfDetail;
  submesh.nearDistance = kLevelDistances[plan.levelOfDetail];
  submesh.farDistance = kLevelDistances[plan.levelOfDetail + 1];
  return submesh;
}

void AppendSubmesh(VMeshData& mesh, VSubmeshData submesh, const VMeshData& geometry)
{
  submesh.firstIndex = static_cast<uint32_t>(mesh.indices.size());
  submesh.indexCount = static_cast<uint32_t>(geometry.indices.size());
  mesh.submeshes.push_back(std::move(submesh));
  // The vertices must be appended after this loop, because their number so far is the offset: with
  // 1000 vertices in the mesh, index 5 becomes 1005.
  for (const uint32_t index : geometry.indices)
    mesh.indices.push_back(index + static_cast<uint32_t>(mesh.vertices.size()));
  mesh.vertices.insert(mesh.vertices.end(), geometry.vertices.begin(), geometry.vertices.end());
  mesh.boneWeights.insert(mesh.boneWeights.end(), geometry.boneWeights.begin(), geometry.boneWeights.end());
}

// A harness has two more bones, in the sockets of its energy packs.
VSkeletonData MakeCharacterSkeleton(const Person& person)
{
  std::vector<HumanoidRig::Joint> joints(HumanoidRig::GetSkinJoints().begin(), HumanoidRig::GetSkinJoints().end());
  if (person.harness)
    for (const auto& [name, y] : {std::pair{"RibCageBone001", 7.0f}, {"RibCageBone002", -7.0f}})
      joints.push_back({name, HumanoidRig::kSpine2, {-17, y, 133}, {0, 0, 1}, {1, 0, 0}, joints.back().lodError});
  return HumanoidRig::MakeSkeleton(joints);
}
}

CharacterModel MakeCharacterModel(const Person& person)
{
  const std::vector<SubmeshPlan> plans = GetSubmeshPlans(person);
  // Both lists get their full size beforehand, so each parallel task writes only to its own
  // elements and needs no lock.
  std::vector<VMeshData> geometries(plans.size());
  CharacterModel model;
  model.textures.resize(plans.size());
  ForEachInParallel(static_cast<int>(plans.size()), [&](int index) {
    const size_t i = static_cast<size_t>(index);
    const Figure figure(person, plans[i].levelOfDetail == 0 && !person.visor, plans[i].clothThickness);
    const FigureMesh mesh = MakeFigureMesh(figure, plans[i].parts, static_cast<int>(plans[i].textureSize));
    geometries[i] = MakeSkinnedMesh(figure, mesh);
    model.textures[i] = {GetTexturePath(person.name + "_" + plans[i].name), BakeTextures(figure, mesh)};
  });
  // Runs after all tasks have finished, which makes the order of the submeshes independent of
  // their timing.
  for (size_t i = 0; i < plans.size(); ++i)
    AppendSubmesh(model.mesh, DescribeSubmesh(person, plans[i], model.textures[i].path), geometries[i]);

  // The game makes the character's capsule from this box, so it leaves out the arms.
  const float radius = person.capsuleWidth / 2;
  model.mesh.boundingBox = hkvAlignedBBox({-radius, -radius, 0}, {radius, radius, 200});
  model.mesh.skeleton = MakeCharacterSkeleton(person);
  return model;
}

// Each submesh has its own vertices, and they are stored one submesh after the other.
VMeshData MakeProxyMesh(const VMeshData& mesh)
{
  // The mesh needs at least one submesh. Only one is kept, so the coarsest level must consist of a
  // single submesh, as "lod2" does.
  const VSubmeshData& coarsest = *std::ranges::max_element(mesh.submeshes, {}, &VSubmeshData::levelOfDetail);
  VMeshData proxy;
  proxy.boundingBox = mesh.boundingBox;
  proxy.skeleton = mesh.skeleton;
  const auto indices = mesh.indices.begin() + coarsest.firstIndex;
  proxy.indices.assign(indices, indices + coarsest.indexCount);
  // The smallest and largest index enclose the vertices of the submesh. Indices 9000 to 9499
  // become 0 to 499, and 500 vertices are copied; the + 1 below includes the last one.
  const auto [first, last] = std::ranges::minmax(proxy.indices);
  for (uint32_t& index : proxy.indices)
    index -= first;
  proxy.vertices.assign(mesh.vertices.begin() + first, mesh.vertices.begin() + last + 1);
  proxy.boneWeights.assign(mesh.boneWeights.begin() + first, mesh.boneWeights.begin() + last + 1);
  proxy.submeshes.push_back(coarsest);
  proxy.submeshes[0].firstIndex = 0;
  proxy.submeshes[0].levelOfDetail = 0;
  // A far distance of 0 means no limit, so the proxy is drawn at any distance.
  proxy.submeshes[0].nearDistance = proxy.submeshes[0].farDistance = 0;
  return proxy;
}
