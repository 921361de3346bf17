#pragma once

#include "Engine/Gui/Dialog.h"

// A dialog with an item "TEXT". Its text is one for the pad, and the variant "_mouse" for keyboard and mouse.
class MouseControllerAdaptableDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  void UpdateText();

  VString baseTextId;  // set it together with the dirty flag when you open the dialog
  bool dirty = false;
  bool lastPadActive = false;
};
