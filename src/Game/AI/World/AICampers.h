#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/Entity.h"
#include "Game/World/VaelComponent.h"

#include <memory>
#include <vector>

class AIPositionSnapshot;
class AIZone;
class VaelAnnotationBox;

// A place where a guard may lie in wait, with the direction that it looks in.
class AICamperSpot : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  void InitFunction() override;
  void DeInitFunction() override;
  void Serialize(VArchive& archive) override;

private:
  bool m_IsRegistered = false;
};

// An area that guards defend from its camper spots: an annotation box of the kind CamperBox.
struct AICamperBox
{
  VaelAnnotationBox* box;
  std::vector<AICamperSpot*> spots;  // a spot may lie in several boxes
};

// The camper boxes and spots of a zone.
class AICamperBoxMgr : public IVisCallbackHandler_cl
{
public:
  explicit AICamperBoxMgr(AIZone& zone);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void AssignSpots();  // to the boxes; once the zone has loaded
  AICamperBox* GetCamperBoxAt(const hkvVec3& point) const;
  // Appends the box's spots where no other guard stands or is going to.
  static void CollectFreeSpots(const AICamperBox& box, std::vector<AICamperSpot*>& spots,
                               const AIPositionSnapshot& snapshot);
  AICamperBox* FindBoxOfSpot(int64_t uniqueID) const;
  static AICamperSpot* FindSpotInBox(const AICamperBox& box, int64_t uniqueID);  // or null
  void DebugDraw(bool depthTest) const;

private:
  void AddBox(VaelAnnotationBox* box);
  void RemoveSpot(AICamperSpot* spot);

  AIZone& m_Zone;
  std::vector<std::unique_ptr<AICamperBox>> m_Boxes;  // in order of arrival
  std::vector<AICamperSpot*> m_Spots;                 // all of the zone
  std::vector<AICamperSpot*> m_UnassignedSpots;       // those outside every box
};

// Component of an enemy: names a position from which a sniper shoots.
class AISniperPointBase : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void AISniperPointBase_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { ResolvePosition(); }

  void ResolvePosition();                                            // leaves it unchanged when the text names nothing
  const hkvVec3& GetPosition() const { return m_ResolvedPosition; }  // the origin until it is resolved

  VString Position;  // reference

private:
  hkvVec3 m_ResolvedPosition;
};

class AISniperPoint : public AISniperPointBase
{
  V_DECLARE_CLASS
};
