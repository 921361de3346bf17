#include "Engine/Base/FilePlace.h"
#include "Engine/Base/Sync.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <unordered_map>
#include <vector>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
using Clock = std::chrono::system_clock;

// A folder's time of change moves in steps of some milliseconds. Two changes within one step look like one, so what was
// read that soon after a change is read again.
constexpr std::chrono::milliseconds kTimeStep{50};

// Tells whether the entries of a folder have changed since the last look. Keeps the folder open: asking by its path
// takes twice as long, and this happens at each look-up.
class FolderWatch
{
public:
  FolderWatch() = default;
  ~FolderWatch() { Close(); }
  FolderWatch(const FolderWatch&) = delete;
  FolderWatch& operator=(const FolderWatch&) = delete;

  bool HasChanged(const std::string& path)
  {
    struct stat state;
    if (m_Descriptor >= 0 && (fstat(m_Descriptor, &state) != 0 || state.st_nlink == 0))
      Close();
    if (m_Descriptor < 0)
    {
      m_Descriptor = open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
      m_IsSettled = false;
      if (m_Descriptor < 0 || fstat(m_Descriptor, &state) != 0)
        return true;
    }
    const auto changed = std::chrono::seconds(state.st_mtim.tv_sec) + std::chrono::nanoseconds(state.st_mtim.tv_nsec);
    if (m_IsSettled && changed == m_Changed)
      return false;
    m_Changed = changed;
    m_IsSettled = Clock::now().time_since_epoch() - changed > kTimeStep;
    return true;
  }

private:
  void Close()
  {
    if (m_Descriptor >= 0)
      close(m_Descriptor);
    m_Descriptor = -1;
  }

  int m_Descriptor = -1;
  std::chrono::nanoseconds m_Changed{0};
  bool m_IsSettled = false;
};

// The entries of one folder by their lower-cased names. Folders are read when a name first leads into them, so links
// that go round in circles cost nothing.
class FolderIndex
{
public:
  FolderIndex(std::string path, bool isWritable) : m_Path(std::move(path))
  {
    if (isWritable)
      m_Watch = std::make_unique<FolderWatch>();
  }

  // Stores the path of the file, if one is wanted.
  bool Find(const FileName& name, size_t offset, std::string* path)
  {
    Refresh();
    const size_t end = std::min(name.exact.find('/', offset), name.exact.size());
    const auto found = m_Entries.find(std::string_view(name.lower).substr(offset, end - offset));
    if (found == m_Entries.end())
      return false;

    const std::string_view exactName = std::string_view(name.exact).substr(offset, end - offset);
    for (const bool wantsExact : {true, false})
    {
      for (Entry& entry : found->second)
      {
        if ((entry.name == exactName) == wantsExact && FindIn(entry, name, end, path))
          return true;
      }
    }
    return false;
  }

private:
  struct Entry
  {
    std::string name;
    std::unique_ptr<FolderIndex> folder;  // null for a file
  };
  struct Hash
  {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
  };

  bool FindIn(Entry& entry, const FileName& name, size_t end, std::string* path)
  {
    const bool isLast = end == name.exact.size();
    if (entry.folder)
      return !isLast && entry.folder->Find(name, end + 1, path);
    if (!isLast)
      return false;
    if (path)
      *path = m_Path + '/' + entry.name;
    return true;
  }

  void Refresh()
  {
    if (m_Watch ? m_Watch->HasChanged(m_Path) : !m_IsRead)
      ReadEntries();
    m_IsRead = true;
  }

  void ReadEntries()
  {
    m_Entries.clear();
    std::error_code error;
    std::vector<Entry> entries;
    for (std::filesystem::directory_iterator item(m_Path, error), end; !error && item != end; item.increment(error))
    {
      std::error_code unreadable;
      if (item->is_directory(unreadable))
        entries.push_back({item->path().filename(), std::make_unique<FolderIndex>(item->path(), m_Watch != nullptr)});
      else if (item->is_regular_file(unreadable))
        entries.push_back({item->path().filename(), nullptr});
    }
    std::ranges::sort(entries, {}, &Entry::name);  // the order on the disc differs between machines
    for (Entry& entry : entries)
      m_Entries[VString(entry.name).ToLower().AsChar()].push_back(std::move(entry));
  }

  std::string m_Path;
  std::unique_ptr<FolderWatch> m_Watch;  // of writable folders only
  bool m_IsRead = false;
  std::unordered_map<std::string, std::vector<Entry>, Hash, std::equal_to<>> m_Entries;
};

class FolderPlace : public FilePlace
{
public:
  FolderPlace(const std::string& path, bool isWritable) : FilePlace(path), m_Index(path, isWritable) {}

  bool Contains(const FileName& name, size_t offset) override
  {
    std::lock_guard lock(m_Mutex);
    return m_Index.Find(name, offset, nullptr);
  }

  VInStreamPtr Open(const FileName& name, size_t offset, const char* shownName) override
  {
    const std::string path = GetAbsolutePath(name, offset);
    std::shared_ptr<const SharedFile> file = path.empty() ? nullptr : SharedFile::Open(path.c_str());
    if (!file)
      return nullptr;
    const int64_t size = file->GetSize();
    return OpenPartOfFile(std::move(file), 0, size, shownName);
  }

  std::string GetAbsolutePath(const FileName& name, size_t offset) override
  {
    std::string path;
    std::lock_guard lock(m_Mutex);
    m_Index.Find(name, offset, &path);
    return path;
  }

private:
  std::mutex m_Mutex;
  FolderIndex m_Index;
};
}

std::unique_ptr<FilePlace> OpenFolderPlace(const std::string& path, bool isWritable)
{
  std::error_code error;
  const std::filesystem::directory_iterator canBeRead(path, error);
  if (error)
    return nullptr;
  return std::make_unique<FolderPlace>(path, isWritable);
}
