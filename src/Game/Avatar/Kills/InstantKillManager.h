#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/VString.h"
#include "Engine/Scene/TypedEngineObject.h"

#include <memory>
#include <vector>

class Avatar;
class Cutscene;
class Enemy;
class VisBaseEntity_cl;
struct hkvVec3;

enum KillType : int
{
  KillType_Kill = 0,
  KillType_SilentKill = 1,
  KillType_Drain = 2,
  KillType_LastKill = 3,  // of the last guard of a zone
  KillType_ShadowPull = 4,
  KillType_ShadowGrip = 5,
  KillType_M17Heavy01 = 6,  // pulls the first energy pack off an armoured guard
  KillType_M17Heavy02 = 7   // and the second
};

// From which side the avatar must come.
enum class InstantKillDirection : int
{
  None = 0,  // only by a teleport
  Any = 1,
  Front = 2,
  Back = 3,
  Left = 4,
  Right = 5,
  Around = 6  // anywhere, as long as there is room beside the victim
};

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

// A line of "instant_kills.csv": two clips that fit together, and the cutscene that plays them.
class InstantKill
{
public:
  InstantKill(const VString& name, KillType kind, InstantKillDirection direction);
  virtual ~InstantKill() = default;

  // Whether there is room for it around the manager's victim. Without a teleport, also tells the cutscene the places.
  virtual bool IsPossible(bool teleport);
  void GetAnimationNames(VString& avatarAnimation, VString& victimAnimation) const;
  void PreCache() const;

  VString m_sName;  // with the prefix "InstantKill_", as the cutscene's key
  VWeakPtr<Cutscene> m_pCutscene;
  KillType m_eKind;
  InstantKillDirection m_eDirection;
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
  bool Abort();                         // whether a kill is running; cleans up after one that has ended
  KillType GetCurrentKillType() const;  // KillType_Kill also without one
  bool IsDraining() { return Abort() && GetCurrentKillType() == KillType_Drain; }
  void AbortDrain();  // unless a level script has asked for it; the cutscene lets go as soon as it can

  // The first free place for the avatar at that distance around the centre, beginning on his side.
  bool IsKillAreaFree(const hkvVec3& centre, hkvVec3& position, float distance) const;
  std::vector<VString> GetKillNames() const;  // without the prefix, in the order of the file

  InstantKill* m_pCurrentKill = nullptr;
  Avatar* m_pAvatar = nullptr;
  VWeakPtr<Enemy> m_pVictim;                        // of the kill that was started last
  VWeakPtr<VisBaseEntity_cl> m_pForcedDrainTarget;  // a level script waits until it is drained
  std::vector<std::unique_ptr<InstantKill>> m_Kills;
  bool m_bLastKillWasDrain = false;  // somebody was drained in this level; saved
  bool m_bHasTakenDown = false;      // somebody was killed or drained in this level; saved
  bool m_bTeleportKill = false;
  VString m_sRestriction;  // the only kill that may be used; empty for all
};

InstantKillManager& GetInstantKillManager();
void RegisterInstantKillConsole();
