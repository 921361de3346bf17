/*
 * Names the states of the character's state machines as enums and ties each one to a path and,
 * through StateTable, to a node. The enum values serve as indices in both places, so a state costs
 * no search once its table is filled.
 */
#pragma once

#include "Engine/Base/VString.h"

#include <array>

namespace gstate
{
class Node;
}

// The states that code refers to. Each character looks up their nodes once after loading. StatePaths.cpp lists the
// paths.

enum class BodyState
{
  // Values are implicit and count from 0. Inserting one shifts all later ones, so its row in
  // kBodyPaths has to go to the same position.
  WalkClip,
  SneakSlowClip,
  SneakFastClip,
  WalkRunCoverRight,
  RunClip,
  WalkRunDrunk,
  StandDrunk,
  WalkRunNormal,
  StandNormal,
  MaskSource,
  Locomotion,
  WalkRunWalk,
  WalkRunClimb,
  StandClimb,
  StandCover,
  WalkRunCover,
  Move,
  StandSneak,
  WalkRunSneak,
  StandAttack,
  WalkRunAttack,
  WalkRunHuman,
  LocomotionParameters,
  WalkRunClimbRight,
  WalkRunClimbLeft,
  TurnRight90,
  TurnRight180,
  TurnLeft90,
  TurnLeft180,
  CoverSmallIdleStand,
  StandStill,
  Idle,
  Reload,
  Walk45Attack,
  Walk90Attack,
  Walk135Attack,
  Walk180Attack,
  Walk225Attack,
  Walk270Attack,
  Walk315Attack,
  TurnLeft90Attack,
  TurnRight90Attack,
  TurnLeft180Attack,
  TurnRight180Attack,
  DrawWeapon,
  Walk45Normal,
  Walk90Normal,
  Walk135Normal,
  Walk180Normal,
  Walk225Normal,
  Walk270Normal,
  Walk315Normal,
  TurnLeft90Normal,
  TurnRight90Normal,
  TurnLeft180Normal,
  TurnRight180Normal,
  HolsterWeapon,
  Shoot,
  WeaponPulled,
  Weapon,
  CoverSmallShootTop,
  CoverSmallIdleNormal,
  EnemyCover,
  CoverSmall,
  CoverBig,
  EnemyConfused,
  EnemyScared,
  EnemyConfusedOut,
  EnemySuspicious,
  EnemyLookHastilyAround,
  EnemyLookAround,
  EnemyThrowGrenade,
  EnemyInspectLkp,
  EnemySearchWaypoint,
  EnemyPanicFromAbortedDrain,
  Dialog,
  DialogYvraIdleDefault,
  DialogSitArmrest,
  DialogSitChair,
  DialogSitEmployed,
  DialogSitTypewriter,
  DialogLeanWall,
  WallIdle,
  WallFoldArmsLoop,
  WallFoldArmsOut,
  DialogStand,
  WallFoldArmsIn,
  Idle01,
  DialogDance01,
  DialogDanceDrink01,
  LayerParameters,
  UpperBody,
  WalkRunParameters,
  UpperBodyIdle,
  StandCoverRight,
  WalkRunCoverLeft,
  StandCoverLeft,
  Cutscene1,
  Cutscene2,
  OneShotNoBlend,
  // Not a state but their number, which also sets the size of StateTable. It has to stay last.
  Count
};

enum class HeadState
{
  Vocals,
  Moods,
  Wink,
  EyesOpen,
  EyesClosed,
  MoodNeutral,
  MoodAngry,
  MoodHappy,
  MoodSad,
  MoodSurprised,
  MoodPain,
  MoodSuspicious,
  VocalNeutral,
  VocalA,
  VocalE,
  VocalO,
  VocalL,
  VocalF,
  VocalR,
  VocalS,
  VocalM,
  VocalU,
  VocalW,
  Parameters,
  Count
};

// States that exist once for a guard's small cover and once for the big one.
enum class CoverState
{
  Idle,
  IdleNormal,
  IdleLeft,
  IdleRight,
  Reload,
  Shoot,
  ShootLeft,
  ShootRight,
  Out,
  OutLeft,
  OutRight,
  In,
  InLeft,
  InRight,
  ThrowGrenade,
  ThrowGrenadeLeft,
  ThrowGrenadeRight,
  Count
};

const char* GetStatePath(BodyState state);
const char* GetStatePath(HeadState state);
// The same state has two paths, so the caller must say which cover is meant.
VString GetStatePath(CoverState state, bool isBigCover);

// The node of each state; null if the character's state machines don't have it.
template <typename State>
class StateTable
{
public:
  // Gives null for each state until Fill has run. Count isn't a valid index.
  gstate::Node* operator[](State state) const { return m_Nodes[static_cast<size_t>(state)]; }
  bool IsFilled() const { return m_IsFilled; }

  // Calls the finder once per state in the order of the enum, and stores null results as they are.
  // Filling again replaces all nodes.
  template <typename Finder>
  void Fill(Finder find)
  {
    for (size_t i = 0; i < m_Nodes.size(); ++i)
      m_Nodes[i] = find(static_cast<State>(i));
    // Tells that the search has run, not that it found anything.
    m_IsFilled = true;
  }

private:
  // The braces set all pointers to null at the start. The table only refers to the nodes and
  // doesn't delete them.
  std::array<gstate::Node*, static_cast<size_t>(State::Count)> m_Nodes{};
  bool m_IsFilled = false;
};
