#pragma once

#include "Engine/Base/Ref.h"
#include "Game/Rendering/DisplayMode.h"

class VGUIMainContext;
struct VAtlasImage;

// GUI space: how the client area of a GUI context maps to the screen. The display mode defines it, separately for menus
// and for play (VaelApp::m_PlayGuiFlag). Menu contexts are stretched to it; fixed contexts keep a uniform scale.

// New active contexts in the present GUI space.
VSmartPtr<VGUIMainContext> CreateMenuGUIContext();
VSmartPtr<VGUIMainContext> CreateHudGUIContext();                            // fixed
VSmartPtr<VGUIMainContext> CreateImageGUIContext(const VAtlasImage& image);  // fixed, as large as the image

// Updates every context after a change of the screen size, the display mode or the play flag.
void ApplyGUISpace();
void ApplyGuiSpaceRect(const DisplayMode::GuiViewport& space);  // of the contexts that are not fixed
void ApplyFixedGuiScale(float scale);                           // of the fixed contexts; pixels per GUI unit
