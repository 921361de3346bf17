#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Profiling.h"
#include "Engine/Base/VString.h"

class Avatar;
class Enemy;
class SkillManager;
class VisBaseEntity_cl;
struct SkillPermissions;

// One of the avatar's vampire abilities. It costs blood points and has a cooldown; some stay active for a while. Its
// values come from the skill manager, under names that begin with its id: "confuse_cost", "confuse_cooldown".
class Skill
{
public:
  // A level can forbid the skill with that permission.
  Skill(SkillManager& manager, const char* id, int SkillPermissions::*permission = nullptr);
  virtual ~Skill() = default;

  virtual bool TryActivate(VisBaseEntity_cl* target);  // the only way to start it; tells the player why it can't
  void Stop();                                         // unless it can't be cancelled
  virtual void End() {}                                // releases what it holds; also called while it is not active
  virtual void Update(float seconds);                  // every frame
  void ExchangeState();                                // through the current save stream
  virtual void SetValue(const VString& name, float value);  // ignores the values of other skills

  virtual bool IsAvailable() const;
  virtual bool IsUsableNow() const;
  virtual bool CanUseOn(const VisBaseEntity_cl* target, float distance) const;
  virtual float GetMaxDistance() const;
  bool CanOverrideCooldown() const;

  const VString m_Id;
  int m_iSlot = 0;           // 1 to 8 on the skill ring; 0 for none
  int m_ActionTypes = -1;    // UsableActionType flags that it adds to an enemy it can be used on; -1 for none
  int m_iCost = 1;           // blood points
  float m_fCooldown = 0.0f;  // seconds after each activation
  float m_fCooldownLeft = 0.0f;
  bool m_bCooldownOverride = false;  // one more blood point skips the cooldown
  float m_fDuration = 0.0f;          // seconds that it stays active
  float m_fTimeLeft = 0.0f;
  bool m_bActive = false;
  bool m_bCancelable = false;
  bool m_bFarSkill = false;
  bool m_bLearned = false;

protected:
  float GetValue(const char* parameter) const;  // "duration" is the manager's value "<id>_duration"
  void ConfuseEnemiesAround(const hkvVec3& centre,
                            const Enemy* excluded) const;  // as "soi_radius" and "soi_duration" say
  virtual void Activate(VisBaseEntity_cl* target) = 0;
  virtual bool OutlastsLoading() const { return false; }  // a loaded game activates it for the rest of its time

  SkillManager& m_Manager;
  Avatar& m_Avatar;

private:
  void ExplainRefusal() const;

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
