#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

#include <array>
#include <vector>

class Cutscene;
class Enemy;

// Components with which level designers control a guard's behaviour without changing its behaviour tree.

// Situations in which guards can play a cutscene.
enum Hook : int32_t
{
  kHook_None = 0,
  kHook_Idle = 1,
  kHook_Alerted = 2,
  kHook_Died = 3,
  kHook_SuspiciousNoise = 4
};

// Defines a cutscene that guards play in a certain situation. It applies to the component's owner or, if the owner is
// not a guard, to all guards.
class BrainSpecialization : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void BrainSpecialization_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Sets the cutscene's parameters; null if there is no cutscene or this component is not activated.
  Cutscene* GetCutscene() const;
  static const std::vector<BrainSpecialization*>& GetGlobal();  // the components that apply to all guards, oldest first

  Hook m_Hook = kHook_None;
  VString m_Cutscene;  // reference; if it is empty, the owner is used if that is a cutscene
  VString m_Param2;    // references that are passed as the cutscene's parameters
  VString m_Param3;
  VString m_Param4;
  VString m_Param5;
  bool Activated = true;

protected:
  void OnAttach() override;
  void OnDetach() override;
};

// A position where a guard stands while idle, instead of its original position.
class BrainGuardPoint : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void BrainGuardPoint_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void Apply(Enemy& enemy) const;

  VString GuardPoint;   // reference to a position
  VString GuardLookAt;  // reference to a position; without it, the guard takes the direction of the guard point
  bool Activated = true;
  bool IsDefensePointAsWell = false;  // also used in combat
};

// A position of the sniper boss, with the points that he looks at from there.
class OstroSniperPointBase : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void OstroSniperPointBase_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { ResolvePoints(); }

  bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText) override;

  const hkvVec3& GetPosition() const { return m_ResolvedPosition; }
  void GetRandomLookAt(hkvVec3& position, float& value) const;  // returns zeros if there is none
  void DebugDraw() const;

  // References to positions
  VString Position;
  VString LookAt1;
  VString LookAt2;
  VString LookAt3;
  VString LookAt4;
  VString LookAt5;

protected:
  void OnAttach() override;
  bool IsValidOwner(VisTypedEngineObject_cl* object) override;

private:
  void ResolvePoints();

  std::array<float, 5> m_LookAtValues{};  // always 0, because no property sets them
  hkvVec3 m_ResolvedPosition;
  std::vector<hkvVec3> m_ResolvedLookAts;
};

class OstroSniperPoint : public OstroSniperPointBase
{
  V_DECLARE_CLASS
};

class OstroSniperPointFinal : public OstroSniperPointBase
{
  V_DECLARE_CLASS
};

class OstroSniperPointInitial : public OstroSniperPointBase
{
  V_DECLARE_CLASS
};
