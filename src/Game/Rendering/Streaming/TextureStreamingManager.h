#pragma once

#include "Game/Rendering/Streaming/SceneMipList.h"
#include "Game/Rendering/Streaming/StreamingTextureDiscReader.h"
#include "Game/Rendering/Streaming/TextureProviders.h"

#include <set>

class StreamedTexture;
class StreamingTextureOwner;

// Loads and removes mip levels of all textures, until each has the resolution that its users need. The work in each
// frame is limited. If memory is short, textures are reduced. While the manager exists, the engine can load ".zct" and
// ".col" textures. Main thread only.
class TextureStreamingManager
{
public:
  // The thresholds are megabytes of free memory. Below unloadStart, textures are reduced. Above unloadEnd, they are
  // restored one after the other, and above resetAll all at once.
  TextureStreamingManager(float unloadStart, float unloadEnd, bool isPanicEnabled, float resetAll);
  virtual ~TextureStreamingManager();
  static TextureStreamingManager* Get();  // null if there is no window

  // Streaming
  void Update();  // once per frame
  // Resumes the reader, and waits until nothing is left to do or memory is short. Stops after 10 s, except in lockstep.
  void Flush(const std::function<void()>& afterEachRound = {});
  void UpdateAllLoDs();                                   // call this after the texture class of an owner has changed
  void RequestSetTextures(StreamingTextureOwner* owner);  // call this after an owner was loaded or unloaded
  void RemoveUser(StreamingTextureOwner* owner);          // removes the owner from all textures
  bool IsManaged(const VTextureObject* texture) const;
  StreamingTextureDiscReader& GetDiscReader() { return m_DiscReader; }
  bool m_IsFrozen = false;  // if set, textures don't change their class, and load or remove no levels

  // Files
  bool FindGlobalHeader(const char* fileName, ZctHeader& header) const;
  void LoadSceneMipList(MipListMode mode);  // loads the list of the current scene; the mode Full removes all limits
  int FindMipListEntry(const char* fileName) const { return m_SceneMipList.Find(fileName); }
  ZctTextureProvider& GetZctProvider() { return m_ZctProvider; }

  // Statistics
  enum class MemoryMode
  {
    Panic = 0,
    Normal = 1,
    Recovering = 2
  };
  static constexpr int64_t kByteBudget = 900 << 20;  // shown in statistics, but not enforced
  MemoryMode GetMemoryMode() const { return m_MemoryMode; }
  int GetTextureCount() const { return static_cast<int>(m_Textures.size()); }
  int GetPendingCount() const { return m_PendingCount; }
  int CountWithInactiveLevels() const { return static_cast<int>(m_WithInactiveLevels.size()); }
  int CountLoading() const { return 0; }  // always 0, because textures that are being read count as pending
  int64_t GetDeviceBytes() const { return m_DeviceBytes; }
  int64_t SumLevelTableBytes() const;

protected:
  virtual float GetFreeMegabytes() const { return static_cast<float>(VGetFreeMemoryMB()); }

private:
  friend class StreamedTexture;
  void AddTexture(StreamedTexture* texture) { m_Textures.insert(texture); }
  void RemoveTexture(StreamedTexture* texture);
  void AddPending(StreamedTexture* texture);
  void SetHasInactiveLevels(StreamedTexture* texture, bool hasSome);
  void AddDeviceBytes(int bytes) { m_DeviceBytes += bytes; }
  VDeviceTexture* GetPlaceholder();  // transparent; used until the first level is loaded
  VDeviceTexture* GetStandIn();      // green; used if loading has failed

  void LoadGlobalHeader();
  int ProcessPending(bool dropsOnly);
  bool CheckMemory();
  void PanicUnload(float megabytes);
  bool ResetPanicTextures(float freeMegabytes);

  float m_PanicUnloadStart;
  float m_PanicUnloadEnd;
  float m_PanicResetAll;
  bool m_IsPanicEnabled;
  MemoryMode m_MemoryMode = MemoryMode::Normal;

  StreamingTextureDiscReader m_DiscReader;
  std::set<StreamedTexture*, std::less<>> m_Textures;
  std::set<StreamedTexture*> m_WithInactiveLevels;
  std::vector<StreamedTexture*> m_Pending;  // entries that are complete become null, and are removed in the next update
  int m_PendingCount = 0;
  int64_t m_DeviceBytes = 0;
  VSmartPtr<VTextureObject> m_Placeholder;
  VSmartPtr<VTextureObject> m_StandIn;

  SceneMipList m_SceneMipList;
  GlobalHeaderIndex m_GlobalHeaders;
  ZctTextureProvider m_ZctProvider{*this};
  ColorTextureProvider m_ColorProvider;
};

// These functions do nothing if there is no manager, for example if there is no window.
void FreezeTextures();
// Ends a freeze, and waits until all textures have the resolution that they need.
void SettleTextures(const std::function<void()>& afterEachRound = {});
void ApplyMipLevelSetting();  // loads the scene's mip list again, for the current "Graphics.MipLevel"
