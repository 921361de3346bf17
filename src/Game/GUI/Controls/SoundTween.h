#pragma once

#include "Engine/Gui/Tween.h"
#include "Game/GUI/Controls/GuiHelpers.h"

// Plays a sound when all tweens that were queued before it have ended.
class SoundTween : public Tween
{
public:
  SoundTween(VWindowBase& window, const char* eventPath) : Tween(window, 0.0f), m_EventPath(eventPath) {}

private:
  void OnStart(VWindowBase& /*window*/) override { PlayMenuSound(m_EventPath.AsChar()); }

  VString m_EventPath;
};
