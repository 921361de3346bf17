#pragma once

// Tells the player something that matters: over the picture for some seconds, in the log and in the console. The texts
// are named by their ids; the second one, if there is one, says why.
void ShowNotice(const char* textId, const char* reasonId = nullptr);
