#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Navigation/NavMesh.h"
#include "Game/App/IntrusiveList.h"

#include <memory>
#include <vector>

class AICover;
class AICoverMgr;
class AIZone;
class VaelCover;

inline constexpr float kAIMaxLowCoverHeight = 120.0f;

// Which end of its cover's side a spot lies at, seen by a guard that faces the cover.
enum AICoverSide : int
{
  kAICoverSide_NoStepOut = 0,
  kAICoverSide_Left = 1,
  kAICoverSide_Right = 2
};

// A place beside a cover where a guard can hide. All but the last two members never change, so jobs may read them.
// Hold a spot through an IntrusiveListNode that is linked to its referrers.
struct AICoverSpot : std::enable_shared_from_this<AICoverSpot>
{
  hkvVec3 position;   // on the navigation mesh, from where the cover's height counts
  hkvVec3 floor;      // below it, where the guard stands
  hkvVec3 direction;  // away from the cover
  GlobalNodeID node;
  AICoverSide side = kAICoverSide_NoStepOut;
  hkvVec3 stepOut;  // past the end of the cover; zero without a step-out
  float coverHeight = 0.0f;
  bool IsLow() const { return coverHeight <= kAIMaxLowCoverHeight; }  // a guard must crouch

  AICover* cover = nullptr;  // null once the cover is gone
  IntrusiveList referrers{this};
};

// A cover object of the level with its spots, at most two on each side.
class AICover
{
public:
  explicit AICover(VaelCover& object);
  ~AICover() { DestroySpots(); }
  AICover(const AICover&) = delete;
  AICover& operator=(const AICover&) = delete;

  VaelCover& GetObject() const { return m_Object; }
  int GetSpotCount() const { return static_cast<int>(m_Spots.size()); }
  AICoverSpot* GetSpot(int index) const;            // null for a bad index
  int GetSpotIndex(const AICoverSpot* spot) const;  // -1 for null and for a spot of another cover
  float GetHeight() const { return m_Height; }      // 0 without spots
  int GetID() const { return m_ID; }                // for debug texts

private:
  friend class AICoverMgr;
  void GenerateSpots(const NavMeshContainer& mesh);
  void DestroySpots();

  VaelCover& m_Object;
  std::vector<std::shared_ptr<AICoverSpot>> m_Spots;
  float m_Height = 0.0f;
  int m_ID;
};

// The spots of a zone by navigation-mesh node. It never changes, so jobs may hold and read it.
class AICoverIndex
{
public:
  // Appends the spots on the node, in the order of their generation.
  void GetSpotsOnNode(GlobalNodeID node, std::vector<const AICoverSpot*>& spots) const;

private:
  friend class AICoverMgr;
  std::vector<std::shared_ptr<AICoverSpot>> m_Spots;  // sorted by node
};

// Finds the places beside the cover objects of a zone where guards can hide.
class AICoverMgr : public IVisCallbackHandler_cl
{
public:
  explicit AICoverMgr(AIZone& zone);
  ~AICoverMgr() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  void Rebuild();  // finds all spots again; links to the old ones become null
  std::shared_ptr<const AICoverIndex> GetIndex() const { return m_Index; }
  void GetSpotsOnNode(GlobalNodeID node, std::vector<const AICoverSpot*>& spots) const
  {
    m_Index->GetSpotsOnNode(node, spots);
  }
  AICover* FindCoverByUniqueID(int64_t id) const;  // by the ID of the cover object; or null

  // Debugging
  const std::vector<AICover*>& GetAcceptedCovers() const { return m_Accepted; }  // with a spot since the last rebuild
  const std::vector<AICover*>& GetRejectedCovers() const { return m_Rejected; }
  static void DrawCover(const AICover& cover, bool depthTest);
  static void DrawRejectedCover(const AICover& cover, bool depthTest);
  void Report() const;  // to the console

private:
  void RemoveCover(const VaelCover& object);
  void PublishIndex();

  AIZone& m_Zone;
  std::vector<std::unique_ptr<AICover>> m_Covers;  // in order of arrival
  std::vector<AICover*> m_Accepted;
  std::vector<AICover*> m_Rejected;
  std::shared_ptr<const AICoverIndex> m_Index;  // never null
};

void RegisterCoverConsoleCommands();
