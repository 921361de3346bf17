#pragma once

// Values that designers tune from the console. Distances are in centimetres, durations in seconds.
extern float ai_travelDistanceMax;  // longest path to a position that a guard searches for
extern float ai_elbowRange;         // distance that guards keep from each other
extern bool ai_perfectAimingHack;   // guards aim at the target itself, ignoring the pose of their bones
extern float ai_zoneHostileTimerDuration;
extern float ai_zoneHostileTimerDurationSpeedUpForDifferentZone;  // factor
extern float ai_lkpAreaAvoidanceApproachFactor;                   // factor on the cost of a path
extern float ai_threatAvoidanceRadiusForPathFinding;

void RegisterAIWorldConsoleVariables();
