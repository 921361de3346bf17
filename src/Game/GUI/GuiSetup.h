#pragma once

// Connects the engine's GUI toolkit to the game: texts, the active input device, the signs of controls, and texture
// streaming. With a window it also loads the atlas. VGUIManager::DeInit undoes it.
void InitializeGuiToolkit();
