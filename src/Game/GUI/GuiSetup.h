#pragma once

// Connects the engine's GUI toolkit to the game: texts, the active input device, symbols of controls, and texture
// streaming. If there is a window, also loads the atlas. VGUIManager::DeInit reverts it.
void InitializeGuiToolkit();
