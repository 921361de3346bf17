#pragma once

#include "Engine/Scene/ZoneResource.h"
#include "Game/App/IntrusiveList.h"

class ConditionManager;

// A streamed zone of the scene as the game sees it.
class ZoneResource : public VisZoneResource_cl
{
  V_DECLARE_CLASS

public:
  ~ZoneResource() override;
  VString GetZoneName() const;              // its explicit name, else its file's; spelling kept
  bool IsFullyLoaded() const;               // the one test for "zone loaded"
  void Reload();                            // to the end before it returns
  ConditionManager* GetConditionManager();  // made on first use; kept while the zone is unloaded

  const VString& GetGradingTextureName() const { return m_GradingTexture; }  // its own, never the override
  void LoadGradingTexture();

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
  VString m_GradingTexture;
  VString m_GradingOverride;  // "" for none
  VString m_Exposure;
  int m_WantedTextureClass = 2;
  IntrusiveList m_AttachedObjects;  // AI zones link themselves here

private:
  VSmartPtr<ConditionManager> m_Conditions;
};
