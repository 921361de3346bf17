#pragma once

#include "Engine/Base/VString.h"

VString GetUserFolder();        // without a separator at the end; made at the first call
VString GetScreenshotFolder();  // callers make it when they write there
