/*
 * Moves the mip levels of a texture between disc and graphics card, within budgets. Level 0 is the
 * finest, and a level equal to the level count means that nothing is there. The target level is
 * what is wanted, the base level is where the device texture begins, the loaded level is the
 * finest one with data, and the active level is the finest one in use. SetLoD changes the target
 * and queues the texture. Step then drops, reads and activates levels until these numbers agree,
 * and returns true when nothing is left to do.
 */
#include "Game/Rendering/Streaming/StreamedTexture.h"

#include "Engine/Base/Error.h"
#include "Game/Rendering/Streaming/StreamingProfiling.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"
#include "Game/World/VaelGame.h"

#include <algorithm>

namespace
{
constexpr int kResourceFlags = 0x300;
constexpr int kLevelsAlwaysKept = 3;
constexpr int kSmallDrop = 4;  // mip levels
constexpr int kMediumDrop = 2;

StreamedTexture::Kind GetKindOfName(const VString& fileName)
{
  using Kind = StreamedTexture::Kind;
  // The first match wins, so "\gui\icon_diff.zct" is Diffuse and not Gui. "_partnorm." needs its
  // own entry, because it doesn't contain "_norm.".
  constexpr std::pair<const char*, Kind> kMarks[] = {{"_diff.", Kind::Diffuse},       {"_norm.", Kind::NormalMap},
                                                     {"_partnorm.", Kind::NormalMap}, {"_spec.", Kind::Specular},
                                                     {"\\part\\", Kind::Particle},    {"\\ligh\\", Kind::Light},
                                                     {"\\gui\\", Kind::Gui}};
  std::string name(fileName.View());
  std::ranges::replace(name, '/', '\\');
  for (const auto& [mark, kind] : kMarks)
  {
    if (name.find(mark) != std::string::npos)
      return kind;
  }
  return Kind::Other;
}

// Returns how many of the finest levels may be left out. For 1024x512 with 11 levels the limit is
// 4, but the shorter side is 256 after one level, 128 after two and 64 after three, so the result
// is 2. With three levels or fewer, it is 0.
int GetMaxDrop(const VTextureLayout& layout)
{
  constexpr int kSmallestSide = 128;
  const int limit = std::min(layout.levels - kLevelsAlwaysKept, kSmallDrop);
  int drop = 0;
  while (drop < limit && std::min(layout.width, layout.height) >> (drop + 1) >= kSmallestSide)
    ++drop;
  return drop;
}

// Removes a leading separator. Two separators are kept, because they stand for another computer.
VString RemoveLeadingSeparator(const VString& name)
{
  const bool hasSeparator = name.BeginsWith("\\") || name.BeginsWith("/");
  return hasSeparator && !name.Mid(1).BeginsWith("\\") ? name.Mid(1) : name;
}

int CountBytes(const std::vector<DecodedMip>& mips)
{
  size_t bytes = 0;
  for (const DecodedMip& mip : mips)
    bytes += mip.data.size();
  return static_cast<int>(bytes);
}

void Spend(int& budget, int amount)
{
  // Stops at 0 when an amount exceeds the rest, because the steps compare budgets with 0 to see
  // whether they are used up.
  budget = std::max(budget - amount, 0);
}
}

// Life

StreamedTexture::StreamedTexture(TextureStreamingManager& manager, const char* fileName, const VTextureLayout& layout)
    : VTextureObject(fileName, layout),
      m_Manager(&manager),
      m_Kind(GetKindOfName(fileName)),
      m_MaxDrop(GetMaxDrop(layout))
{
  SetResourceFlags(GetResourceFlags() | kResourceFlags);
  EnsureLoaded();
  manager.AddTexture(this);
  const bool isAtlas = GetFilename().Contains("GuiAtlas");
  if (!isAtlas)
    SetDeviceTexture(manager.GetPlaceholder());
  const bool isPreloaded = VaelGame::Get() && VaelGame::Get()->m_IsPreloading;
  // A fixed class takes the place of the users' wishes in GetRequiredLoD, so these textures don't
  // shrink when their users are far away.
  if (isAtlas || isPreloaded || m_Kind == Kind::Light)
    m_FixedClass = kTextureClass_High;

  const int count = layout.levels;
  m_BaseLevel = m_LoadedLevel = m_ActiveLevel = m_RequestFirstLevel = count;
  // Entry i holds the bytes of level i and all coarser ones. The additional last entry stays 0,
  // for a texture that keeps no levels.
  m_LevelBytes.resize(static_cast<size_t>(count) + 1);
  for (int level = 0; level < count; ++level)
    m_LevelBytes[static_cast<size_t>(level)] =
        count == 1 ? GetMipBytes(0)
                   : MipChainBytes(layout.width >> level, layout.height >> level, count - level, layout.format);

  SetWidthCap(manager.FindMipListEntry(fileName));
  m_TargetLevel = m_MinDrop;
  ApplyFirstLoD();
  // SetLoD queues only if the target changes or has to be applied again. The target may already be
  // right here although nothing is loaded, so the texture is queued in any case.
  Queue();
}

// Creates a texture with no levels of its own, which shows the atlas or the placeholder. SetLoD
// ignores it because its level count is 0.
StreamedTexture::StreamedTexture(TextureStreamingManager& manager, const char* fileName, int width, int height,
                                 VDeviceTexture* atlas)
    : VTextureObject(fileName, {.width = width, .height = height, .levels = 0}),
      m_Manager(&manager)
{
  SetResourceFlags(GetResourceFlags() | kResourceFlags);
  EnsureLoaded();
  manager.AddTexture(this);
  SetDeviceTexture(atlas ? atlas : manager.GetPlaceholder());
}

StreamedTexture::~StreamedTexture()
{
  LeaveManager();
}

void StreamedTexture::LeaveManager()
{
  // A second call does nothing, so the destructor may run after the texture has already left. The
  // read is cancelled and the bytes are given back while the manager can still be reached.
  if (!m_Manager)
    return;
  CancelLoad();
  m_Manager->AddDeviceBytes(-m_DeviceBytes);
  m_Manager->RemoveTexture(this);
  m_Manager = nullptr;
}

VString StreamedTexture::GetDescription() const
{
  return FormatString("LoD Texture - loaded: %d, active: %d (%dx%d)", m_LoadedLevel, m_ActiveLevel, GetWidth(),
                      GetHeight());
}

// Selection of the mip level

int StreamedTexture::GetLevelForClass(int textureClass) const
{
  const int drop = textureClass == kTextureClass_Small    ? kSmallDrop
                   : textureClass == kTextureClass_Medium ? kMediumDrop
                                                          : 0;
  // With m_MaxDrop at 1, Small and Medium both give level 1.
  return std::min(drop, m_MaxDrop);
}

void StreamedTexture::SetLoD(int textureClass)
{
  if (!m_Manager || m_Manager->m_IsFrozen || GetLevelCount() == 0)
    return;
  if (std::exchange(m_LastClass, textureClass) != textureClass)
    m_FinestSoundLevel = 0;  // tries a read that has failed again
  if (textureClass == kTextureClass_Unloaded)
  {
    ReleaseLevels();
    // Makes the next class queue the texture even if its target is the same as before the release.
    m_NeedsReapply = true;
    return;
  }
  // The coarsest of the three wins. If the class asks for level 0, the width cap for 1, and
  // reading has failed down to level 1, the target is 2.
  const int target = std::max({GetLevelForClass(textureClass), m_MinDrop, m_FinestSoundLevel});
  if (target != m_TargetLevel || m_NeedsReapply)
    Queue();
  m_TargetLevel = target;
  m_NeedsReapply = false;
}

int StreamedTexture::GetRequiredLoD()
{
  // The order sets the priority: a forced texture is small even if its class is fixed, and users
  // count only if neither applies. Among users, the largest class wins.
  if (m_IsForced)
    return kTextureClass_Small;
  if (m_FixedClass != kTextureClass_None)
    return m_FixedClass;
  if (m_Users.empty())
    return kTextureClass_High;
  // Removes sets whose owner is gone, because the loop below reads the owner without a test.
  std::erase_if(m_Users, [](const StreamingTextureSet* user) { return !user->m_Owner; });
  int required = kTextureClass_Unloaded;
  for (const StreamingTextureSet* user : m_Users)
    required = std::max(required, user->m_Owner->m_WantedTextureClass);
  return required;
}

void StreamedTexture::AddUser(StreamingTextureOwner* owner)
{
  if (!owner)
    return;
  m_Users.emplace(owner->GetStreamingTextureSet());
  ApplyRequiredLoD();
}

void StreamedTexture::RemoveUser(StreamingTextureOwner* owner)
{
  if (!owner)
    return;
  m_Users.erase(owner->GetStreamingTextureSet());
  ApplyRequiredLoD();
}

bool StreamedTexture::IsUsedBy(StreamingTextureOwner* owner) const
{
  return owner && m_Users.contains(owner->GetStreamingTextureSet());
}

void StreamedTexture::SetWidthCap(int width)
{
  if (width < 1)
    return;
  int drop = 0;
  // A width of 2048 with a cap of 512 gives a drop of 2. If m_MaxDrop is 1, the drop ends there
  // and the texture stays 1024 wide, above the cap.
  while (drop < m_MaxDrop && GetWidth() >> drop > width)
    ++drop;
  if (std::exchange(m_MinDrop, drop) != drop)
    ApplyFirstLoD();
}

// Sets the first texture class, which adds the texture to the queue. If there is no owner, any class is sufficient,
// because the manager determines the right one before it loads anything.
void StreamedTexture::ApplyFirstLoD()
{
  if (StreamingTextureOwner* owner = LoadingOwnerScope::GetOwner())
    AddUser(owner);
  else
    SetLoD(kTextureClass_Small);
}

void StreamedTexture::Queue()
{
  // The flag ensures that a texture that is already waiting isn't added to the queue again.
  if (std::exchange(m_IsIdle, false))
    m_Manager->AddPending(this);
}

// Steps

bool StreamedTexture::Step(StreamingBudget& budget)
{
  // Users may have changed since the texture was queued, so the target is determined again. If the
  // texture is still unloaded after that, there is nothing to do.
  ApplyRequiredLoD();
  if (m_NeedsReapply)
    return true;
  const bool hasDropped = Drop(budget);
  const bool hasLoaded = Load(budget);
  // Load comes before Activate, so levels that arrive in this step can be activated at once.
  // Activation waits while a drop is postponed.
  return hasDropped && Activate(budget) && hasLoaded;
}

bool StreamedTexture::Drop(StreamingBudget& budget)
{
  if (!HasLevelsToDrop())
    return true;
  const int firstKept = std::max(m_ActiveLevel, m_TargetLevel);
  const int keptLevels = GetLevelCount() - firstKept;
  const int keptBytes = GetLevelBytes(firstKept);  // the kept levels must be copied
  // Free drops may have any size. Once they are used up, the levels to copy must fit into the
  // remaining drop bytes.
  const bool isTooLarge = budget.freeDrops == 0 && budget.dropBytes < keptBytes;
  if (m_Manager->m_IsFrozen || isTooLarge || budget.levelOperations == 0 || budget.bytes == 0)
    return false;
  DropTo(m_TargetLevel);
  Spend(budget.freeDrops, 1);
  Spend(budget.levelOperations, keptLevels);
  Spend(budget.freeLevels, keptLevels);
  Spend(budget.bytes, keptBytes);
  Spend(budget.dropBytes, keptBytes);
  return true;
}

bool StreamedTexture::Load(StreamingBudget& budget)
{
  if (m_TargetLevel >= m_LoadedLevel)
  {
    // The levels in hand are sufficient, so a read that is still running has become pointless.
    CancelLoad();
    return true;
  }
  if (IsLoading() && !HandleLoad(budget))
    return false;
  // Compared again, because HandleLoad may have changed either level: an upload lowers the loaded
  // level, and a failed read can raise the target. If the target has become finer since the
  // request, another read follows.
  if (m_LoadedLevel == m_TargetLevel)
    return true;
  if (budget.requests == 0 || budget.requestBytes == 0)
    return false;
  RequestLoad();
  Spend(budget.requests, 1);
  for (int level = m_TargetLevel; level < m_LoadedLevel; ++level)
    Spend(budget.requestBytes, static_cast<int>(GetDeviceLayout(0).GetLevelBytes(level)));
  return false;
}

bool StreamedTexture::Activate(StreamingBudget& budget)
{
  if (m_ActiveLevel == m_TargetLevel)
    return true;
  // A level can be used only if it is both wanted and loaded. With nothing loaded, the loaded
  // level is the level count, which is beyond m_MaxDrop, so activation waits.
  const int finest = std::max(m_TargetLevel, m_LoadedLevel);
  if (finest > m_MaxDrop)
    return false;
  int level = m_ActiveLevel;
  // Goes from coarse to fine, one level at a time, as far as the budget lasts. From active level 4
  // to target 1 with two level operations left, it stops at 2, and false keeps the texture waiting
  // for the rest.
  while (level > finest && budget.levelOperations > 0)
  {
    const int bytes = GetMipBytes(level - 1);
    if (budget.freeLevels == 0 && bytes > budget.bytes)
      break;
    --level;
    Spend(budget.levelOperations, 1);
    Spend(budget.freeLevels, 1);
    Spend(budget.bytes, bytes);
  }
  if (level != m_ActiveLevel)
    SetActiveLevel(level);
  return m_ActiveLevel == m_TargetLevel;
}

// Reading

void StreamedTexture::RequestLoad()
{
  if (m_Manager->m_IsFrozen || m_TargetLevel >= m_LoadedLevel || IsLoading())
    return;
  const VProfilingScope profiling(GetStreamingProfiling().requestLoad);
  // The first request has the highest priority. After that, requests are more urgent the coarser the last requested
  // level was.
  const int priority = m_RequestFirstLevel >= GetLevelForClass(kTextureClass_Small)    ? 5
                       : m_RequestFirstLevel >= GetLevelForClass(kTextureClass_Medium) ? 6
                                                                                       : 7;
  // Must follow the calculation of the priority, which depends on the previous request. Only the
  // levels between the target and the loaded level are read: 1, 2 and 3 for target 1 and loaded
  // level 4.
  m_RequestFirstLevel = m_TargetLevel;
  m_RequestLevelCount = m_LoadedLevel - m_TargetLevel;
  m_Ticket = m_Manager->GetDiscReader().RequestLoad({.fileName = RemoveLeadingSeparator(GetFilename()),
                                                     .firstLevel = m_RequestFirstLevel,
                                                     .levelCount = m_RequestLevelCount,
                                                     .mipCount = GetLevelCount(),
                                                     .priority = priority,
                                                     .format = GetFormat(),
                                                     .wantsPixels = GetDeviceLayout(0).format != GetFormat()});
}

// Returns true when the read has ended, even if it has failed.
bool StreamedTexture::HandleLoad(StreamingBudget& budget)
{
  const VProfilingScope profiling(GetStreamingProfiling().handleLoad);
  // Levels that have arrived but didn't fit into the upload budget are kept, so the reader isn't
  // polled for them again.
  if (!m_ArrivedLevels && !PollLoad())
    return false;
  if (!m_ArrivedLevels)
    return true;
  const int bytes = CountBytes(*m_ArrivedLevels);
  // Levels larger than kUploadBytes need only that much budget. Otherwise they would never fit and
  // would wait forever.
  if (std::min(bytes, StreamingBudget::kUploadBytes) > budget.uploadBytes)
    return false;
  Spend(budget.uploadBytes, bytes);
  const VProfilingScope finishProfiling(GetStreamingProfiling().handleLoadFinish);
  // Takes the levels out first, because a failure in ChangeMip leads to CancelLoad, which discards
  // m_ArrivedLevels.
  const std::vector<DecodedMip> mips = *std::exchange(m_ArrivedLevels, std::nullopt);
  if (ChangeMip())
    Upload(mips);
  return true;
}

bool StreamedTexture::PollLoad()
{
  LoadResult result;
  const LoadState state = m_Manager->GetDiscReader().Poll(m_Ticket, result);
  if (state == LoadState::Loading)
    return false;
  m_Ticket = 0;
  // An unknown ticket isn't a damaged file, so no level is given up.
  if (state == LoadState::Unknown)
    return false;
  if (state == LoadState::Failed)
    GiveUp(m_RequestFirstLevel, result.error);
  else if (!AreRequestedLevels(*result.mips))
    GiveUp(m_RequestFirstLevel, DescribeDamagedTexture(GetName()));
  else
    m_ArrivedLevels = std::move(result.mips);
  return true;
}

// True if these are the requested levels. The texture's file may not match its entry in the index.
bool StreamedTexture::AreRequestedLevels(const std::vector<DecodedMip>& mips) const
{
  // The level in a mip is relative to the request: level 1 of a request from level 2 must have the
  // size of level 3. The number of bytes must match too, because Upload passes only a pointer to
  // WriteLevel.
  return std::ssize(mips) == m_RequestLevelCount && std::ranges::all_of(mips, [this](const DecodedMip& mip) {
           const VTextureLayout expected = GetDeviceLayout(m_RequestFirstLevel + mip.level);
           return mip.width == expected.width && mip.height == expected.height &&
                  mip.data.size() == expected.GetLevelBytes(0);
         });
}

// Uploads the levels that are still needed. The target may have changed since the request.
void StreamedTexture::Upload(const std::vector<DecodedMip>& mips)
{
  for (const DecodedMip& mip : mips)
  {
    // If the request began at level 1 and the device texture begins at 2, the first mip gets -1
    // and is skipped, and the second is written to device level 0.
    const int deviceLevel = m_RequestFirstLevel + mip.level - m_BaseLevel;
    if (deviceLevel >= 0)
      GetDeviceTexture()->WriteLevel(deviceLevel, mip.data.data());
  }
  m_LoadedLevel = std::max(m_RequestFirstLevel, m_BaseLevel);
  m_Manager->SetHasInactiveLevels(this, m_LoadedLevel < m_ActiveLevel);
}

void StreamedTexture::CancelLoad()
{
  m_Manager->GetDiscReader().Cancel(m_Ticket);
  m_ArrivedLevels.reset();
}

// Uses only the levels below this one, until the texture class changes. If there are none, the texture becomes green.
void StreamedTexture::GiveUp(int level, const VString& reason)
{
  if (!std::exchange(m_HasWarned, true))
    VisError_cl::Warning("%s", reason.AsChar());
  m_FinestSoundLevel = level < m_MaxDrop ? level + 1 : m_LoadedLevel;
  m_TargetLevel = std::max(m_TargetLevel, m_FinestSoundLevel);
  if (m_FinestSoundLevel == GetLevelCount())
    ReleaseLevels();
}

// The device texture

// Returns the layout of the device texture. If the graphics card doesn't support compressed blocks, workers decompress
// them, and the device texture is uncompressed.
VTextureLayout StreamedTexture::GetDeviceLayout(int firstLevel) const
{
  // The shorter side of a long texture reaches 0 first, so both sides are kept at 1 or more:
  // 256x16 gives 4x1 at level 6.
  return {std::max(GetWidth() >> firstLevel, 1), std::max(GetHeight() >> firstLevel, 1),
          VDeviceTexture::GetStoredFormat(GetLayout()), GetLevelCount() - firstLevel};
}

int StreamedTexture::GetMipBytes(int level) const
{
  return MipBytes(GetWidth() >> level, GetHeight() >> level, GetFormat());
}

// Creates a device texture that begins with the target level. Returns false if that is impossible.
bool StreamedTexture::ChangeMip()
{
  if (m_TargetLevel == m_BaseLevel)
    return true;
  const VSmartPtr<VDeviceTexture> device = VDeviceTexture::Create(GetDeviceLayout(m_TargetLevel));
  if (!device)
  {
    // Sets the loaded level to the level count, which GiveUp then takes as the finest usable
    // level. This marks the whole texture as unreadable until its class changes.
    ReleaseLevels();
    GiveUp(GetLevelCount() - 1,
           FormatString("StreamedTexture::ChangeMip: the graphics card can't hold %s; it shows green", GetName()));
    return false;
  }
  int bytes = 0;
  for (int level = m_TargetLevel; level < GetLevelCount(); ++level)
  {
    bytes += GetMipBytes(level);
    // Copies only levels that have data; Upload fills the finer ones. Both indices are relative to
    // their texture: with base 2 and target 0, level 3 moves from index 1 to 3. This needs the old
    // device texture and the old base, so both are replaced after the loop.
    if (level >= m_LoadedLevel)
      device->CopyLevel(*GetDeviceTexture(), level - m_BaseLevel, level - m_TargetLevel);
  }
  SetDeviceTexture(device);
  SetDeviceBytes(bytes);
  m_BaseLevel = m_TargetLevel;
  // The new device texture counts its levels from another base, so its LOD has to be set again.
  SetActiveLevel(std::max(m_TargetLevel, m_LoadedLevel));
  return true;
}

void StreamedTexture::DropTo(int level)
{
  CancelLoad();
  // Setting both levels before ChangeMip makes it copy all levels from the new target on.
  m_TargetLevel = m_LoadedLevel = level;
  ChangeMip();
}

void StreamedTexture::ReleaseLevels()
{
  CancelLoad();
  SetDeviceBytes(0);
  m_BaseLevel = m_LoadedLevel = m_ActiveLevel = GetLevelCount();
  m_Manager->SetHasInactiveLevels(this, false);
  const bool isUnreadable = m_FinestSoundLevel == GetLevelCount();
  SetDeviceTexture(isUnreadable ? m_Manager->GetStandIn() : m_Manager->GetPlaceholder());
}

void StreamedTexture::SetActiveLevel(int level)
{
  // During the first load, ChangeMip passes the level count because nothing is loaded yet. The
  // device texture needs an existing level, so the coarsest one is used.
  m_ActiveLevel = std::min(level, GetLevelCount() - 1);
  GetDeviceTexture()->SetLOD(m_ActiveLevel - m_BaseLevel);
  m_Manager->SetHasInactiveLevels(this, m_LoadedLevel < m_ActiveLevel);
}

void StreamedTexture::SetDeviceBytes(int bytes)
{
  // Reports only the difference to the manager's total: a change from 300 to 100 bytes adds -200.
  m_Manager->AddDeviceBytes(bytes - std::exchange(m_DeviceBytes, bytes));
}

// Functions for any texture

StreamedTexture* FindStreamedTexture(VTextureObject* texture)
{
  const TextureStreamingManager* manager = TextureStreamingManager::Get();
  // The cast is valid only for textures that the manager knows. For others, or without a manager,
  // the result is null.
  return manager && manager->IsManaged(texture) ? static_cast<StreamedTexture*>(texture) : nullptr;
}

void KeepTextureAtFullSize(VTextureObject* texture)
{
  StreamedTexture* streamed = FindStreamedTexture(texture);
  if (!streamed)
    return;
  // This overrides the users but not the width cap, which SetLoD still applies.
  streamed->m_FixedClass = kTextureClass_High;
  streamed->ApplyRequiredLoD();
}

void AddTextureUser(VTextureObject* texture, StreamingTextureOwner* owner)
{
  // Textures that aren't streamed are ignored, so callers can pass any texture.
  if (StreamedTexture* streamed = FindStreamedTexture(texture))
    streamed->AddUser(owner);
}
