#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class AIInstance;
class Enemy;
class NamedEventData;

// Follows all guards in every frame, and notes who stands about although he is on his way or in a fight. It can also
// haunt them: the avatar shows up before one of them after the other, and hides until all have calmed down.
class GuardWatch : private IVisCallbackHandler_cl
{
public:
  static GuardWatch& Get();

  void Start();  // counts from 0
  void Tell();   // from now on, each change of a guard's mood: "g_yard fights"
  void Haunt(int rounds);
  void Report() const;
  static void StepBefore(const Enemy& enemy);  // puts the avatar there
  static void PrintGuards();                   // what each of them does

private:
  // How long a guard has not got anywhere.
  struct Rest
  {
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
  void Follow(const AIInstance& ai, float seconds);
  void TellMood(const AIInstance& ai);
  void TellShot(const NamedEventData& event);
  void StepHaunting(float seconds);
  bool ChooseGuard();
  void FaceGuard(float seconds);
  void HideAvatar();

  bool m_IsOn = false;
  bool m_IsTelling = false;
  int m_Frames = 0;
  int m_Mishaps = 0;
  std::map<int, Rest> m_Rests;         // by the guard's number
  std::set<int> m_Witnesses;           // numbers of the guards who have recognised the avatar
  std::map<int, const char*> m_Moods;  // what a player could see of them

  Phase m_Phase = Phase::Over;
  float m_PhaseTime = 0.0f;  // seconds since its start
  int m_RoundsLeft = 0;
  VString m_Victim;                // the guard's key, which outlives a loaded game
  std::vector<hkvVec3> m_FoundAt;  // places that he has left since he showed up
  float m_SeenTime = 0.0f;         // seconds for which somebody has known the avatar
};

void RegisterGuardCommands();
