#pragma once

#include "Engine/Render/Textures/Texture.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <set>

class TextureStreamingManager;

// What one pass of the manager may still do. The first step of each kind is taken whatever its size.
struct StreamingBudget
{
  static constexpr int kMebibyte = 1 << 20;

  int freeLevels = 1;         // that may be activated beyond the bytes
  int levelOperations = 32;   // levels activated or dropped
  int bytes = 4 * kMebibyte;  // the same
  int requests = 0;           // reads
  int freeDrops = 1;          // that may go beyond the drop bytes
  int dropBytes = 4 * kMebibyte;

  // Counted as the graphics card takes them. A texture that is larger has a frame to itself.
  static constexpr int kUploadBytes = 2 * kMebibyte;
  int uploadBytes = kUploadBytes;
  int requestBytes = uploadBytes;  // with more, workers would take the frame's processors for levels that only wait
};

// The texture of a ".zct" file. It holds its small levels up to the one that its users ask for. A change of their wish
// only puts it on the manager's list; the steps below then bring it there over some frames. Main thread only.
//
// Level 0 is the full size, and the count of levels stands for "none": base <= loaded <= count.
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
  // A picture in the atlas of the interface. It has no levels of its own.
  StreamedTexture(TextureStreamingManager& manager, const char* fileName, int width, int height, VDeviceTexture* atlas);
  ~StreamedTexture() override;
  void LeaveManager();  // it stays as it is

  // What is wanted
  void SetLoD(int textureClass);  // no effect while the manager is frozen
  int GetRequiredLoD();
  void ApplyRequiredLoD() { SetLoD(GetRequiredLoD()); }
  void AddUser(StreamingTextureOwner* owner);  // null is ignored
  void RemoveUser(StreamingTextureOwner* owner);
  bool IsUsedBy(StreamingTextureOwner* owner) const;
  bool HasUsers() const { return !m_Users.empty(); }
  void SetWidthCap(int width);            // below 1: no effect
  int m_FixedClass = kTextureClass_None;  // whatever the users want
  bool m_IsForced = false;                // small, while memory is short

  // Steps of the manager; each is true when it has nothing more to do
  bool Step(StreamingBudget& budget);  // all three
  bool Drop(StreamingBudget& budget);
  bool Load(StreamingBudget& budget);
  bool Activate(StreamingBudget& budget);
  bool HasLevelsToDrop() const { return m_LoadedLevel < m_TargetLevel; }
  bool m_IsIdle = true;  // not on the manager's pending list

  // What it holds
  Kind GetKind() const { return m_Kind; }
  int GetTargetLevel() const { return m_TargetLevel; }
  int GetLoadedLevel() const { return m_LoadedLevel; }
  int GetActiveLevel() const { return m_ActiveLevel; }
  int GetLevelBytes(int level) const { return m_LevelBytes[static_cast<size_t>(level)]; }  // with all smaller ones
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

  TextureStreamingManager* m_Manager;  // null once that is gone
  std::set<VSmartPtr<StreamingTextureSet>> m_Users;
  Kind m_Kind = Kind::Other;
  std::vector<int> m_LevelBytes{0};
  int m_DeviceBytes = 0;

  int m_BaseLevel = 0;                   // is level 0 of the device texture
  int m_LoadedLevel = 0;                 // the finest that the device texture holds
  int m_ActiveLevel = 0;                 // the finest that it shows
  int m_TargetLevel = 0;                 // the finest that is wanted
  int m_MaxDrop = 0;                     // the target is never coarser
  int m_MinDrop = 0;                     // nor finer: the scene's cap
  int m_LastClass = kTextureClass_None;  // of the last SetLoD
  bool m_HasWarned = false;
  int m_FinestSoundLevel = 0;   // above 0 once finer ones have turned out to be unreadable
  bool m_NeedsReapply = false;  // it was unloaded: the next class queues it even with the same target

  int m_Ticket = 0;  // of the read on its way
  int m_RequestFirstLevel = 0;
  int m_RequestLevelCount = 0;
  std::optional<std::vector<DecodedMip>> m_ArrivedLevels;  // they wait for a frame with time to upload them
};

// For any texture, or null: those that aren't streamed stay as they are.
StreamedTexture* FindStreamedTexture(VTextureObject* texture);  // or null
void KeepTextureAtFullSize(VTextureObject* texture);
void AddTextureUser(VTextureObject* texture, StreamingTextureOwner* owner);
