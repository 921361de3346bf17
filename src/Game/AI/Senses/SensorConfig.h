#pragma once

#include "Engine/Base/VString.h"

class AIDefinitionReader;
class TiXmlElement;

// How well a guard perceives. Its behaviour tree selects a configuration in each frame.
struct AISensorConfig
{
  VString name;                         // unique within its set
  float Full360DegViewRadius = 0.0f;    // the guard sees in every direction within this distance
  float AngleX = 0.0f;                  // horizontal angle of the view cone in degrees
  float AngleY = 0.0f;                  // vertical angle of the view cone in degrees
  float Distance = 0.0f;                // view distance
  float DistanceNear = 0.0f;            // distance by which the tip of the cone lies behind the eye
  float MinAcquireTime = 0.0f;          // seconds to recognise something that is close
  float MaxAcquireTime = 0.0f;          // seconds to recognise something at the end of the view distance
  float HearDistanceFraction = 0.0f;    // scales the radius of sounds
  float AwarenessCooldownDelay = 0.0f;  // seconds until the awareness begins to fall
  float AwarenessCooldownRate = 0.0f;   // loss of awareness per second
  float ExponentialFactor = 0.0f;       // exponent of the distance in the time to recognise something; 1 is linear
  bool CanSeeThroughWalls = false;
  float Pitch = 0.0f;  // degrees by which the view cone is tilted down
};

// The configurations of all guards, from "AIDB/AISensorConfigs.xml".
class AISensorConfigSets
{
public:
  static bool LoadFromFile(VString& errorText);  // on failure the text tells the line and the reason
  static void Clear();
  static bool Contains(const char* set);
  static const AISensorConfig* Find(const char* set, const char* config);  // null if there is none
};

// Temporary factors on the guard's current configuration.
struct AISensorModification
{
  void Apply(AISensorConfig& config) const;

  VString name;
  float AngleXFactor = 1.0f;
  float AngleYFactor = 1.0f;
  float DistanceFactor = 1.0f;
  float MinAcquireTimeFactor = 1.0f;
  float MaxAcquireTimeFactor = 1.0f;
  float HearDistanceFractionFactor = 1.0f;
  float AwarenessCooldownDelayFactor = 1.0f;
  float AwarenessCooldownRateFactor = 1.0f;
  float PitchAddition = 0.0f;
};

// The modifications from "AIDB/AISensorModifications.xml".
class AISensorModifications
{
public:
  static bool LoadFromFile(VString& errorText);
  static void Clear();

private:
  static float ReadFactor(AIDefinitionReader& reader, const TiXmlElement& element, const char* name);
};
const AISensorModification* FindAISensorModification(const char* name);  // null if there is none
