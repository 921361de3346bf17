/*
 * Resolves names against an ordered list of mounts, and builds loading and creating on top of
 * that. Find normalises a name and returns the mount that has it; Open, Exists and GetAbsolutePath
 * are thin layers over it, and ReadAll and the background reads go through Open. A shared lock
 * guards the mounts and the two directory settings, a separate mutex the list of reads. Background
 * tasks refer back to the VisFile_cl that started them, so its destructor waits for them.
 */
#include "Engine/Base/Files/Files.h"

#include "Engine/Base/Files/FileMount.h"
#include "Engine/Base/Tasks.h"

#include <algorithm>
#include <filesystem>
#include <shared_mutex>

namespace
{
// Makes the path absolute and normal, without a separator at its end.
std::string GetMountPath(const char* path)
{
  std::error_code error;
  std::string absolute = std::filesystem::absolute(ToNativePath(path), error).lexically_normal();
  if (absolute.size() > 1 && absolute.ends_with('/'))
    absolute.pop_back();
  return absolute;
}

// Returns the part of an absolute name below the mount's path, or "" if the name lies elsewhere.
std::string_view GetNameBelow(const FileMount& mount, std::string_view name)
{
  const std::string_view path = std::string_view(mount.GetPath()).substr(1);  // names have no leading separator
  // For the mount "/game/data", the name "Game/Data/maps/a" gives "maps/a". The test for '/' keeps
  // out "game/database/x".
  const bool isBelow =
      name.size() > path.size() && name[path.size()] == '/' && NameEqual()(name.substr(0, path.size()), path);
  return isBelow ? name.substr(path.size() + 1) : "";
}

// Returns the path of a file to write, spelt like the folder's existing entries. Otherwise one file could get two names
// that differ only in case.
std::filesystem::path GetPathForWriting(const std::filesystem::path& folder, std::string_view name)
{
  const size_t separator = name.find('/');
  const std::string_view component = name.substr(0, separator);
  std::filesystem::path path = folder / component;
  std::error_code error;
  if (!std::filesystem::exists(path, error))
  {
    // Runs only if the exact spelling doesn't exist. If the folder has "Saves", then "saves/slot1"
    // leads to "Saves/slot1"; a component without any match keeps its own spelling.
    for (std::filesystem::directory_iterator item(folder, error), end; !error && item != end; item.increment(error))
    {
      if (CompareNoCase(item->path().filename().native(), component) == 0)
        path = item->path();
    }
  }
  return separator == std::string_view::npos ? path : GetPathForWriting(path, name.substr(separator + 1));
}
}

class VFileReadTask : public VThreadedTask
{
public:
  VFileReadTask(const VisFile_cl& files, const char* name, const VSmartPtr<VLoadingTask>& target)
      : m_Files(files),
        m_Name(name),
        m_Target(target)
  {}

  void Run() override
  {
    // The task itself holds one reference. If no other is left, the caller has dropped the result
    // and the read is skipped.
    const bool isWanted = m_Target->GetRefCount() > 1;
    if (isWanted)
      m_Target->m_Data = m_Files.ReadAll(m_Name.AsChar());
    // Must follow the filling of m_Data: the release pairs with the acquire in IsInProgress, so a
    // thread that sees false also sees the data.
    m_Target->m_InProgress.store(false, std::memory_order_release);
    // Released now, because the finished task stays in the list until a later PrecacheFile and
    // would keep the data in memory.
    m_Target = nullptr;
  }

private:
  const VisFile_cl& m_Files;
  VString m_Name;
  VSmartPtr<VLoadingTask> m_Target;
};

struct VisFile_cl::Impl
{
  // Shares ownership of the mount, so it stays usable after the lock is released, even if
  // RemoveDataDirectory drops it meanwhile.
  struct Location
  {
    std::shared_ptr<FileMount> mount;  // null when no mount has the file
    std::string name;                  // within the mount
  };
  using Mounts = std::vector<std::shared_ptr<FileMount>>;

  mutable std::shared_mutex lock;
  Mounts mounts;  // the data directories, then the packs
  // Index of the first pack in mounts; must change together with the list, under the exclusive
  // lock.
  std::ptrdiff_t dataDirectoryCount = 0;
  VString executableDirectory;
  VString userDirectory;

  std::mutex readLock;
  std::vector<std::unique_ptr<VFileReadTask>> reads;  // finished tasks are removed when the next one is added

  Location Find(const char* askedName) const
  {
    std::string name = NormalizeFileName(askedName ? askedName : "");
    if (name.empty())
      return {};
    std::shared_lock guard(lock);
    const bool mayBeAbsolute = *askedName == '/' || *askedName == '\\';
    // A leading separator may start a full path or just a relative name. The full path is tried on
    // all mounts first, so it wins over a relative match in an earlier mount.
    for (const std::shared_ptr<FileMount>& mount : mounts)
    {
      const std::string_view below = mayBeAbsolute ? GetNameBelow(*mount, name) : "";
      if (!below.empty() && mount->Contains(below))
        return {mount, std::string(below)};
    }
    for (const std::shared_ptr<FileMount>& mount : mounts)
    {
      if (mount->Contains(name))
        return {mount, std::move(name)};
    }
    return {};
  }
};

VisFile_cl::VisFile_cl() : m_Impl(std::make_unique<Impl>()) {}

VisFile_cl::~VisFile_cl()
{
  for (const std::unique_ptr<VFileReadTask>& read : m_Impl->reads)
    Vision::GetThreadManager()->WaitForTask(read.get());
}

bool VisFile_cl::AddDataDirectory(const char* path, bool writable)
{
  const std::string mountPath = GetMountPath(path);
  const bool isFolder = VFileHelper::ExistsDir(mountPath.c_str());
  // Opened before the lock is taken, so that reading an archive doesn't hold up look-ups.
  std::shared_ptr<FileMount> mount = isFolder ? OpenFolderMount(mountPath, writable) : OpenPackMount(mountPath);
  if (!mount)
    return false;
  std::unique_lock guard(m_Impl->lock);
  // Goes behind the last data directory and before the first pack: with two directories and one
  // pack, the new mount gets index 2 and the pack moves to 3.
  m_Impl->mounts.insert(m_Impl->mounts.begin() + m_Impl->dataDirectoryCount++, std::move(mount));
  return true;
}

bool VisFile_cl::RemoveDataDirectory(const char* path)
{
  const std::string mountPath = GetMountPath(path);
  std::unique_lock guard(m_Impl->lock);
  // If the folder was added twice, only the later mount is removed.
  for (std::ptrdiff_t i = m_Impl->dataDirectoryCount - 1; i >= 0; --i)
  {
    const auto mount = m_Impl->mounts.begin() + i;
    if ((*mount)->GetPath() != mountPath)
      continue;
    m_Impl->mounts.erase(mount);
    --m_Impl->dataDirectoryCount;
    return true;
  }
  return false;
}

bool VisFile_cl::AddPack(const char* path)
{
  std::shared_ptr<FileMount> pack = OpenPackMount(GetMountPath(path));
  if (!pack)
    return false;
  std::unique_lock guard(m_Impl->lock);
  m_Impl->mounts.push_back(std::move(pack));
  return true;
}

std::vector<VString> VisFile_cl::GetDataDirectories() const
{
  std::shared_lock guard(m_Impl->lock);
  std::vector<VString> paths;
  for (std::ptrdiff_t i = 0; i < m_Impl->dataDirectoryCount; ++i)
    paths.emplace_back(m_Impl->mounts[static_cast<size_t>(i)]->GetPath());
  return paths;
}

void VisFile_cl::SetExecutableDirectory(const char* path)
{
  std::unique_lock guard(m_Impl->lock);
  m_Impl->executableDirectory = path;
}

VString VisFile_cl::GetExecutableDirectory() const
{
  std::shared_lock guard(m_Impl->lock);
  return m_Impl->executableDirectory;
}

void VisFile_cl::SetUserDirectory(const char* path)
{
  std::unique_lock guard(m_Impl->lock);
  m_Impl->userDirectory = path;
}

VString VisFile_cl::GetUserDirectory() const
{
  std::shared_lock guard(m_Impl->lock);
  return m_Impl->userDirectory;
}

VInStreamPtr VisFile_cl::Open(const char* name) const
{
  const Impl::Location file = m_Impl->Find(name);
  return file.mount ? file.mount->Open(file.name, name) : nullptr;
}

bool VisFile_cl::Exists(const char* name) const
{
  return m_Impl->Find(name).mount != nullptr;
}

VString VisFile_cl::GetAbsolutePath(const char* name) const
{
  const Impl::Location file = m_Impl->Find(name);
  return file.mount ? file.mount->GetAbsolutePath(file.name) : "";
}

std::vector<uint8_t> VisFile_cl::ReadAll(const char* name, bool* found) const
{
  const VInStreamPtr stream = Open(name);
  if (found)
    *found = stream != nullptr;
  if (!stream)
    return {};
  std::vector<uint8_t> data(static_cast<size_t>(stream->GetSize()));
  // Cuts off the unfilled end if the stream delivers less than its size.
  data.resize(stream->Read(data.data(), data.size()));
  return data;
}

VOutStreamPtr VisFile_cl::Create(const char* name) const
{
  if (VPathHelper::IsAbsolutePath(name))
    return VCreateFileByPath(name);
  // A name whose ".." leads above the user directory becomes empty here, and the result is null.
  const std::string fileName = NormalizeFileName(name ? name : "");
  const VString folder = GetUserDirectory();
  if (fileName.empty() || folder.IsEmpty())
    return nullptr;
  return VCreateFileByPath(GetPathForWriting(folder.AsChar(), fileName).c_str());
}

VSmartPtr<VLoadingTask> VisFile_cl::PrecacheFile(const char* name) const
{
  constexpr int kPriority = 3;
  VSmartPtr<VLoadingTask> task = new VLoadingTask;
  // Set before scheduling; otherwise the caller could take the task for finished, with no data,
  // before a worker starts.
  task->m_InProgress = true;
  auto read = std::make_unique<VFileReadTask>(*this, name, task);

  std::lock_guard guard(m_Impl->readLock);
  std::erase_if(m_Impl->reads, [](const std::unique_ptr<VFileReadTask>& old) { return old->IsFinished(); });
  // The thread manager gets a bare pointer. The list owns the task and lets go of it only once it
  // has finished.
  Vision::GetThreadManager()->ScheduleTask(read.get(), kPriority);
  m_Impl->reads.push_back(std::move(read));
  return task;
}

// Never destroyed: workers may still read when the process leaves main.
VisFile_cl& Vision::File = *new VisFile_cl;
