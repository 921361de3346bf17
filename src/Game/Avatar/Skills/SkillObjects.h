#pragma once

#include "Engine/Media/Sound/SoundObject.h"
#include "Game/AI/World/Jobs/XaitAsyncManager.h"
#include "Game/Avatar/Skills/Skill.h"
#include "Game/Avatar/Skills/SkillEffects.h"

#include <vector>

class Enemy;
class SearchXaitPathJob;

// The avatar's fourteen abilities. Their values come from SkillManager and are read when they are needed:
// "confuse_effectduration" is the time for which "confuse" confuses a guard. Values with "soi" define the sphere of
// influence around the target, in which other guards are confused, too. Times are in seconds, distances in cm.

inline constexpr float kUntilStopped = 4294967296.0f;  // seconds

// Aimed at a guard

class TargetedSkill : public Skill
{
public:
  using Skill::Skill;
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;

protected:
  bool m_bWorksOnHeavyGuards = false;  // armoured guards
};

// Launches a homing ShadowBolt.
class ShadowBoltSkill : public TargetedSkill
{
public:
  explicit ShadowBoltSkill(SkillManager& manager);
  bool CanUseOn(const VisBaseEntity_cl* target, float distance) const override;  // false for bosses

protected:
  void Activate(VisBaseEntity_cl* target) override;
  bool IsUnderWay() const override;

private:
  VWeakPtr<VisBaseEntity_cl> m_Bolt;  // null once it has hit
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

// Confuses all guards of the avatar's zone and makes them forget him.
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

// Teleports the avatar to a guard and kills it.
class ShadowKillSkill : public TargetedSkill, public IVisCallbackHandler_cl
{
public:
  explicit ShadowKillSkill(SkillManager& manager);
  void End() override;
  void Update(float seconds) override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

  bool m_bExecuting = false;  // true until the avatar has arrived at his victim

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  VWeakPtr<VisBaseEntity_cl> m_Target;
};

// Kills a guard from a distance.
class ShadowGripSkill : public TargetedSkill
{
public:
  explicit ShadowGripSkill(SkillManager& manager);

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

// Skills without a target

// Hides the avatar. He must stand still, unless "shadow_movement_allowed" is set.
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

// Takes the blood points for a leap. Avatar performs the leap itself.
class ShadowLeapSkill : public Skill
{
public:
  explicit ShadowLeapSkill(SkillManager& manager);
  float GetMaxDistance() const override;
  void EmitLandingNoise() const;

protected:
  void Activate(VisBaseEntity_cl* target) override;
};

// Attracts guards to the place that the player looks at.
class ShadowLureSkill : public Skill
{
public:
  explicit ShadowLureSkill(SkillManager& manager);
  bool TryActivate(VisBaseEntity_cl* target) override;  // refuses a lure that no guard would follow
  void End() override;
  void Update(float seconds) override;
  void ExchangeState() override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  void PlaceLure();
  void ShowLure();
  void RemoveLure();

  CastGesture m_Gesture{*this, m_Avatar};
  hkvVec3 m_LurePoint;
  float m_fLureTimeLeft = -1.0f;  // -1 if there is no lure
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

  float m_fSpeedupFactor = 0.5f;  // factor on the speed of the world; also the intensity of the sound

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  VSoundObjectPtr m_Sound;
};

// Starts the healing, which Avatar::UpdateVampiricRegeneration continues.
class VampiricRegenerationSkill : public Skill
{
public:
  explicit VampiricRegenerationSkill(SkillManager& manager);
  bool IsAvailable() const override;
  bool IsUsableNow() const override;
  void End() override;
  void Update(float seconds) override;

protected:
  void Activate(VisBaseEntity_cl* target) override;

private:
  void ShowHealing();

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

// Shows the way to the mission's goals and the footprints of nearby guards.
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

  // Jobs with the names of their mission markers.
  std::vector<std::pair<VString, XaitJobPtr<SearchXaitPathJob>>> m_PathJobs;
  VSmartPtr<VisParticleEffectFile_cl> m_EffectFile;
  VSmartPtr<VisParticleEffect_cl> m_Trace;
  int m_iTracePoint = -1;         // index of the path segment on which the trace is; -1 restarts it
  float m_fTraceSpeed = 1000.0f;  // cm/s
};

// Loads the effects and models of all skills, so that the first use doesn't have to wait. They stay loaded as long as
// the result is held.
std::vector<VSmartPtr<VRefTarget>> PreloadSkillLooks();

// Adds all fourteen in a fixed order, because saved games refer to their indices.
void AddSkillObjects(SkillManager& manager);
