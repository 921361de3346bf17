#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Window.h"

class VGuiFont;
class VTextureObject;

// The application's own context, which holds the HUD and the loading screen. Null before start-up and after shutdown.
VSmartPtr<IVGUIContext> GetMainGUIContext();

IVGUIContext* GetWindowContext(VWindowBase& window);  // its own, else its owner's, which it then keeps; or null
bool IsMouseActive(VWindowBase& window);              // the mouse flag of its context
bool IsMouseInside(VWindowBase& window);              // its bounding box, edges included

bool IsMouseClicked();  // its left button has gone down; "confirm" is Enter and the pad, too

bool IsTriggered(int trigger);  // of the game's input map; during the GUI's tick the first reader takes a press

// Sound and pad vibration of menus
inline constexpr const char* kMenuSound_Confirm = "vael/sfx/menu/global_confirm";
inline constexpr const char* kMenuSound_Cancel = "vael/sfx/menu/global_cancel";
inline constexpr const char* kMenuSound_Select = "vael/sfx/menu/menu_select";
inline constexpr const char* kMenuSound_Page = "vael/sfx/menu/menu_page";
void PlayMenuSound(const char* eventPath);     // once, two-dimensional
void PlayConfirmVibration();                   // the strong one, of confirm and back
void PlayMoveVibration();                      // the weak one, of a focus move
void PlayMenuFeedback(const char* eventPath);  // the sound with the strong vibration

VColorRef ColorFromFloats(float red, float green, float blue, float alpha);  // 0 to 1

// For all four states
void SetTextStatesFont(VTextStates& texts, VGuiFont* font);
void SetImageStatesTexture(VWindowBase& control, VTextureObject* texture);  // no effect on a control without images
void SetImageStatesTextureFile(VImageStates& images, std::string_view fileName);
void SetImageStatesTextureRect(VImageStates& images, const VRectanglef& fractions);

// Turns the images of a control about the centre of the ring, clockwise on the screen. The rotation is also stored in
// the caller's transform.
void RotateControlOnRing(const VWindowBase& ring, VTransform2D& transform, VWindowBase& control, float radians);
