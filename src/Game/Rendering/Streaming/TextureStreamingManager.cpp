/*
 * Keeps the set of streamed textures and moves the pending ones on, a step at a time, from Update.
 * An update first compares free memory with the thresholds, then collects what the disc reader has
 * finished, and then calls Step on textures in m_Pending while it holds the reader's request lock.
 * A shortage sets m_IsForced on textures, and ApplyRequiredLoD takes that flag into account; the
 * flags are taken back once memory has recovered. g_Manager lets the free functions at the end
 * work with or without a manager.
 */
#include "Game/Rendering/Streaming/TextureStreamingManager.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Tasks.h"
#include "Engine/Base/Timer.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/Rendering/Streaming/StreamingProfiling.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

#include <algorithm>

static TextureStreamingManager* g_Manager = nullptr;

TextureStreamingManager::TextureStreamingManager(float unloadStart, float unloadEnd, bool isPanicEnabled,
                                                 float resetAll)
    : m_PanicUnloadStart(unloadStart),
      m_PanicUnloadEnd(unloadEnd),
      m_PanicResetAll(resetAll),
      m_IsPanicEnabled(isPanicEnabled)
{
  g_Manager = this;
  LoadGlobalHeader();
  Vision::GetTextureManager().AddProvider(m_ZctProvider);
  Vision::GetTextureManager().AddProvider(m_ColorProvider);
}

TextureStreamingManager::~TextureStreamingManager()
{
  // With the providers gone, the engine can't create further textures through them while the loop
  // below empties the set. The loop relies on LeaveManager to erase the texture from m_Textures,
  // so it asks for begin() again in each round.
  Vision::GetTextureManager().RemoveProvider(m_ColorProvider);
  Vision::GetTextureManager().RemoveProvider(m_ZctProvider);
  while (!m_Textures.empty())
    (*m_Textures.begin())->LeaveManager();
  g_Manager = nullptr;
}

TextureStreamingManager* TextureStreamingManager::Get()
{
  return g_Manager;
}

// Streaming

// Removes levels before it loads others, to free memory first.
void TextureStreamingManager::Update()
{
  V_ASSERT_MAIN_THREAD();
  const VProfilingScope profiling(GetStreamingProfiling().textures);
  std::erase(m_Pending, nullptr);
  const bool isMemoryShort = CheckMemory();
  // m_PendingCount counts the entries that aren't null, so it can be lower than the size of
  // m_Pending.
  if (m_PendingCount == 0)
    return;
  {
    const VProfilingScope readerProfiling(GetStreamingProfiling().discReader);
    m_DiscReader.CollectResults();
  }
  const VLock lock(m_DiscReader.GetRequestLock());
  // The result counts visited textures, not completed ones. A texture that needs several steps to
  // drop its levels therefore holds back loading in each of those frames. While memory is short,
  // the second pass is left out even if nothing can be dropped.
  if (ProcessPending(true) == 0 && !isMemoryShort)
    ProcessPending(false);
}

// Returns the number of textures that were processed.
int TextureStreamingManager::ProcessPending(bool dropsOnly)
{
  StreamingBudget budget;
  int visitedCount = 0;
  for (StreamedTexture*& texture : m_Pending)  // the steps never add textures to this list
  {
    if (!texture || (dropsOnly && !texture->HasLevelsToDrop()))
      continue;
    ++visitedCount;
    // The budget lasts for the whole pass, but its requests are set again here, so a texture may
    // make one request at most, and none while the reader is full.
    budget.requests = m_DiscReader.HasRoomForRequest() ? 1 : 0;
    if (!texture->Step(budget))
      continue;
    // The slot becomes null instead of being erased, because erasing would shift the entries under
    // the running loop.
    std::exchange(texture, nullptr)->m_IsIdle = true;
    --m_PendingCount;
  }
  return visitedCount;
}

// Also ends when memory mode leaves Normal, since loading may then be held back and the wait could
// last until the time limit. Textures may still be pending on return.
void TextureStreamingManager::Flush(const std::function<void()>& afterEachRound)
{
  constexpr double kPatience = 10.0;  // seconds
  const double end = VGetClock() + kPatience;
  m_DiscReader.Resume();
  // Frozen textures would never be loaded.
  while (m_PendingCount > 0 && m_MemoryMode == MemoryMode::Normal && !m_IsFrozen)
  {
    if (VGetClock() > end && !VThreadManager::IsLockstep())
      return VisError_cl::Warning(
          "TextureStreamingManager::Flush: %i textures haven't come in %.0f s; the game goes on", m_PendingCount,
          kPatience);
    Update();
    if (afterEachRound)
      afterEachRound();
    VSleep(1);
  }
}

void TextureStreamingManager::UpdateAllLoDs()
{
  for (StreamedTexture* texture : m_Textures)
    texture->ApplyRequiredLoD();
}

// Marks the owner as a user of textures. Its textures have registered it one by one, but the set must also exist if
// there are none.
void TextureStreamingManager::RequestSetTextures(StreamingTextureOwner* owner)
{
  if (owner)
    owner->GetStreamingTextureSet();
}

void TextureStreamingManager::RemoveUser(StreamingTextureOwner* owner)
{
  for (StreamedTexture* texture : m_Textures)
  {
    if (texture->IsUsedBy(owner))
      texture->RemoveUser(owner);
  }
}

bool TextureStreamingManager::IsManaged(const VTextureObject* texture) const
{
  // The set's transparent comparison (std::less<>) allows a lookup by base class pointer, without
  // a cast to StreamedTexture.
  return m_Textures.contains(texture);
}

int64_t TextureStreamingManager::SumLevelTableBytes() const
{
  int64_t bytes = 0;
  for (const StreamedTexture* texture : m_Textures)
  {
    for (int level = 0; level <= texture->GetActiveLevel(); ++level)
      bytes += texture->GetLevelBytes(level);
  }
  return bytes;
}

// Functions for the textures

void TextureStreamingManager::RemoveTexture(StreamedTexture* texture)
{
  m_Textures.erase(texture);
  m_WithInactiveLevels.erase(texture);
  // A texture that is complete no longer has a slot, and its count was already taken off in
  // ProcessPending. Only a slot found here may lower the count again.
  const auto slot = std::ranges::find(m_Pending, texture);
  if (slot == m_Pending.end())
    return;
  *slot = nullptr;
  --m_PendingCount;
}

void TextureStreamingManager::AddPending(StreamedTexture* texture)
{
  V_ASSERT_MAIN_THREAD();
  // Textures of the interface go to the front and are stepped first. The texture must not be in
  // the list yet, because RemoveTexture clears just the first slot that it finds.
  m_Pending.insert(texture->IsOfInterface() ? m_Pending.begin() : m_Pending.end(), texture);
  ++m_PendingCount;
}

void TextureStreamingManager::SetHasInactiveLevels(StreamedTexture* texture, bool hasSome)
{
  if (hasSome)
    m_WithInactiveLevels.insert(texture);
  else
    m_WithInactiveLevels.erase(texture);
}

static VDeviceTexture* GetKeptColor(VSmartPtr<VTextureObject>& texture, const char* name)
{
  // Loaded at first use and then held by the member that the caller passes. After a failure the
  // member stays null, so the next call tries again.
  if (!texture)
    texture = Vision::GetTextureManager().Load2DTexture(name);
  return texture ? texture->GetDeviceTexture() : nullptr;
}

VDeviceTexture* TextureStreamingManager::GetPlaceholder()
{
  return GetKeptColor(m_Placeholder, "0,0,0,0.col");
}

VDeviceTexture* TextureStreamingManager::GetStandIn()
{
  return GetKeptColor(m_StandIn, kMissingTexture);
}

// Files

void TextureStreamingManager::LoadGlobalHeader()
{
  m_GlobalHeaders = ReadGlobalHeader(Vision::File.ReadAll("Textures\\GlobalHeader.ZCH"));
}

bool TextureStreamingManager::FindGlobalHeader(const char* fileName, ZctHeader& header) const
{
  // If there is no entry, header keeps its previous content.
  const auto entry = m_GlobalHeaders.find(GetGlobalHeaderKey(fileName));
  if (entry == m_GlobalHeaders.end())
    return false;
  header = entry->second.GetHeader();
  return true;
}

void TextureStreamingManager::LoadSceneMipList(MipListMode mode)
{
  std::vector<VString> lines;
  // In the mode Full, or without a game, the list is read from no lines.
  if (mode != MipListMode::Full && VaelGame::Get())
    ReadFileLines((VaelGame::Get()->m_SceneName + ".mip").AsChar(), lines);
  m_SceneMipList.Read(lines, mode);
  for (StreamedTexture* texture : m_Textures)
  {
    const int cap = FindMipListEntry(texture->GetName());
    texture->SetWidthCap(cap > 0 ? cap : texture->GetWidth());  // removes the limit of the previous list
  }
}

// Memory

// Returns true while memory is short.
bool TextureStreamingManager::CheckMemory()
{
  if (!m_IsPanicEnabled)
    return false;
  const float free = GetFreeMegabytes();
  if (free < m_PanicUnloadStart)
  {
    m_MemoryMode = MemoryMode::Panic;
    // Passes on the shortfall: with a threshold of 100 and 80 MB free, 20 MB are to be freed.
    PanicUnload(m_PanicUnloadStart - free);
    return true;
  }
  // Below m_PanicResetAll, the next texture is restored only when nothing is pending, so the
  // previous one has finished loading and its memory is included in the new measurement.
  const bool hasRoom = free >= m_PanicResetAll || (m_PendingCount == 0 && free > m_PanicUnloadStart);
  // The gap between the two thresholds prevents flicker between modes. With 100 and 150, a panic
  // that began at 90 MB still lasts at 120 MB, although false is returned and loading goes on.
  if (m_MemoryMode == MemoryMode::Panic && free > m_PanicUnloadEnd)
    m_MemoryMode = MemoryMode::Recovering;
  else if (m_MemoryMode == MemoryMode::Recovering && hasRoom && ResetPanicTextures(free))
    m_MemoryMode = MemoryMode::Normal;
  return false;
}

static StreamingTextureOwner* GetZoneOfAvatar()
{
  const VisBaseEntity_cl* avatar = VaelGame::Get() ? VaelGame::Get()->m_Avatar : nullptr;
  return avatar ? VCast<ZoneResource>(avatar->GetParentZone()) : nullptr;
}

// Reduces textures to free memory: first those of zones in which the player isn't, then all others.
void TextureStreamingManager::PanicUnload(float megabytes)
{
  // Captures megabytes by reference, so the second pass continues with what the first one left
  // over. Textures that are already forced are skipped, which lets repeated calls reach further
  // ones.
  const auto force = [&](auto isMeant) {
    for (StreamedTexture* texture : m_Textures)
    {
      if (megabytes <= 0.0f || texture->m_IsForced || texture->m_FixedClass != kTextureClass_None || !isMeant(*texture))
        continue;
      texture->m_IsForced = true;
      texture->ApplyRequiredLoD();
      megabytes -= static_cast<float>(texture->GetMemorySize()) / StreamingBudget::kMebibyte;
    }
  };
  StreamingTextureOwner* spared = GetZoneOfAvatar();
  // Textures without users are left to the second pass.
  force([spared](const StreamedTexture& texture) { return texture.HasUsers() && !texture.IsUsedBy(spared); });
  force([](const StreamedTexture&) { return true; });
}

// Returns true if no texture is reduced any more.
bool TextureStreamingManager::ResetPanicTextures(float freeMegabytes)
{
  // Below m_PanicResetAll, one texture is restored per call. With two forced textures, the first
  // two calls return false, and the third finds none and returns true.
  for (StreamedTexture* texture : m_Textures)
  {
    if (!std::exchange(texture->m_IsForced, false))
      continue;
    texture->ApplyRequiredLoD();
    if (freeMegabytes < m_PanicResetAll)
      return false;
  }
  return true;
}

// Functions that also work without a manager

void FreezeTextures()
{
  if (g_Manager)
    g_Manager->m_IsFrozen = true;
}

void SettleTextures(const std::function<void()>& afterEachRound)
{
  if (!g_Manager)
    return;
  // The order matters: Flush would return at once during a freeze, and UpdateAllLoDs must come
  // before it so that the new work is already pending.
  g_Manager->m_IsFrozen = false;
  g_Manager->UpdateAllLoDs();
  g_Manager->Flush(afterEachRound);
}

void ApplyMipLevelSetting()
{
  if (g_Manager)
    g_Manager->LoadSceneMipList(GetMipListMode(GetGameGlobals()->GetSettings().GetString("Graphics.MipLevel")));
}
