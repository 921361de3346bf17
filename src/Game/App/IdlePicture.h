#pragma once

// What the window shows while there is neither a scene nor a game mode: a town at night and the program's name.
void DrawIdlePicture();
