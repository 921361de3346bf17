#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/Visibility/Visibility.h"
#include "Engine/Scene/Entity.h"
#include "Game/AI/AITypes.h"
#include "Game/AI/Senses/SensorConfig.h"

#include <list>
#include <optional>

class AwarenessRadar;
struct AIContext;
struct AIStimulusDef;
struct AIStimulusInstance;

// What a guard has perceived of one source. Times are on the clock of the guard's zone.
struct AISenseRecord
{
  const AIStimulusDef* stimulusDef = nullptr;
  VWeakPtr<VisBaseEntity_cl> source;  // null for a stimulus without a source
  int stimulusDebugID = 0;            // identifies the stimulus that created the record
  float lastSenseTime = 0.0f;
  hkvVec3 pos{};
  hkvVec3 motion{};             // velocity of the avatar; zero for other sources
  int numSensesInSequence = 0;  // number of stimuli perceived in this frame, such as the visible parts of a body
  float awarenessGain = 0.0f;   // gain in this frame if all stimuli of the source were perceived
  float awareness = 0.0f;       // 0 to 1; the guard is certain at 1
  float cooldownDelay = 0.0f;   // seconds until the awareness begins to fall
};

// The eyes and ears of one guard. It tests every stimulus in the world once a frame and writes what the guard has
// learned into its AIKnowledge.
class AISensor
{
public:
  explicit AISensor(AIContext& context);

  // Called in every frame, in this order
  void Update();
  void ClearSensorConfig();  // the guard perceives nothing unless its behaviour tree then selects a configuration
  // Applies to the next update; only the first call in a frame has an effect.
  void SelectSensorConfig(const AISensorConfig& config);
  bool IsSensorConfigSelected(const AISensorConfig& config) const { return m_SelectedConfig == &config; }

  void SetSensorModification(const AISensorModification& modification) { m_Modification = modification; }
  void ClearSensorModification() { m_Modification = {}; }
  // The name is "" if there is no modification.
  const AISensorModification& GetSensorModification() const { return m_Modification; }

  void ProcessStimulus(const AIStimulusInstance& stimulus);  // perceives the stimulus if the guard is able to
  void ForgetAvatar();  // use AIResetAvatarAwareness, which also resets the guard's knowledge

  // State
  bool enabled = true;                                          // while this is false, the guard perceives nothing
  const hkvVec3& GetEyePosition() const { return m_EyePos; }    // NaN until the first update
  const hkvMat3& GetEyeRotation() const { return m_EyeRot; }    // column 0 is the viewing direction
  const AISensorConfig& GetConfig() const { return m_Config; }  // the configuration in effect
  const std::list<AISenseRecord>& GetRecords() const { return m_Records; }
  // Returns angles in degrees. False without a view cone.
  bool GetViewParameters(float& angleX, float& angleY, float& distance, float& distanceNear,
                         float& full360Radius) const;
  void ReportToAwarenessRadar(AwarenessRadar& radar) const;

  void Serialize();  // reads or writes the current save stream

  void DebugShowSenseRecords(const char* typeFilter) const;  // takes type names separated by blanks; "" for all
  static void RegisterConsoleVariables();
  static bool IsTypeDisabled(AIStimulusType type);  // true if "ai_disabled_..." lets all guards ignore this type

private:
  void UpdateEye();

  // Perception
  bool CanPerceive(const AIStimulusInstance& stimulus) const;
  bool IsInReachableZone(const AIStimulusInstance& stimulus) const;
  std::optional<float> GetReach(const AIStimulusInstance& stimulus) const;
  bool IsNearEnough(const AIStimulusInstance& stimulus) const;
  bool IsFacing(const AIStimulusInstance& stimulus) const;
  bool IsKnownCorpse(const AIStimulusInstance& stimulus) const;
  bool CanHear(const AIStimulusInstance& stimulus) const;
  bool CanSee(const AIStimulusInstance& stimulus) const;

  // Knowledge
  void LearnFromNoise(const AIStimulusInstance& stimulus) const;
  float GetAcquireTime(const hkvVec3& position) const;
  void UpdateRecord(const AIStimulusInstance& stimulus);
  // Counts refer to the stimuli of one source in a frame.
  void UpdateAwareness(AIStimulusType type, int minStimuli, ptrdiff_t allStimuli);
  bool MayForget(const AISenseRecord& record) const;
  bool MayAwarenessCoolDown() const;
  bool IsExposedForCooldown() const;
  void UpdateThreatKnowledge();
  void LocateThreat(const AISenseRecord& record) const;
  void UpdateCorpseKnowledge();

  AIContext& m_Context;
  hkvVec3 m_EyePos;
  hkvMat3 m_EyeRot;  // column 0 is the viewing direction
  VisFrustum_cl m_ViewCone;
  hkvVec3 m_ViewOrigin;         // the tip of the cone, behind the eye
  float m_ViewDistance = 0.0f;  // measured from m_ViewOrigin
  std::list<AISenseRecord> m_Records;
  float m_BlockedUntil[kAICount<AIStimulusType>] = {};  // times until which stimuli of a type are ignored
  const AISensorConfig* m_SelectedConfig = nullptr;
  AISensorConfig m_Config;
  AISensorModification m_Modification;
};

// Makes the guard forget that it has ever perceived the avatar.
void AIResetAvatarAwareness(AIContext& context);
