/*
 * Looks up the scene's zones by index, pointer or file name, and picks the reference object for
 * streaming.
 */
#include "Game/World/ZoneSceneManager.h"

#include "Engine/Base/Files.h"
#include "Engine/Render/RenderContext.h"

#include <algorithm>

ZoneSceneManager* ZoneSceneManager::Get()
{
  return static_cast<ZoneSceneManager*>(Vision::GetSceneManager());
}

// Zones

ZoneResource* ZoneSceneManager::GetZoneAt(int index) const
{
  return index >= 0 && index < GetZoneCount() ? m_Zones[static_cast<size_t>(index)].Get() : nullptr;
}

int ZoneSceneManager::GetZoneIndex(const ZoneResource* zone) const
{
  // Gives -1 for an unknown zone, which GetZoneAt turns back into null.
  const auto found = std::ranges::find(m_Zones, zone, &VSmartPtr<ZoneResource>::Get);
  return found == m_Zones.end() ? -1 : static_cast<int>(found - m_Zones.begin());
}

ZoneResource* ZoneSceneManager::FindZoneByName(const char* name) const
{
  // Compares file names without folder and extension, not the zones' explicit names: "cave" finds
  // "Cave.zone".
  const auto found = std::ranges::find_if(m_Zones, [name](const VSmartPtr<ZoneResource>& zone) {
    return VPathHelper::GetFilenameNoExt(zone->m_FileName.AsChar()).EqualsI(name);
  });
  return found == m_Zones.end() ? nullptr : found->Get();
}

// Streaming

void ZoneSceneManager::SetStreamingReference(VisObject3D_cl* object)
{
  m_StreamingReference = object;
}

VisObject3D_cl* ZoneSceneManager::GetStreamingReferenceSafe() const
{
  // The weak pointer becomes null when its object is deleted; the main context's camera then takes
  // over.
  return m_StreamingReference ? m_StreamingReference.Get() : VisRenderContext_cl::GetMainContext()->GetCamera();
}
