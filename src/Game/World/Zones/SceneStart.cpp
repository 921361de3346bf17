// Loading and unloading of scenes.

#include "Engine/Base/Files/Files.h"
#include "Engine/Navigation/NavMeshResource.h"
#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Loading/SceneFile.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Rendering/Materials/ShaderProvider.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneSceneManager.h"

ZoneSceneManager::ZoneSceneManager()
{
  g_Callbacks.OnStagePortalCrossed.RegisterCallback(this);
}

// Loads the navigation mesh, which is next to the scene's file and has the same name.
static void LoadNavMeshOfScene(const VSceneFile& file)
{
  char folder[kMaxPathSize];
  VPathHelper::GetFileDir(file.m_FileName.AsChar(), folder);
  const VString name =
      VPathHelper::CombineDirAndFile(folder, VPathHelper::GetFilenameNoExt(file.m_FileName.AsChar()) + ".nav");
  if (VXaitMapNavmesh* mesh = VXaitMapNavmeshResourceManager::GlobalManager().Load(name.AsChar()))
    mesh->CreateStaticMesh();
}

bool ZoneSceneManager::LoadScene(const VString& fileName)
{
  ApplyMipLevelSetting();
  VSceneFile file;
  if (!file.Read(fileName.AsChar()))
    return false;
  file.SetUp(*this);
  if (BaseShaderProvider* provider = BaseShaderProvider::GetCurrent())
    provider->TakeCubeMapOfScene();
  // The order matters: zone sets look up their zones by name, and a newly created stage takes the
  // first zone set as its default.
  AddZones(file);
  AddZoneSets(file);
  AddStages(file);
  LoadNavMeshOfScene(file);
  // Moves the objects out of the file, so nothing after this may use them. The main layer is
  // finished first because FindStartZone may need the position of the avatar, who counts as part
  // of that layer.
  m_MainLayer.BeginLoading(std::move(file.m_Objects));
  m_MainLayer.LoadRest();
  if (ZoneResource* zone = FindStartZone())
  {
    SetCurrentZone(zone);
    zone->Reload();
  }
  ApplyGradingTexture(this, m_GradingTexture.AsChar(), 0.0f);  // prevents a fade from the grading of the previous scene
  return true;
}

void ZoneSceneManager::UnloadScene()
{
  // Zones go first. Guests that a zone leaves behind count as part of the main layer once their
  // zone is unloaded, so its Reset must come afterwards to find them. Unlike Unload, Reset keeps
  // no saved state.
  for (const VSmartPtr<ZoneResource>& zone : m_Zones)
    zone->GetContent().Reset();
  m_MainLayer.Reset();
  FreeLeftovers();
}

void ZoneSceneManager::AddZones(const VSceneFile& file)
{
  char folder[kMaxPathSize];
  VPathHelper::GetFileDir(file.m_FileName.AsChar(), folder);
  for (const VZoneRecord& record : file.m_Zones)
  {
    const VSmartPtr<ZoneResource> zone(new ZoneResource);
    zone->m_Name = record.name;
    // The file name must be built from the record's name, because FindZoneByName searches by it
    // when sets and stages are added.
    zone->m_FileName = VPathHelper::CombineDirAndFile(folder, record.name + ".zone");
    zone->m_BoundingBox = record.boundingBox;
    if (record.ambient)
      zone->m_LightGrid = VLightGrid_cl(*record.ambient);
    zone->m_GradingTexture = record.gradingTexture;
    zone->m_Exposure = record.exposure;
    zone->m_SkyModel = FindSkyModel(file.m_FileName, record.sky.IsEmpty() ? file.m_Environment.sky : record.sky);
    zone->m_IsActive = record.isActive;
    AddZone(zone);
  }
}

void ZoneSceneManager::AddZoneSets(const VSceneFile& file)
{
  for (const VZoneSetRecord& record : file.m_ZoneSets)
  {
    ZoneSet& set = m_ZoneSets.emplace_back(ZoneSet{record.name, {}});
    for (const VZoneSetRecord::Member& member : record.members)
      set.members.push_back({FindZoneByName(member.zone.AsChar()), static_cast<NeighbourState>(member.state),
                             FindZoneByName(member.of.AsChar())});
  }
}

void ZoneSceneManager::AddStages(const VSceneFile& file)
{
  for (const VStageRecord& record : file.m_Stages)
  {
    VaelStageState* stage = GetStageTable().GetStage(record.name);
    // Must be set before SetChildLayer, which calls GetZone and so may cache the zone found under
    // this name.
    stage->m_ZoneName = record.zone;
    stage->m_TextId = record.textID;
    // Without a set in the record, the stage keeps the one it has, such as the default from
    // AddStage.
    if (!record.zoneSet.IsEmpty())
      stage->m_ZoneSet = record.zoneSet;
    stage->SetChildLayer(record.childLayer);
  }
}

// Returns the zone of the stage in which the avatar or a saved game starts. If there is none, returns the zone at the
// avatar's position or, if that fails, the first zone.
ZoneResource* ZoneSceneManager::FindStartZone() const
{
  // GetStage creates a missing stage with its own name as the zone name, so the start stage can
  // also be the plain name of a zone.
  VaelStageState* stage = GetStageTable().GetStage(VaelGame::Get()->m_StartStage);
  if (ZoneResource* zone = stage ? stage->GetZone() : nullptr)
    return zone;
  const Avatar* avatar = VaelGame::Get()->m_Avatar;
  ZoneResource* zone = avatar ? FindZoneAtPosition(avatar->GetPosition()) : nullptr;
  // Null if the scene has no zones; LoadScene then starts with the main layer alone.
  return zone ? zone : GetZoneAt(0);
}
