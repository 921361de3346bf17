#pragma once

#include "Engine/Base/Files.h"

#include <memory>
#include <string>

// A file name as data gives it, brought to one form: components with "/" between, "." and ".." resolved.
struct FileName
{
  explicit FileName(std::string_view name);

  std::string exact;  // empty when the name says nothing, or leaves the place where it begins
  std::string lower;  // of the same length
  bool hasLeadingSeparator = false;
};

// The path of an added folder or pack as one of these names, so that names of the machine can be compared with it.
std::string GetPlacePath(const char* path);

// Somewhere files are looked for: a folder or a pack. Thread-safe.
class FilePlace
{
public:
  explicit FilePlace(std::string path) : m_Path(std::move(path)), m_Name(m_Path) {}
  virtual ~FilePlace() = default;

  const std::string& GetPath() const { return m_Path; }
  // Where the part of a name below this place begins, when it is an absolute name that lies in here; else 0.
  size_t GetOffsetBelow(const FileName& name) const;

  // The name counts from the offset on.
  virtual bool Contains(const FileName& name, size_t offset) = 0;
  virtual VInStreamPtr Open(const FileName& name, size_t offset, const char* shownName) = 0;  // or null
  virtual std::string GetAbsolutePath(const FileName& name, size_t offset) = 0;  // "" when it is no plain file

private:
  std::string m_Path;
  FileName m_Name;
};

std::unique_ptr<FilePlace> OpenFolderPlace(const std::string& path, bool isWritable);  // null when it can't be read
std::unique_ptr<FilePlace> OpenPackPlace(const std::string& path);                     // of a zip archive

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
