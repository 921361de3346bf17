#pragma once

#include <cstdint>

class Cutscene;
enum class BlockKind : int32_t;

// A cutscene's locks of the player's input. Cutscenes that start each other form a chain, and its first one keeps the
// count.
class CutsceneLocks
{
public:
  explicit CutsceneLocks(Cutscene& cutscene) : m_Cutscene(cutscene) {}

  void LockInput(BlockKind kind, bool full);
  void UnlockInput(BlockKind kind);
  bool IsInputLocked() const;     // by this cutscene or one that it belongs to
  void PrepareAvatar(bool full);  // ends what the avatar is doing, once input is locked; full also leaves cover

  // Called by the cutscene
  void SetInputLocked(bool isLocked);                                 // all kinds that its property LockUserInput takes
  void ForgetPreparation() { m_IsAvatarPreparationPending = false; }  // no lock has followed in the same frame
  void Reset();
  void ExchangeState();

private:
  Cutscene& m_Cutscene;
  bool m_IsInputLocked = false;
  int32_t m_InputLockCount = 0;  // of the chain, in its first cutscene
  bool m_IsAvatarPrepared = false;
  bool m_IsAvatarPreparationPending = false;
};
