#pragma once

#include "Engine/Base/VString.h"

// The avatar's properties. Levels and "Avatar/avatar.xml" set them by name.

// Tuning values, which the game only reads. Lengths are in cm, speeds in cm/s.
struct AvatarProperties
{
  VString StartStage;

  // Health
  float HitPointsMaxBase = 100.0f;
  float RegenerationSpeed = 10.0f;   // hit points per second
  float HPRegenerationDelay = 1.0f;  // delay after a hit, in seconds
  VString DamageParticleEffect;
  int MinStimuliForForEnemyAwareness = 2;  // how many stimuli a guard must see in one frame to notice the avatar

  // Camera shake when the avatar is hurt
  float ShakeOnDamage_DurationInMs = 500.0f;
  float ShakeOnDamage_RollSpeed = 3.0f;  // all speeds of the shake are in cycles per second
  float ShakeOnDamage_RollLimit = 11.25f;
  float ShakeOnDamage_PitchSpeed = 0.0f;
  float ShakeOnDamage_PitchLimit = 0.0f;
  float ShakeOnDamage_YawSpeed = 0.0f;
  float ShakeOnDamage_YawLimit = 0.0f;
  float ShakeOnDamage_XaxisSpeed = 0.0f;
  float ShakeOnDamage_XaxisLimit = 0.0f;
  float ShakeOnDamage_YaxisSpeed = 2.0f;
  float ShakeOnDamage_YaxisLimit = 10.0f;
  float ShakeOnDamage_ZaxisSpeed = 5.0f;
  float ShakeOnDamage_ZaxisLimit = 15.0f;

  // Movement and view
  int AvatarSneakSpeedSlow = 150;
  int AvatarSneakSpeedFast = 200;
  float ZoomFovOverwrite = 0.29f;  // factor on the field of view

  // Dragging
  float DraggingDistanceMin = 150.0f;  // a nearer body is not pulled
  float DraggingDistanceMax = 300.0f;  // a body that is further away stops the avatar
  float DraggingDistanceMaxStart = 200.0f;
  float DraggingAvatarSpeedFactor = 0.5f;
  float DraggingPowerMin = 150.0f;
  float DraggingPowerMax = 500.0f;

  // Cover and ledges
  float CoverDashDistanceMax = 200.0f;
  float CoverLTdeltaX = 25.0f;  // distance between the rays that search for cover
  float CoverGuiOffset_Z = 50.0f;
  float LedgeTeleportOffset_Lookdir = -30.0f;
  float LedgeTeleportOffset_Z = -95.0f;
  float LedgeOverlapTestOffset_Lookdir = -25.0f;
  float LedgeOverlapTestOffset_Z = -150.0f;

  // Accepted from levels, but not used
  float StepHeight = 60.0f;
  float StunRetaliation = 100.0f;
  float MaxMeleeStartDistance = 90.0f;
  float MaxMeleeDamageDistance = 150.0f;
  float CoverSwitchDistanceMin = 150.0f;
  float CoverWalkDistanceMax = 400.0f;
  float StealthCoverSwitchDistanceMax = 100.0f;
  float UnCoverTimeMS = 250.0f;
  float LedgeWalkDistanceMax = 400.0f;
  float LedgeWalkToOffset_Lookdir = -150.0f;
  float UnLedgeOverlapTestOffset_Look = 105.0f;
  float UnLedgeOverlapTestOffset_Z = 55.0f;
};

// The skills that the level allows. 0 forbids a skill even if the player has learned it.
struct SkillPermissions
{
  void ExchangeState();  // reads or writes the current save stream

  int SkillVampireVision = 1;
  int SkillVampiricRegeneration = 1;
  int SkillTeleportCover = 1;
  int SkillCover = 1;
  int SkillConfuse = 1;
  int SkillTeleportInstantKill = 1;
  int SkillInstantKill = 1;
  int SkillDrain = 1;
  int SkillDragcorpse = 1;
  int SkillSneak = 1;
  int SkillLedge = 1;
  int SkillDestroyCorpse = 1;
  int SkillMultiLeap = 1;
  int SkillRevertAlert = 1;
  int SkillShadow = 1;
  int SkillShadowLure = 1;
  int SkillShadowPath = 1;
  int SkillShadowPull = 1;
  int SkillShadowShield = 1;
  int SkillSpeedBuff = 1;
};

// Experience and skill points, which the player keeps in the next level.
struct ExperienceAccount
{
  int GetSkillPointPrice() const { return XPNeededForSkillPoint > 0 ? XPNeededForSkillPoint : 5000; }

  int XP = 0;
  int UnusedSkillPoints = 0;
  int XPNeededForSkillPoint = 5000;  // values below 1 stand for the default
};

// The blood that the avatar spends on skills.
struct BloodSupply
{
  int BloodPoints = 0;
  int BloodPointsMax = 5;
};
