#pragma once

#include "Engine/Scene/ZoneResource.h"
#include "Game/App/IntrusiveList.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/World/Zones/ZoneContent.h"

class ConditionManager;
class VTextureObject;

// A streamed zone of the scene as the game sees it.
class ZoneResource : public VisZoneResource_cl, public StreamingTextureOwner
{
  V_DECLARE_CLASS

public:
  ZoneResource();
  ~ZoneResource() override;
  VString GetZoneName() const;              // its explicit name, else its file's; spelling kept
  bool IsFullyLoaded() const;               // the one test for "zone loaded"
  ConditionManager* GetConditionManager();  // made on first use; kept while the zone is unloaded

  // Objects
  void Reload();  // loads it to the end before it returns; no effect on a loaded zone
  void AddObject(VisTypedEngineObject_cl* object) { object->SetParentZone(this); }
  ZoneContent& GetContent() { return m_Content; }
  const ZoneContent& GetContent() const { return m_Content; }

  // Streaming. Whoever wants a zone now, or anew, sets its state; the end of the frame does the rest.
  enum class StreamingState : int32_t
  {
    NotWanted = 0,
    Background = 1,
    LoadNow = 2,
    Loaded = 4,
    Reset = 5
  };
  StreamingState m_StreamingState = StreamingState::NotWanted;
  bool m_IsActive = true;  // kept loaded as a neighbour

  // Textures. It holds them, and is one of their users, from their first use until its objects have gone.
  void UseTexture(VTextureObject* texture);  // null is ignored
  void ReleaseTextures();

  // Picture
  const VString& GetGradingTextureName() const { return m_GradingTexture; }  // its own, never the override
  const VString& GetEffectiveGradingTexture() const
  {
    return m_GradingOverride.IsEmpty() ? m_GradingTexture : m_GradingOverride;
  }
  void LoadGradingTexture();  // the effective one, so that it is there when the picture needs it
  VString m_GradingTexture;
  VString m_GradingOverride;  // "" for none
  VExposure m_Exposure;
  VString m_SkyModel;
  float m_Presence = 0.0f;  // 0 to 1: how much of it is seen through the openings of its neighbours

  IntrusiveList m_AttachedObjects;  // AI zones link themselves here

private:
  VSmartPtr<ConditionManager> m_Conditions;
  ZoneContent m_Content;
  std::set<VSmartPtr<VTextureObject>> m_Textures;
  VSmartPtr<VTextureObject> m_LoadedGradingTexture;
};

VString GetSceneBaseName(const ZoneResource& zone);  // of its file, without folder and extension
bool IsZoneActive(const ZoneResource* zone);         // it is being loaded
// Loads the textures of a zone's objects and sky, as far as those are there, for the zone; null is the main layer.
void FindSnapshotTextures(ZoneResource* zone, const ZoneContent::ObjectList& objects);
