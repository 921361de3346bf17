#pragma once

#include "Game/Entities/VaelBaseEntity.h"

class VaelPhysXEntity;
class VisSkeleton_cl;

// The two energy packs on the back of a heavy armour. The player pulls them off, one with each blow.
class EnergyPacks
{
public:
  static constexpr const char* kModel = "Assets\\weap\\weap_energy.model";

  void Create(const VaelBaseEntity& carrier);  // creates the missing packs that have not been pulled off
  void Follow(const VaelBaseEntity& carrier, const VisSkeleton_cl& skeleton);  // call this every frame
  void Drop(const VString& event);  // lets the pack fall that belongs to this event of a clip
  void SetVisible(bool isVisible);
  void RemoveDropped();
  void Remove();
  void ExchangeState();  // reads or writes the current save stream

private:
  struct Pack
  {
    const char* bone;  // the event of this name drops the pack
    VWeakPtr<VaelPhysXEntity> entity;
    bool wasDropped = false;
  };
  Pack m_Packs[2] = {{"RibCageBone001", {}}, {"RibCageBone002", {}}};
};
