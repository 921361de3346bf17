#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class AIBTNode;
class AIInstance;
class Enemy;
class NamedEventData;

// Watches all guards in every frame, and records those who stand still although they are on their way or in a fight,
// those who wait for something that never comes, and those who hang in the air. It can also provoke them: the avatar
// appears in front of one after the other, and hides until all have calmed down.
class GuardWatch : private IVisCallbackHandler_cl
{
public:
  static GuardWatch& Get();

  void Start();  // resets all counts
  void Tell();   // from now on, prints each change of a guard's mood, such as "g_yard fights", and of the alarm
  void Haunt(int rounds);
  void Report() const;
  static void StepBefore(const Enemy& enemy);  // places the avatar in front of the guard
  static void PrintGuards();                   // prints what each guard does

private:
  // The time in which a guard has not moved.
  struct Rest
  {
    hkvVec3 place;
    float seconds = 0.0f;
  };
  // The time in which a guard has done the same without a step.
  struct Wait
  {
    std::vector<AIBTNode*> behaviour;
    hkvVec3 place;
    float seconds = 0.0f;
  };
  enum class Phase
  {
    Over,
    Shown,
    Hidden
  };

  GuardWatch();
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void CheckPlace(const Enemy& enemy);
  void Follow(const AIInstance& ai, float seconds);
  void FollowBehaviour(const AIInstance& ai, float seconds);
  void CheckGround(const AIInstance& ai, float seconds);
  void TellMood(const AIInstance& ai);
  void TellAlarm();
  void TellShot(const NamedEventData& event);
  void StepHaunting(float seconds);
  bool ChooseGuard();
  void FaceGuard(float seconds);
  void HideAvatar();

  bool m_IsOn = false;
  bool m_IsTelling = false;
  bool m_IsAlarmed = false;
  int m_Frames = 0;
  int m_Mishaps = 0;
  std::map<int, Rest> m_Rests;         // indexed by the guard's number
  std::map<int, Wait> m_Waits;         // the same
  std::map<int, float> m_TimesInAir;   // seconds; the same
  std::set<int> m_Witnesses;           // numbers of the guards who have recognised the avatar
  std::map<int, const char*> m_Moods;  // the moods as a player could see them

  Phase m_Phase = Phase::Over;
  float m_PhaseTime = 0.0f;  // seconds since the start of the phase
  int m_RoundsLeft = 0;
  VString m_Victim;                // the guard's key, which is still valid after loading a game
  std::vector<hkvVec3> m_FoundAt;  // corners where the avatar has been found in this round
  float m_SeenTime = 0.0f;         // seconds in which at least one guard has known the avatar
};

void RegisterGuardCommands();
