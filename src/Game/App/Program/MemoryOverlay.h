#pragma once

// The memory in use, in a corner of the screen while the console switch "ShowMemory" is on.
void RegisterMemoryOverlayConsole();
void DrawMemoryOverlay();  // once a frame, before the debug shapes are drawn
