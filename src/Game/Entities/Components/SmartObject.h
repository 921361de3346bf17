#pragma once

#include "Engine/Scene/Entity.h"
#include "Game/App/IntrusiveList.h"

#include <memory>
#include <vector>

class AIStimulusWrapper;
class Cutscene;

// Invites guards to a scripted interaction, such as getting a coffee. Guards that accept gather in GetActors; when
// there are enough of them, the linked cutscene runs with them as its parameters.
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
  void ThinkFunction() override;
  void Serialize(VArchive& archive) override;
  void MessageFunction(int id, intptr_t paramA, intptr_t paramB) override;

  // Guards
  bool Join(VisBaseEntity_cl& actor);   // false when it is in use, full or cooling down
  void Leave(VisBaseEntity_cl& actor);  // before the interaction has started
  const std::vector<VWeakPtr<VisBaseEntity_cl>>& GetActors() const { return m_Actors; }
  Interaction GetInteraction() const { return m_Interaction; }

  // Cutscenes. The names of the sequence are those that the actors play, such as "idle_exit".
  void SetEventSequence(std::vector<VString> names);
  const std::vector<VString>& GetEventSequence() const { return m_EventNames; }
  void GetStateEvents(std::vector<VString>& names) const;  // appends the outcomes of its context, such as "exit"

  int32_t NumRequiredActors = 1;
  Context ContextKind = Context::Idle;  // what guards must be doing to accept
  float Cooldown = 10.0f;               // seconds
  IntrusiveList m_WeakRefs{this};       // the links of others to this object

private:
  VWeakPtr<Cutscene> m_Cutscene;
  Interaction m_Interaction = Interaction::Idle;
  std::vector<VWeakPtr<VisBaseEntity_cl>> m_Actors;  // in the order in which they joined
  std::unique_ptr<AIStimulusWrapper> m_Stimulus;
  std::vector<VString> m_EventNames;
  float m_CooldownTimer = 0.0f;  // seconds
};
