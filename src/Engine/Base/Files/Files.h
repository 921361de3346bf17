#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

// An input stream. Not thread-safe.
class IVFileInStream
{
public:
  virtual ~IVFileInStream() = default;
  virtual size_t Read(void* buffer, size_t size) = 0;  // returns the number of bytes read
  virtual int64_t GetPos() const = 0;
  // Absolute position; returns false and does not move if it is outside the file.
  virtual bool SetPos(int64_t position) = 0;
  virtual int64_t GetSize() const = 0;
  virtual const char* GetFileName() const = 0;

  // Reads count groups of little-endian values. The types are one letter each: "i" int32, "f" float, "c" byte. Returns
  // the number of bytes read.
  size_t Read(void* buffer, const char* types, int count);
  bool Skip(int64_t offset) { return SetPos(GetPos() + offset); }
  bool IsAtEnd() const { return GetPos() >= GetSize(); }
};

class IVFileOutStream
{
public:
  virtual ~IVFileOutStream() = default;
  virtual size_t Write(const void* data, size_t size) = 0;  // returns the number of bytes written
  virtual bool Flush() = 0;
  virtual bool Close() = 0;  // returns false if any write failed
  bool WriteText(std::string_view text) { return Write(text.data(), text.size()) == text.size(); }
};

using VInStreamPtr = std::unique_ptr<IVFileInStream>;
using VOutStreamPtr = std::unique_ptr<IVFileOutStream>;

// Reads a whole file in the background.
class VLoadingTask : public VRefTarget
{
public:
  bool IsInProgress() const { return m_InProgress.load(std::memory_order_acquire); }
  // Valid once the task has finished; empty if the file is missing.
  const std::vector<uint8_t>& GetData() const { return m_Data; }

private:
  friend class VisFile_cl;
  friend class VFileReadTask;
  std::atomic<bool> m_InProgress{false};
  std::vector<uint8_t> m_Data;
};

// The virtual file system of data directories and packs. Names are case-insensitive, may use "\" or "/" and one leading
// separator, and cannot escape a mount. The earliest mount that has the file wins. Thread-safe.
class VisFile_cl
{
public:
  VisFile_cl();
  ~VisFile_cl();

  // Mounts a folder or a zip archive. Returns false if it can't be read.
  bool AddDataDirectory(const char* path, bool writable = false);
  bool RemoveDataDirectory(const char* path);
  bool AddPack(const char* path);  // searched after all data directories
  std::vector<VString> GetDataDirectories() const;

  void SetExecutableDirectory(const char* path);
  VString GetExecutableDirectory() const;
  void SetUserDirectory(const char* path);  // the folder in which Create puts relative names
  VString GetUserDirectory() const;

  VInStreamPtr Open(const char* name) const;  // returns null without a warning if there is no such file
  bool Exists(const char* name) const;
  VString GetAbsolutePath(const char* name) const;  // "" if the file is missing or inside a pack
  std::vector<uint8_t> ReadAll(const char* name, bool* found = nullptr) const;
  VOutStreamPtr Create(const char* name) const;  // absolute names are used unchanged; null on failure
  VSmartPtr<VLoadingTask> PrecacheFile(const char* name) const;

private:
  struct Impl;
  std::unique_ptr<Impl> m_Impl;
};

namespace Vision
{
extern VisFile_cl& File;
}

VInStreamPtr VOpenMemoryStream(std::vector<uint8_t> data, const char* name);
VInStreamPtr VOpenFileByPath(const char* path);     // opens a file on disk, bypassing the mounts; null on failure
VOutStreamPtr VCreateFileByPath(const char* path);  // overwrites an existing file; null on failure
// Replaces a file atomically by writing a temporary file and renaming it. On failure the old file is untouched.
bool VReplaceFile(const char* path, std::string_view content);
// Deletes the temporary files that processes left in a folder when they were killed inside VReplaceFile.
void VRemoveAbandonedFiles(const char* folder);

class VFileHelper
{
public:
  static bool ExistsDir(const char* path);
  static bool MkDirRecursive(const char* path);  // also returns true if it already exists
};

inline constexpr int kMaxPathSize = 4096;  // size of the buffers below; longer results are truncated

class VPathHelper
{
public:
  static char* CombineDirAndFile(char* buffer, const char* folder, const char* file);  // with exactly one separator
  static VString CombineDirAndFile(std::string_view folder, std::string_view file);
  static char* GetFileDir(const char* path, char* buffer);  // without the last separator
  static const char* GetFilename(const char* path);         // the part after the last separator
  static char* GetFilenameNoExt(char* buffer, const char* path);
  static VString GetFilenameNoExt(const char* path);
  static bool IsAbsolutePath(const char* path);  // "x:", two separators, or one leading "/"
};
