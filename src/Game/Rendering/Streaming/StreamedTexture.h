#pragma once

#include "Engine/Render/Textures/Texture.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <set>

class TextureStreamingManager;

// The remaining budget of one streaming update. The first operation of each kind is allowed whatever its size.
struct StreamingBudget
{
  static constexpr int kMebibyte = 1 << 20;

  int freeLevels = 1;         // mip levels that may be activated in excess of the byte budget
  int levelOperations = 32;   // mip levels that may be activated or dropped
  int bytes = 4 * kMebibyte;  // bytes that may be activated or dropped
  int requests = 0;           // reads that may be started
  int freeDrops = 1;          // drops allowed in excess of the drop budget
  int dropBytes = 4 * kMebibyte;

  // In GPU bytes. A larger texture is uploaded alone in its frame.
  static constexpr int kUploadBytes = 2 * kMebibyte;
  int uploadBytes = kUploadBytes;
  int requestBytes = uploadBytes;  // more would keep workers busy decoding levels that then only wait
};

// A streamed ".zct" texture. It keeps its mip levels from the smallest up to the one that its users need. A change of
// that level only queues it with the manager, which loads or drops levels over the following frames. Main thread only.
//
// Level 0 is the full size, and the level count means "none": base <= loaded <= count.
class StreamedTexture : public VTextureObject
{
public:
  enum class Kind
  {
    Gui = 0,
    Diffuse = 1,
    NormalMap = 2,
    Specular = 3,
    Light = 4,
    Particle = 5,
    Other = 6
  };

  // Life
  StreamedTexture(TextureStreamingManager& manager, const char* fileName, const VTextureLayout& layout);
  // Creates an image inside the GUI atlas, which has no mip levels of its own.
  StreamedTexture(TextureStreamingManager& manager, const char* fileName, int width, int height, VDeviceTexture* atlas);
  ~StreamedTexture() override;
  void LeaveManager();  // stops streaming and keeps its current levels

  // Requested level of detail
  void SetLoD(int textureClass);  // no effect while the manager is frozen
  int GetRequiredLoD();
  void ApplyRequiredLoD() { SetLoD(GetRequiredLoD()); }
  void AddUser(StreamingTextureOwner* owner);  // null is ignored
  void RemoveUser(StreamingTextureOwner* owner);
  bool IsUsedBy(StreamingTextureOwner* owner) const;
  bool HasUsers() const { return !m_Users.empty(); }
  void SetWidthCap(int width);            // below 1: no effect
  int m_FixedClass = kTextureClass_None;  // overrides what the users ask for
  bool m_IsForced = false;                // forced to low resolution while memory is short

  // Streaming steps, called by the manager; each returns true when it is done
  bool Step(StreamingBudget& budget);  // runs all three
  bool Drop(StreamingBudget& budget);
  bool Load(StreamingBudget& budget);
  bool Activate(StreamingBudget& budget);
  bool HasLevelsToDrop() const { return m_LoadedLevel < m_TargetLevel; }
  bool m_IsIdle = true;  // not on the manager's pending list

  // Current state
  Kind GetKind() const { return m_Kind; }
  int GetTargetLevel() const { return m_TargetLevel; }
  int GetLoadedLevel() const { return m_LoadedLevel; }
  int GetActiveLevel() const { return m_ActiveLevel; }
  // Including all smaller levels.
  int GetLevelBytes(int level) const { return m_LevelBytes[static_cast<size_t>(level)]; }
  size_t GetMemorySize() const override { return sizeof(*this) + static_cast<size_t>(m_DeviceBytes); }
  VString GetDescription() const override;

private:
  int GetLevelForClass(int textureClass) const;
  void ApplyFirstLoD();
  void Queue();

  // Reading
  bool IsLoading() const { return m_Ticket != 0 || m_ArrivedLevels; }
  void RequestLoad();
  bool HandleLoad(StreamingBudget& budget);
  bool PollLoad();
  bool AreRequestedLevels(const std::vector<DecodedMip>& mips) const;
  void Upload(const std::vector<DecodedMip>& mips);
  void CancelLoad();
  void GiveUp(int level, const VString& reason);

  // The device texture
  VTextureLayout GetDeviceLayout(int firstLevel) const;
  int GetMipBytes(int level) const;
  bool ChangeMip();
  void DropTo(int level);
  void ReleaseLevels();
  void SetActiveLevel(int level);
  void SetDeviceBytes(int bytes);

  TextureStreamingManager* m_Manager;  // null once the manager is destroyed
  std::set<VSmartPtr<StreamingTextureSet>> m_Users;
  Kind m_Kind = Kind::Other;
  std::vector<int> m_LevelBytes{0};
  int m_DeviceBytes = 0;

  int m_BaseLevel = 0;                   // the level that is level 0 of the device texture
  int m_LoadedLevel = 0;                 // the most detailed level uploaded
  int m_ActiveLevel = 0;                 // the most detailed level being sampled
  int m_TargetLevel = 0;                 // the most detailed level wanted
  int m_MaxDrop = 0;                     // the coarsest allowed target
  int m_MinDrop = 0;                     // the finest allowed target, from the scene's mip list
  int m_LastClass = kTextureClass_None;  // of the last SetLoD
  bool m_HasWarned = false;
  int m_FinestSoundLevel = 0;   // greater than 0 if more detailed levels failed to load
  bool m_NeedsReapply = false;  // it was unloaded, so the next SetLoD queues it even if the target is unchanged

  int m_Ticket = 0;  // of the read in progress
  int m_RequestFirstLevel = 0;
  int m_RequestLevelCount = 0;
  std::optional<std::vector<DecodedMip>> m_ArrivedLevels;  // decoded levels waiting for upload budget
};

// These accept any texture or null; textures that are not streamed are left alone.
StreamedTexture* FindStreamedTexture(VTextureObject* texture);  // or null
void KeepTextureAtFullSize(VTextureObject* texture);
void AddTextureUser(VTextureObject* texture, StreamingTextureOwner* owner);
