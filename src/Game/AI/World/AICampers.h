#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Scene/Entity.h"
#include "Game/World/VaelComponent.h"

#include <memory>
#include <vector>

class AIPositionSnapshot;
class AIZone;
class VaelAnnotationBox;

// A place where a guard may lie in wait, with the direction that the guard looks in.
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

// An area that guards defend from the camper spots inside: an annotation box of the kind CamperBox.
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

  void AssignSpots();  // assigns the spots to their boxes; call it once the zone has loaded
  AICamperBox* GetCamperBoxAt(const hkvVec3& point) const;
  // Appends those spots of the box that no other guard occupies or is walking to.
  static void CollectFreeSpots(const AICamperBox& box, std::vector<AICamperSpot*>& spots,
                               const AIPositionSnapshot& snapshot);
  AICamperBox* FindBoxOfSpot(int64_t uniqueID) const;
  static AICamperSpot* FindSpotInBox(const AICamperBox& box, int64_t uniqueID);  // null if there is none
  void DebugDraw(bool depthTest) const;

private:
  void AddBox(VaelAnnotationBox* box);
  void RemoveSpot(AICamperSpot* spot);

  AIZone& m_Zone;
  std::vector<std::unique_ptr<AICamperBox>> m_Boxes;  // in the order in which they were added
  std::vector<AICamperSpot*> m_Spots;                 // all spots of the zone
  std::vector<AICamperSpot*> m_UnassignedSpots;       // the spots outside every box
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

  void ResolvePosition();  // leaves the position unchanged when the text names nothing
  // The origin until ResolvePosition has found a position.
  const hkvVec3& GetPosition() const { return m_ResolvedPosition; }

  VString Position;  // reference to an object

private:
  hkvVec3 m_ResolvedPosition;
};

class AISniperPoint : public AISniperPointBase
{
  V_DECLARE_CLASS
};
