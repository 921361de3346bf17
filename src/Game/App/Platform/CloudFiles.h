#pragma once

#include "Engine/Base/VString.h"

#include <string>

// Cloud copies of settings and saved games. This platform has no cloud service, so no copy ever exists and callers use
// their local file. The local save and the cloud copy succeed or fail independently.
class CloudFiles
{
public:
  static bool Write(const char* /*name*/, std::string_view /*content*/) { return true; }
  static bool Read(const char* /*name*/, std::string& /*content*/) { return false; }
  static bool Delete(const char* /*name*/) { return false; }
  static bool Exists(const char* /*name*/) { return false; }
};

void RegisterSteamCloudCommands();
