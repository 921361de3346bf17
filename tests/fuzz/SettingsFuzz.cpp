#include "Engine/Base/Files/Files.h"
#include "Game/Console/Settings/Settings.h"
#include "tests/Support/TempFolder.h"

// The input is a settings definition and, after the first byte 0, a file of values. With any content, the next start
// must read what was saved.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder program;
  static const TempFolder user;
  static const bool isMounted = Vision::File.AddDataDirectory(program.GetPath(), true);
  if (!isMounted)
    return 1;
  const std::string_view input(reinterpret_cast<const char*>(data), size);
  const size_t end = std::min(input.find('\0'), input.size());
  program.Write("config_definition.xml", input.substr(0, end));
  user.Write("config.cfg", input.substr(std::min(end + 1, input.size())));
  user.Write("machine-config.cfg", "");

  Settings settings;
  settings.Load(program.GetPath(), user.GetPath());
  settings.m_AutoSave = false;
  for (const auto& [key, option] : settings.GetOptions())
    settings.Set(key, option.defaultValue + "x");
  settings.Save();

  Settings next;
  next.Load(program.GetPath(), user.GetPath());
  for (const auto& [key, option] : settings.GetOptions())
  {
    if (!(next.GetString(key) == option.value))
      __builtin_trap();
  }
  return 0;
}
