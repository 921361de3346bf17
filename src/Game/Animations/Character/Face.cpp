/*
 * Controls mood, lip shapes and blinking through the state machines of the head. SetMood and
 * SetFaceVocal remember the wanted node even if the change is refused, and UpdateFaceStates asks
 * again until it is accepted. Blinking keeps no such memory: it looks at which eye state is active
 * and requests the other. Without a head instance, the setters return false and change nothing.
 */
#include "Engine/Base/Math/Random.h"
#include "Game/Animations/Character/StateMachines.h"
#include "Game/Animations/Character/StatefulCharacter.h"

#include <algorithm>

namespace
{
// Indexed by Mood, and FindMood turns an index back into a Mood, so both lists must have the same
// order. The same holds for kVocalStates and LipShape.
constexpr HeadState kMoodStates[] = {HeadState::MoodAngry,     HeadState::MoodNeutral,   HeadState::MoodHappy,
                                     HeadState::MoodSad,       HeadState::MoodSurprised, HeadState::MoodPain,
                                     HeadState::MoodSuspicious};
constexpr HeadState kVocalStates[] = {HeadState::VocalA, HeadState::VocalE, HeadState::VocalF,      HeadState::VocalL,
                                      HeadState::VocalM, HeadState::VocalO, HeadState::VocalR,      HeadState::VocalU,
                                      HeadState::VocalW, HeadState::VocalS, HeadState::VocalNeutral};

// Returns false while another transition is running. A request with a fallback would interrupt it.
bool StartFaceTransition(gstate::Node* state)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  return machine && machine->StartTransitionTo(state);
}

bool ChangeFaceState(gstate::Node* state, bool immediate)
{
  gstate::state_machine* machine = GetOwningMachine(state);
  return machine && (immediate ? machine->Force(state) : machine->StartTransitionTo(state));
}

// Returns the seconds until the next blink. After one blink in ten, a second one follows quickly.
float DrawBlinkInterval()
{
  const auto draw = [] { return static_cast<float>(EngineRand()) / kEngineRandMax; };
  // A first draw of 0.05 leads to a second blink within one second; a first draw of 0.5 leads to a
  // pause of 4 to 6 seconds.
  return draw() < 0.1f ? draw() : 4.0f + 2.0f * draw();
}
}

// The position in the table is the mood: the path of MoodSad is found at index 3, which is
// Mood::Sad. An unknown path gives no mood.
std::optional<Mood> FindMood(std::string_view path)
{
  const auto* state =
      std::ranges::find(kMoodStates, path, [](HeadState mood) { return std::string_view(GetStatePath(mood)); });
  return state == std::end(kMoodStates) ? std::nullopt : std::optional(static_cast<Mood>(state - kMoodStates));
}

void StatefulCharacter::ResetFace()
{
  SetMood(Mood::Neutral, true, false);
  SetFaceVocal(LipShape::Neutral, true);
}

bool StatefulCharacter::SetMood(Mood mood, bool immediate, bool raised)
{
  const auto index = static_cast<size_t>(mood);
  if (!m_pHeadInstance || index >= std::size(kMoodStates))
    return false;
  SetNodeParameter(GetState(HeadState::Parameters), kParameter_RaisedMood, raised ? 1.0f : 0.0f);
  // Stored before the change is tried, so GetMood and the later repeats use the new mood even if
  // this call returns false.
  m_Face.m_Mood = mood;
  m_Face.moodNode = GetState(kMoodStates[index]);
  return ChangeFaceState(m_Face.moodNode, immediate);
}

bool StatefulCharacter::SetFaceVocal(LipShape shape, bool immediate)
{
  const auto index = static_cast<size_t>(shape);
  if (!m_pHeadInstance || index >= std::size(kVocalStates))
    return false;
  // Speaking takes back the raised mood, while the neutral shape leaves it alone. A caller who
  // wants both has to call SetMood afterwards.
  if (shape != LipShape::Neutral)
    SetNodeParameter(GetState(HeadState::Parameters), kParameter_RaisedMood, 0.0f);
  m_Face.vocalNode = GetState(kVocalStates[index]);
  return ChangeFaceState(m_Face.vocalNode, immediate);
}

// Repeats the requests that were refused because a transition was running.
void StatefulCharacter::UpdateFaceStates()
{
  StartFaceTransition(m_Face.moodNode);
  StartFaceTransition(m_Face.vocalNode);
}

// Blinking

bool StatefulCharacter::AreEyesOpen() const
{
  return m_pHeadInstance && IsActiveElement(GetState(HeadState::EyesOpen));
}

bool StatefulCharacter::AreEyesClosed() const
{
  return m_pHeadInstance && IsActiveElement(GetState(HeadState::EyesClosed));
}

void StatefulCharacter::RequestEyesOpen()
{
  if (AreEyesClosed())
    StartFaceTransition(GetState(HeadState::EyesOpen));
}

void StatefulCharacter::RequestEyesClosed()
{
  if (AreEyesOpen())
    StartFaceTransition(GetState(HeadState::EyesClosed));
}

void StatefulCharacter::UpdateBlink()
{
  // Opening comes first, so eyes that a previous blink has closed open again at the next update.
  // While they are still moving, neither state is active and neither request does anything.
  RequestEyesOpen();
  m_Face.secondsUntilBlink -= m_fTimeStep;
  if (m_Face.secondsUntilBlink > 0.0f)
    return;
  RequestEyesClosed();
  // A new interval is drawn even if the eyes couldn't close, so a missed blink is dropped and not
  // repeated.
  m_Face.secondsUntilBlink = DrawBlinkInterval();
}
