#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Avatar/Kills/InstantKill.h"

#include <map>
#include <memory>
#include <vector>

class Avatar;
class Cutscene;
class Enemy;
class GrannyEntity;
class VisBaseEntity_cl;

enum class KillCounter : int
{
  ByChance = -1,
  No = 0,
  Yes = 1
};

class InstantKillFinishedData : public IVisCallbackDataObject_cl
{
public:
  InstantKillFinishedData(VisCallback_cl* sender, bool isAborted, KillType kind)
      : IVisCallbackDataObject_cl(sender),
        m_IsAborted(isAborted),
        m_Kind(kind)
  {}
  bool m_IsAborted;  // a drain that was broken off
  KillType m_Kind;
};

// Takedowns: the avatar and a guard play a pair of clips in a cutscene of the level. The manager chooses the kill that
// fits the situation, places the two, starts the cutscene and cleans up after it. docs/levels.md tells how to add one.
// Main thread only.
class InstantKillManager : public IVisCallbackHandler_cl
{
public:
  // Life
  ~InstantKillManager() override;
  void SetAvatar(Avatar* avatar);  // forgets the kills of the last level; the next scene's are read when it has loaded
  void Reset();                    // the avatar goes
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void ExchangeState();  // through the current save stream

  // Kills. Without one that is possible, nothing happens.
  void StartInstantKill(Enemy* victim, bool teleport, KillType kind, KillCounter forceCounter);
  bool Abort();  // ends a kill that has lost one of the two, cleans up after one that has ended; false without any
  bool IsRunning() const;
  bool HasVictimFallen() const;         // the kill still runs
  KillType GetCurrentKillType() const;  // KillType_Kill also without one
  bool IsDraining() const { return IsRunning() && GetCurrentKillType() == KillType_Drain; }
  bool IsForcedDrain() const;  // a level script waits for it: nothing breaks it off
  void AbortDrain();           // the cutscene lets go as soon as it can
  bool IsTeleportKillRunning() const { return IsRunning() && m_bTeleportKill; }

  // The first free place for the avatar, or else the given character, at that distance around the centre. The search
  // begins on his side.
  bool IsKillAreaFree(const hkvVec3& centre, hkvVec3& position, float distance,
                      const GrannyEntity* withoutAvatar = nullptr) const;
  std::vector<VString> GetKillNames() const;  // without the prefix, in the order of the file

  InstantKill* m_pCurrentKill = nullptr;
  Avatar* m_pAvatar = nullptr;
  VWeakPtr<Enemy> m_pVictim;                        // of the kill that was started last
  VWeakPtr<VisBaseEntity_cl> m_pForcedDrainTarget;  // a level script waits until it is drained
  std::vector<std::unique_ptr<InstantKill>> m_Kills;
  bool m_bLastKillWasDrain = false;  // somebody was drained in this level; saved
  bool m_bHasTakenDown = false;      // somebody was killed or drained in this level; saved
  bool m_bTeleportKill = false;
  VString m_sRestriction;        // the only kill that may be used; empty for all
  bool m_ShowFreeAreas = false;  // of each kill that starts

private:
  void Forget();
  void LoadKills();
  InstantKill* ChooseKill(bool teleport, KillType kind) const;
  bool DrawCounter(const Enemy& victim) const;
  void Execute(Enemy& victim, bool isCountered);
  void DescribeKill(std::map<VString, VString>& parameters, bool isCountered) const;
  void OnCutsceneEnded(const Cutscene& cutscene);
  void Finish();
  void ReleaseVictim(Enemy& victim);
  void CountTakedown(const Enemy& victim);
};

InstantKillManager& GetInstantKillManager();
void RegisterInstantKillConsole();
