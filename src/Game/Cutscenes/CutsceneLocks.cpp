/*
 * Blocks input and other systems for a cutscene, and puts the avatar into cutscene mode once for
 * the whole chain until Reset. The blocks stay in the cutscene that asked for them, while the
 * input count and the avatar flags are set in the root. Preparation and lock may come in either
 * order: whichever comes second lets PrepareAvatar pass its count test.
 */
#include "Game/Cutscenes/CutsceneLocks.h"

#include "Engine/Base/Assert.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <utility>

void CutsceneLocks::LockInput(BlockKind kind, bool full)
{
  CutsceneLocks& root = m_Cutscene.GetRootCutscene()->GetLocks();
  m_Blocks.emplace_back(kind);
  if (kind == BlockKind::Input)
    ++root.m_InputLockCount;
  // A lock from a nested cutscene prepares the avatar fully, whatever its caller passed.
  if (root.m_IsAvatarPreparationPending)
    root.PrepareAvatar(full || &root != this);
}

void CutsceneLocks::UnlockInput(BlockKind kind)
{
  const auto block = std::ranges::find(m_Blocks, kind, &GameBlock::GetKind);
  V_ASSERT(block != m_Blocks.end());
  if (block == m_Blocks.end())
    return;
  // Removes a single block of this kind, so two LockInput calls need two UnlockInput calls.
  m_Blocks.erase(block);
  CutsceneLocks& root = m_Cutscene.GetRootCutscene()->GetLocks();
  if (kind == BlockKind::Input && root.m_InputLockCount > 0)  // 0 if the root has ended already
    --root.m_InputLockCount;
}

void CutsceneLocks::SetInputLocked(bool isLocked)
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

bool CutsceneLocks::IsInputLocked() const
{
  const std::vector<const Cutscene*> chain = m_Cutscene.GetChain();
  return std::ranges::any_of(chain,
                             [](const Cutscene* cutscene) { return cutscene->GetLocks().m_InputLockCount != 0; });
}

void CutsceneLocks::PrepareAvatar(bool full)
{
  const std::vector<const Cutscene*> chain = m_Cutscene.GetChain();
  if (std::ranges::any_of(chain, [](const Cutscene* cutscene) { return cutscene->GetLocks().m_IsAvatarPrepared; }))
    return;
  CutsceneLocks& root = m_Cutscene.GetRootCutscene()->GetLocks();
  root.m_IsAvatarPreparationPending = true;  // remembered, because a lock may follow in the same frame
  if (root.m_InputLockCount < 1)
    return;
  // Set even if the cast below finds no avatar, so EnterCutsceneMode isn't tried again until
  // Reset.
  root.m_IsAvatarPrepared = true;
  if (auto* avatar = VCast<Avatar>(VaelGame::Get()->m_Avatar))
    avatar->EnterCutsceneMode(full);
}

void CutsceneLocks::Reset()
{
  // m_Blocks and m_IsInputLocked are kept, so the blocks still have to be removed through
  // UnlockInput or SetInputLocked(false).
  m_IsAvatarPrepared = false;
  m_IsAvatarPreparationPending = false;
  m_InputLockCount = 0;
}

void CutsceneLocks::ExchangeState()
{
  SaveGameExchangeInt(m_InputLockCount);  // always 0, because saving is impossible while input is locked
  SaveGameExchangeBool(m_IsAvatarPrepared);
}
