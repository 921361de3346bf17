#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

// One stream belongs to one thread.
class IVFileInStream
{
public:
  virtual ~IVFileInStream() = default;
  virtual size_t Read(void* buffer, size_t size) = 0;  // bytes read
  virtual int64_t GetPos() const = 0;
  virtual bool SetPos(int64_t position) = 0;  // from the start; false, and unmoved, outside the file
  virtual int64_t GetSize() const = 0;
  virtual const char* GetFileName() const = 0;

  // Reads count groups of values, one letter each: "i" int32, "f" float, "c" byte. Little-endian. Bytes read.
  size_t Read(void* buffer, const char* types, int count);
  bool Skip(int64_t offset) { return SetPos(GetPos() + offset); }
  bool SetPosFromEnd(int64_t offset) { return SetPos(GetSize() + offset); }
  bool IsAtEnd() const { return GetPos() >= GetSize(); }
};

class IVFileOutStream
{
public:
  virtual ~IVFileOutStream() = default;
  virtual size_t Write(const void* data, size_t size) = 0;  // bytes written
  virtual bool Flush() = 0;
  virtual bool Close() = 0;  // false when anything could not be written
  bool WriteText(std::string_view text) { return Write(text.data(), text.size()) == text.size(); }
};

using VInStreamPtr = std::unique_ptr<IVFileInStream>;
using VOutStreamPtr = std::unique_ptr<IVFileOutStream>;

// A read of a whole file in the background.
class VLoadingTask : public VRefTarget
{
public:
  bool IsInProgress() const { return m_InProgress.load(std::memory_order_acquire); }
  // Once it is no longer in progress; empty for a missing file.
  const std::vector<uint8_t>& GetData() const { return m_Data; }

private:
  friend class VisFile_cl;
  friend class VFileReadTask;
  std::atomic<bool> m_InProgress{false};
  std::vector<uint8_t> m_Data;
};

// The data directories and packs. Names take "\" or "/", any letter case and one leading separator, and never leave
// the mount that they are looked for in. The first mount added that has the file wins. Thread-safe.
class VisFile_cl
{
public:
  VisFile_cl();
  ~VisFile_cl();

  // A folder, or a zip archive asked like one. False when it can't be read.
  bool AddDataDirectory(const char* path, bool writable = false);
  bool RemoveDataDirectory(const char* path);
  bool AddPack(const char* path);  // searched after all data directories
  std::vector<VString> GetDataDirectories() const;

  void SetExecutableDirectory(const char* path);
  VString GetExecutableDirectory() const;
  void SetUserDirectory(const char* path);  // where Create puts relative names
  VString GetUserDirectory() const;

  VInStreamPtr Open(const char* name) const;  // or null, silently
  bool Exists(const char* name) const;
  VString GetAbsolutePath(const char* name) const;  // of a plain file; "" when it lies in a pack or nowhere
  std::vector<uint8_t> ReadAll(const char* name, bool* found = nullptr) const;
  VOutStreamPtr Create(const char* name) const;  // absolute names as they are; or null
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
VInStreamPtr VOpenFileByPath(const char* path);     // a plain file of the machine; or null
VOutStreamPtr VCreateFileByPath(const char* path);  // replaces it; or null
// Writes beside the file and renames, so that the old content stays whatever happens. False: the old file is untouched.
bool VReplaceFile(const char* path, std::string_view content);
// Deletes the temporary files that processes left in a folder when they were killed inside VReplaceFile.
void VRemoveAbandonedFiles(const char* folder);

class VFileHelper
{
public:
  static bool ExistsDir(const char* path);
  static bool MkDirRecursive(const char* path);  // true also when it exists
};

inline constexpr int kMaxPathSize = 4096;  // of the buffers below; longer results are cut

class VPathHelper
{
public:
  static char* CombineDirAndFile(char* buffer, const char* folder, const char* file);  // with exactly one separator
  static VString CombineDirAndFile(std::string_view folder, std::string_view file);
  static char* GetFileDir(const char* path, char* buffer);  // without the last separator
  static const char* GetFilename(const char* path);         // the part behind the last separator
  static char* GetFilenameNoExt(char* buffer, const char* path);
  static VString GetFilenameNoExt(const char* path);
  static bool IsAbsolutePath(const char* path);  // "x:", two separators, or one leading "/"
};
