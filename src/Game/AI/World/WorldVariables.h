#pragma once

// Values that designers tune from the console. Distances are in centimetres, durations in seconds.
extern float ai_travelDistanceMax;  // of a position that a guard looks for
extern float ai_elbowRange;         // between guards
extern bool ai_perfectAimingHack;   // aim at the target itself, not along the bones
extern float ai_zoneHostileTimerDuration;
extern float ai_zoneHostileTimerDurationSpeedUpForDifferentZone;  // a factor
extern float ai_lkpAreaAvoidanceApproachFactor;                   // on the cost of a way
extern float ai_threatAvoidanceRadiusForPathFinding;

void RegisterAIWorldConsoleVariables();
