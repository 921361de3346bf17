#pragma once

// Registers console variables that show the collision shapes and the navigation mesh around the camera.
void RegisterCollisionConsole();
void DrawCollisionDebug();  // call this once a frame
