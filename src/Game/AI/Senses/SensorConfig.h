#pragma once

#include "Engine/Base/VString.h"

class AIDefinitionReader;
class TiXmlElement;

// How well a guard perceives. Its behaviour tree chooses one for each frame.
struct AISensorConfig
{
  VString name;                         // within its set
  float Full360DegViewRadius = 0.0f;    // within which the guard sees in every direction
  float AngleX = 0.0f;                  // of the view cone, in degrees: sideways
  float AngleY = 0.0f;                  // up and down
  float Distance = 0.0f;                // how far it sees
  float DistanceNear = 0.0f;            // the cone begins so far behind the eye
  float MinAcquireTime = 0.0f;          // seconds to recognise what is close
  float MaxAcquireTime = 0.0f;          // and what is at the end of the view distance
  float HearDistanceFraction = 0.0f;    // scales the radius of sounds
  float AwarenessCooldownDelay = 0.0f;  // seconds until awareness begins to fall
  float AwarenessCooldownRate = 0.0f;   // per second
  float ExponentialFactor = 0.0f;       // shapes the time to recognise over the distance; 1 is linear
  bool CanSeeThroughWalls = false;
  float Pitch = 0.0f;  // degrees by which the view cone is turned down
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

// A temporary change to whatever configuration is in use.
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

// From "AIDB/AISensorModifications.xml".
class AISensorModifications
{
public:
  static bool LoadFromFile(VString& errorText);
  static void Clear();

private:
  static float ReadFactor(AIDefinitionReader& reader, const TiXmlElement& element, const char* name);
};
const AISensorModification* FindAISensorModification(const char* name);  // null if there is none
