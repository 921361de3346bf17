#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Window.h"

class VGuiFont;
class VTextureObject;

// Returns the main context of the application, which contains the HUD and the loading screen. Null before start-up and
// after shutdown.
VSmartPtr<IVGUIContext> GetMainGUIContext();

// Returns the window's context or, if it has none yet, sets and returns its owner's; null if there is none.
IVGUIContext* GetWindowContext(VWindowBase& window);
bool IsMouseActive(VWindowBase& window);  // true if the window's context uses the mouse
bool IsMouseInside(VWindowBase& window);  // true if the mouse is in the window's bounding box, including the edges

bool IsMouseClicked();  // true if the left button was pressed; unlike kTrigger_Confirm, not for Enter or the pad

// Reads a trigger of the game's input map; during the GUI's update, only the first call gets a press.
bool IsTriggered(int trigger);

// Sounds and pad vibration of menus
inline constexpr const char* kMenuSound_Confirm = "vael/sfx/menu/global_confirm";
inline constexpr const char* kMenuSound_Cancel = "vael/sfx/menu/global_cancel";
inline constexpr const char* kMenuSound_Select = "vael/sfx/menu/menu_select";
inline constexpr const char* kMenuSound_Page = "vael/sfx/menu/menu_page";
void PlayMenuSound(const char* eventPath);     // plays the sound once, without a position
void PlayConfirmVibration();                   // strong vibration for confirming and going back
void PlayMoveVibration();                      // weak vibration for moving the focus
void PlayMenuFeedback(const char* eventPath);  // plays the sound, with the strong vibration

VColorRef ColorFromFloats(float red, float green, float blue, float alpha);  // values from 0 to 1

// These functions change all four states of a control.
void SetTextStatesFont(VTextStates& texts, VGuiFont* font);
void SetImageStatesTexture(VWindowBase& control, VTextureObject* texture);  // no effect if the control has no images
void SetImageStatesTextureFile(VImageStates& images, std::string_view fileName);
void SetImageStatesTextureRect(VImageStates& images, const VRectanglef& fractions);

// Rotates the images of a control around the centre of the ring, clockwise on the screen. Also stores the rotation in
// the caller's transform.
void RotateControlOnRing(const VWindowBase& ring, VTransform2D& transform, VWindowBase& control, float radians);
