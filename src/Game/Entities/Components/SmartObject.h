#pragma once

#include "Engine/Scene/Entity.h"

#include <memory>
#include <set>
#include <string_view>
#include <vector>

class AIInstance;
class AIStimulusWrapper;
class Cutscene;
class Enemy;

// Lets guards play a scripted interaction, such as getting a coffee. When enough guards are free and have noticed the
// object, the linked cutscene is started with these guards as parameters.
class SmartObject : public VisBaseEntity_cl
{
  V_DECLARE_CLASS

public:
  enum class Context : int32_t
  {
    Idle = 0,
    Combat = 1
  };
  enum class Interaction : int32_t
  {
    Idle = 0,
    StartRequested = 1,
    Running = 2
  };

  // Life
  SmartObject();
  ~SmartObject() override;
  static void SmartObject_BuildVarList(VARIABLE_LIST& list);
  void InitFunction() override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { InitFunction(); }
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Guards don't notice the object while this is false, for instance because its layer is hidden.
  void SetOffered(bool isOffered);
  Interaction GetInteraction() const { return m_Interaction; }
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetActors() const { return m_Actors; }

  // Called by the cutscene. It passes names of events such as "idle_exit". When one of them happens, the cutscene gets
  // the flag "exit".
  void SetEventSequence(std::vector<VString> names);
  void GetStateEvents(std::vector<VString>& names) const;  // appends the flags that fit the object's context

  int32_t NumRequiredActors = 1;
  Context ContextKind = Context::Idle;  // what the guards must be doing
  float Cooldown = 10.0f;               // seconds

private:
  void ExchangeState();
  void UpdateStimulus();
  void GatherActors();
  bool IsFree(const AIInstance& ai) const;
  bool IsInContext(const Enemy& enemy) const;
  void StartCutscene();
  void ReportEvents();
  bool HasHappened(std::string_view event) const;
  void FinishInteraction();
  void SendToActors(int event);

  VWeakPtr<Cutscene> m_Cutscene;
  Interaction m_Interaction = Interaction::Idle;
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Actors;  // guards of the current or last interaction
  // Guards that have noticed the object since the last frame; compare the pointers only, because some guards may no
  // longer exist.
  std::set<VisBaseEntity_cl*> m_Observers;
  std::unique_ptr<AIStimulusWrapper> m_Stimulus;
  std::vector<VString> m_EventNames;  // events that the cutscene waits for; cleared when one of them happens
  float m_CooldownTimer = 0.0f;       // seconds
};
