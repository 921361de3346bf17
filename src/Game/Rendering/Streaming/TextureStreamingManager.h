#pragma once

#include "Game/Rendering/Streaming/SceneMipList.h"
#include "Game/Rendering/Streaming/StreamingTextureDiscReader.h"
#include "Game/Rendering/Streaming/TextureProviders.h"

#include <set>

class StreamedTexture;
class StreamingTextureOwner;

// Brings all streamed textures to the sizes that their users ask for, a little in each frame, and makes them small when
// the machine runs out of memory. While it lives, the engine loads ".zct" and ".col" textures. Main thread only.
class TextureStreamingManager
{
public:
  // Megabytes of free memory: below the first textures shrink, above the second they grow again one by one, from the
  // last on all at once.
  TextureStreamingManager(float unloadStart, float unloadEnd, bool isPanicEnabled, float resetAll);
  virtual ~TextureStreamingManager();
  static TextureStreamingManager* Get();  // null without a window

  // Streaming
  void Update();  // once per frame
  // Until nothing is pending or memory is short, for 10 s at the most. It resumes the reader.
  void Flush(const std::function<void()>& afterEachRound = {});
  void UpdateAllLoDs();                                   // after owners have changed their wishes
  void RequestSetTextures(StreamingTextureOwner* owner);  // after one has come or gone
  void RemoveUser(StreamingTextureOwner* owner);          // from all textures
  bool IsManaged(const VTextureObject* texture) const;
  StreamingTextureDiscReader& GetDiscReader() { return m_DiscReader; }
  bool m_IsFrozen = false;  // no texture changes its class, drops levels or asks for some

  // Files
  bool FindGlobalHeader(const char* fileName, ZctHeader& header) const;
  void LoadSceneMipList(MipListMode mode);  // of the game's scene; in full mode the last one stays
  int FindMipListEntry(const char* fileName) const { return m_SceneMipList.Find(fileName); }
  ZctTextureProvider& GetZctProvider() { return m_ZctProvider; }

  // Figures
  enum class MemoryMode
  {
    Panic = 0,
    Normal = 1,
    Recovering = 2
  };
  static constexpr int64_t kByteBudget = 900 << 20;  // shown, not enforced
  MemoryMode GetMemoryMode() const { return m_MemoryMode; }
  int GetTextureCount() const { return static_cast<int>(m_Textures.size()); }
  int GetPendingCount() const { return m_PendingCount; }
  int CountWithInactiveLevels() const { return static_cast<int>(m_WithInactiveLevels.size()); }
  int CountLoading() const { return 0; }  // those on their way count as pending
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
  VDeviceTexture* GetPlaceholder();  // transparent: for textures that have nothing to show yet
  VDeviceTexture* GetStandIn();      // green: for those that never will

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
  std::vector<StreamedTexture*> m_Pending;  // slots become null, and go at the next update
  int m_PendingCount = 0;
  int64_t m_DeviceBytes = 0;
  VSmartPtr<VTextureObject> m_Placeholder;
  VSmartPtr<VTextureObject> m_StandIn;

  SceneMipList m_SceneMipList;
  GlobalHeaderIndex m_GlobalHeaders;
  ZctTextureProvider m_ZctProvider{*this};
  ColorTextureProvider m_ColorProvider;
};

// For callers that also run without a window, where there is no manager.
void FreezeTextures();
// Ends a freeze, and returns when all have the size that is wanted of them.
void SettleTextures(const std::function<void()>& afterEachRound = {});
void ApplyMipLevelSetting();  // the scene's list of widths, by "Graphics.MipLevel"
