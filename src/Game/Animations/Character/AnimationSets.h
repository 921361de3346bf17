#pragma once

#include "Engine/Base/VString.h"

#include <cstdint>

// Selects the clips that a character's state machines play. Levels store the numbers.
enum class AnimationSet : int32_t
{
  Auto = 0,  // taken from the table of models while the character loads
  Avatar = 1,
  Enemy = 2,
  Female = 3,
  Male = 4,
  Ghoul = 5,
  PistolEnemy = 6,
  SniperEnemy = 7,
  M17Heavy = 8,
  KestorMorvik = 9,
  Corvane = 10
};

// What distinguishes the characters of one set from those of another.
struct AnimationSetTraits
{
  const char* name = "";
  bool isAvatar = false;            // the avatar, and anybody who stands in for him in a cutscene
  bool isCivilian = false;          // its feet aren't placed while it stands
  bool canAimWeapon = true;         // otherwise the character turns its spine to the target
  bool strafesWhileAiming = true;   // otherwise it always turns to where it walks
  bool onlyWalksAhead = false;      // there are no clips for walking sideways or backwards
  bool hasRunBlend = true;          // kParameter_RunBlend rises while it runs
  const char* footsteps = nullptr;  // the material of every footstep; null for that of the ground
};
const AnimationSetTraits& GetAnimationSetTraits(AnimationSet set);  // an unknown number has no name

// Case-sensitive; leaves the set unchanged and returns false for an unknown name.
bool FindAnimationSet(std::string_view name, AnimationSet& set);

// One "char" element of AnimationSets.xml.
struct AnimationSetEntry
{
  VString animset;
  float headVocalBlendAmount = 60.0f;  // strength of the lip shapes, percent
  bool hasLod = true;
};

void LoadAnimationSets();  // has no effect once the table is loaded
void FreeAnimationSets();
// Takes a file name with extension, without folder; null if there is none.
const AnimationSetEntry* FindAnimationSetEntry(const VString& modelFile);

inline constexpr const char* kCharacterMachineFile = "Granny_SM/Character.gsf";
inline constexpr const char* kCutsceneCharacterMachineFile = "Granny_SM/CutsceneCharacter.gsf";
inline constexpr const char* kHeadMachineFile = "Granny_SM/Head.gsf";
inline constexpr const char* kSimpleObjectMachineFile = "Granny_SM/CutsceneAnim.gsf";

// Loads the catalogue, the state machines and the clips that many characters play. They stay loaded until the program
// ends.
void PreloadSharedAnimations();
void PreloadAnimationWithEffects(const char* name);  // loads the clip and the particle effects that its events name
