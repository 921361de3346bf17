#pragma once

#include "Engine/Base/VString.h"

#include <string>

// Copies of settings and saved games at a platform service. There is none here, so a copy never exists and callers
// always end at their local file. A copy never changes the result of the local save, nor the reverse.
class CloudFiles
{
public:
  static bool Write(const char* /*name*/, std::string_view /*content*/) { return true; }
  static bool Read(const char* /*name*/, std::string& /*content*/) { return false; }
  static bool Delete(const char* /*name*/) { return false; }
  static bool Exists(const char* /*name*/) { return false; }
};

void RegisterSteamCloudCommands();
