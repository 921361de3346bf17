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

// The end of the cover's side at which a spot lies, as seen by a guard that faces the cover.
enum AICoverSide : int
{
  kAICoverSide_NoStepOut = 0,
  kAICoverSide_Left = 1,
  kAICoverSide_Right = 2
};

// A place beside a cover where a guard can hide. Only the last two members ever change, so jobs may read the others.
// Use an IntrusiveListNode that is linked to the referrers to hold a spot.
struct AICoverSpot : std::enable_shared_from_this<AICoverSpot>
{
  hkvVec3 position;   // on the navigation mesh; coverHeight is measured from here
  hkvVec3 floor;      // point below the position, where the guard's feet are
  hkvVec3 direction;  // direction away from the cover
  GlobalNodeID node;
  AICoverSide side = kAICoverSide_NoStepOut;
  hkvVec3 stepOut;  // direction past the end of the cover; zero if the guard can't step out there
  float coverHeight = 0.0f;
  bool IsLow() const { return coverHeight <= kAIMaxLowCoverHeight; }  // guards must crouch behind a low cover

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
  AICoverSpot* GetSpot(int index) const;            // null for an invalid index
  int GetSpotIndex(const AICoverSpot* spot) const;  // -1 for null and for spots of other covers
  float GetHeight() const { return m_Height; }      // 0 if there are no spots
  int GetID() const { return m_ID; }                // used in debug texts

private:
  friend class AICoverMgr;
  void GenerateSpots(const NavMeshContainer& mesh);
  void DestroySpots();

  VaelCover& m_Object;
  std::vector<std::shared_ptr<AICoverSpot>> m_Spots;
  float m_Height = 0.0f;
  int m_ID;
};

// The cover spots of a zone, sorted by node of the navigation mesh. An index never changes, so jobs may hold and read
// it.
class AICoverIndex
{
public:
  // Appends the spots on the node in the order in which they were generated.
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

  void Rebuild();  // generates all spots again; links to the old ones become null
  std::shared_ptr<const AICoverIndex> GetIndex() const { return m_Index; }
  void GetSpotsOnNode(GlobalNodeID node, std::vector<const AICoverSpot*>& spots) const
  {
    m_Index->GetSpotsOnNode(node, spots);
  }
  AICover* FindCoverByUniqueID(int64_t id) const;  // takes the ID of the cover object; null if there is none

  // Debugging
  // Covers that have spots since the last rebuild.
  const std::vector<AICover*>& GetAcceptedCovers() const { return m_Accepted; }
  const std::vector<AICover*>& GetRejectedCovers() const { return m_Rejected; }
  static void DrawCover(const AICover& cover, bool depthTest);
  static void DrawRejectedCover(const AICover& cover, bool depthTest);
  void Report() const;  // prints to the console

private:
  void RemoveCover(const VaelCover& object);
  void PublishIndex();

  AIZone& m_Zone;
  std::vector<std::unique_ptr<AICover>> m_Covers;  // in the order in which they were added
  std::vector<AICover*> m_Accepted;
  std::vector<AICover*> m_Rejected;
  std::shared_ptr<const AICoverIndex> m_Index;  // never null
};

void RegisterCoverConsoleCommands();
