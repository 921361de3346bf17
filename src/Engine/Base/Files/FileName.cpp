/*
 * Cleans up paths in two ways: names from game data are reduced to a mount-relative form by text
 * alone, while paths on disk are converted by asking the file system which folders exist.
 */
#include "Engine/Base/Files/FileMount.h"

#include <algorithm>
#include <filesystem>

namespace
{
// Removes the path's last component. Returns false if the path is empty.
bool GoUp(std::string& path)
{
  if (path.empty())
    return false;
  const size_t separator = path.rfind('/');
  path.resize(separator == std::string::npos ? 0 : separator);
  return true;
}
}

std::string NormalizeFileName(std::string_view name)
{
  const bool isNetworkName = name.size() > 1 && IsSeparator(name[0]) && IsSeparator(name[1]);
  if (isNetworkName || name.size() >= kMaxPathSize)
    return "";

  // Built component by component, so separators never lead, trail or double: "\a\.\b//..\c"
  // becomes "a/c".
  std::string result;
  result.reserve(name.size());
  while (!name.empty())
  {
    const auto length = static_cast<size_t>(std::ranges::find_if(name, IsSeparator) - name.begin());
    const std::string_view component = name.substr(0, length);
    name.remove_prefix(std::min(length + 1, name.size()));
    if (component.empty() || component == ".")
      continue;
    if (component == "..")
    {
      if (!GoUp(result))
        return "";
      continue;
    }
    if (!result.empty())
      result += '/';
    result += component;
  }
  return result;
}

std::string ToNativePath(const char* path)
{
  std::string result = path ? path : "";
  const size_t firstBackslash = result.find('\\');
  size_t end = result.size();
  std::error_code error;
  // Shortens the prefix by one component until it names a folder; only the rest is converted.
  // Without a backslash, firstBackslash is npos and the path stays as it is.
  while (end > firstBackslash && !std::filesystem::is_directory(result.substr(0, end), error))
    end = result.find_last_of("/\\", end - 1);
  std::replace(result.begin() + static_cast<ptrdiff_t>(end), result.end(), '\\', '/');
  return result;
}
