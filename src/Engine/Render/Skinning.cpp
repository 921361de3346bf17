/*
 * Packs bone matrices into float textures that vertex shaders read, and keeps one texture per
 * entity across ticks. GetForEntity first drops stale entries, then finds or adds the entity's own
 * and fills it at most once a tick, so repeated requests in a tick share one upload. GetForRest
 * serves one shared texture of default matrices, which it rebuilds when the graphics generation
 * changes.
 */
#include "Engine/Render/Skinning.h"

#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Scene/Entity.h"

#include <algorithm>

namespace
{
constexpr int kBonesPerRow = 32;
constexpr int kRows = 32;
constexpr int kTexelsPerBone = 3;
constexpr int kWidth = kBonesPerRow * kTexelsPerBone;
constexpr int kFramesKept = 60;

struct EntityTexture
{
  VWeakPtr<VisBaseEntity_cl> entity;
  VSmartPtr<VTextureObject> texture;
  int frame = -1;  // frame in which the texture was filled
  bool isPosed = false;
};
std::vector<EntityTexture>& GetTextures()
{
  // The list is never deleted, so its smart pointers aren't released while statics are destroyed
  // at exit.
  static auto& textures = *new std::vector<EntityTexture>;
  return textures;
}

void WriteMatrices(VTextureObject& texture, const std::vector<hkvMat4>& matrices)
{
  // Bones beyond 32 * 32 = 1024 are dropped, as the texture has no room for them.
  const size_t count = std::min<size_t>(matrices.size(), kBonesPerRow * kRows);
  // Rounds up to whole rows: 33 bones take 2 rows. Without bones one row is still written.
  const int rows = std::max(1, static_cast<int>((count + kBonesPerRow - 1) / kBonesPerRow));
  std::vector<hkvVec4> texels(static_cast<size_t>(kWidth * rows));
  for (size_t bone = 0; bone < count; ++bone)
    for (int row = 0; row < kTexelsPerBone; ++row)
    {
      const hkvMat4& matrix = matrices[bone];
      // Each texel takes one matrix row, and the fourth row is left out. A texture row holds whole
      // bones, so a running index is enough: bone 33, row 2 is texel 101, which is x = 5 in
      // texture row 1.
      texels[bone * kTexelsPerBone + static_cast<size_t>(row)] = {matrix.At(row, 0), matrix.At(row, 1),
                                                                  matrix.At(row, 2), matrix.At(row, 3)};
    }
  texture.Write(0, 0, kWidth, rows, texels.data());
}

VSmartPtr<VTextureObject> MakeTexture()
{
  return VTextureObject::Create("SkinningData", kWidth, kRows, VTextureFormat::Float4);
}
}

VTextureObject* VSkinningTextures::GetForRest()
{
  static auto& texture = *new VSmartPtr<VTextureObject>;
  static int generation = 0;
  if (generation != VGraphics::GetGeneration())
  {
    texture = MakeTexture();
    WriteMatrices(*texture, std::vector<hkvMat4>(kBonesPerRow * kRows));
    generation = VGraphics::GetGeneration();
  }
  return texture;
}

VTextureObject* VSkinningTextures::GetForEntity(VisBaseEntity_cl& entity)
{
  std::vector<EntityTexture>& textures = GetTextures();
  const int frame = VisRenderContext_cl::GetGlobalTickCount();
  // Removing an entry gives up its texture too. Each request renews the entry's frame, so only
  // entities unused for more than 60 ticks, or gone, are dropped.
  std::erase_if(textures,
                [frame](const EntityTexture& entry) { return !entry.entity || frame - entry.frame > kFramesKept; });
  auto entry = std::ranges::find(textures, &entity, [](const EntityTexture& each) { return each.entity.Get(); });
  if (entry == textures.end())
    entry = textures.insert(entry, {VWeakPtr(&entity), MakeTexture()});
  // A new entry still has frame -1, so its first request fills it.
  if (entry->frame != frame)
  {
    std::vector<hkvMat4> matrices;
    entry->isPosed = entity.GetSkinningMatrices(matrices);
    if (entry->isPosed)
      WriteMatrices(*entry->texture, matrices);
    entry->frame = frame;
  }
  return entry->isPosed ? entry->texture.Get() : nullptr;
}
