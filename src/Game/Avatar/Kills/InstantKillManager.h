#pragma once

#include "Engine/Base/Callback.h"
#include "Game/Avatar/Kills/InstantKill.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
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
  void Update();  // call this in every frame
  // Cancels a kill if one of the two is dead or gone, and cleans up after the end. Returns true while a kill is
  // running.
  bool Abort();
  bool IsRunning() const;
  bool HoldsAvatar() const { return IsRunning() && m_HoldsAvatar; }
  // False from the moment when the player can move the avatar again, while the victim may still be falling.
  bool NeedsAvatar() const { return IsRunning() && !m_HasReleasedAvatar; }
  KillType GetCurrentKillType() const;  // KillType_Kill if there is none
  bool IsDraining() const { return NeedsAvatar() && GetCurrentKillType() == KillType_Drain; }
  bool IsForcedDrain() const;  // a level script waits for the end of this drain, so it can't be aborted
  void AbortDrain();           // the cutscene ends the drain as soon as it can
  bool IsTeleportKillRunning() const { return IsRunning() && m_bTeleportKill; }

  // Returns true if the avatar could start a kill of this kind from where he is.
  bool IsKillPossible(const Enemy& victim, KillType kind) const;
  // Finds the side of the victim on which the avatar can take him down. That is the avatar's own side, or the nearest
  // one from which he can step round something small, such as a flower pot. Returns the horizontal direction from the
  // victim, or nothing if there is no such place, for example behind a low wall.
  std::optional<hkvVec3> FindApproach(const Enemy& victim) const;
  // Prefers a side from which the takedown has room, if there is one nearby.
  using RoomTest = std::function<bool(const hkvVec3& side)>;
  std::optional<hkvVec3> FindApproach(const Enemy& victim, const RoomTest& hasRoom) const;
  // Finds a free place at the given distance around the centre, beginning on the side of the visitor. That is the
  // avatar or, if there is none, the given character.
  bool IsKillAreaFree(const hkvVec3& centre, hkvVec3& position, float distance,
                      const GrannyEntity* withoutAvatar = nullptr) const;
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
  void BeginToCrossRope();
  void EndToCrossRope();
  void ReleaseAvatar();
  void Finish();
  void ReleaseVictim(Enemy& victim);
  void CountTakedown(const Enemy& victim);

  bool m_HoldsAvatar = false;  // the player can't move the avatar; a kill may release him before it ends
  bool m_HasReleasedAvatar = false;
  bool m_IsCrossingRope = false;    // the avatar passes through it on the way to his place
  bool m_WasVictimUnaware = false;  // whether the victim had noticed nothing when the kill began
};

InstantKillManager& GetInstantKillManager();
void RegisterInstantKillConsole();
