/*
 * Reacts to the events that are embedded in animation clips. OnHandleCallback picks out this
 * character's own events from a callback shared by all; HandleAnimationEvent then tests the text
 * against each known form and plays a sound, spawns a cutscene or takes a step. A text of no known
 * form has no effect.
 */
#include "Game/Animations/Character/CharacterDebug.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Sounds/CharacterSounds.h"
#include "Game/App/SoundEvents.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/ProgramCallbacks.h"
#include "Game/World/References/ObjectReference.h"

namespace
{
constexpr std::string_view kSoundEventPrefix = "sound:";
constexpr std::string_view kCutsceneEventPrefix = "cutscene:";
}

void GrannyEntity::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  // The sender must be checked before the cast below, since it alone tells that the data is a
  // NamedEventData.
  if (data->m_pSender != &g_Callbacks.OnAnimationEvent || !IsSeenOrHeard())
    return;
  const auto& event = static_cast<const NamedEventData&>(*data);
  // The event carries the address of the state machine that raised it, as an integer. Comparing it
  // with the own root machine keeps out other characters' events.
  if (m_pBodyInstance && event.m_Value == reinterpret_cast<intptr_t>(GetRootStateMachine()))
    HandleAnimationEvent(event.m_Name);
}

void GrannyEntity::HandleAnimationEvent(const VString& text)
{
  if (g_CharacterSwitches.showAnimEvents)
    ShowTextAbove(*this, 210.0f, FormatString("Event: %s", text.AsChar()), CharacterColors::kGreen, 0.5f);
  if (text.BeginsWith(kSoundEventPrefix))
    PlaySoundEvent(GetPosition(), text.View().substr(kSoundEventPrefix.size()));
  const std::optional<CutsceneEvent> event = ParseCutsceneEvent(text);
  if (Cutscene* cutscene = event ? ResolveCutsceneReference(event->reference.AsChar(), nullptr) : nullptr)
    cutscene->SpawnWithParams(event->parameters, this);

  if (text == "FootstepStimulusLeft")
    TakeStep(true);
  else if (text == "FootstepStimulusRight")
    TakeStep(false);
}

std::optional<CutsceneEvent> GrannyEntity::ParseCutsceneEvent(const VString& text)
{
  if (!text.BeginsWith(kCutsceneEventPrefix))
    return std::nullopt;
  const VString rest = text.View().substr(kCutsceneEventPrefix.size());
  // For "cutscene:door:speed=2", the rest is "door:speed=2", the reference "door" and the
  // parameter text "speed=2".
  const int colon = rest.Find(":");
  CutsceneEvent event{rest.Mid(0, colon), {}};
  TokenizeString(rest.Mid(colon + 1).AsChar(), event.parameters);
  ResolveIkEventNames(this, event.parameters);
  // Set last, so it replaces any "Param1" in the event's text.
  event.parameters["Param1"] = FormatObjectReference(this);
  return event;
}
