#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

// Locks of the player's input. Cutscenes that start each other form a chain, and its first one keeps the count.

void Cutscene::LockInput(BlockKind kind, bool full)
{
  Cutscene& root = *GetRootCutscene();
  VaelGame::Get()->PushBlock(kind);
  if (kind == BlockKind::Input)
    ++root.m_InputLockCount;
  if (root.m_IsAvatarPreparationPending)
    root.PrepareAvatar(full || &root != this);
}

void Cutscene::UnlockInput(BlockKind kind)
{
  Cutscene& root = *GetRootCutscene();
  VaelGame::Get()->PopBlock(kind);
  if (kind == BlockKind::Input && root.m_InputLockCount > 0)  // the root may have ended before
    --root.m_InputLockCount;
}

void Cutscene::SetInputLocked(bool isLocked)
{
  if (std::exchange(m_IsInputLocked, isLocked) == isLocked)
    return;
  for (const BlockKind kind : {BlockKind::Input, BlockKind::Ai, BlockKind::Gui, BlockKind::CameraManager,
                               BlockKind::Borders, BlockKind::AvatarMood})
  {
    if (isLocked)
      LockInput(kind, true);
    else
      UnlockInput(kind);
  }
}

bool Cutscene::IsInputLocked() const
{
  const std::vector<const Cutscene*> chain = GetChain();
  return std::ranges::any_of(chain, [](const Cutscene* cutscene) { return cutscene->m_InputLockCount != 0; });
}

void Cutscene::PrepareAvatar(bool full)
{
  const std::vector<const Cutscene*> chain = GetChain();
  if (std::ranges::any_of(chain, &Cutscene::m_IsAvatarPrepared))
    return;
  Cutscene& root = *GetRootCutscene();
  root.m_IsAvatarPreparationPending = true;  // a lock may follow in the same frame
  if (root.m_InputLockCount < 1)
    return;
  root.m_IsAvatarPrepared = true;
  if (auto* avatar = VCast<Avatar>(VaelGame::Get()->m_Avatar))
    avatar->EnterCutsceneMode(full);
}
