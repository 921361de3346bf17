#pragma once

#include "Engine/Gui/Controls/Controls.h"

#include <utility>

// A menu entry. Unless its file defines something else, it has the standard button images, and its ID name is also the
// ID of its text.
class MenuButton : public VPushButton
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
};

// A button that only reacts to the mouse. Its dialog reads the clicks with TakeButtonClick.
class MouseButton : public VPushButton
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void OnTick(float seconds) override;
  bool TakeClick() { return std::exchange(clicked, false); }

  bool clicked = false;
};

// Returns true if the named mouse button was clicked, and resets the click. Returns false if there is no such button.
bool TakeButtonClick(const VMenuItemCollection& items, std::string_view name);
