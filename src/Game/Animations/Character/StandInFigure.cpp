/*
 * Builds a replacement character out of boxes, one for each listed bone, placed at the joints of
 * the humanoid rig. MakeStandInFigure walks through the two tables, AddBlock turns an entry into
 * six faces, and AddFace appends their vertices, bone weights and indices to the mesh. Each vertex
 * follows a single bone, so the blocks move rigidly with the skeleton.
 */
#include "Game/Animations/Character/StandInFigure.h"

#include "Engine/Animation/HumanoidRig.h"
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Meshes/MeshFile.h"

namespace
{
using namespace HumanoidRig;

// A block along the x axis of a bone. It begins a little before the joint, so that there are no gaps.
struct Block
{
  int bone;
  // The length is a full size, the others are halves: the head is 25 long and 20 by 16 across.
  float length, halfHeight, halfWidth;  // sizes along x, y and z of the bone
};
constexpr Block kTrunk[] = {{kHips, 22, 9, 14}, {kSpine1, 32, 10, 17}, {kNeck, 8, 5, 5}, {kHead, 25, 10, 8}};
constexpr Block kLeftLimbs[] = {{kLeftUpLeg, 43, 7, 7},  {kLeftLeg, 41, 5, 5}, {kLeftFoot, 9, 9, 4},
                                {kLeftToeBase, 8, 2, 4}, {kLeftArm, 28, 5, 5}, {kLeftForeArm, 25, 4, 4},
                                {kLeftHand, 16, 2, 4}};

// The right and up vectors are half the edges of the face, not unit vectors. Their cross product
// is the normal, so swapping them turns the face round.
void AddFace(VMeshData& mesh, const hkvVec3& center, const hkvVec3& right, const hkvVec3& up, int bone)
{
  constexpr float kTextureSize = 100;  // cm
  const auto first = static_cast<uint32_t>(mesh.vertices.size());
  const hkvVec3 normal = right.Cross(up).GetNormalized();
  for (const hkvVec2& corner : {hkvVec2(-1, -1), hkvVec2(1, -1), hkvVec2(1, 1), hkvVec2(-1, 1)})
  {
    // Texture coordinates grow with the size, so the grain has the same scale on all blocks. Half
    // edges of 11 and 9 give -0.11 to 0.11 and -0.09 to 0.09.
    mesh.vertices.push_back({center + right * corner.x + up * corner.y,
                             normal,
                             {right.GetNormalized(), 1},
                             hkvVec2(corner.x * right.GetLength(), corner.y * up.GetLength()) * (1 / kTextureSize)});
    mesh.boneWeights.push_back({{static_cast<uint8_t>(bone)}});
  }
  for (const uint32_t corner : {0, 2, 1, 0, 3, 2})  // clockwise
    mesh.indices.push_back(first + corner);
}

void AddBlock(VMeshData& mesh, const Block& block)
{
  constexpr float kOverlap = 4;
  const Joint& joint = GetJoints()[static_cast<size_t>(block.bone)];
  const hkvVec3 x = joint.xAxis * ((block.length + kOverlap) / 2), y = joint.yAxis * block.halfHeight;
  const hkvVec3 z = joint.xAxis.Cross(joint.yAxis) * block.halfWidth;
  // The block reaches from 4 before the joint to its full length. For the hips, half of 22 + 4 is
  // 13, so the center lies at -4 + 13 = 9 and the ends at -4 and 22.
  const hkvVec3 center = joint.position - joint.xAxis * kOverlap + x;
  // Outward, right and up direction of each face.
  const std::array<hkvVec3, 3> faces[] = {{x, y, z}, {y, z, x}, {z, x, y}};
  for (const auto& [out, right, up] : faces)
  {
    AddFace(mesh, center + out, right, up, block.bone);
    // The swapped vectors make the normal point away from the block on the opposite side, too.
    AddFace(mesh, center - out, up, right, block.bone);
  }
}
}

bool MakeStandInFigure(const VString& modelFile, VMeshData& mesh)
{
  constexpr float kRadius = 17, kHeight = 200;  // size of the capsule
  // Tests the file name without its folders, and leaves the mesh untouched if it doesn't match.
  if (!VString(VPathHelper::GetFilename(modelFile.AsChar())).Contains("char_"))
    return false;
  VisError_cl::Warning("%s can't be read; a wooden figure takes the character's place", modelFile.AsChar());
  mesh = {};
  for (const Block& block : kTrunk)
    AddBlock(mesh, block);
  for (const Block& block : kLeftLimbs)
  {
    AddBlock(mesh, block);
    // The next bone is the same one on the right side.
    AddBlock(mesh, {block.bone + 1, block.length, block.halfHeight, block.halfWidth});
  }
  VSubmeshData& surface = mesh.submeshes.emplace_back();
  surface.surfaceName = "char_wooden_figure";
  surface.diffuseTexture = "Textures/wood/wood_hall_oak01_diff.zct";
  surface.normalTexture = "Textures/wood/wood_hall_oak01_norm.zct";
  surface.glossTexture = "Textures/wood/wood_hall_oak01_gloss.zct";
  // Read after all blocks are added: 4 + 2 * 7 = 18 blocks with 6 faces of 6 indices make 648.
  surface.indexCount = static_cast<uint32_t>(mesh.indices.size());
  mesh.boundingBox = hkvAlignedBBox({-kRadius, -kRadius, 0}, {kRadius, kRadius, kHeight});
  mesh.skeleton = MakeSkeleton();
  return true;
}
