#pragma once

#include "Engine/Gui/Dialog.h"

// A dialog whose item "TEXT" shows one text with the pad and its "_mouse" variant with keyboard and mouse.
class MouseControllerAdaptableDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  void UpdateText();

  VString baseTextId;  // set by the code that opens the dialog, together with the dirty flag
  bool dirty = false;
  bool lastPadActive = false;
};
