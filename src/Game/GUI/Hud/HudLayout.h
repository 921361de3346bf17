#pragma once

#include "Engine/Gui/Rectangle.h"

#include <vector>

class IVGUIContext;
class VDialog;

// Something that the player sees on the play screen.
struct HudElement
{
  IVGUIContext* context;
  VDialog* dialog;
  VRectanglef box;  // what its pictures and texts cover, in pixels
};

// Returns the visible dialogs of all contexts that are drawn to the screen. Those that fade out are left out.
std::vector<HudElement> GetHudElements();
bool DoOverlap(const VRectanglef& left, const VRectanglef& right);

// Prompts and goal markers follow an object, and would cover messages, each other and Ilan's head. This moves them
// aside, as little as possible. Call it once a frame, when they have been placed.
void KeepHudElementsApart(float seconds);
