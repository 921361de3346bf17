/*
 * Decides each frame which zones are in memory, and adapts the picture to the player's zone.
 * Crossing a stage portal makes the zone of the entered stage current; this zone and its active
 * neighbours from the stage's zone set count as wanted. UpdateStreaming loads the current zone at
 * once, spends a few milliseconds on one other zone, and unloads zones that were unwanted for some
 * seconds and have no guests. The steps share m_LastUseTime: UpdateZone refreshes it while a zone
 * is wanted, and both the unloading and the fading out are measured from it.
 */
#include "Game/World/Zones/ZoneSceneManager.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Resource.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Effects/PostProcess/VaelToneMapping.h"
#include "Game/Effects/Visions/BaseVision.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"

#include <algorithm>
#include <utility>

ZoneSceneManager* ZoneSceneManager::Get()
{
  // Null if the active scene manager is of another class or there is none.
  return dynamic_cast<ZoneSceneManager*>(Vision::GetSceneManager());
}

// Zones

ZoneResource* ZoneSceneManager::GetZoneAt(int index) const
{
  return index >= 0 && index < GetZoneCount() ? m_Zones[static_cast<size_t>(index)].Get() : nullptr;
}

int ZoneSceneManager::GetZoneIndex(const ZoneResource* zone) const
{
  // Null isn't in the list and gives -1, which SetCurrentZone relies on.
  const auto found = std::ranges::find(m_Zones, zone, &VSmartPtr<ZoneResource>::Get);
  return found == m_Zones.end() ? -1 : static_cast<int>(found - m_Zones.begin());
}

template <typename Predicate>
ZoneResource* ZoneSceneManager::FindZone(Predicate isMeant) const
{
  const auto found = std::ranges::find_if(m_Zones, isMeant);
  return found == m_Zones.end() ? nullptr : found->Get();
}

ZoneResource* ZoneSceneManager::FindZoneByName(const char* name) const
{
  // Compares the name of the zone's file, not the own name that GetZoneName prefers.
  return FindZone([name](const ZoneResource* zone) { return GetSceneBaseName(*zone).EqualsI(name); });
}

ZoneResource* ZoneSceneManager::FindZoneAtPosition(const hkvVec3& position) const
{
  // If bounding boxes overlap, the zone that comes first in the scene file wins.
  return FindZone([&](const ZoneResource* zone) { return zone->m_BoundingBox.Contains(position); });
}

// The zone set of a zone's stage determines its neighbours.
NeighbourState ZoneSceneManager::GetNeighbourState(const ZoneResource* zone, const ZoneResource* neighbour) const
{
  if (zone == neighbour)
    return NeighbourState::SameOrShown;
  const VaelStageState* stage = GetStageOfZone(zone);
  const ZoneSet* set = stage ? FindZoneSet(stage->m_ZoneSet) : nullptr;
  if (!set)
    return NeighbourState::NotLoaded;
  // An entry without an owner applies to every zone. The first match counts, so a general entry
  // hides a later one that is specific to this zone.
  const auto member = std::ranges::find_if(
      set->members, [&](const ZoneSet::Member& one) { return one.zone == neighbour && (!one.of || one.of == zone); });
  return member == set->members.end() ? NeighbourState::NotLoaded : member->state;
}

bool ZoneSceneManager::AreZonesConnected(const ZoneResource* a, const ZoneResource* b) const
{
  // Each zone looks in the set of its own stage, so the two directions can differ. A lower value
  // means a closer relation, and one direction is enough: NotLoaded (2) and LoadedOnly (1) give 1,
  // which is connected.
  return std::min(GetNeighbourState(a, b), GetNeighbourState(b, a)) < NeighbourState::NotLoaded;
}

// The player's zone

void ZoneSceneManager::SetCurrentZone(ZoneResource* zone)
{
  const int index = GetZoneIndex(zone);
  if (index < 0)
    return;
  // Must be set before the calls below, because the texture classes and the grading texture are
  // derived from the current zone.
  m_CurrentZone = index;
  if (VisBaseEntity_cl* avatar = VaelGame::Get()->m_Avatar)
    avatar->SetParentZone(zone);
  UpdateTextureClasses();
  GetStageOfZone(zone)->ApplyPendingLayer();
  constexpr float kGradingBlendTime = 1.0f;
  SetGradingTexture(nullptr, kGradingBlendTime);
  SetExposure(zone->m_Exposure);
  m_SkyModel = zone->m_SkyModel;
  VaelGame::Get()->RebuildMissionMarkers();
}

void ZoneSceneManager::SetStreamingReference(VisObject3D_cl* object)
{
  m_StreamingReference = object;
}

VisObject3D_cl* ZoneSceneManager::GetStreamingReferenceSafe() const
{
  // The weak pointer becomes null when its object is deleted; the main camera then takes over.
  return m_StreamingReference ? m_StreamingReference.Get() : GetMainCamera();
}

void ZoneSceneManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The cast requires that this handler is registered for no callback other than the one for
  // crossed stage portals.
  VaelStageState* stage = GetStageTable().GetStage(static_cast<StagePortalCrossedData*>(data)->m_Entered);
  if (stage)
    EnterZone(stage->GetZone());
}

// Zone sets and child layers

const ZoneSet* ZoneSceneManager::FindZoneSet(std::string_view name) const
{
  const auto found = std::ranges::find_if(m_ZoneSets, [name](const ZoneSet& set) { return set.name.EqualsI(name); });
  return found == m_ZoneSets.end() ? nullptr : &*found;
}

void ZoneSceneManager::ChangeZoneSet(const char* source, const char* target)
{
  // A stage with an unknown set would have no neighbours, and its surroundings would be unloaded.
  // Therefore nothing is changed in this case.
  if (!FindZoneSet(target))
    return VisError_cl::Warning("ZoneSceneManager::ChangeZoneSet: the scene has no zone set '%s'; '%s' stays", target,
                                source);
  // Changes all stages that use the source set, not just the current one. The next UpdateStreaming
  // loads and unloads accordingly.
  for (const std::unique_ptr<VaelStageState>& stage : GetStageTable().GetStages())
  {
    if (stage->m_ZoneSet.EqualsI(source))
      stage->m_ZoneSet = target;
  }
  UpdateTextureClasses();
}

void ZoneSceneManager::ActivateLayer(ZoneResource* zone, const char* layer)
{
  zone->GetContent().ActivateLayer(layer);
}

void ZoneSceneManager::DeactivateOtherLayers(ZoneResource* zone, const char* layer)
{
  zone->GetContent().DeactivateOtherLayers(layer);
}

VString ZoneSceneManager::GetObjectLayerName(const VisTypedEngineObject_cl* object) const
{
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
  {
    // Null means that the object comes from another file, so the search goes on. An object of this
    // file without a layer ends it with an empty name.
    const VString* layer = object ? zone->GetContent().FindLayer(*object) : nullptr;
    if (layer)
      return *layer;
  }
  return "";
}

// Streaming

constexpr float kUnloadDelay = 5.0f;  // seconds

bool ZoneSceneManager::IsWanted(const ZoneResource& zone) const
{
  const ZoneResource* current = GetCurrentZone();
  // The current zone is wanted even if it is not active. For a neighbour, LoadedOnly is
  // sufficient.
  return &zone == current || (zone.m_IsActive && GetNeighbourState(current, &zone) < NeighbourState::NotLoaded);
}

void ZoneSceneManager::UpdateStreaming()
{
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
  {
    UpdateZone(*zone);
    UpdatePresence(*zone);
  }
  // Runs once for all zones that were unloaded since the last time, including those from
  // UnloadInactiveZones.
  if (std::exchange(m_HasLeftovers, false))
    FreeLeftovers();
  UpdateTextureClasses();
  LoadInBackground();
}

void ZoneSceneManager::UpdateZone(ZoneResource& zone)
{
  using State = ZoneResource::StreamingState;
  // Comes first, so that a current zone that was reset is loaded again in the same call.
  if (zone.m_StreamingState == State::Reset)
    ResetZone(zone);
  const bool isWanted = IsWanted(zone);
  if (isWanted)
    zone.m_LastUseTime = VManagedResource::g_fGlobalTime;

  // A wanted zone has just had its time refreshed, so it can't reach the unload delay. A zone last
  // wanted at 100 s is unloaded in the first frame at 105 s or later, even if its loading is
  // unfinished.
  if (&zone == GetCurrentZone() || zone.m_StreamingState == State::LoadNow)
    LoadAtOnce(zone);
  else if (zone.m_Progress == VZoneProgress::NotLoaded)
    zone.m_StreamingState = isWanted ? State::Background : State::NotWanted;
  else if (VManagedResource::g_fGlobalTime - zone.m_LastUseTime >= kUnloadDelay)
    UnloadZone(zone);
}

void ZoneSceneManager::UpdatePresence(ZoneResource& zone) const
{
  constexpr float kFadeTime = 0.8f;  // seconds
  const float unwantedTime = VManagedResource::g_fGlobalTime - zone.m_LastUseTime;
  // The fade out begins 4.2 s (5 - 0.8) after the last use, so that it is finished when the zone
  // is unloaded. Guests prevent the unloading, so such a zone stays visible.
  const bool isLeaving = zone.IsFullyLoaded() && unwantedTime > kUnloadDelay - kFadeTime && GetGuests(&zone).empty();
  // A frame of 0.04 s changes the presence by 0.05, so a full fade takes 20 such frames.
  const float step = Vision::GetTimer()->GetUnslowedTimeDifference() / kFadeTime;
  zone.m_Presence = zone.IsFullyLoaded() ? std::clamp(zone.m_Presence + (isLeaving ? -step : step), 0.0f, 1.0f) : 0.0f;
}

void ZoneSceneManager::LoadAtOnce(ZoneResource& zone)
{
  // Must be read before Reload. The textures are flushed only if this call has loaded the zone,
  // because UpdateZone comes here every frame for the current zone.
  const bool wasLoaded = zone.IsFullyLoaded();
  zone.Reload();
  zone.m_Presence = 1.0f;
  TextureStreamingManager* textures = TextureStreamingManager::Get();
  if (!wasLoaded && textures && !textures->m_IsFrozen)
    textures->Flush();
}

void ZoneSceneManager::LoadInBackground()
{
  constexpr double kSecondsPerFrame = 0.004;
  // An unfinished zone goes first, so that zones are loaded one after the other. Otherwise the
  // first waiting zone in scene order starts.
  ZoneResource* zone = FindZone(IsZoneActive);
  if (!zone)
    zone = FindZone(
        [](const ZoneResource* one) { return one->m_StreamingState == ZoneResource::StreamingState::Background; });
  if (!zone)
    return;
  zone->GetContent().BeginLoading(zone->m_FileName);
  // The result isn't needed: while there is more to do, the search above finds the same zone in
  // the next frame.
  zone->GetContent().LoadSome(kSecondsPerFrame);
}

// Unloads the zone, unless it contains objects from other zones, such as a body that was carried here or a guard who
// has walked in. These would be lost.
void ZoneSceneManager::UnloadZone(ZoneResource& zone)
{
  // Nothing is changed here, so UpdateZone tries again every frame until the guests have left.
  if (!GetGuests(&zone).empty())
    return;
  zone.GetContent().Unload();
  m_HasLeftovers = true;
}

// Frees meshes that are not used any more. Otherwise they would keep their textures loaded.
void ZoneSceneManager::FreeLeftovers()
{
  VisElementManager_cl::EndFrame();
  PurgeAllResourceManager();
}

void ZoneSceneManager::ResetZone(ZoneResource& zone)
{
  zone.GetContent().Reset();
  // The condition manager stays when a zone is unloaded, so its flags have to be cleared
  // separately.
  zone.GetConditionManager()->ClearAllFlags();
  // Ends the request; otherwise the zone would be reset again in every frame.
  zone.m_StreamingState = ZoneResource::StreamingState::NotWanted;
}

ZoneContent::ObjectList ZoneSceneManager::GetGuests(const ZoneResource* zone) const
{
  ZoneContent::ObjectList guests;
  const auto addFrom = [&](const ZoneContent& content) {
    const ZoneContent::ObjectList objects = content.GetFileObjectsIn(*zone);
    guests.insert(guests.end(), objects.begin(), objects.end());
  };
  // Has to come before the first call of addFrom, which dereferences the zone.
  if (!zone)
    return guests;
  addFrom(m_MainLayer);
  for (const VSmartPtr<ZoneResource>& other : m_Zones)
  {
    if (other != zone)
      addFrom(other->GetContent());
  }
  return guests;
}

static bool HasRunningCutscene(const ZoneResource& zone)
{
  return std::ranges::any_of(GetAllCutscenes(), [&](const Cutscene* cutscene) {
    return cutscene->IsRunning() && cutscene->GetParentZone() == &zone;
  });
}

// Keeps zones with a running cutscene, because that cutscene may have called this function.
void ZoneSceneManager::UnloadInactiveZones()
{
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
  {
    // Doesn't wait for the unload delay, but UnloadZone still keeps zones with guests. Wanted
    // zones are loaded again by the next updates.
    if (zone != GetCurrentZone() && !HasRunningCutscene(*zone))
      UnloadZone(*zone);
  }
}

void ZoneSceneManager::ReloadZones()
{
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
  {
    if (IsWanted(*zone))
      LoadAtOnce(*zone);
  }
}

void ZoneSceneManager::StopCutscenes()
{
  // The copied smart pointer keeps the cutscene alive until Cancel returns.
  for (const VSmartPtr<Cutscene> cutscene : GetAllCutscenes())
    cutscene->Cancel();
}

// Picture

// The player's zone gets the highest texture quality and its neighbours a lower one. Other zones keep small textures,
// because they may be visible until they are unloaded.
void ZoneSceneManager::UpdateTextureClasses()
{
  const auto getClass = [this](const ZoneResource* zone) {
    if (zone->m_Progress == VZoneProgress::NotLoaded)
      return kTextureClass_Unloaded;
    if (zone == GetCurrentZone())
      return kTextureClass_High;
    // Neighbours that are LoadedOnly get small textures, like zones that are no neighbours.
    const bool isShown = GetNeighbourState(GetCurrentZone(), zone) == NeighbourState::SameOrShown;
    return isShown ? kTextureClass_Medium : kTextureClass_Small;
  };
  bool hasChanged = false;
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
  {
    const int wanted = getClass(zone);
    // The operator doesn't short-circuit, so the class of each zone is stored even after a change
    // was found.
    hasChanged |= std::exchange(zone->m_WantedTextureClass, wanted) != wanted;
  }
  if (TextureStreamingManager* textures = hasChanged ? TextureStreamingManager::Get() : nullptr)
    textures->UpdateAllLoDs();
}

static bool IsSameFile(std::string_view left, std::string_view right)
{
  // Treats "Textures\\A.dds" and "textures/a.dds" as the same file.
  const auto simplify = [](char character) { return character == '\\' ? '/' : VLowerAscii(character); };
  return std::ranges::equal(left, right, {}, simplify, simplify);
}

void ZoneSceneManager::SetGradingTexture(const char* name, float blendSeconds)
{
  const char* wanted = name ? name : GetGradingTextureOfVisions();
  VString texture = wanted;
  // The zone is asked only if neither the caller nor a vision has given a name. An empty name
  // isn't null, so it doesn't fall back to the zone.
  if (const ZoneResource* zone = wanted ? nullptr : GetCurrentZone())
    texture = zone->GetEffectiveGradingTexture();
  // This setting overrides even a texture that the caller has named.
  if (GetGameGlobals()->GetSettings().GetBool("Misc.VampireColors"))
    texture = "Textures\\cg_vampirevision.dds";
  // Without this test, repeated calls with the same texture would start the blend again.
  if (!IsSameFile(texture, m_GradingTexture))
    ApplyGradingTexture(this, texture.AsChar(), blendSeconds);
}

void ZoneSceneManager::ApplyGradingTexture(ZoneSceneManager* manager, const char* name, float blendSeconds)
{
  for (VaelToneMapping* toneMapper : GetToneMappers())
    toneMapper->SetGradingTexture(name, blendSeconds);
  // Remembered for the comparison in SetGradingTexture.
  manager->m_GradingTexture = VString(name);
}

void ZoneSceneManager::SetExposure(const VExposure& exposure)
{
  for (VaelToneMapping* toneMapper : GetToneMappers())
  {
    toneMapper->m_HasAutomaticExposure = exposure.isAutomatic;
    // With automatic exposure, the given minimum and maximum are ignored.
    if (!exposure.isAutomatic)
      toneMapper->SetExposure(exposure.minimum, exposure.maximum);
  }
}
