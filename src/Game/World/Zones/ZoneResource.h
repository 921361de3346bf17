#pragma once

#include "Engine/Scene/ZoneResource.h"
#include "Game/App/IntrusiveList.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/World/Zones/ZoneContent.h"

class ConditionManager;
class VTextureObject;

// The game's streaming zone.
class ZoneResource : public VisZoneResource_cl, public StreamingTextureOwner
{
  V_DECLARE_CLASS

public:
  ZoneResource();
  ~ZoneResource() override;
  VString GetZoneName() const;              // its explicit name, else its file's; spelling kept
  bool IsFullyLoaded() const;               // the only correct test for "zone loaded"
  ConditionManager* GetConditionManager();  // created on first use; kept while the zone is unloaded

  // Objects
  void Reload();  // loads it completely before returning; ignored if it is loaded
  void AddObject(VisTypedEngineObject_cl* object) { object->SetParentZone(this); }
  ZoneContent& GetContent() { return m_Content; }
  const ZoneContent& GetContent() const { return m_Content; }

  // Streaming. Set the state to request a load or a reset; it is carried out at the end of the frame.
  enum class StreamingState : int32_t
  {
    NotWanted = 0,
    Background = 1,
    LoadNow = 2,
    Loaded = 4,
    Reset = 5
  };
  StreamingState m_StreamingState = StreamingState::NotWanted;
  bool m_IsActive = true;  // stays loaded while it is a neighbour

  // Textures. The zone references them and counts as their user until it is unloaded.
  void UseTexture(VTextureObject* texture);  // null is ignored
  void ReleaseTextures();

  // Picture
  const VString& GetGradingTextureName() const { return m_GradingTexture; }  // its own, never the override
  const VString& GetEffectiveGradingTexture() const
  {
    return m_GradingOverride.IsEmpty() ? m_GradingTexture : m_GradingOverride;
  }
  void LoadGradingTexture();  // preloads the effective grading table
  VString m_GradingTexture;
  VString m_GradingOverride;  // "" for none
  VExposure m_Exposure;
  VString m_SkyModel;
  float m_Presence = 0.0f;  // 0 to 1: how far it has faded in behind its doorways

  IntrusiveList m_AttachedObjects;  // AI zones link themselves here

private:
  VSmartPtr<ConditionManager> m_Conditions;
  ZoneContent m_Content;
  std::set<VSmartPtr<VTextureObject>> m_Textures;
  VSmartPtr<VTextureObject> m_LoadedGradingTexture;
};

VString GetSceneBaseName(const ZoneResource& zone);  // of its file, without folder and extension
bool IsZoneActive(const ZoneResource* zone);         // true while it is being loaded
// Registers the zone as a user of the textures of its sky and of the objects loaded so far. A null zone is the main
// layer.
void FindSnapshotTextures(ZoneResource* zone, const ZoneContent::ObjectList& objects);
