#pragma once

#include "Engine/Base/VString.h"

// "Sabrel Media/Vael" in the user's data folder: settings, logs, pictures and saved games. Made when it is missing,
// readable by the user alone. Without a separator at the end.
VString GetUserFolder();
VString GetScreenshotFolder();  // callers make it when they write there
