/*
 * Implements a zone that can be streamed: it passes the loading on to its content object and holds
 * what outlives one load, such as the condition flags.
 */
#include "Game/World/Zones/ZoneResource.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Render/Textures/Texture.h"
#include "Engine/Render/Textures/TextureManager.h"
#include "Engine/Scene/Resource.h"
#include "Game/App/GameModule.h"
#include "Game/World/ConditionManager.h"

V_DEFINE_CLASS(ZoneResource, VisZoneResource_cl, GameModule);

ZoneResource::ZoneResource() : m_Content(this) {}

ZoneResource::~ZoneResource()
{
  if (m_Conditions)
    m_Conditions->DisposeObject();
}

VString GetSceneBaseName(const ZoneResource& zone)
{
  return VPathHelper::GetFilenameNoExt(zone.m_FileName.AsChar());
}

VString ZoneResource::GetZoneName() const
{
  return m_Name.IsEmpty() ? GetSceneBaseName(*this) : m_Name;
}

bool ZoneResource::IsFullyLoaded() const
{
  return m_Progress == VZoneProgress::Loaded;
}

bool IsZoneActive(const ZoneResource* zone)
{
  // A zone that is fully loaded gives false, so LoadInBackground finds just a zone whose loading
  // is unfinished.
  return zone && (zone->m_Progress == VZoneProgress::ReadingFile || zone->m_Progress == VZoneProgress::CreatingObjects);
}

ConditionManager* ZoneResource::GetConditionManager()
{
  if (!m_Conditions)
    m_Conditions = new ConditionManager(GetZoneName());
  return m_Conditions;
}

void ZoneResource::Reload()
{
  // Counts as a use, so the unload delay starts again.
  m_LastUseTime = VManagedResource::g_fGlobalTime;
  m_Content.BeginLoading(m_FileName);
  m_Content.LoadRest();
}

void ZoneResource::LoadGradingTexture()
{
  const VString& name = GetEffectiveGradingTexture();
  // The member holds a reference that keeps the texture loaded; an empty name releases the
  // previous one.
  m_LoadedGradingTexture = name.IsEmpty() ? nullptr : Vision::GetTextureManager().Load3DTexture(name.AsChar());
}
