#pragma once

// Debug displays of the level as the guards' AI knows it: the navigation mesh, the collision shapes, visibility zones
// with their portals, and a test of how sound travels.
void RegisterAIWorldDisplays();
void DrawAIWorldDisplays();  // called once a frame
