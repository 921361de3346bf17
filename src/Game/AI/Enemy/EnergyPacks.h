#pragma once

#include "Game/Entities/VaelBaseEntity.h"

class VaelPhysXEntity;
class VisSkeleton_cl;

// The two energy packs on the back of a heavy armour. The player pulls them off, one with each blow.
class EnergyPacks
{
public:
  static constexpr const char* kModel = "Assets\\weap\\weap_energy.model";

  void Create(const VaelBaseEntity& carrier);  // those that are missing and have not been pulled off
  void Follow(const VaelBaseEntity& carrier, const VisSkeleton_cl& skeleton);  // every frame
  void Drop(const VString& event);  // the pack that this event of a clip names, if it names one
  void SetVisible(bool isVisible);
  void RemoveDropped();
  void Remove();
  void ExchangeState();  // through the current save stream

private:
  struct Pack
  {
    const char* bone;  // also the name of its event
    VWeakPtr<VaelPhysXEntity> entity;
    bool wasDropped = false;
  };
  Pack m_Packs[2] = {{"RibCageBone001", {}}, {"RibCageBone002", {}}};
};
