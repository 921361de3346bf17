#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillEffects.h"

#include <vector>

class Enemy;
class SearchXaitPathJob;

// The avatar's fourteen abilities. What a skill does depends on values of the skill manager, which it reads when they
// count: "confuse_effectduration" is how long a guard stays confused by "confuse". Those with "soi" describe the sphere
// of influence around its target, in which other guards are confused, too. Times are seconds, distances cm.

inline constexpr float kUntilStopped = 4294967296.0f;  // seconds

// Aimed at a guard

class TargetedSkill : public Skill
{
public:
  using Skill::Skill;
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;

protected:
  bool m_bWorksOnHeavyGuards = false;  // armoured ones
};

// Launches a homing ShadowBolt.
class ShadowBoltSkill : public TargetedSkill
{
public:
  explicit ShadowBoltSkill(SkillManager& manager);
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

class ConfuseSkill : public TargetedSkill
{
public:
  explicit ConfuseSkill(SkillManager& manager);
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;
  void End() override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  CastGesture m_Gesture{*this, m_Avatar};
  VWeakPtr<Enemy> m_TargetLink;
};

// Confuses all guards of the avatar's zone, and makes them forget him.
class MassConfuseSkill : public TargetedSkill
{
public:
  explicit MassConfuseSkill(SkillManager& manager);
  void End() override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  CastGesture m_Gesture{*this, m_Avatar};
};

class InstantKillSkill : public TargetedSkill
{
public:
  explicit InstantKillSkill(SkillManager& manager);

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

class DrainSkill : public Skill
{
public:
  explicit DrainSkill(SkillManager& manager);
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;
  void SetValue(const VString& name, float value) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

// A kill by teleport.
class ShadowKillSkill : public TargetedSkill, public IVisCallbackHandler_cl
{
public:
  explicit ShadowKillSkill(SkillManager& manager);
  void End() override;
  void Update(float seconds) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  bool m_bExecuting = false;  // until the avatar has arrived at his victim

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  VWeakPtr<VisBaseEntity_cl> m_Target;
};

// Kills from afar.
class ShadowGripSkill : public TargetedSkill
{
public:
  explicit ShadowGripSkill(SkillManager& manager);

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

// Without a target

// Hides the avatar, who must stand still unless "shadow_movement_allowed" is set.
class ShadowSkill : public Skill
{
public:
  explicit ShadowSkill(SkillManager& manager);
  void End() override;
  void Update(float seconds) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;
  bool OutlastsLoading() const override { return true; }

private:
  VSoundObjectPtr m_Sound;
  VSmartPtr<VisParticleEffect_cl> m_Effect;
};

// Pays for a leap; the avatar performs it.
class ShadowLeapSkill : public Skill
{
public:
  explicit ShadowLeapSkill(SkillManager& manager);
  float GetMaxDistance() const override;
  void EmitLandingNoise() const;

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

// Draws guards to the place that the player looks at.
class ShadowLureSkill : public Skill
{
public:
  explicit ShadowLureSkill(SkillManager& manager);
  bool TryActivate(VisBaseEntity_cl* target) override;  // refuses a lure that no guard would follow
  void End() override;
  void Update(float seconds) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  void PlaceLure();
  void RemoveLure();

  CastGesture m_Gesture{*this, m_Avatar};
  hkvVec3 m_LurePoint;
  float m_fLureTimeLeft = -1.0f;  // -1 without a lure
  VSmartPtr<VisParticleEffectFile_cl> m_EffectFile;
  VSmartPtr<VisParticleEffect_cl> m_Effect;
  VSoundObjectPtr m_Sound;
};

class VampiricVisionSkill : public Skill
{
public:
  explicit VampiricVisionSkill(SkillManager& manager);
  void End() override;
  void Update(float seconds) override;

  float m_fSpeedupFactor = 0.5f;  // of the world's time; also the intensity of the sound

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  VSoundObjectPtr m_Sound;
};

// Starts the healing that Avatar::UpdateVampiricRegeneration carries on.
class VampiricRegenerationSkill : public Skill
{
public:
  explicit VampiricRegenerationSkill(SkillManager& manager);
  bool IsAvailable() const override;
  bool IsUsableNow() const override;
  void End() override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  VSmartPtr<VisParticleEffectFile_cl> m_EffectFile;
  VSmartPtr<VisParticleEffect_cl> m_Effect;
};

class SpeedBuffSkill : public Skill
{
public:
  explicit SpeedBuffSkill(SkillManager& manager);
  void End() override;
  void Update(float seconds) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;
  bool OutlastsLoading() const override { return true; }

private:
  VSmartPtr<VisParticleEffectFile_cl> m_EffectFile;
  VSmartPtr<VisParticleEffect_cl> m_Effect;
  VSoundObjectPtr m_Sound;
};

// Shows the way to the mission's goals, and the footprints of guards nearby.
class ShadowPathSkill : public Skill
{
public:
  explicit ShadowPathSkill(SkillManager& manager);
  ~ShadowPathSkill() override;
  void End() override;
  void Update(float seconds) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  void StartSearches();
  void RunAlongPath(const SearchXaitPathJob& path);
  void StartTrace(const std::vector<hkvVec3>& points);
  void MoveTraceTowards(const hkvVec3& point);
  void ShowFootprints() const;

  std::vector<std::pair<VString, XaitJobPtr<SearchXaitPathJob>>> m_PathJobs;  // by mission marker
  VSmartPtr<VisParticleEffectFile_cl> m_EffectFile;
  VSmartPtr<VisParticleEffect_cl> m_Trace;
  int m_iTracePoint = -1;         // the segment of the path that the trace is on; -1 starts anew
  float m_fTraceSpeed = 1000.0f;  // cm/s
};

// What the skills need at once when they are used for the first time. It stays loaded as long as it is held.
std::vector<VSmartPtr<VRefTarget>> PreloadSkillLooks();

void AddSkillObjects(SkillManager& manager);  // all fourteen, in the order that saved games rely on
