#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/AI/AITypes.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

class AISensor;
class GrannyEntity;
enum BoneIndices : int;

// How guards notice a type of stimulus. Read from "AIDB/AIStimuli.xml".
struct AIStimulusDef
{
  AIStimulusType type = kAIStimulus_Invalid;
  AIStimulusType behaviourType = kAIStimulus_Invalid;  // the type as which guards treat it
  AISenseModality modality = kAISenseModality_Invalid;
  std::optional<float> radius;     // within which it can be noticed; anywhere without one
  std::optional<float> maxZDiff;   // the largest height difference to a guard's eye
  float overfloodCooldown = 0.0f;  // seconds for which a guard that has noticed one ignores the next ones
};

// On failure the text tells the line and the reason.
bool LoadAIStimuli(VString& errorText);
void ClearAIStimulusDefs();
const AIStimulusDef* FindAIStimulusDef(AIStimulusType type);  // null when it is not defined

// Something that guards can notice right now.
struct AIStimulusInstance
{
  using ObserverSet = std::set<VisBaseEntity_cl*>;

  explicit AIStimulusInstance(const AIStimulusDef& definition);
  std::optional<float> GetRadius() const { return radiusOverride ? radiusOverride : def.radius; }
  std::optional<float> GetMaxZDiff() const { return maxZDiffOverride ? maxZDiffOverride : def.maxZDiff; }

  const AIStimulusDef& def;
  const int debugId;      // unique in this run of the program
  bool oneShot = false;   // gone after every guard has had one chance to notice it
  bool seenOnce = false;  // a one-shot that has lived for a frame
  bool silent = false;    // guards never react to it; it only collects observers
  hkvVec3 position;
  VWeakPtr<VisBaseEntity_cl> source;
  // When given, only guards on that side of the plane through position + direction * directionDistance notice it.
  std::optional<hkvVec3> direction;
  float directionDistance = 0.0f;
  std::optional<float> radiusOverride;
  std::optional<float> maxZDiffOverride;
  ObserverSet* observerSet = nullptr;  // gets every guard that is near enough; not owned
};

// One-shot stimuli. They return null when the type is not defined; the source may be null.
AIStimulusInstance* EmitAIStimulus(const hkvVec3& position, AIStimulusType type, float radius, float maxZDiff,
                                   VisBaseEntity_cl* source);
// The radius is a multiple of the type's own.
AIStimulusInstance* EmitAIStimulusScaled(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                         float factor);
AIStimulusInstance* EmitAIStimulusWithRadius(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                             float radius);

// The stimuli that guards can notice, oldest first. Main thread only.
class AIStimulusMgr
{
public:
  static void Update();  // once a frame, after the guards have thought
  static void ForEachStimulus(AISensor& sensor);
  static void Clear();  // at the end of the AI
  static const std::vector<AIStimulusInstance*>& GetActive();
};

// A persistent stimulus. It is noticed from its first update on, until it is withdrawn.
class AIStimulusWrapper
{
public:
  explicit AIStimulusWrapper(AIStimulusType type, bool silent = false);
  ~AIStimulusWrapper();
  AIStimulusWrapper(const AIStimulusWrapper&) = delete;
  AIStimulusWrapper& operator=(const AIStimulusWrapper&) = delete;

  void Update(VisBaseEntity_cl* source, const hkvVec3& position,
              AIStimulusInstance::ObserverSet* observerSet = nullptr);
  void Withdraw();
  bool IsActive() const;
  AIStimulusInstance* GetInstance() const { return m_Instance.get(); }  // null when the type is not defined

private:
  std::unique_ptr<AIStimulusInstance> m_Instance;
};

struct AIStimulusWrapperParams
{
  bool enabled = false;              // else all stimuli of the set are withdrawn
  std::optional<hkvVec3> position;   // where the owner is assumed to stand, instead of where it stands
  std::optional<float> heightLimit;  // above that position
  std::optional<hkvVec3> direction;  // see AIStimulusInstance
  float directionDistance = 0.0f;
  AIStimulusInstance::ObserverSet* observerSet = nullptr;
};

// Stimuli on the bones of a character.
class AIStimulusWrapperSet
{
public:
  explicit AIStimulusWrapperSet(GrannyEntity* owner);

  void AddWrapper(AIStimulusType type, BoneIndices bone, bool silent = false);
  void Update(const AIStimulusWrapperParams& params);  // once a frame
  GrannyEntity* GetOwner() const;

private:
  struct Entry
  {
    std::unique_ptr<AIStimulusWrapper> wrapper;
    BoneIndices bone;
  };
  // False when the bone is gone.
  bool Place(AIStimulusWrapper& wrapper, BoneIndices bone, const AIStimulusWrapperParams& params) const;

  VWeakPtr<GrannyEntity> m_Owner;
  std::vector<Entry> m_Entries;
};

void RegisterOneTimeStimulusCommand();
