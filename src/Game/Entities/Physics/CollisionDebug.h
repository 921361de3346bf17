#pragma once

// Console switches that show the collision shapes and the navigation mesh around the camera.
void RegisterCollisionConsole();
void DrawCollisionDebug();  // once a frame
