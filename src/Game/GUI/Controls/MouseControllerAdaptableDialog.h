#pragma once

#include "Engine/Gui/Dialog.h"

// A dialog with an item "TEXT". Its text is one for the pad, and the variant "_mouse" for keyboard and mouse.
class MouseControllerAdaptableDialog : public VDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  void ShowText(const VString& textId);
  void UpdateText();

  VString baseTextId;
  bool dirty = false;
  bool lastPadActive = false;

private:
  void FitToText();
};
