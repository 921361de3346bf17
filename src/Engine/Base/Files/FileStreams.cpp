/*
 * Implements the streams over memory and disk files, and the durable replacing of files. Input
 * streams share a base that keeps the position between 0 and the size; the disk variant reads a
 * range of a SharedFile through its own buffer, so several streams can use one descriptor. Output
 * goes through the C library, and a failure is remembered until Close reports it. VReplaceFile
 * bypasses these streams: it writes and syncs a sibling file, renames it over the target and syncs
 * the folder.
 */
#include "Engine/Base/Assert.h"
#include "Engine/Base/Files/FileMount.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <mutex>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// The typed Read copies raw bytes without swapping them, so the machine must share the byte order
// of the files.
static_assert(std::endian::native == std::endian::little, "files are read as they lie in memory");

namespace
{

// Base of the streams of known size. Its position never leaves the stream.
class SizedInStream : public IVFileInStream
{
public:
  SizedInStream(int64_t size, const char* name) : m_Size(size), m_Name(name) {}

  int64_t GetPos() const override { return m_Position; }
  int64_t GetSize() const override { return m_Size; }
  const char* GetFileName() const override { return m_Name.AsChar(); }
  bool SetPos(int64_t position) override
  {
    if (position < 0 || position > m_Size)
      return false;
    m_Position = position;
    return true;
  }

protected:
  // m_Position is at most m_Size, so the difference can't turn negative and become huge in the
  // cast. With 10 bytes left, a request for 16 gives 10.
  size_t GetReadable(size_t size) const { return std::min(size, static_cast<size_t>(m_Size - m_Position)); }

  int64_t m_Position = 0;

private:
  int64_t m_Size;
  VString m_Name;
};

class MemoryInStream : public SizedInStream
{
public:
  MemoryInStream(std::vector<uint8_t> data, const char* name)
      : SizedInStream(static_cast<int64_t>(data.size()), name),
        m_Data(std::move(data))
  {}

  size_t Read(void* buffer, size_t size) override
  {
    const size_t readable = GetReadable(size);
    std::copy_n(m_Data.data() + m_Position, readable, static_cast<uint8_t*>(buffer));
    m_Position += static_cast<int64_t>(readable);
    return readable;
  }

private:
  std::vector<uint8_t> m_Data;
};

class PartInStream : public SizedInStream
{
public:
  PartInStream(std::shared_ptr<const SharedFile> file, int64_t begin, int64_t size, const char* name)
      : SizedInStream(size, name),
        m_File(std::move(file)),
        m_Begin(begin)
  {}

  size_t Read(void* buffer, size_t size) override
  {
    const size_t readable = GetReadable(size);
    size_t done = 0;
    // One step may deliver only what the buffer still holds. A step of 0 means that the file ended
    // early or can't be read; the returned count is then short.
    while (done < readable)
    {
      const size_t step = ReadStep(static_cast<uint8_t*>(buffer) + done, readable - done);
      if (step == 0)
        break;
      done += step;
      m_Position += static_cast<int64_t>(step);
    }
    return done;
  }

private:
  // Large reads bypass the buffer.
  size_t ReadStep(uint8_t* target, size_t size)
  {
    // The buffer holds m_BufferSize bytes from m_BufferPosition, which counts from the start of
    // the part. SetPos leaves it alone, so a jump inside it costs no disk read, and a jump before
    // it makes this negative. With bytes 0 to 4095 buffered, a read of 200 at 4000 takes 96 here,
    // and the next step refills the buffer for the other 104.
    const int64_t inBuffer = m_Position - m_BufferPosition;
    if (inBuffer >= 0 && inBuffer < m_BufferSize)
    {
      const size_t step = std::min(size, static_cast<size_t>(m_BufferSize - inBuffer));
      std::copy_n(m_Buffer.data() + inBuffer, step, target);
      return step;
    }
    if (size >= m_Buffer.size())
      return m_File->ReadAt(m_Begin + m_Position, target, size);
    m_BufferPosition = m_Position;
    m_BufferSize = static_cast<int64_t>(m_File->ReadAt(m_Begin + m_Position, m_Buffer.data(), m_Buffer.size()));
    return m_BufferSize > 0 ? ReadStep(target, size) : 0;
  }

  std::shared_ptr<const SharedFile> m_File;
  int64_t m_Begin;
  int64_t m_BufferPosition = 0;
  int64_t m_BufferSize = 0;
  std::array<uint8_t, 4096> m_Buffer;
};

class PlainOutStream : public IVFileOutStream
{
public:
  explicit PlainOutStream(FILE* file) : m_File(file) {}
  ~PlainOutStream() override { Close(); }

  size_t Write(const void* data, size_t size) override
  {
    const size_t written = m_File ? std::fwrite(data, 1, size, m_File) : 0;
    m_HasFailed |= written != size;
    return written;
  }
  bool Flush() override
  {
    m_HasFailed |= !m_File || std::fflush(m_File) != 0;
    return !m_HasFailed;
  }
  bool Close() override
  {
    // fclose writes what is still buffered, so a full disk may show up only here. The pointer is
    // cleared because it is invalid afterwards, even on failure, and the destructor calls Close
    // again.
    if (m_File)
      m_HasFailed |= std::fclose(m_File) != 0;
    m_File = nullptr;
    return !m_HasFailed;
  }

private:
  FILE* m_File;
  bool m_HasFailed = false;
};

bool WriteWhole(const char* path, std::string_view content)
{
  const int descriptor = open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (descriptor < 0)
    return false;
  while (!content.empty())
  {
    const ssize_t written = write(descriptor, content.data(), content.size());
    if (written < 0 && errno == EINTR)
      continue;
    if (written <= 0)
      break;
    content.remove_prefix(static_cast<size_t>(written));
  }
  // The content must reach the disk before the caller renames the file, or a power cut could leave
  // the final name on an incomplete file. Below, close stands first so that it runs even after a
  // failure.
  const bool isOnDisc = content.empty() && fsync(descriptor) == 0;
  return close(descriptor) == 0 && isOnDisc;
}

// Writes a folder's entries to disk, so that a rename survives a power cut.
void SyncFolder(const std::filesystem::path& folder)
{
  const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0)
    return;
  fsync(descriptor);
  close(descriptor);
}
}

std::shared_ptr<const SharedFile> SharedFile::Open(const char* path)
{
  // Without O_NONBLOCK a pipe among the data would hold the thread for ever.
  const int descriptor = open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  if (descriptor < 0)
    return nullptr;
  struct stat state;
  if (fstat(descriptor, &state) == 0 && S_ISREG(state.st_mode))
    return std::shared_ptr<const SharedFile>(new SharedFile(descriptor, state.st_size));
  close(descriptor);
  return nullptr;
}

SharedFile::~SharedFile()
{
  close(m_Descriptor);
}

size_t SharedFile::ReadAt(int64_t position, void* buffer, size_t size) const
{
  size_t done = 0;
  while (done < size)
  {
    // pread takes the position as an argument and leaves the descriptor's own offset alone, so
    // concurrent readers don't disturb each other.
    const ssize_t step =
        pread(m_Descriptor, static_cast<uint8_t*>(buffer) + done, size - done, position + static_cast<int64_t>(done));
    if (step < 0 && errno == EINTR)
      continue;
    if (step <= 0)
      break;
    done += static_cast<size_t>(step);
  }
  return done;
}

size_t IVFileInStream::Read(void* buffer, const char* types, int count)
{
  size_t groupSize = 0;
  // For "ffc" and a count of 2, a group has 9 bytes and 18 are requested. Every letter except "c"
  // counts as 4.
  for (const char* type = types; *type; ++type)
    groupSize += *type == 'c' ? 1 : 4;
  return count > 0 ? Read(buffer, groupSize * static_cast<size_t>(count)) : 0;
}

VInStreamPtr OpenPartOfFile(std::shared_ptr<const SharedFile> file, int64_t begin, int64_t size, const char* name)
{
  // Compares with a difference because begin + size could overflow.
  V_ASSERT(begin >= 0 && size >= 0 && begin <= file->GetSize() - size);
  return std::make_unique<PartInStream>(std::move(file), begin, size, name);
}

VInStreamPtr VOpenMemoryStream(std::vector<uint8_t> data, const char* name)
{
  return std::make_unique<MemoryInStream>(std::move(data), name);
}

VInStreamPtr VOpenFileByPath(const char* path)
{
  std::shared_ptr<const SharedFile> file = SharedFile::Open(ToNativePath(path).c_str());
  if (!file)
    return nullptr;
  const int64_t size = file->GetSize();
  return OpenPartOfFile(std::move(file), 0, size, path);
}

VOutStreamPtr VCreateFileByPath(const char* path)
{
  FILE* file = std::fopen(ToNativePath(path).c_str(), "wbe");
  return file ? std::make_unique<PlainOutStream>(file) : nullptr;
}

bool VReplaceFile(const char* path, std::string_view content)
{
  // The temporary name differs only by process, so two threads replacing the same file would write
  // into the same temporary file.
  static std::mutex oneAtATime;
  std::lock_guard lock(oneAtATime);

  // A symbolic link is kept: the file that it points to is replaced.
  std::error_code error;
  const std::filesystem::path target = std::filesystem::weakly_canonical(ToNativePath(path), error);
  if (error)
    return false;
  // Lies beside the target because rename can't cross file systems. For "save.dat" in process 1234
  // it is "save.dat.1234.tmp".
  std::filesystem::path beside = target;
  beside += "." + std::to_string(getpid()) + ".tmp";

  const bool isReplaced = WriteWhole(beside.c_str(), content) && std::rename(beside.c_str(), target.c_str()) == 0;
  if (isReplaced)
    SyncFolder(target.parent_path());
  else
    std::remove(beside.c_str());
  return isReplaced;
}

void VRemoveAbandonedFiles(const char* folder)
{
  std::error_code error;
  std::filesystem::directory_iterator file(folder, error);
  for (; !error && file != std::filesystem::directory_iterator(); file.increment(error))
  {
    if (file->path().extension() != ".tmp")
      continue;
    // For "save.dat.1234.tmp" the stem is "save.dat.1234", which gives ".1234".
    const std::string number = file->path().stem().extension();  // includes the dot
    const pid_t writer = number.empty() ? 0 : std::atoi(number.c_str() + 1);
    // Signal 0 only tests whether the process exists, and ESRCH means that it doesn't. After any
    // other error, such as missing permission, the file stays. Numbers below 1 are excluded
    // because kill takes them as process groups.
    if (writer > 0 && kill(writer, 0) != 0 && errno == ESRCH)
      std::remove(file->path().c_str());
  }
}
