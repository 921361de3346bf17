/*
 * Brings file names to one form, so that places can compare them without regard to case or to the
 * kind of slash. The constructor splits a name into components and resolves the dots; a place does
 * the same with its own path and then tests whether an absolute name lies below it.
 */
#include "Engine/Base/FilePlace.h"

#include <algorithm>
#include <filesystem>

namespace
{
bool IsSeparator(char character)
{
  return character == '/' || character == '\\';
}

// Takes the last component away; false when there is none.
bool GoUp(std::string& path)
{
  if (path.empty())
    return false;
  const size_t separator = path.rfind('/');
  // "a/b" becomes "a", and "a" becomes "".
  path.resize(separator == std::string::npos ? 0 : separator);
  return true;
}
}

FileName::FileName(std::string_view name)
{
  const bool isNetworkName = name.size() > 1 && IsSeparator(name[0]) && IsSeparator(name[1]);
  // Network names and overlong ones stay empty, which lookups treat as not found.
  if (isNetworkName || name.size() >= kMaxPathSize)
    return;
  hasLeadingSeparator = !name.empty() && IsSeparator(name[0]);

  exact.reserve(name.size());
  for (size_t begin = 0; begin < name.size();)
  {
    const auto end = std::find_if(name.begin() + begin, name.end(), IsSeparator) - name.begin();
    const std::string_view component = name.substr(begin, end - begin);
    begin = end + 1;
    if (component.empty() || component == ".")
      continue;
    if (component == "..")
    {
      // "a/../b" gives "b", but "../b" would leave the starting place, so the whole name becomes
      // empty.
      if (GoUp(exact))
        continue;
      exact.clear();
      return;
    }
    if (!exact.empty())
      exact += '/';
    exact += component;
  }
  lower = exact;
  std::ranges::transform(lower, lower.begin(), VLowerAscii);
}

std::string GetPlacePath(const char* path)
{
  std::string withSlashes = path ? path : "";
  std::ranges::replace(withSlashes, '\\', '/');
  std::error_code error;
  std::string absolute = std::filesystem::absolute(withSlashes, error).lexically_normal();
  if (absolute.size() > 1 && absolute.ends_with('/'))
    absolute.pop_back();
  return absolute;
}

size_t FilePlace::GetOffsetBelow(const FileName& name) const
{
  const size_t length = m_Name.lower.size();
  // For the place "data/game", the name "data/game/a.txt" has its slash at 9 and gives 10, where
  // "a.txt" begins. "data/game2/a.txt" has a "2" there and is refused.
  const bool isBelow = name.hasLeadingSeparator && name.lower.size() > length && name.lower[length] == '/' &&
                       name.lower.starts_with(m_Name.lower);
  return isBelow ? length + 1 : 0;
}
