// Functions with which zones register as users of textures.

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/ParticleFile.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/Zones/ZoneResource.h"

void ZoneResource::UseTexture(VTextureObject* texture)
{
  // Textures that are not streamed give null and are not recorded. The insertion into m_Textures
  // is also the test for repeats: a texture that many objects share gets its cap and its user
  // once.
  StreamedTexture* streamed = FindStreamedTexture(texture);
  if (!streamed || !m_Textures.emplace(texture).second)
    return;
  // The manager is dereferenced without a test, so callers must make sure that it exists, as
  // FindSnapshotTextures does.
  streamed->SetWidthCap(TextureStreamingManager::Get()->FindMipListEntry(texture->GetName()));
  streamed->AddUser(this);
}

// Also releases textures that were created while the zone was loading, and textures for which objects have registered
// the zone as a user.
void ZoneResource::ReleaseTextures()
{
  if (TextureStreamingManager* textures = TextureStreamingManager::Get())
  {
    textures->RemoveUser(this);
    textures->RequestSetTextures(this);
  }
  // Cleared even if there is no manager. Otherwise UseTexture would take the textures for
  // registered ones when the zone loads again.
  m_Textures.clear();
}

namespace
{
using LinkList = std::vector<const VTextureLink*>;

// The list holds pointers into the surfaces, so it may be used only while the mesh exists and its
// texture lists do not change.
void AddLinks(const VBaseMesh* mesh, LinkList& links)
{
  if (!mesh)
    return;
  for (const VisSurface_cl* surface : mesh->GetSurfaces())
  {
    for (const VTextureLink& link : surface->m_Textures)
      links.push_back(&link);
    for (const VTextureLink& link : surface->m_AuxiliaryTextures)
      links.push_back(&link);
  }
}

void AddLinks(VisTypedEngineObject_cl* object, LinkList& links)
{
  if (const auto* entity = VCast<VisBaseEntity_cl>(object))
    AddLinks(entity->GetMesh(), links);
  else if (const auto* instance = VCast<VisStaticMeshInstance_cl>(object))
  {
    AddLinks(instance->GetMesh(), links);
    // The lightmap belongs to the instance and not to the mesh, so instances that share a mesh
    // each add their own.
    links.push_back(&instance->m_Lightmap);
  }
  else if (const auto* effect = VCast<VisParticleEffect_cl>(object); effect && effect->GetFile())
  {
    for (const std::unique_ptr<VParticleGroupData>& group : effect->GetFile()->GetGroups())
      links.push_back(&group->texture);
  }
}
}

void FindSnapshotTextures(ZoneResource* zone, const ZoneContent::ObjectList& objects)
{
  if (!TextureStreamingManager::Get())
    return;
  LinkList links;
  for (VisTypedEngineObject_cl* object : objects)
    AddLinks(object, links);
  if (zone && !zone->m_SkyModel.IsEmpty())
    AddLinks(VDynamicMesh::LoadFromFile(zone->m_SkyModel.AsChar()), links);
  for (const VTextureLink* link : links)
  {
    VTextureObject* texture = link->GetTexture();
    // With a null zone, the textures are still fetched from their links, but no user is
    // registered.
    if (zone)
      zone->UseTexture(texture);
  }
}
