#pragma once

// Shows the memory in use in a corner of the screen while the console variable "ShowMemory" is on.
void RegisterMemoryOverlayConsole();
void DrawMemoryOverlay();  // call this once a frame, before the debug shapes are drawn
