#include "Game/Avatar/Selection/SelectionManager.h"

#include "Game/World/VaelGame.h"

#include <cfloat>

// TODO(avatar): gather candidates, choose among them, highlight the choice and act on it.
struct SelectionManager::Data
{
  float nearestLedgeDistance = FLT_MAX;
};

SelectionManager* GetSelectionManager()
{
  const VaelGame* game = VaelGame::Get();
  return game ? &game->GetSelectionManager() : nullptr;
}

SelectionManager::SelectionManager() : m_Data(std::make_unique<Data>()) {}
SelectionManager::~SelectionManager() = default;

void SelectionManager::Init() {}
void SelectionManager::DeInit() {}
void SelectionManager::OnHandleCallback(IVisCallbackDataObject_cl*) {}

void SelectionManager::RegisterEntity(VisTypedEngineObject_cl*) {}
void SelectionManager::UnregisterEntity(const VisTypedEngineObject_cl*) {}
void SelectionManager::RemoveEntityFromLists(const Enemy*) {}
void SelectionManager::Reset() {}

void SelectionManager::UpdateCandidates() {}
void SelectionManager::Update() {}

float SelectionManager::GetNearestLedgeDistance() const
{
  return m_Data->nearestLedgeDistance;
}

bool SelectionManager::PerformAction(uint32_t)
{
  return false;
}

void SelectionManager::ClearHighlight(VisTypedEngineObject_cl*) {}

void SelectionManager::LoadTargetMarkers() {}
void SelectionManager::ReleaseTargetMarkers() {}
void SelectionManager::SetTargetMarkersAlpha(float) {}
void SelectionManager::SetMarkersEnabled(bool) {}

const CoverCandidate* SelectionManager::GetTeleportTarget() const
{
  return nullptr;
}

bool SelectionManager::GetCoverSide() const
{
  return false;
}

bool SelectionManager::WouldEnemyReactToLure() const
{
  return false;
}

void SelectionManager::BlinkLureMarker() {}

bool RequestInstantKill(Enemy*, bool, bool)
{
  return false;
}

void PlayNoBloodFeedback() {}

bool PlayCooldownDenyFeedback()
{
  return false;
}
