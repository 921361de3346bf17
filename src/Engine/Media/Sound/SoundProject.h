#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Media/Sound/SoundManager.h"

#include <map>

// Straight lines between points, constant beyond the ends. Without points the value is 1.
struct VSoundCurve
{
  std::vector<hkvVec2> points;  // in ascending order of x

  float GetValue(float x) const;
};

struct VSoundParameterDefinition
{
  VString name;
  float min = 0.0f;
  float max = 1.0f;
  float defaultValue = 0.0f;
  VSoundCurve volume;
  VSoundCurve pitch;
  VSoundCurve lowpass;  // gain of the high frequencies
};

enum class VSoundWave
{
  Sine,
  Noise,
  Click
};

struct VSoundDefinition
{
  // Samples: a file or, if its name is empty, a generated wave
  VString file;
  VSoundWave wave = VSoundWave::Click;
  float frequency = 900.0f;  // Hz
  float seconds = 0.03f;

  float volume = 1.0f;
  float pitch = 1.0f;
  float random = 0.0f;  // share by which pitch and volume vary in both directions
  int line = 0;         // line of the element in the event file

  // Range of a parameter in which the sound may be picked
  int whenParameter = -1;
  float whenMin = 0.0f;
  float whenMax = 0.0f;

  // A parameter that controls the volume. It makes the sound a layer, which stays in step with the other layers of its
  // stage.
  int byParameter = -1;
  VSoundCurve byCurve;
};

enum class VSoundPick
{
  All,
  Random,
  Next
};

struct VSoundStageDefinition
{
  bool hold = false;   // repeats until a key-off
  float fade = 0.05f;  // seconds of overlap with the next stage
  VSoundPick pick = VSoundPick::All;
  std::vector<VSoundDefinition> sounds;
};

enum class VSoundSpace
{
  Auto,
  Flat,
  Spatial
};  // Auto: spatial when the caller gives a position

// The attributes that events inherit from their folders.
struct VSoundEventSettings
{
  VSoundGroup group = kSoundGroup_Sfx;
  VSoundSpace space = VSoundSpace::Auto;
  float minDistance = 100.0f;   // the volume is full up to this distance
  float maxDistance = 2500.0f;  // the event is silent from this distance on
  float volume = 1.0f;
  float pitch = 1.0f;
  int maxInstances = 8;  // beyond this number, the oldest instance ends
  int priority = 0;      // events with a higher priority get a voice first
  bool neverPauses = false;
  bool yields = false;             // becomes quieter while somebody speaks; music always does
  bool isProgrammerSound = false;  // the caller names the file
};

struct VSoundEventDefinition : VSoundEventSettings
{
  VString path;
  std::vector<VSoundParameterDefinition> parameters;
  std::vector<VSoundStageDefinition> stages;  // never empty

  int FindParameter(std::string_view name) const;  // returns -1 if there is none
  bool IsSpatial(bool hasPosition) const
  {
    return space == VSoundSpace::Spatial || (space == VSoundSpace::Auto && hasPosition);
  }
  bool PlaysOnce() const { return stages.size() == 1 && !stages[0].hold; }
};

// The settings of a reverb.
struct VSoundEnvironment
{
  float decay = 1.0f;  // seconds to -60 dB
  float gain = 0.3f;
  float lowpass = 1.0f;      // gain of the high frequencies
  float echoGain = 0.05f;    // gain of the first reflections
  float echoDelay = 0.007f;  // seconds until the first reflections
  float lateDelay = 0.011f;  // seconds from the first reflections to the diffuse tail
  float diffusion = 1.0f;    // 0 leaves single echoes
  float highDecay = 0.83f;   // decay time of the high frequencies, as a share of the whole decay
};

VString NormalizeEventPath(std::string_view path);  // replaces "\" by "/"

// The content of an event file; docs/sound.md describes the format.
struct VSoundProject
{
  static constexpr int kMaxHoldStages = 10;  // ten key-offs end every event

  VString fileName;
  std::map<VString, VSoundEventDefinition, VLessI> events;  // by path with "/"
  std::map<VString, VSoundEnvironment, VLessI> environments;

  // Returns false, after a warning, for a missing or damaged file. A bad value causes a warning and keeps its default.
  bool Load(const char* name);
  const VSoundEventDefinition* FindEvent(std::string_view path) const;  // accepts "\" as well
};
