/*
 * Translates the state enums into the paths of their nodes in the tree of state machines, with a
 * bar between the levels. Each enum has a table whose rows stand in the order of its values, so a
 * lookup is a plain array access without a search. Compile-time checks keep tables and enums in
 * step. Body and head states have full paths, while cover states have only endings, which are
 * appended to the path of the small or the big cover. A new state needs an enum value before Count
 * and a row at the same position.
 */
#include "Game/Animations/Character/StatePaths.h"

namespace
{
// One row of a table. The state is there for the compile-time check alone, since lookups go by
// position and read just the path. Without it, two swapped rows couldn't be noticed.
template <typename State>
struct StatePath
{
  State state;
  // Points to a string literal, so it stays valid for the whole run and callers may keep it. In
  // the table of cover states it is only the end of a path.
  const char* path;
};

// Proves at compile time that row i belongs to the state with the value i and that no state is
// left out. Both tests are needed: the loop finds swapped, repeated and skipped rows, but it can't
// see that rows are missing at the end. If the last of the 17 cover rows were gone, rows 0 to 15
// would still be in order, and only the comparison of 16 with 17 would fail.
template <typename State, size_t Count>
constexpr bool IsCompleteAndInOrder(const StatePath<State> (&table)[Count])
{
  for (size_t i = 0; i < Count; ++i)
  {
    // If the cover rows of IdleRight and Reload changed places, row 3 would hold the value 4 and
    // the check would stop here.
    if (table[i].state != static_cast<State>(i))
      return false;
  }
  // The first Count is the number of rows, taken from the array's type; State::Count is the
  // enumerator. This works because the enums start at 0, have no gaps and end with Count.
  return Count == static_cast<size_t>(State::Count);
}

// The rows follow the enum, not the tree: Move is row 16, although WalkClip in row 0 lies below
// it. Similar names can mean different levels. Move is the whole "Normal|Move" branch, while
// Locomotion is the node called Move inside its LowerBody. Likewise, WalkClip is the Walk below
// WalkRun's Normal, and WalkRunWalk is a sibling of that Normal. The spelling of the nodes isn't
// uniform either, as "Mask Source" and "lookhastilyaround" show, so take names over exactly.
constexpr StatePath<BodyState> kBodyPaths[] = {
    {BodyState::WalkClip, "Normal|Move|LowerBody|Move|WalkRun|Normal|Walk"},
    {BodyState::SneakSlowClip, "Normal|Move|LowerBody|Move|WalkRun|Sneak|Slow"},
    {BodyState::SneakFastClip, "Normal|Move|LowerBody|Move|WalkRun|Sneak|Fast|Fast1"},
    {BodyState::WalkRunCoverRight, "Normal|Move|LowerBody|Move|WalkRun|Cover|Right"},
    {BodyState::RunClip, "Normal|Move|LowerBody|Move|WalkRun|Normal|Run"},
    {BodyState::WalkRunDrunk, "Normal|Move|LowerBody|Move|WalkRun|Drunk"},
    {BodyState::StandDrunk, "Normal|Move|LowerBody|StandStill|Drunk"},
    {BodyState::WalkRunNormal, "Normal|Move|LowerBody|Move|WalkRun|Normal"},
    {BodyState::StandNormal, "Normal|Move|LowerBody|StandStill|Normal"},
    {BodyState::MaskSource, "Normal|Move|Mask Source"},
    {BodyState::Locomotion, "Normal|Move|LowerBody|Move"},
    {BodyState::WalkRunWalk, "Normal|Move|LowerBody|Move|WalkRun|Walk"},
    {BodyState::WalkRunClimb, "Normal|Move|LowerBody|Move|WalkRun|Climb"},
    {BodyState::StandClimb, "Normal|Move|LowerBody|StandStill|Climb"},
    {BodyState::StandCover, "Normal|Move|LowerBody|StandStill|Cover"},
    {BodyState::WalkRunCover, "Normal|Move|LowerBody|Move|WalkRun|Cover"},
    {BodyState::Move, "Normal|Move"},
    {BodyState::StandSneak, "Normal|Move|LowerBody|StandStill|Sneak"},
    {BodyState::WalkRunSneak, "Normal|Move|LowerBody|Move|WalkRun|Sneak"},
    {BodyState::StandAttack, "Normal|Move|LowerBody|StandStill|Attack"},
    {BodyState::WalkRunAttack, "Normal|Move|LowerBody|Move|WalkRun|Attack"},
    {BodyState::WalkRunHuman, "Normal|Move|LowerBody|Move|WalkRun|Human"},
    {BodyState::LocomotionParameters, "Normal|Move|LowerBody|Move|Parameters"},
    {BodyState::WalkRunClimbRight, "Normal|Move|LowerBody|Move|WalkRun|Climb|Right"},
    {BodyState::WalkRunClimbLeft, "Normal|Move|LowerBody|Move|WalkRun|Climb|Left"},
    {BodyState::TurnRight90, "Normal|Move|LowerBody|TurnRight90"},
    {BodyState::TurnRight180, "Normal|Move|LowerBody|TurnRight180"},
    {BodyState::TurnLeft90, "Normal|Move|LowerBody|TurnLeft90"},
    {BodyState::TurnLeft180, "Normal|Move|LowerBody|TurnLeft180"},
    {BodyState::CoverSmallIdleStand, "Normal|EnemyCover|CoverSmall|Idle|Stand"},
    {BodyState::StandStill, "Normal|Move|LowerBody|StandStill"},
    {BodyState::Idle, "Normal|Idle"},
    {BodyState::Reload, "Normal|Move|UpperBody|Reload"},
    {BodyState::Walk45Attack, "Normal|Move|LowerBody|Move|Walk_45|Attack"},
    {BodyState::Walk90Attack, "Normal|Move|LowerBody|Move|Walk_90|Attack"},
    {BodyState::Walk135Attack, "Normal|Move|LowerBody|Move|Walk_135|Attack"},
    {BodyState::Walk180Attack, "Normal|Move|LowerBody|Move|Walk_180|Attack"},
    {BodyState::Walk225Attack, "Normal|Move|LowerBody|Move|Walk_225|Attack"},
    {BodyState::Walk270Attack, "Normal|Move|LowerBody|Move|Walk_270|Attack"},
    {BodyState::Walk315Attack, "Normal|Move|LowerBody|Move|Walk_315|Attack"},
    {BodyState::TurnLeft90Attack, "Normal|Move|LowerBody|TurnLeft90|Attack"},
    {BodyState::TurnRight90Attack, "Normal|Move|LowerBody|TurnRight90|Attack"},
    {BodyState::TurnLeft180Attack, "Normal|Move|LowerBody|TurnLeft180|Attack"},
    {BodyState::TurnRight180Attack, "Normal|Move|LowerBody|TurnRight180|Attack"},
    {BodyState::DrawWeapon, "Normal|Move|UpperBody|DrawWeapon"},
    {BodyState::Walk45Normal, "Normal|Move|LowerBody|Move|Walk_45|Normal"},
    {BodyState::Walk90Normal, "Normal|Move|LowerBody|Move|Walk_90|Normal"},
    {BodyState::Walk135Normal, "Normal|Move|LowerBody|Move|Walk_135|Normal"},
    {BodyState::Walk180Normal, "Normal|Move|LowerBody|Move|Walk_180|Normal"},
    {BodyState::Walk225Normal, "Normal|Move|LowerBody|Move|Walk_225|Normal"},
    {BodyState::Walk270Normal, "Normal|Move|LowerBody|Move|Walk_270|Normal"},
    {BodyState::Walk315Normal, "Normal|Move|LowerBody|Move|Walk_315|Normal"},
    {BodyState::TurnLeft90Normal, "Normal|Move|LowerBody|TurnLeft90|Normal"},
    {BodyState::TurnRight90Normal, "Normal|Move|LowerBody|TurnRight90|Normal"},
    {BodyState::TurnLeft180Normal, "Normal|Move|LowerBody|TurnLeft180|Normal"},
    {BodyState::TurnRight180Normal, "Normal|Move|LowerBody|TurnRight180|Normal"},
    {BodyState::HolsterWeapon, "Normal|Move|UpperBody|HolsterWeapon"},
    {BodyState::Shoot, "Normal|Move|UpperBody|Shoot"},
    {BodyState::WeaponPulled, "Normal|Move|UpperBody|WeaponPulled"},
    {BodyState::Weapon, "Normal|Move|UpperBody|Weapon"},
    {BodyState::CoverSmallShootTop, "Normal|EnemyCover|CoverSmall|Shoot|Top"},
    {BodyState::CoverSmallIdleNormal, "Normal|EnemyCover|CoverSmall|Idle|Normal"},
    {BodyState::EnemyCover, "Normal|EnemyCover"},
    {BodyState::CoverSmall, "Normal|EnemyCover|CoverSmall"},
    {BodyState::CoverBig, "Normal|EnemyCover|CoverBig"},
    {BodyState::EnemyConfused, "Normal|Enemy|confused"},
    {BodyState::EnemyScared, "Normal|Enemy|foe_scared"},
    {BodyState::EnemyConfusedOut, "Normal|Enemy|confusedOut"},
    {BodyState::EnemySuspicious, "Normal|Enemy|suspicious"},
    {BodyState::EnemyLookHastilyAround, "Normal|Enemy|lookhastilyaround"},
    {BodyState::EnemyLookAround, "Normal|Enemy|lookaround"},
    {BodyState::EnemyThrowGrenade, "Normal|Enemy|ThrowGrenade"},
    {BodyState::EnemyInspectLkp, "Normal|Enemy|Inspect_lkp"},
    {BodyState::EnemySearchWaypoint, "Normal|Enemy|SearchWaypoint"},
    {BodyState::EnemyPanicFromAbortedDrain, "Normal|Enemy|PanicFromAbortedDrain"},
    {BodyState::Dialog, "Normal|Idle|Dialog"},
    {BodyState::DialogYvraIdleDefault, "Normal|Idle|Dialog|YvraIdleDefault"},
    {BodyState::DialogSitArmrest, "Normal|Idle|Dialog|yvr_idle_sit_armrest"},
    {BodyState::DialogSitChair, "Normal|Idle|Dialog|yvr_idle_sit_chair"},
    {BodyState::DialogSitEmployed, "Normal|Idle|Dialog|yvr_idle_sit_employed"},
    {BodyState::DialogSitTypewriter, "Normal|Idle|Dialog|yvr_idle_sit_typewriter"},
    {BodyState::DialogLeanWall, "Normal|Idle|Dialog|LeanWall"},
    {BodyState::WallIdle, "Normal|Idle|Dialog|LeanWall|WallIdle"},
    {BodyState::WallFoldArmsLoop, "Normal|Idle|Dialog|LeanWall|WallFoldArmsLoop"},
    {BodyState::WallFoldArmsOut, "Normal|Idle|Dialog|LeanWall|WallFoldArmsOut"},
    {BodyState::DialogStand, "Normal|Idle|Dialog|Stand"},
    {BodyState::WallFoldArmsIn, "Normal|Idle|Dialog|LeanWall|WallFoldArmsIn"},
    {BodyState::Idle01, "Normal|Idle|Idle01"},
    {BodyState::DialogDance01, "Normal|Idle|Dialog|Dance01"},
    {BodyState::DialogDanceDrink01, "Normal|Idle|Dialog|DanceDrink01"},
    {BodyState::LayerParameters, "Normal|Parameters"},
    {BodyState::UpperBody, "Normal|Move|UpperBody"},
    {BodyState::WalkRunParameters, "Normal|Move|LowerBody|Move|WalkRun|Parameters"},
    {BodyState::UpperBodyIdle, "Normal|Move|UpperBody|Idle"},
    {BodyState::StandCoverRight, "Normal|Move|LowerBody|StandStill|Cover|Right"},
    {BodyState::WalkRunCoverLeft, "Normal|Move|LowerBody|Move|WalkRun|Cover|Left"},
    {BodyState::StandCoverLeft, "Normal|Move|LowerBody|StandStill|Cover|Left"},
    {BodyState::Cutscene1, "Cutscene1"},
    {BodyState::Cutscene2, "Cutscene2"},
    {BodyState::OneShotNoBlend, "OneShotNoBlend"},
};
// Covers the order and number of the rows, not the text of the paths. A misspelled path still
// compiles.
static_assert(IsCompleteAndInOrder(kBodyPaths));

// The groups Vocals, Moods and Wink have rows of their own besides their children, so that code
// can address a whole group or a single face. The mood rows have the form of path that FindMood
// expects.
constexpr StatePath<HeadState> kHeadPaths[] = {
    {HeadState::Vocals, "Head|Vocals"},
    {HeadState::Moods, "Head|Moods"},
    {HeadState::Wink, "Head|Wink"},
    {HeadState::EyesOpen, "Head|Wink|Open"},
    {HeadState::EyesClosed, "Head|Wink|Close"},
    {HeadState::MoodNeutral, "Head|Moods|Neutral"},
    {HeadState::MoodAngry, "Head|Moods|Angry"},
    {HeadState::MoodHappy, "Head|Moods|Happy"},
    {HeadState::MoodSad, "Head|Moods|Sad"},
    {HeadState::MoodSurprised, "Head|Moods|Surprised"},
    {HeadState::MoodPain, "Head|Moods|Pain"},
    {HeadState::MoodSuspicious, "Head|Moods|Suspicious"},
    {HeadState::VocalNeutral, "Head|Vocals|Neutral"},
    {HeadState::VocalA, "Head|Vocals|A"},
    {HeadState::VocalE, "Head|Vocals|E"},
    {HeadState::VocalO, "Head|Vocals|O"},
    {HeadState::VocalL, "Head|Vocals|L"},
    {HeadState::VocalF, "Head|Vocals|F"},
    {HeadState::VocalR, "Head|Vocals|R"},
    {HeadState::VocalS, "Head|Vocals|S"},
    {HeadState::VocalM, "Head|Vocals|M"},
    {HeadState::VocalU, "Head|Vocals|U"},
    {HeadState::VocalW, "Head|Vocals|W"},
    {HeadState::Parameters, "Head|Parameters"},
};
// Without this, a value inserted in the middle of HeadState would shift the later ones, and each
// of them would get the path of its neighbour.
static_assert(IsCompleteAndInOrder(kHeadPaths));

// Endings that are the same for both cover sizes. Each one begins with a bar, because it directly
// follows the name of the cover. Some nodes can also be reached through BodyState: IdleNormal in
// the small cover is the same path as CoverSmallIdleNormal. The poses Idle|Stand and Shoot|Top
// have no row here and are listed only as body states of the small cover.
constexpr StatePath<CoverState> kCoverSuffixes[] = {
    {CoverState::Idle, "|Idle"},
    {CoverState::IdleNormal, "|Idle|Normal"},
    {CoverState::IdleLeft, "|Idle|Left"},
    {CoverState::IdleRight, "|Idle|Right"},
    {CoverState::Reload, "|Reload"},
    {CoverState::Shoot, "|Shoot"},
    {CoverState::ShootLeft, "|Shoot|Left"},
    {CoverState::ShootRight, "|Shoot|Right"},
    {CoverState::Out, "|Out"},
    {CoverState::OutLeft, "|Out|Left"},
    {CoverState::OutRight, "|Out|Right"},
    {CoverState::In, "|In"},
    {CoverState::InLeft, "|In|Left"},
    {CoverState::InRight, "|In|Right"},
    {CoverState::ThrowGrenade, "|ThrowGrenade"},
    {CoverState::ThrowGrenadeLeft, "|ThrowGrenade|Left"},
    {CoverState::ThrowGrenadeRight, "|ThrowGrenade|Right"},
};
static_assert(IsCompleteAndInOrder(kCoverSuffixes));
}

const char* GetStatePath(BodyState state)
{
  // The value is used as an index without a check at run time, so it must be a real state; Count
  // lies one past the last row.
  return kBodyPaths[static_cast<size_t>(state)].path;
}

// The enum's type selects the overload. Scoped enums don't convert into each other, so a body
// state can't end up as an index into the head table.
const char* GetStatePath(HeadState state)
{
  return kHeadPaths[static_cast<size_t>(state)].path;
}

// Returns a string of its own, unlike the other overloads, because the path is put together on
// each call. InLeft in the big cover gives "Normal|EnemyCover|CoverBig" + "|In|Left".
VString GetStatePath(CoverState state, bool isBigCover)
{
  // Takes the start from the body table, so the place of the covers in the tree is written down
  // only once.
  const char* cover = GetStatePath(isBigCover ? BodyState::CoverBig : BodyState::CoverSmall);
  // The conversion to VString has to come first, since two character pointers can't be added.
  return VString(cover) + kCoverSuffixes[static_cast<size_t>(state)].path;
}
