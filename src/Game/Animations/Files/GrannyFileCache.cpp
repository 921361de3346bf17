/*
 * Serves animation files, state-machine bytes, character infos and the ragdoll collection from one
 * set of tables, g_Cache. An animation file is read either at once or by a job that PreCache
 * starts and UpdatePendingJobs collects; both ways end in AddLoadedFile, which stores it with a
 * mask of requesters. ClearRequesters frees it when the mask becomes 0. Bytes and ragdolls count
 * references instead, and a character info holds one reference to its bytes, so infos are released
 * before bytes are dropped. Two threads can read the same file, because reading happens outside
 * the lock; AddLoadedFile then keeps the first copy.
 */
#include "Game/Animations/Files/GrannyFileCache.h"

#include "Engine/Animation/StateMachine/Instance.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Physics/Ragdoll.h"
#include "Game/Animations/Files/AsyncPreCacheJob.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/VaelGame.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>

namespace
{
constexpr const char* kCatalogueFile = "GrannyFiles.csv";
constexpr const char* kRagdollCollectionFile = "ragdoll/collection.xml";
// Index 29 is the last with a bit of its own, because bits 30 and 31 are kHeldWithoutRequester and
// kPermanent.
constexpr int kRequesterCount = 30;

struct CachedBytes
{
  std::vector<uint8_t> bytes;
  int references = 0;
  bool isPermanent = false;
};

struct CachedCharacterInfo
{
  // Owned by the entry; ReleaseCharacterInfo frees it.
  GrannyFile* file;
  VString path;  // path of the file whose bytes the entry references
  bool isPermanent;
};

struct CachedRagdolls
{
  grp_collection* collection;
  int references;
};

struct CacheTables
{
  VCriticalSection lock;  // guards the animation files and the permanent mode; never held while a file is read
  // Pointers to entries are handed out, which works because a map doesn't move its nodes when
  // names are added. Entries are reset rather than erased until FreeAll.
  std::map<std::string, GrannyFileCache::Entry, std::less<>> animationFiles;
  bool isPermanentMode = false;

  std::map<VString, CachedBytes> rawFiles;
  std::map<GStateCharacterInfo*, CachedCharacterInfo> characterInfos;
  std::optional<CachedRagdolls> ragdolls;
  std::vector<XaitJobPtr<AsyncPreCacheJob>> pendingJobs;  // oldest first
} g_Cache;

uint32_t GetRequesterBit(int requester)
{
  // Zone 3 gets 1 << 3 = 8. An index out of range, such as -1, gets bit 30, which ReleaseRequester
  // doesn't clear.
  return requester >= 0 && requester < kRequesterCount ? 1u << requester : GrannyFileCache::kHeldWithoutRequester;
}

// The caller must hold the lock.
GrannyFileCache::Entry* FindCacheEntry(std::string_view name)
{
  const auto found = g_Cache.animationFiles.find(name);
  return found != g_Cache.animationFiles.end() ? &found->second : nullptr;
}

// Returns false and marks nothing if the file is not loaded.
bool MarkIfLoaded(std::string_view name, uint32_t requesters)
{
  // Testing and marking under one lock leaves no gap in which ClearRequesters could free the file.
  // A mask of 0 makes this a mere query.
  const std::lock_guard guard(g_Cache.lock);
  GrannyFileCache::Entry* entry = FindCacheEntry(name);
  if (!entry || !entry->isLoaded)
    return false;
  entry->requesters |= requesters;
  return true;
}

// Characters that still play a freed file keep its animations alive by their own references.
void ClearRequesters(uint32_t requesters)
{
  const std::lock_guard guard(g_Cache.lock);
  for (auto& [name, entry] : g_Cache.animationFiles)
  {
    // With zones 0 and 3 in the mask (9), releasing zone 3 leaves 1 and the file stays; releasing
    // zone 0 as well leaves 0.
    entry.requesters &= ~requesters;
    if (entry.requesters != 0)
      continue;
    // The reset keeps the name listed and clears isLoaded, so the file can be loaded again later,
    // even if its last read failed.
    GrannyFreeFile(entry.file);
    entry = {};
  }
}

AsyncPreCacheJob* FindPendingJob(std::string_view name)
{
  const auto found =
      std::ranges::find(g_Cache.pendingJobs, name, [](const auto& job) { return job->m_FileName.View(); });
  return found != g_Cache.pendingJobs.end() ? found->get() : nullptr;
}

void ReleaseCharacterInfos(bool includingPermanent)
{
  // Iterates over a copy, because ReleaseCharacterInfo removes the entry from the original map.
  for (const auto& [info, entry] : std::map(g_Cache.characterInfos))
    if (includingPermanent || !entry.isPermanent)
      GrannyFileCache::ReleaseCharacterInfo(info);
}

void FreeRagdollCollection()
{
  if (g_Cache.ragdolls)
    grp_releaseCollection(g_Cache.ragdolls->collection);
  g_Cache.ragdolls.reset();
}
}

// Life

void GrannyFileCache::LoadCatalogue()
{
  const std::vector<uint8_t> bytes = Vision::File.ReadAll(kCatalogueFile);
  std::string text(bytes.begin(), bytes.end());
  // Without this, a "\r\n" line ending would leave "\r" at the end of each name, and lookups would
  // miss it.
  std::ranges::replace(text, '\r', '\n');

  const std::lock_guard guard(g_Cache.lock);
  for (const VString& name : SplitString(text, '\n', true))
    g_Cache.animationFiles.try_emplace(name.AsChar());
}

void GrannyFileCache::SetPermanentMode(bool permanent)
{
  // Affects only files stored from now on. The lock is needed because AddLoadedFile may read the
  // mode on a worker thread.
  const std::lock_guard guard(g_Cache.lock);
  g_Cache.isPermanentMode = permanent;
}

void GrannyFileCache::UpdatePendingJobs()
{
  std::erase_if(g_Cache.pendingJobs, [](const XaitJobPtr<AsyncPreCacheJob>& job) {
    if (!job->IsDone())
      return false;
    // Passes ownership on, so the job no longer deletes the file. The mask holds the bits of all
    // requesters that joined while the job was pending.
    AddLoadedFile(VPathHelper::GetFilename(job->m_FileName.AsChar()), job->m_File.release(), job->m_Requesters);
    return true;
  });
}

// Keeps bytes and ragdolls that are still referenced, because their users point into them.
void GrannyFileCache::FreeUnused()
{
  g_Cache.pendingJobs.clear();
  // Must precede the erasure below: releasing an info lowers the count of its bytes, which can
  // then go in the same call.
  ReleaseCharacterInfos(false);
  std::erase_if(g_Cache.rawFiles,
                [](const auto& file) { return !file.second.isPermanent && file.second.references <= 0; });
  ClearRequesters(~kPermanent);
  if (g_Cache.ragdolls && g_Cache.ragdolls->references <= 0)
    FreeRagdollCollection();
}

void GrannyFileCache::FreeAll()
{
  g_Cache.pendingJobs.clear();
  ReleaseCharacterInfos(true);
  g_Cache.rawFiles.clear();
  FreeRagdollCollection();
  // Has to run before the map is cleared, because entries hold plain pointers and destroying them
  // would not free the files.
  ClearRequesters(~0u);
  const std::lock_guard guard(g_Cache.lock);
  g_Cache.animationFiles.clear();
}

// Animation files

const GrannyFileCache::Entry* GrannyFileCache::GetEntry(std::string_view name)
{
  // Bit 30 is set only if the file is loaded here; a file that is already loaded keeps the mask it
  // has.
  if (IsListed(name) && !IsLoaded(name))
    AddLoadedFile(name, GrannyReadEntireFile(GetAnimationFilePath(name).AsChar()), kHeldWithoutRequester);
  const std::lock_guard guard(g_Cache.lock);
  return FindCacheEntry(name);
}

GrannyFileInfo* GrannyFileCache::GetFileInfo(std::string_view name)
{
  const Entry* entry = GetEntry(name);
  const std::lock_guard guard(g_Cache.lock);
  return entry ? entry->info : nullptr;
}

GrannyFileInfo* GrannyFileCache::GetFileInfoFromPath(GStateCharacterInfo*, const char* path, void*)
{
  const std::string_view text = path;
  const size_t separator = text.rfind('\\');
  if (separator == text.npos)
    return nullptr;
  // "Granny\walk.gr2" gives "walk". Only the last dot counts, and a name without one is used
  // whole.
  const std::string_view fileName = text.substr(separator + 1), name = fileName.substr(0, fileName.rfind('.'));
  // Prevents a zone that is unloaded at the same time from freeing the file while a worker loads it.
  MarkIfLoaded(name, kHeldWithoutRequester);
  return GetFileInfo(name);
}

bool GrannyFileCache::IsListed(std::string_view name)
{
  const std::lock_guard guard(g_Cache.lock);
  return FindCacheEntry(name) != nullptr;
}

bool GrannyFileCache::IsLoaded(std::string_view name)
{
  return MarkIfLoaded(name, 0);
}

// Requesters

bool GrannyFileCache::PreCache(int requester, const VString& name)
{
  const uint32_t bit = GetRequesterBit(requester);
  if (MarkIfLoaded(name, bit))
    return false;
  // Joins a running job instead of reading the file twice: requests by zones 2 and 5 give the mask
  // 4 | 32 = 36.
  if (AsyncPreCacheJob* job = FindPendingJob(name))
    job->m_Requesters |= bit;
  else
    g_Cache.pendingJobs.push_back(StartJob(std::make_unique<AsyncPreCacheJob>(name, bit)));
  return true;
}

bool GrannyFileCache::IsPreCachePending(std::string_view name)
{
  return FindPendingJob(name) != nullptr;
}

void GrannyFileCache::PreCacheFromPath(const char* path, int requester)
{
  const VString name = VPathHelper::GetFilenameNoExt(path);
  // Doesn't wait for a pending job of the same name. When that job is collected, AddLoadedFile
  // merges its mask and frees its copy.
  if (!MarkIfLoaded(name, GetRequesterBit(requester)))
    AddLoadedFile(name, GrannyReadEntireFile(GetAnimationFilePath(name).AsChar()), GetRequesterBit(requester));
}

void GrannyFileCache::AddLoadedFile(const VString& name, GrannyFile* file, uint32_t requesters)
{
  const std::lock_guard guard(g_Cache.lock);
  // Adds a name that the catalogue lacks, which then counts as listed.
  Entry& entry = g_Cache.animationFiles[name.AsChar()];
  // Tests the file and not isLoaded, so a successful read can replace a failed one. An existing
  // file wins, because others may already hold pointers into it.
  if (entry.file)
  {
    entry.requesters |= requesters;
    GrannyFreeFile(file);
  }
  else
    entry = {file, GrannyGetFileInfo(file), true, requesters | (g_Cache.isPermanentMode ? kPermanent : 0)};
}

void GrannyFileCache::AddRequester(std::string_view name, int requester)
{
  const std::lock_guard guard(g_Cache.lock);
  Entry* entry = FindCacheEntry(name);
  // Unlike in PreCache, a negative requester is ignored here and doesn't hold the file.
  if (requester >= 0 && entry && entry->file)
    entry->requesters |= GetRequesterBit(requester);
}

void GrannyFileCache::ReleaseRequester(int requester)
{
  // The range check matters: GetRequesterBit would turn another index into bit 30, and clearing
  // that would free files held for the whole scene.
  if (requester >= 0 && requester < kRequesterCount)
    ClearRequesters(GetRequesterBit(requester));
}

// State-machine files

// For a missing file, stores an empty entry, so that the file is searched only once.
const std::vector<uint8_t>* GrannyFileCache::GetRawFileData(const VString& path)
{
  const auto [found, isNew] = g_Cache.rawFiles.try_emplace(path);
  CachedBytes& file = found->second;
  if (isNew)
  {
    bool exists = false;
    file = {Vision::File.ReadAll(path.AsChar(), &exists), 0, g_Cache.isPermanentMode};
    if (!exists)
      return nullptr;
  }
  ++file.references;
  return &file.bytes;
}

void GrannyFileCache::ReleaseRawFileData(const VString& path)
{
  // Only counts down. The bytes stay for the next user until FreeUnused or FreeAll removes them.
  if (const auto found = g_Cache.rawFiles.find(path); found != g_Cache.rawFiles.end())
    --found->second.references;
}

GStateCharacterInfo* GrannyFileCache::LoadCharacterInfo(GStateCharacterInfo* info, const VString& path,
                                                        GrannyFile* file)
{
  // If both are given, the caller must already have counted a reference to the bytes, which the
  // new entry takes over. Otherwise GetRawFileData counts it here.
  if (!info || !file)
  {
    GrannyFreeFile(file);
    const std::vector<uint8_t>* bytes = GetRawFileData(path);
    if (!bytes)
      return nullptr;
    file = GrannyReadEntireFileFromMemory(bytes->size(), bytes->data(), path.AsChar());
    info = file ? GStateGetCharacterInfo(file) : nullptr;
  }
  if (info)
    g_Cache.characterInfos[info] = {file, path, g_Cache.isPermanentMode};
  else
  {
    GrannyFreeFile(file);
    ReleaseRawFileData(path);
  }
  return info;
}

void GrannyFileCache::ReleaseCharacterInfo(GStateCharacterInfo* info)
{
  // Takes the entry out first, so releasing the same info again does nothing.
  if (const auto entry = g_Cache.characterInfos.extract(info))
  {
    GrannyFreeFile(entry.mapped().file);
    ReleaseRawFileData(entry.mapped().path);
  }
}

// Ragdolls

grp_collection* GrannyFileCache::GetRagdollCollection()
{
  // A failed load also fills the optional, so loading isn't repeated until the collection has been
  // freed.
  if (!g_Cache.ragdolls)
    g_Cache.ragdolls = {grp_loadCollection(kRagdollCollectionFile), 0};
  ++g_Cache.ragdolls->references;
  return g_Cache.ragdolls->collection;
}

void GrannyFileCache::ReleaseRagdollCollection(grp_collection* collection)
{
  // A pointer from an earlier collection doesn't match and leaves the count alone.
  if (g_Cache.ragdolls && g_Cache.ragdolls->collection == collection)
    --g_Cache.ragdolls->references;
}

float GrannyFileCache::GetGrannyMemoryMB()
{
  size_t bytes = 0;
  for (auto* block = GrannyAllocationsBegin(); block != GrannyAllocationsEnd(); block = GrannyNextAllocation(block))
    bytes += GrannyGetAllocationInformation(block).actualSize;
  return static_cast<float>(bytes) / (1 << 20);
}
