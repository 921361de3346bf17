#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

#include <array>
#include <vector>

class Cutscene;
class Enemy;

// Components by which level designers shape the behaviour of a guard without touching its behaviour tree.

// What a specialization answers.
enum Hook : int32_t
{
  kHook_None = 0,
  kHook_Idle = 1,
  kHook_Alerted = 2,
  kHook_Died = 3,
  kHook_SuspiciousNoise = 4
};

// Names the cutscene that guards play at a hook: its owner, or all guards if the owner is none.
class BrainSpecialization : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void BrainSpecialization_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  Cutscene* GetCutscene() const;  // with its parameters set; null when there is none or while this is switched off
  static const std::vector<BrainSpecialization*>& GetGlobal();  // those that hold for all guards, oldest first

  Hook m_Hook = kHook_None;
  VString m_Cutscene;  // reference; else the owner, if that is a cutscene
  VString m_Param2;    // the cutscene's parameters: references
  VString m_Param3;
  VString m_Param4;
  VString m_Param5;
  bool Activated = true;

protected:
  void OnAttach() override;
  void OnDetach() override;
};

// Where a guard stands while nothing happens, instead of where it was placed.
class BrainGuardPoint : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static void BrainGuardPoint_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  void Apply(Enemy& enemy) const;

  VString GuardPoint;   // position reference
  VString GuardLookAt;  // position reference; else the orientation of the guard point
  bool Activated = true;
  bool IsDefensePointAsWell = false;  // in combat too
};

// A position of the sniping boss with the points that he looks at from there.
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
  void GetRandomLookAt(hkvVec3& position, float& value) const;  // zeros when there is none
  void DebugDraw() const;

  // Position references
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

  std::array<float, 5> m_LookAtValues{};  // no property sets them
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
