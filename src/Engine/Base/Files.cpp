/*
 * Finds files by name in a list of folders and packs and opens, reads or creates them. Lookups
 * share a lock that changes to the list take alone, and return a counted reference to the place,
 * so the file is opened after the lock is released. New files go to the user directory unless the
 * name is absolute. Precaching runs the same read on a worker thread and hands the bytes over
 * through a loading task.
 */
#include "Engine/Base/Files.h"

#include "Engine/Base/FilePlace.h"
#include "Engine/Base/Tasks.h"

#include <algorithm>
#include <filesystem>
#include <shared_mutex>

namespace
{
// The path as the folder's existing entries spell it, so that one file doesn't get two names that differ in case.
std::filesystem::path GetPathForWriting(const std::filesystem::path& folder, std::string_view name)
{
  const size_t separator = name.find('/');
  const std::string_view component = name.substr(0, separator);
  std::filesystem::path path = folder / component;
  std::error_code error;
  // An exact match wins. Otherwise an entry that differs only in case takes its place: with a
  // folder "Saves" on disk, "saves/a.txt" goes to "Saves/a.txt". A component without a match keeps
  // its spelling, and the search of a folder that doesn't exist yet just finds nothing.
  if (!std::filesystem::exists(path, error))
  {
    for (std::filesystem::directory_iterator item(folder, error), end; !error && item != end; item.increment(error))
    {
      if (VCompareI(item->path().filename().native(), component) == 0)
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
    // m_Target is one reference itself. If it is the only one, whoever asked for the file has let
    // go of the task, and reading would be wasted.
    const bool isWanted = m_Target->GetRefCount() > 1;
    if (isWanted)
      m_Target->m_Data = m_Files.ReadAll(m_Name.AsChar());
    // The data must be complete before this store. Its release order lets a thread that sees false
    // with an acquiring load also see the data.
    m_Target->m_InProgress.store(false, std::memory_order_release);
    // The finished read stays in the list until the next precache; without this it would keep the
    // file's bytes in memory as long.
    m_Target = nullptr;
  }

private:
  // Only a reference, so the file system must outlive the read; its destructor waits for that.
  const VisFile_cl& m_Files;
  VString m_Name;
  VSmartPtr<VLoadingTask> m_Target;
};

struct VisFile_cl::Impl
{
  struct Location
  {
    // Keeps the place alive for the caller when RemoveDataDirectory takes it off the list
    // meanwhile.
    std::shared_ptr<FilePlace> place;  // null when no place has the file
    size_t offset = 0;                 // where the name begins within the place
  };
  using Places = std::vector<std::shared_ptr<FilePlace>>;

  mutable std::shared_mutex lock;
  Places dataDirectories;
  Places packs;
  VString executableDirectory;
  VString userDirectory;

  // Guards only the list of reads, apart from the lock above, which the workers need for their
  // lookups.
  std::mutex readLock;
  std::vector<std::unique_ptr<VFileReadTask>> reads;  // those that have finished go when the next one comes

  // Absolute names are looked for in the folder that they name, then like all others.
  Location Find(const FileName& name) const
  {
    if (name.exact.empty())
      return {};
    std::shared_lock guard(lock);
    for (const bool isAbsolute : {true, false})
    {
      // Data directories come before packs, each in the order in which they were added, and the
      // first place that has the file wins.
      for (const Places* places : {&dataDirectories, &packs})
      {
        for (const std::shared_ptr<FilePlace>& place : *places)
        {
          const size_t offset = isAbsolute ? place->GetOffsetBelow(name) : 0;
          // The first pass takes only places that the absolute name lies below. In the second the
          // offset is 0 everywhere, so "/maps/a.txt" is looked for as "maps/a.txt" in each place.
          if ((offset > 0) == isAbsolute && place->Contains(name, offset))
            return {place, offset};
        }
      }
    }
    return {};
  }

  bool Add(Places& places, std::shared_ptr<FilePlace> place)
  {
    // The place could not be opened; the list stays as it was and the caller gets false.
    if (!place)
      return false;
    std::unique_lock guard(lock);
    places.push_back(std::move(place));
    return true;
  }
};

VisFile_cl::VisFile_cl() : m_Impl(std::make_unique<Impl>()) {}

VisFile_cl::~VisFile_cl()
{
  // The thread manager was given plain pointers to these reads, and they use this object, so none
  // may be destroyed before it has finished.
  for (const std::unique_ptr<VFileReadTask>& read : m_Impl->reads)
    Vision::GetThreadManager()->WaitForTask(read.get());
}

bool VisFile_cl::AddDataDirectory(const char* path, bool writable)
{
  const std::string placePath = GetPlacePath(path);
  // Whatever is no existing folder is tried as a pack, which then ranks among the data
  // directories.
  const bool isFolder = VFileHelper::ExistsDir(placePath.c_str());
  return m_Impl->Add(m_Impl->dataDirectories,
                     isFolder ? OpenFolderPlace(placePath, writable) : OpenPackPlace(placePath));
}

bool VisFile_cl::RemoveDataDirectory(const char* path)
{
  const std::string placePath = GetPlacePath(path);
  std::unique_lock guard(m_Impl->lock);
  Impl::Places& places = m_Impl->dataDirectories;
  // The one added last: a folder that was added for a moment may have been there before.
  const auto last =
      std::find_if(places.rbegin(), places.rend(), [&](const auto& place) { return place->GetPath() == placePath; });
  if (last == places.rend())
    return false;
  // The base of a reverse iterator lies one behind its element. With A, B, A and a search for A,
  // it is the end, and the step back gives the second A.
  places.erase(std::prev(last.base()));
  return true;
}

bool VisFile_cl::AddPack(const char* path)
{
  return m_Impl->Add(m_Impl->packs, OpenPackPlace(GetPlacePath(path)));
}

std::vector<VString> VisFile_cl::GetDataDirectories() const
{
  std::shared_lock guard(m_Impl->lock);
  std::vector<VString> paths;
  for (const std::shared_ptr<FilePlace>& place : m_Impl->dataDirectories)
    paths.emplace_back(place->GetPath());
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
  const FileName fileName(name ? name : "");
  const Impl::Location location = m_Impl->Find(fileName);
  return location.place ? location.place->Open(fileName, location.offset, name) : nullptr;
}

bool VisFile_cl::Exists(const char* name) const
{
  return m_Impl->Find(FileName(name ? name : "")).place != nullptr;
}

VString VisFile_cl::GetAbsolutePath(const char* name) const
{
  const FileName fileName(name ? name : "");
  const Impl::Location location = m_Impl->Find(fileName);
  return location.place ? location.place->GetAbsolutePath(fileName, location.offset) : "";
}

std::vector<uint8_t> VisFile_cl::ReadAll(const char* name, bool* found) const
{
  const VInStreamPtr stream = Open(name);
  if (found)
    *found = stream != nullptr;
  if (!stream)
    return {};
  std::vector<uint8_t> data(static_cast<size_t>(stream->GetSize()));
  // Cuts the buffer to the bytes that were really read, should the stream deliver fewer than its
  // size.
  data.resize(stream->Read(data.data(), data.size()));
  return data;
}

VOutStreamPtr VisFile_cl::Create(const char* name) const
{
  if (VPathHelper::IsAbsolutePath(name))
    return VCreateFileByPath(name);
  const FileName fileName(name ? name : "");
  const VString folder = GetUserDirectory();
  // Refuses names that lead out of the user directory, such as "../a.txt", which FileName has made
  // empty.
  if (fileName.exact.empty() || folder.IsEmpty())
    return nullptr;
  return VCreateFileByPath(GetPathForWriting(folder.AsChar(), fileName.exact).c_str());
}

VSmartPtr<VLoadingTask> VisFile_cl::PrecacheFile(const char* name) const
{
  constexpr int kPriority = 3;
  VSmartPtr<VLoadingTask> task = new VLoadingTask;
  // Must be set before the read is scheduled: a worker could finish at once, and its false would
  // then be overwritten for good.
  task->m_InProgress = true;
  auto read = std::make_unique<VFileReadTask>(*this, name, task);

  std::lock_guard guard(m_Impl->readLock);
  // Only finished reads may go, as a worker still uses the others.
  std::erase_if(m_Impl->reads, [](const std::unique_ptr<VFileReadTask>& old) { return old->IsFinished(); });
  Vision::GetThreadManager()->ScheduleTask(read.get(), kPriority);
  // This moves the pointer and not the read itself, so the address given to the thread manager
  // stays valid.
  m_Impl->reads.push_back(std::move(read));
  return task;
}

// Never destroyed: workers may still read when the process leaves main.
VisFile_cl& Vision::File = *new VisFile_cl;
