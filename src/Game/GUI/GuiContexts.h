#pragma once

#include "Engine/Base/Ref.h"
#include "Game/Rendering/DisplayMode.h"

class VGUIMainContext;
struct VAtlasImage;

// GUI space: defines how the client area of a GUI context is mapped to the screen. The display mode determines it, with
// different values for menus and for play (VaelApp::m_PlayGuiFlag). Menu contexts are stretched to it. Fixed contexts
// keep their aspect ratio.

// These functions create active contexts in the current GUI space.
VSmartPtr<VGUIMainContext> CreateMenuGUIContext();
VSmartPtr<VGUIMainContext> CreateHudGUIContext();  // a fixed context
// A fixed context with the size of the image.
VSmartPtr<VGUIMainContext> CreateImageGUIContext(const VAtlasImage& image);

// Updates all contexts. Call it after changes of the screen size, the display mode or the play flag.
void ApplyGUISpace();
void ApplyGuiSpaceRect(const DisplayMode::GuiViewport& space);  // changes the contexts that are not fixed
void ApplyFixedGuiScale(float scale);  // changes the fixed contexts; the scale is in pixels for each GUI unit
