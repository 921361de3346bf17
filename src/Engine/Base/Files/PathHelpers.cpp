/*
 * Joins and splits paths as plain text, and checks or creates folders on the disc. The text
 * functions accept both kinds of slash and treat a null path as empty. Those that fill a caller's
 * buffer go through StoreCut, so the buffer must have kMaxPathSize bytes.
 */
#include "Engine/Base/Files/FileMount.h"
#include "Engine/Base/Files/Files.h"

#include <algorithm>
#include <filesystem>

namespace
{
constexpr std::string_view kSeparators = "/\\";

std::string_view GetView(const char* text)
{
  return text ? text : "";
}

// Copies the text into a buffer of kMaxPathSize, truncated and always terminated. The text may lie in that buffer.
char* StoreCut(char* buffer, std::string_view text)
{
  const size_t length = std::min<size_t>(text.size(), kMaxPathSize - 1);
  std::char_traits<char>::move(buffer, text.data(), length);
  buffer[length] = '\0';
  return buffer;
}

// Expects a name without folders, as a dot in a folder would count, too. "a.tar.gz" becomes
// "a.tar"; without a dot the name stays whole.
std::string_view WithoutExtension(std::string_view fileName)
{
  return fileName.substr(0, fileName.rfind('.'));
}
}

bool VFileHelper::ExistsDir(const char* path)
{
  std::error_code error;
  return std::filesystem::is_directory(ToNativePath(path), error);
}

bool VFileHelper::MkDirRecursive(const char* path)
{
  std::error_code error;
  std::filesystem::create_directories(ToNativePath(path), error);
  // Asks again because create_directories also returns false for a folder that already exists,
  // which is a success here.
  return ExistsDir(path);
}

VString VPathHelper::CombineDirAndFile(std::string_view folder, std::string_view file)
{
  if (folder.empty())
    return file;
  // A folder of separators only shrinks to nothing, and the "/" added below makes it the root
  // again. "data//" and "/a.txt" give "data/a.txt".
  const bool isRoot = folder.find_first_not_of(kSeparators) == std::string_view::npos;
  folder = folder.substr(0, isRoot ? 0 : folder.find_last_not_of(kSeparators) + 1);
  file.remove_prefix(std::min(file.find_first_not_of(kSeparators), file.size()));
  return VString(folder) + "/" + file;
}

char* VPathHelper::CombineDirAndFile(char* buffer, const char* folder, const char* file)
{
  return StoreCut(buffer, CombineDirAndFile(GetView(folder), GetView(file)));
}

char* VPathHelper::GetFileDir(const char* path, char* buffer)
{
  const std::string_view whole = GetView(path);
  const size_t separator = whole.find_last_of(kSeparators);
  return StoreCut(buffer, whole.substr(0, separator == std::string_view::npos ? 0 : separator));
}

const char* VPathHelper::GetFilename(const char* path)
{
  // Without a separator, npos + 1 wraps to 0 and the whole path is returned. The result points
  // into the path and lives only as long.
  return path ? path + (GetView(path).find_last_of(kSeparators) + 1) : "";
}

char* VPathHelper::GetFilenameNoExt(char* buffer, const char* path)
{
  return StoreCut(buffer, WithoutExtension(GetFilename(path)));
}

VString VPathHelper::GetFilenameNoExt(const char* path)
{
  return WithoutExtension(GetFilename(path));
}

bool VPathHelper::IsAbsolutePath(const char* path)
{
  const std::string_view whole = GetView(path);
  // Only the second character is checked, so "C:" alone counts as absolute.
  const bool hasDrive = whole.size() > 1 && whole[1] == ':';
  const bool isNetworkName = whole.size() > 1 && IsSeparator(whole[0]) && IsSeparator(whole[1]);
  return hasDrive || isNetworkName || whole.starts_with('/');
}
