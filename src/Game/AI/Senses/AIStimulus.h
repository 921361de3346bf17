#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/AI/AITypes.h"
#include "Game/Animations/Character/BoneIndices.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

class AISensor;
class GrannyEntity;
class VaelSaveGame;

// How guards notice a type of stimulus. Read from "AIDB/AIStimuli.xml".
struct AIStimulusDef
{
  AIStimulusType type = kAIStimulus_Invalid;
  AIStimulusType behaviourType = kAIStimulus_Invalid;  // guards react to the stimulus as if it had this type
  AISenseModality modality = kAISenseModality_Invalid;
  std::optional<float> radius;     // distance within which it can be noticed; without a value, any distance
  std::optional<float> maxZDiff;   // largest height difference to a guard's eye
  float overfloodCooldown = 0.0f;  // seconds for which a guard that has noticed such a stimulus ignores further ones
};

// On failure, the text holds the line and the reason.
bool LoadAIStimuli(VString& errorText);
void ClearAIStimulusDefs();
const AIStimulusDef* FindAIStimulusDef(AIStimulusType type);  // null if the type is not defined

// Something that guards can notice right now.
struct AIStimulusInstance
{
  using ObserverSet = std::set<VisBaseEntity_cl*>;

  explicit AIStimulusInstance(const AIStimulusDef& definition);
  std::optional<float> GetRadius() const { return radiusOverride ? radiusOverride : def.radius; }
  std::optional<float> GetMaxZDiff() const { return maxZDiffOverride ? maxZDiffOverride : def.maxZDiff; }

  const AIStimulusDef& def;
  const int debugId;      // unique in this run of the program
  bool oneShot = false;   // the stimulus is deleted after every guard has had one chance to notice it
  bool seenOnce = false;  // set when a one-shot stimulus has existed for a frame
  bool silent = false;    // guards never react to it; it only collects observers
  hkvVec3 position;
  VWeakPtr<VisBaseEntity_cl> source;
  // If set, only guards on the side that the direction points to can notice the stimulus. The plane goes through
  // position + direction * directionDistance.
  std::optional<hkvVec3> direction;
  float directionDistance = 0.0f;
  std::optional<float> radiusOverride;
  std::optional<float> maxZDiffOverride;
  ObserverSet* observerSet = nullptr;  // collects every guard that is near enough; not owned
};

// Create a one-shot stimulus. These functions return null when the type is not defined. The source may be null.
AIStimulusInstance* EmitAIStimulus(const hkvVec3& position, AIStimulusType type, float radius, float maxZDiff,
                                   VisBaseEntity_cl* source);
// The radius is the one of the type's definition, multiplied by the factor.
AIStimulusInstance* EmitAIStimulusScaled(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                         float factor);
AIStimulusInstance* EmitAIStimulusWithRadius(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                             float radius);

// The stimuli that guards can notice, oldest first. Main thread only.
class AIStimulusMgr
{
public:
  static void Update();  // called once a frame, after the guards have thought
  static void ForEachStimulus(AISensor& sensor);
  static void Clear();                              // called when the AI shuts down
  static void ExchangeState(VaelSaveGame& stream);  // reads or writes the one-shot stimuli
  static const std::vector<AIStimulusInstance*>& GetActive();
};

// A persistent stimulus. Guards can notice it from its first update until it is withdrawn.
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
  AIStimulusInstance* GetInstance() const { return m_Instance.get(); }  // null if the type is not defined

private:
  std::unique_ptr<AIStimulusInstance> m_Instance;
};

struct AIStimulusWrapperParams
{
  bool enabled = false;              // if false, all stimuli of the set are withdrawn
  std::optional<hkvVec3> position;   // replaces the owner's real position
  std::optional<float> heightLimit;  // largest height of a stimulus above that position
  std::optional<hkvVec3> direction;  // see AIStimulusInstance
  float directionDistance = 0.0f;
  AIStimulusInstance::ObserverSet* observerSet = nullptr;
};

// The bones by which guards see the avatar and a corpse. The more of them a guard sees, the sooner he is aware.
inline constexpr BoneIndices kAvatarStimulusBones[] = {BONE_SPINE1, BONE_RIGHT_LEG, BONE_LEFT_LEG, BONE_NECK};
inline constexpr BoneIndices kCorpseStimulusBones[] = {BONE_RIGHT_LEG, BONE_LEFT_LEG,      BONE_SPINE1,
                                                       BONE_HEAD,      BONE_RIGHT_FOREARM, BONE_LEFT_FOREARM};

// Stimuli on the bones of a character.
class AIStimulusWrapperSet
{
public:
  explicit AIStimulusWrapperSet(GrannyEntity* owner);

  void AddWrapper(AIStimulusType type, BoneIndices bone, bool silent = false);
  void Update(const AIStimulusWrapperParams& params);  // called once a frame
  GrannyEntity* GetOwner() const;

private:
  struct Entry
  {
    std::unique_ptr<AIStimulusWrapper> wrapper;
    BoneIndices bone;
  };
  // Returns false if the character has no such bone.
  bool Place(AIStimulusWrapper& wrapper, BoneIndices bone, const AIStimulusWrapperParams& params) const;

  VWeakPtr<GrannyEntity> m_Owner;
  std::vector<Entry> m_Entries;
};

void RegisterOneTimeStimulusCommand();
