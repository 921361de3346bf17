#include "Game/Avatar/Kills/InstantKillManager.h"

#include "Game/AI/Enemy/Enemy.h"
#include "Game/Cutscenes/Cutscene.h"

// TODO(avatar): load, choose and start kills.

InstantKill::InstantKill(const VString& name, KillType kind, InstantKillDirection direction)
    : m_sName(name),
      m_eKind(kind),
      m_eDirection(direction)
{}

bool InstantKill::IsPossible(bool /*teleport*/)
{
  return false;
}

void InstantKill::GetAnimationNames(VString& /*avatarAnimation*/, VString& /*victimAnimation*/) const {}
void InstantKill::PreCache() const {}

InstantKillManager::~InstantKillManager() = default;
void InstantKillManager::SetAvatar(Avatar* avatar)
{
  m_pAvatar = avatar;
}
void InstantKillManager::Reset()
{
  m_pAvatar = nullptr;
}
void InstantKillManager::OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) {}
void InstantKillManager::ExchangeState() {}
void InstantKillManager::StartInstantKill(Enemy* /*victim*/, bool /*teleport*/, KillType /*kind*/,
                                          KillCounter /*forceCounter*/)
{}

bool InstantKillManager::Abort()
{
  return m_pCurrentKill;
}

KillType InstantKillManager::GetCurrentKillType() const
{
  return m_pCurrentKill ? m_pCurrentKill->m_eKind : KillType_Kill;
}

void InstantKillManager::AbortDrain() {}

bool InstantKillManager::IsKillAreaFree(const hkvVec3& /*centre*/, hkvVec3& /*position*/, float /*distance*/) const
{
  return false;
}

std::vector<VString> InstantKillManager::GetKillNames() const
{
  return {};
}

InstantKillManager& GetInstantKillManager()
{
  static InstantKillManager manager;
  return manager;
}

void RegisterInstantKillConsole() {}
