#pragma once

#include "Game/World/GameHolds.h"

#include <vector>

class Cutscene;

// Locks the player's input for a cutscene. Cutscenes that start each other form a chain, whose first cutscene counts
// the locks.
class CutsceneLocks
{
public:
  explicit CutsceneLocks(Cutscene& cutscene) : m_Cutscene(cutscene) {}

  void LockInput(BlockKind kind, bool full);
  void UnlockInput(BlockKind kind);
  bool IsInputLocked() const;     // true if this cutscene or another one of its chain has a lock
  void PrepareAvatar(bool full);  // ends the avatar's actions once input is locked; full also leaves cover

  // Called by the cutscene
  void SetInputLocked(bool isLocked);  // sets or removes the locks of the property LockUserInput
  // Call this if no lock has followed in the same frame.
  void ForgetPreparation() { m_IsAvatarPreparationPending = false; }
  void Reset();
  void ExchangeState();

private:
  Cutscene& m_Cutscene;
  std::vector<GameBlock> m_Blocks;  // one for each call of LockInput
  bool m_IsInputLocked = false;
  int32_t m_InputLockCount = 0;  // locks of the whole chain; used in its first cutscene only
  bool m_IsAvatarPrepared = false;
  bool m_IsAvatarPreparationPending = false;
};
