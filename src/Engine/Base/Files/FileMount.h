#pragma once

#include "Engine/Base/Files/Files.h"

#include <algorithm>
#include <memory>
#include <string>
#include <unordered_map>

inline bool IsSeparator(char character)
{
  return character == '/' || character == '\\';
}

// Turns backslashes into slashes, except inside the names of folders that exist. Null gives "".
std::string ToNativePath(const char* path);

// Brings a file name as data gives it to one form: components with "/" between, "." and ".." resolved. "" when it says
// nothing, leaves the mount where it begins, or belongs to some other machine.
std::string NormalizeFileName(std::string_view name);

// Finds by name regardless of letter case. Names that differ in nothing else stand side by side.
struct NameHash
{
  using is_transparent = void;
  size_t operator()(std::string_view name) const
  {
    size_t hash = 0;
    for (const char character : name)
      hash = hash * 31 + static_cast<unsigned char>(VLowerAscii(character));
    return hash;
  }
};
struct NameEqual
{
  using is_transparent = void;
  bool operator()(std::string_view left, std::string_view right) const
  {
    return std::ranges::equal(left, right, {}, VLowerAscii, VLowerAscii);
  }
};
template <typename Value>
using NameMap = std::unordered_multimap<std::string, Value, NameHash, NameEqual>;

// Somewhere files are looked for: a folder or a pack. Takes names in their one form. Thread-safe.
class FileMount
{
public:
  explicit FileMount(std::string path) : m_Path(std::move(path)) {}
  virtual ~FileMount() = default;

  const std::string& GetPath() const { return m_Path; }

  virtual bool Contains(std::string_view name) = 0;
  virtual VInStreamPtr Open(std::string_view name, const char* shownName) = 0;  // or null
  virtual std::string GetAbsolutePath(std::string_view name) = 0;               // "" when it is no plain file

private:
  std::string m_Path;
};

std::unique_ptr<FileMount> OpenFolderMount(const std::string& path, bool isWritable);  // null when it can't be read
std::unique_ptr<FileMount> OpenPackMount(const std::string& path);                     // of a zip archive

// A plain file of the machine, read by any number of streams and threads at the same time.
class SharedFile
{
public:
  static std::shared_ptr<const SharedFile> Open(const char* path);  // null when it is no regular file
  ~SharedFile();
  SharedFile(const SharedFile&) = delete;
  SharedFile& operator=(const SharedFile&) = delete;

  int64_t GetSize() const { return m_Size; }
  size_t ReadAt(int64_t position, void* buffer, size_t size) const;  // bytes read

private:
  SharedFile(int descriptor, int64_t size) : m_Descriptor(descriptor), m_Size(size) {}

  int m_Descriptor;
  int64_t m_Size;
};

// A stream over a part of the file, which the caller has checked to lie inside.
VInStreamPtr OpenPartOfFile(std::shared_ptr<const SharedFile> file, int64_t begin, int64_t size, const char* name);
