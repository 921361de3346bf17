#pragma once

#include "Engine/Scene/ZoneResource.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/World/Zones/ZoneContent.h"

class ConditionManager;
class VTextureObject;

// A zone of the game, which can be loaded and unloaded while the game is running.
class ZoneResource : public VisZoneResource_cl, public StreamingTextureOwner
{
  V_DECLARE_CLASS

public:
  ZoneResource();
  ~ZoneResource() override;
  VString GetZoneName() const;              // returns the zone's own name or, if it has none, its file's name
  bool IsFullyLoaded() const;               // use only this function to test whether the zone is loaded
  ConditionManager* GetConditionManager();  // created on first use; stays when the zone is unloaded

  // Objects
  void Reload();  // loads the zone completely before it returns; does nothing if it is loaded already
  void AddObject(VisTypedEngineObject_cl* object) { object->SetParentZone(this); }
  ZoneContent& GetContent() { return m_Content; }
  const ZoneContent& GetContent() const { return m_Content; }

  // Streaming. Set the state to request a load or a reset. The request is executed at the end of the frame.
  enum class StreamingState : int32_t
  {
    NotWanted = 0,
    Background = 1,
    LoadNow = 2,
    Loaded = 4,
    Reset = 5
  };
  StreamingState m_StreamingState = StreamingState::NotWanted;
  bool m_IsActive = true;  // the zone stays loaded while it is a neighbour of the current one

  // Textures. The zone keeps them loaded and is registered as their user until it is unloaded.
  void UseTexture(VTextureObject* texture);  // ignores null
  void ReleaseTextures();

  // Picture
  // The zone's own texture, even while it is overridden.
  const VString& GetGradingTextureName() const { return m_GradingTexture; }
  const VString& GetEffectiveGradingTexture() const
  {
    return m_GradingOverride.IsEmpty() ? m_GradingTexture : m_GradingOverride;
  }
  void LoadGradingTexture();  // loads the effective grading texture in advance
  VString m_GradingTexture;
  VString m_GradingOverride;  // replaces the zone's grading texture; "" for none
  VExposure m_Exposure;
  VString m_SkyModel;
  float m_Presence = 0.0f;  // 0 to 1: fades in when the zone becomes visible through doorways

private:
  VSmartPtr<ConditionManager> m_Conditions;
  ZoneContent m_Content;
  std::set<VSmartPtr<VTextureObject>> m_Textures;
  VSmartPtr<VTextureObject> m_LoadedGradingTexture;
};

VString GetSceneBaseName(const ZoneResource& zone);  // name of the zone's file, without folder and extension
bool IsZoneActive(const ZoneResource* zone);         // true while the zone is being loaded
// Registers the zone as a user of the textures of its sky and of the given objects. A null zone stands for the main
// layer.
void FindSnapshotTextures(ZoneResource* zone, const ZoneContent::ObjectList& objects);
