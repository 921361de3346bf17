#include "Engine/Base/Files/FileMount.h"
#include "Engine/Base/Sync.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <vector>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
using Clock = std::chrono::system_clock;

// A folder's modification time has a resolution of some milliseconds, so two changes in quick succession can look like
// one. Entries that were read less than this time after a change are therefore read again.
constexpr std::chrono::milliseconds kTimeStep{50};

// Tells whether a folder's entries have changed since the last check. It keeps the folder open, because a check by path
// takes twice as long and each look-up makes one.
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

// The entries of one folder by name. A subfolder is read when a name first leads into it, so links that form a circle
// do no harm.
class FolderIndex
{
public:
  FolderIndex(std::string path, bool isWritable) : m_Path(std::move(path))
  {
    if (isWritable)
      m_Watch = std::make_unique<FolderWatch>();
  }

  // Returns whether the file exists and stores its path, unless path is null.
  bool Find(std::string_view name, std::string* path)
  {
    Refresh();
    const size_t end = std::min(name.find('/'), name.size());
    const std::string_view component = name.substr(0, end);
    const std::string_view rest = name.substr(std::min(end + 1, name.size()));
    const auto [first, last] = m_Entries.equal_range(component);
    for (const bool wantsExact : {true, false})
    {
      for (auto entry = first; entry != last; ++entry)
      {
        if ((entry->first == component) == wantsExact && FindIn(*entry, rest, path))
          return true;
      }
    }
    return false;
  }

private:
  using Entries = NameMap<std::unique_ptr<FolderIndex>>;  // null for files

  bool FindIn(Entries::value_type& entry, std::string_view rest, std::string* path)
  {
    if (entry.second)
      return !rest.empty() && entry.second->Find(rest, path);
    if (rest.empty() && path)
      *path = m_Path + '/' + entry.first;
    return rest.empty();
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
    std::vector<std::filesystem::directory_entry> items;
    for (std::filesystem::directory_iterator item(m_Path, error), end; !error && item != end; item.increment(error))
      items.push_back(*item);
    std::ranges::sort(items);  // because the order on disk differs between machines
    for (const std::filesystem::directory_entry& item : items)
    {
      std::error_code unreadable;
      if (item.is_directory(unreadable))
        m_Entries.emplace(item.path().filename(), std::make_unique<FolderIndex>(item.path(), m_Watch != nullptr));
      else if (item.is_regular_file(unreadable))
        m_Entries.emplace(item.path().filename(), nullptr);
    }
  }

  std::string m_Path;
  std::unique_ptr<FolderWatch> m_Watch;  // null if the folder is not writable
  bool m_IsRead = false;
  Entries m_Entries;
};

class FolderMount : public FileMount
{
public:
  FolderMount(const std::string& path, bool isWritable) : FileMount(path), m_Index(path, isWritable) {}

  bool Contains(std::string_view name) override
  {
    std::lock_guard lock(m_Mutex);
    return m_Index.Find(name, nullptr);
  }

  VInStreamPtr Open(std::string_view name, const char* shownName) override
  {
    const std::string path = GetAbsolutePath(name);
    std::shared_ptr<const SharedFile> file = path.empty() ? nullptr : SharedFile::Open(path.c_str());
    if (!file)
      return nullptr;
    const int64_t size = file->GetSize();
    return OpenPartOfFile(std::move(file), 0, size, shownName);
  }

  std::string GetAbsolutePath(std::string_view name) override
  {
    std::string path;
    std::lock_guard lock(m_Mutex);
    m_Index.Find(name, &path);
    return path;
  }

private:
  std::mutex m_Mutex;
  FolderIndex m_Index;
};
}

std::unique_ptr<FileMount> OpenFolderMount(const std::string& path, bool isWritable)
{
  std::error_code error;
  const std::filesystem::directory_iterator canBeRead(path, error);
  if (error)
    return nullptr;
  return std::make_unique<FolderMount>(path, isWritable);
}
