#pragma once

#include "Engine/Base/VString.h"

// The properties of the avatar. A level or "Avatar/avatar.xml" sets them by their names.

// Values that the designers tune. The game only reads them. Lengths are in cm, speeds in cm/s.
struct AvatarProperties
{
  VString StartStage;

  // Health
  float HitPointsMaxBase = 100.0f;
  float RegenerationSpeed = 10.0f;   // hit points per second
  float HPRegenerationDelay = 1.0f;  // seconds after a hit
  VString DamageParticleEffect;
  int MinStimuliForForEnemyAwareness = 2;  // how many of his stimuli a guard must see in one frame to notice him

  // The camera's shake when he is hurt
  float ShakeOnDamage_DurationInMs = 500.0f;
  float ShakeOnDamage_RollSpeed = 3.0f;  // speeds in shakes per second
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
  float DraggingDistanceMin = 150.0f;  // nearer bodies are not pulled
  float DraggingDistanceMax = 300.0f;  // a body further behind holds the avatar back
  float DraggingDistanceMaxStart = 200.0f;
  float DraggingAvatarSpeedFactor = 0.5f;
  float DraggingPowerMin = 150.0f;
  float DraggingPowerMax = 500.0f;

  // Cover and ledges
  float CoverDashDistanceMax = 200.0f;
  float CoverLTdeltaX = 25.0f;  // distance between the rays that look for cover
  float CoverGuiOffset_Z = 50.0f;
  float LedgeTeleportOffset_Lookdir = -30.0f;
  float LedgeTeleportOffset_Z = -95.0f;
  float LedgeOverlapTestOffset_Lookdir = -25.0f;
  float LedgeOverlapTestOffset_Z = -150.0f;

  // Accepted from levels, but without any effect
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

// Which skills the level allows. 0 forbids a skill although it has been learned.
struct SkillPermissions
{
  void ExchangeState();  // through the current save stream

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

// What he has learned. It goes on into the next level.
struct ExperienceAccount
{
  int GetSkillPointPrice() const { return XPNeededForSkillPoint > 0 ? XPNeededForSkillPoint : 5000; }

  int XP = 0;
  int UnusedSkillPoints = 0;
  int XPNeededForSkillPoint = 5000;  // below 1: the default
};

// The blood that pays for his skills.
struct BloodSupply
{
  int BloodPoints = 0;
  int BloodPointsMax = 5;
};
