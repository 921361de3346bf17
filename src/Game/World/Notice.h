#pragma once

// Tells the player something that matters: over the picture for some seconds, in the log and in the console. The text
// is named by its id.
void ShowNotice(const char* textId);
