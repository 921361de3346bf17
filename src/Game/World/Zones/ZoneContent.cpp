#include "Game/World/Zones/ZoneContent.h"

#include "Engine/Base/App.h"
#include "Engine/Base/Sync.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Meshes/StaticMesh.h"
#include "Engine/Scene/Particles/Particles.h"
#include "Engine/Scene/Resource.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/AIZoneMgr.h"
#include "Game/Animations/Files/GrannyFileCache.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"
#include "Game/World/Zones/ZoneState.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

static void Announce(VisCallback_cl& moment, ZoneResource* zone)
{
  ObjectCallbackData data(&moment, zone);
  moment.TriggerCallbacks(&data);
}

// Loading

void ZoneContent::BeginLoading(const VString& fileName)
{
  if (std::exchange(m_IsPresent, true))
    return;
  Announce(g_Callbacks.OnBeforeZoneLoaded, m_Zone);
  m_Loader = std::make_unique<VObjectLoader>(fileName.AsChar(), m_Zone, GetLeftOutIDs());
  SetProgress(VZoneProgress::ReadingFile);
}

void ZoneContent::BeginLoading(VLevelObjects objects)
{
  if (std::exchange(m_IsPresent, true))
    return;
  Announce(g_Callbacks.OnBeforeZoneLoaded, m_Zone);
  m_Loader = std::make_unique<VObjectLoader>(std::move(objects), GetLeftOutIDs());
}

std::set<int64_t> ZoneContent::GetLeftOutIDs() const
{
  std::set<int64_t> ids;
  for (const FileObject& entry : m_FileObjects)
    ids.insert(entry.id);
  return ids;
}

// True while the AI loads the tables for the zone's search waypoints, which it starts once the waypoints exist.
static bool IsLoadingWaypoints(const ZoneResource* zone)
{
  AIZone* aiZone = AIZoneMgr::Get() ? AIZoneMgr::Get()->FindZoneOfResource(zone) : nullptr;
  return aiZone && aiZone->PollWaypointLoadTask();
}

bool ZoneContent::LoadSome(double seconds)
{
  if (!m_Loader)
    return false;
  const bool isCreating = CreateSomeObjects(seconds);
  if (isCreating)
    SetProgress(m_Loader->GetProgress());
  if (isCreating || IsLoadingWaypoints(m_Zone))
    return true;
  FinishLoading();
  return false;
}

// Creates objects for a limited time. Their textures are requested at once, because the next picture may already show
// them.
bool ZoneContent::CreateSomeObjects(double seconds)
{
  const LoadingOwnerScope owner(m_Zone);
  const bool isUnfinished = m_Loader->CreateSomeObjects(seconds);
  ObjectList objects;
  for (const VObjectLoader::LoadedObject& loaded : m_Loader->GetObjects())
    objects.push_back(loaded.object);
  FindSnapshotTextures(m_Zone, objects);
  return isUnfinished;
}

void ZoneContent::LoadRest()
{
  constexpr double kSecondsPerPicture = 0.05;  // time between two pictures of the loading screen
  while (LoadSome(kSecondsPerPicture))
  {
    Vision::GetApplication()->OnLoadSceneStatus(kLoadSceneStatus_Progress, 0.0f, "");
    VSleep(0);  // gives the thread that reads the file a chance to run
  }
}

// Preloads the animation files of the objects. They stay loaded as long as the zone.
static void PreCacheAnimationFiles(const ZoneContent::ObjectList& objects, int zoneIndex)
{
  VResourceSnapshot snapshot;
  for (VisTypedEngineObject_cl* object : objects)
    if (VCast<VisBaseEntity_cl>(object))
      object->GetDependencies(snapshot);
  for (const VResourceSnapshot::Entry& entry : snapshot.GetEntries())
    if (ToLowerCopy(entry.file).EndsWith(".gr2"))
      GrannyFileCache::PreCacheFromPath(entry.file.AsChar(), zoneIndex);
}

void ZoneContent::FinishLoading()
{
  ZoneSceneManager::Get()->m_HasHoles |= m_Loader->HasHoles();
  for (VObjectLoader::LoadedObject& loaded : m_Loader->GetObjects())
    m_FileObjects.push_back({loaded.object->GetUniqueID(), std::move(loaded.childLayer), loaded.object.Get()});
  m_Loader.reset();
  PreCacheAnimationFiles(GetObjects(), ZoneSceneManager::Get()->GetZoneIndex(m_Zone));
  HideLayers();
  SetProgress(VZoneProgress::Loaded);
  if (TextureStreamingManager* textures = TextureStreamingManager::Get())
    textures->RequestSetTextures(m_Zone);
  Announce(g_Callbacks.OnAfterZoneLoaded, m_Zone);
  if (!m_SavedState.empty())
    RestoreZoneState(m_Zone, std::exchange(m_SavedState, {}));
  if (VaelStageState* stage = GetStageOfZone(m_Zone))
    stage->ApplyPendingLayer();
}

void ZoneContent::SetProgress(VZoneProgress progress)
{
  if (!m_Zone)
    return;
  m_Zone->m_Progress = progress;
  if (progress == VZoneProgress::Loaded)
    m_Zone->m_StreamingState = ZoneResource::StreamingState::Loaded;
  else if (progress == VZoneProgress::NotLoaded)
    m_Zone->m_StreamingState = ZoneResource::StreamingState::NotWanted;
  ZoneSceneManager::Get()->UpdateTextureClasses();
}

// Unloading

void ZoneContent::Unload()
{
  Leave(true);
}

void ZoneContent::Reset()
{
  Leave(false);
  m_SavedState.clear();
  std::erase_if(m_FileObjects, [](const FileObject& entry) { return !entry.object; });
}

void ZoneContent::Leave(bool keepsState)
{
  if (!m_IsPresent)
    return;
  const bool isWhole = !m_Loader;
  if (!isWhole)
    GiveUpLoading();
  Announce(g_Callbacks.OnBeforeZoneUnloaded, m_Zone);
  if (keepsState && isWhole)
    m_SavedState = SaveZoneState(m_Zone);
  RemoveObjects();
  GrannyFileCache::ReleaseRequester(ZoneSceneManager::Get()->GetZoneIndex(m_Zone));
  if (m_Zone)
    m_Zone->ReleaseTextures();
  SetProgress(VZoneProgress::NotLoaded);
  m_IsPresent = false;
  Announce(g_Callbacks.OnAfterZoneUnloaded, m_Zone);
}

// Cancels the loading. The zone then counts as loaded and empty, because a part of its objects would be useless.
void ZoneContent::GiveUpLoading()
{
  for (const VObjectLoader::LoadedObject& loaded : m_Loader->GetObjects())
    loaded.object->DisposeObject();
  m_Loader.reset();
  SetProgress(VZoneProgress::Loaded);
  Announce(g_Callbacks.OnAfterZoneLoaded, m_Zone);
}

void ZoneContent::RemoveObjects()
{
  const ObjectList guests = ZoneSceneManager::Get()->GetGuests(m_Zone);
  const ObjectList objects = GetObjects();
  // These objects will be loaded again together with the zone.
  std::erase_if(m_FileObjects, [this](const FileObject& entry) {
    return entry.id == 0 || (entry.object && entry.object->GetParentZone() == m_Zone);
  });
  for (const VSmartPtr<VisTypedEngineObject_cl>& object : objects)
  {
    if (std::ranges::find(guests, object) == guests.end())
      object->DisposeObject();
  }
}

// Objects

// True if the object is in this zone or, for the main layer, in none. The avatar has a parent zone, but counts as a
// part of the main layer, so that he isn't unloaded or saved with a zone.
bool ZoneContent::BelongsHere(const VisTypedEngineObject_cl& object) const
{
  if (object.IsOfType(ConditionManager::s_Type))  // belongs to the object that has created it
    return false;
  const VisZoneResource_cl* zone = object.GetParentZone();
  const bool isInMainLayer =
      !zone || zone->m_Progress == VZoneProgress::NotLoaded || &object == VaelGame::Get()->m_Avatar;
  return isInMainLayer ? !m_Zone : zone == m_Zone;
}

ZoneContent::ObjectList ZoneContent::GetObjects() const
{
  ObjectList objects;
  std::unordered_set<VisTypedEngineObject_cl*> known;
  const auto add = [&](VisTypedEngineObject_cl* object) {
    if (object && BelongsHere(*object) && known.insert(object).second)
      objects.emplace_back(object);
  };
  if (m_Zone)
  {
    std::ranges::for_each(m_Zone->GetObjects(), add);
    return objects;
  }
  for (const FileObject& entry : m_FileObjects)
    add(entry.object.Get());
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
    add(VisElementManager_cl::GetElement(i));
  std::ranges::for_each(VisLightSource_cl::GetLights(), add);
  std::ranges::for_each(VisStaticMeshInstance_cl::GetInstances(), add);
  std::ranges::for_each(VisParticleEffect_cl::GetEffects(), add);
  return objects;
}

ZoneContent::ObjectList ZoneContent::GetFileObjectsIn(const ZoneResource& zone) const
{
  ObjectList objects;
  for (const FileObject& entry : m_FileObjects)
  {
    if (entry.object && entry.object->GetParentZone() == &zone)
      objects.emplace_back(entry.object.Get());
  }
  return objects;
}

bool ZoneContent::HasTravellers() const
{
  return std::ranges::any_of(m_FileObjects, [this](const FileObject& entry) {
    return entry.object && entry.object->GetParentZone() != m_Zone;
  });
}

std::vector<int64_t> ZoneContent::GetRemovedIDs() const
{
  std::vector<int64_t> ids;
  for (const FileObject& entry : m_FileObjects)
  {
    if (!entry.object && entry.id != 0)
      ids.push_back(entry.id);
  }
  return ids;
}

void ZoneContent::SetRemovedIDs(const std::vector<int64_t>& ids)
{
  for (const int64_t id : ids)
  {
    if (VisTypedEngineObject_cl* object = VisTypedEngineObject_cl::GetObjectByUniqueID(id))
      object->DisposeObject();
    else
      m_FileObjects.push_back({id, "", nullptr});
  }
}

// Child layers

// Hides the objects in child layers, except for the layer that the stage has selected.
void ZoneContent::HideLayers()
{
  const VaelStageState* stage = GetStageOfZone(m_Zone);
  if (stage)
    DeactivateOtherLayers(stage->m_IsApplyPending ? VString() : stage->m_ChildLayer);
}

void ZoneContent::ActivateLayer(const VString& layer)
{
  SetLayersActive(true, [&](const VString& name) { return name.EqualsI(layer); });
}

void ZoneContent::DeactivateOtherLayers(const VString& layer)
{
  SetLayersActive(false, [&](const VString& name) { return !name.EqualsI(layer); });
}

// Shows or hides objects in child layers. Objects that have moved to another zone are skipped.
template <typename Predicate>
void ZoneContent::SetLayersActive(bool active, Predicate isMeant)
{
  for (const FileObject& entry : m_FileObjects)
  {
    if (!entry.layer.IsEmpty() && isMeant(entry.layer) && entry.object && entry.object->GetParentZone() == m_Zone)
      SetObjectActive(entry.object.Get(), active);
  }
}

const VString* ZoneContent::FindLayer(const VisTypedEngineObject_cl& object) const
{
  const auto entry =
      std::ranges::find_if(m_FileObjects, [&](const FileObject& one) { return one.object.Get() == &object; });
  return entry == m_FileObjects.end() ? nullptr : &entry->layer;
}
