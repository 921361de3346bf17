#pragma once

// In a head-mounted display the menus are drawn into a texture, which is shown on a curved panel in front of the
// player's body. In all other display modes there is no panel, and these functions draw nothing.

void UpdateHeadsetPanel();  // after a change of the display mode or of the interface's layout
void DrawHeadsetPanel();    // with the current context's view; the GUI render hook calls it by itself
void ReleaseHeadsetPanel();
