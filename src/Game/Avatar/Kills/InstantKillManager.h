#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Avatar/Kills/InstantKill.h"

#include <map>
#include <memory>
#include <vector>

class Avatar;
class Cutscene;
class Enemy;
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
  bool m_IsAborted;  // only a drain can be aborted
  KillType m_Kind;
};

// Runs takedowns, in which the avatar and a guard play two matching clips in a cutscene of the level. The manager
// chooses a suitable kill, places both characters, starts the cutscene and cleans up after it. docs/levels.md tells how
// to add a kill. Main thread only.
class InstantKillManager : public IVisCallbackHandler_cl
{
public:
  // Life
  ~InstantKillManager() override;
  // Forgets the kills of the last level; those of the new level are read when its scene has loaded.
  void SetAvatar(Avatar* avatar);
  void Reset();  // must be called when the avatar is removed
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void ExchangeState();  // reads or writes the current save stream

  // Kills. If none is possible, nothing happens.
  void StartInstantKill(Enemy* victim, bool teleport, KillType kind, KillCounter forceCounter);
  // Cancels a kill if one of the two is dead or gone, and cleans up after the end. Returns true while a kill is
  // running.
  bool Abort();
  bool IsRunning() const;
  KillType GetCurrentKillType() const;  // KillType_Kill if there is none
  bool IsDraining() const { return IsRunning() && GetCurrentKillType() == KillType_Drain; }
  bool IsForcedDrain() const;  // a level script waits for the end of this drain, so it can't be aborted
  bool AbortDrain();           // the cutscene ends the drain as soon as it can; false if it does so already
  bool IsTeleportKillRunning() const { return IsRunning() && m_bTeleportKill; }

  // Returns true if the avatar could start a kill of this kind from where he is.
  bool IsKillPossible(const Enemy& victim, KillType kind) const;
  // Finds a place at the given distance around the centre that is free for the avatar, beginning on his side.
  bool IsKillAreaFree(const hkvVec3& centre, hkvVec3& position, float distance) const;
  std::vector<VString> GetKillNames() const;  // names without the prefix, in the order of the file

  InstantKill* m_pCurrentKill = nullptr;
  Avatar* m_pAvatar = nullptr;
  VWeakPtr<Enemy> m_pVictim;                        // victim of the last kill that was started
  VWeakPtr<VisBaseEntity_cl> m_pForcedDrainTarget;  // a level script waits until this character is drained
  std::vector<std::unique_ptr<InstantKill>> m_Kills;
  bool m_bLastKillWasDrain = false;  // somebody was drained in this level; saved
  bool m_bHasTakenDown = false;      // somebody was killed or drained in this level; saved
  bool m_bTeleportKill = false;
  VString m_sRestriction;        // if set, only this kill may be used
  bool m_ShowFreeAreas = false;  // shows the tested areas of each kill

private:
  void Forget();
  void LoadKills();
  bool IsWanted(const InstantKill& kill, KillType kind) const;
  InstantKill* ChooseKill(bool teleport, KillType kind) const;
  bool DrawCounter(const Enemy& victim) const;
  void Execute(Enemy& victim, bool isCountered);
  void DescribeKill(std::map<VString, VString>& parameters, bool isCountered) const;
  void OnCutsceneEnded(const Cutscene& cutscene);
  void Finish();
  void ReleaseVictim(Enemy& victim);
  void CountTakedown(const Enemy& victim);

  bool m_WasVictimUnaware = false;  // whether the victim had noticed nothing when the kill began
};

InstantKillManager& GetInstantKillManager();
void RegisterInstantKillConsole();
