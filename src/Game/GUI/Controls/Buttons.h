#pragma once

#include "Engine/Gui/Controls/Controls.h"

#include <utility>

// A menu entry. Unless its file says otherwise it has the standard button pictures, and its ID name is its text's id.
class MenuButton : public VPushButton
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
};

// A button for the mouse. Its dialog polls it.
class MouseButton : public VPushButton
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  bool TakeClick() { return std::exchange(clicked, false); }

  bool clicked = false;
};

// Reads and clears the click of the named mouse button; false when there is no such button.
bool TakeButtonClick(const VMenuItemCollection& items, std::string_view name);
