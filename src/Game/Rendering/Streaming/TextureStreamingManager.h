#pragma once

#include "Game/Rendering/Streaming/SceneMipList.h"
#include "Game/Rendering/Streaming/StreamingTextureDiscReader.h"
#include "Game/Rendering/Streaming/TextureProviders.h"

#include <set>

class StreamedTexture;
class StreamingTextureOwner;

// Streams all textures towards the resolution that their users need, within a per-frame budget, and shrinks them when
// memory runs low. While it exists, the engine can load ".zct" and ".col" textures. Main thread only.
class TextureStreamingManager
{
public:
  // The thresholds are megabytes of free memory: below unloadStart textures shrink, above unloadEnd they recover one by
  // one, and above resetAll all at once.
  TextureStreamingManager(float unloadStart, float unloadEnd, bool isPanicEnabled, float resetAll);
  virtual ~TextureStreamingManager();
  static TextureStreamingManager* Get();  // null without a window

  // Streaming
  void Update();  // once per frame
  // Resumes the reader and blocks until nothing is pending or memory is short. Gives up after 10 s, except in lockstep.
  void Flush(const std::function<void()>& afterEachRound = {});
  void UpdateAllLoDs();                                   // call it after an owner has changed its wanted class
  void RequestSetTextures(StreamingTextureOwner* owner);  // call it after an owner has been loaded or unloaded
  void RemoveUser(StreamingTextureOwner* owner);          // from all textures
  bool IsManaged(const VTextureObject* texture) const;
  StreamingTextureDiscReader& GetDiscReader() { return m_DiscReader; }
  bool m_IsFrozen = false;  // no texture changes its class, drops levels or requests any

  // Files
  bool FindGlobalHeader(const char* fileName, ZctHeader& header) const;
  void LoadSceneMipList(MipListMode mode);  // loads the current scene's list; Full removes all limits
  int FindMipListEntry(const char* fileName) const { return m_SceneMipList.Find(fileName); }
  ZctTextureProvider& GetZctProvider() { return m_ZctProvider; }

  // Statistics
  enum class MemoryMode
  {
    Panic = 0,
    Normal = 1,
    Recovering = 2
  };
  static constexpr int64_t kByteBudget = 900 << 20;  // displayed but not enforced
  MemoryMode GetMemoryMode() const { return m_MemoryMode; }
  int GetTextureCount() const { return static_cast<int>(m_Textures.size()); }
  int GetPendingCount() const { return m_PendingCount; }
  int CountWithInactiveLevels() const { return static_cast<int>(m_WithInactiveLevels.size()); }
  int CountLoading() const { return 0; }  // always 0: textures being read count as pending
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
  VDeviceTexture* GetPlaceholder();  // transparent; shown until the first level is loaded
  VDeviceTexture* GetStandIn();      // green; shown if loading has failed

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
  std::vector<StreamedTexture*> m_Pending;  // finished entries become null and are removed at the next update
  int m_PendingCount = 0;
  int64_t m_DeviceBytes = 0;
  VSmartPtr<VTextureObject> m_Placeholder;
  VSmartPtr<VTextureObject> m_StandIn;

  SceneMipList m_SceneMipList;
  GlobalHeaderIndex m_GlobalHeaders;
  ZctTextureProvider m_ZctProvider{*this};
  ColorTextureProvider m_ColorProvider;
};

// These do nothing if there is no manager, as when running without a window.
void FreezeTextures();
// Ends a freeze and blocks until all textures have their wanted resolution.
void SettleTextures(const std::function<void()>& afterEachRound = {});
void ApplyMipLevelSetting();  // reloads the scene's mip list according to "Graphics.MipLevel"
