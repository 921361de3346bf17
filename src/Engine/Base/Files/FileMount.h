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

// Normalises a file name from game data: "/" as separator, "." and ".." resolved. Returns "" if the name is empty,
// escapes the mount's root, or names a network share.
std::string NormalizeFileName(std::string_view name);

// Case-insensitive hash of a file name.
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

// A folder or pack that is searched for files. Expects normalised names. Thread-safe.
class FileMount
{
public:
  explicit FileMount(std::string path) : m_Path(std::move(path)) {}
  virtual ~FileMount() = default;

  const std::string& GetPath() const { return m_Path; }

  virtual bool Contains(std::string_view name) = 0;
  virtual VInStreamPtr Open(std::string_view name, const char* shownName) = 0;  // null if there is no such file
  virtual std::string GetAbsolutePath(std::string_view name) = 0;  // "" if the file is not a plain file on disk

private:
  std::string m_Path;
};

std::unique_ptr<FileMount> OpenFolderMount(const std::string& path, bool isWritable);  // null if it can't be read
std::unique_ptr<FileMount> OpenPackMount(const std::string& path);  // opens a zip archive; null if it can't be read

// An open file on disk that any number of streams and threads may read concurrently.
class SharedFile
{
public:
  static std::shared_ptr<const SharedFile> Open(const char* path);  // null unless the path is a regular file
  ~SharedFile();
  SharedFile(const SharedFile&) = delete;
  SharedFile& operator=(const SharedFile&) = delete;

  int64_t GetSize() const { return m_Size; }
  size_t ReadAt(int64_t position, void* buffer, size_t size) const;  // returns the number of bytes read

private:
  SharedFile(int descriptor, int64_t size) : m_Descriptor(descriptor), m_Size(size) {}

  int m_Descriptor;
  int64_t m_Size;
};

// Opens a stream over a range of the file. The caller must have checked that the range is inside the file.
VInStreamPtr OpenPartOfFile(std::shared_ptr<const SharedFile> file, int64_t begin, int64_t size, const char* name);
