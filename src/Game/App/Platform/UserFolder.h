#pragma once

#include "Engine/Base/VString.h"

// Returns "Sabrel Media/Vael" in the user's data folder, without a trailing separator. It holds settings, logs,
// screenshots and saved games, and is created with private permissions if it is missing.
VString GetUserFolder();
VString GetScreenshotFolder();  // doesn't create the folder; callers must do that before writing
