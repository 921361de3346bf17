#pragma once

#include "Engine/Gui/Dialog.h"

// A part of the heads-up display. It opens its dialogs in the main GUI context when they are first needed, and keeps
// them open. GUIIngame owns all parts. Times are real time, without slow motion.
class HudPart
{
public:
  virtual ~HudPart() = default;
  virtual void Reset() = 0;  // called when a scene is loaded or unloaded
  virtual void SetVisible(bool visible) { m_IsVisible = visible; }
  virtual void Update(float seconds) = 0;  // called once a frame while the HUD is visible and there is an avatar

protected:
  using DialogRef = VWindowWeakPtr<VDialog>;

  // Returns null if the file can't be opened. The next call tries it again.
  static VDialog* OpenOnFirstNeed(DialogRef& dialog, const char* fileName);
  // These ignore null.
  static void SetDialogVisible(VDialog* dialog, bool visible);
  static void FadeOutIfVisible(VDialog* dialog);
  static void CloseAndForget(DialogRef& dialog);

  bool m_IsVisible = false;
};
