#pragma once

// In a head-mounted display, menus are drawn into a texture, which is shown on a curved panel in front of the player.
// In other display modes there is no panel, and these functions draw nothing.

void UpdateHeadsetPanel();  // call this after changes of the display mode or of the GUI layout
void DrawHeadsetPanel();    // uses the view of the current context; the GUI render hook calls it
void ReleaseHeadsetPanel();
