#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/VString.h"

class Avatar;
class Enemy;
class SkillManager;
class VisBaseEntity_cl;
struct SkillPermissions;

// Base of the avatar's vampire abilities. A skill costs blood points and has a cooldown; some skills stay active for a
// while. Their values come from SkillManager, where their names begin with the skill's ID: "confuse_cost",
// "confuse_cooldown".
class Skill
{
public:
  // A level can forbid the skill through the permission.
  Skill(SkillManager& manager, const char* id, int SkillPermissions::*permission = nullptr);
  virtual ~Skill() = default;

  // Starts the skill, or shows the player why it can't be used; use this instead of Activate.
  virtual bool TryActivate(VisBaseEntity_cl* target);
  void Stop();                         // no effect if the skill can't be cancelled
  virtual void End() {}                // releases what the skill holds; may be called while the skill is not active
  virtual void Update(float seconds);  // called in every frame
  virtual void ExchangeState();        // reads or writes the current save stream
  virtual void SetValue(const VString& name, float value);  // ignores the values of other skills

  virtual bool IsAvailable() const;
  virtual bool IsUsableNow() const;
  virtual bool CanUseOn(const VisBaseEntity_cl* target, float distance) const;
  virtual float GetMaxDistance() const;
  bool NeedsTarget() const { return m_ActionTypes != -1; }
  bool CanOverrideCooldown() const;
  void ExplainRefusal() const;  // plays the sound for too little blood or the cooldown, if that is the reason

  const VString m_Id;
  int m_iSlot = 0;           // 1 to 8 on the skill ring; 0 if the skill is not on the ring
  int m_ActionTypes = -1;    // UsableActionType bits that the skill adds to its targets; -1 if it needs no target
  int m_iCost = 1;           // blood points
  float m_fCooldown = 0.0f;  // seconds after each activation
  float m_fCooldownLeft = 0.0f;
  bool m_bCooldownOverride = false;  // the player can pay one more blood point to skip the cooldown
  float m_fDuration = 0.0f;          // seconds for which the skill stays active
  float m_fTimeLeft = 0.0f;
  bool m_bActive = false;
  bool m_bCancelable = false;
  bool m_bFarSkill = false;
  bool m_bLearned = false;

protected:
  float GetValue(const char* parameter) const;  // reads the value "<id>_<parameter>" of SkillManager
  void ConfuseEnemiesAround(const hkvVec3& centre,
                            const Enemy* excluded) const;  // uses the values "soi_radius" and "soi_duration"
  virtual void Activate(VisBaseEntity_cl* target) = 0;
  // If true, loading a game activates the skill again for its remaining time.
  virtual bool OutlastsLoading() const { return false; }
  // True if the player has paid for the skill, but a load would end it before it has an effect.
  virtual bool IsUnderWay() const { return m_bActive && !OutlastsLoading(); }

  SkillManager& m_Manager;
  Avatar& m_Avatar;

private:
  const VString m_LearnedFlag;
  int SkillPermissions::*const m_Permission;  // null for a skill that is always allowed
};

struct SkillProfiling
{
  int all = VisProfiling_cl::FindOrAddElement("SkillManager", "all", kNoProfilingElement);
  int getSkill = VisProfiling_cl::FindOrAddElement("SkillManager", "GetSkill", all);
  int isUsableNow = VisProfiling_cl::FindOrAddElement("SkillManager", "IsUsableNow", all);
  int getMaxDistance = VisProfiling_cl::FindOrAddElement("SkillManager", "GetMaxDistance", all);
  int isAvailable = VisProfiling_cl::FindOrAddElement("SkillManager", "IsAvailable", all);
};
const SkillProfiling& GetSkillProfiling();
