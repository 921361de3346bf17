#pragma once

#include "Engine/Render/Textures/Texture.h"
#include "Game/App/StreamingTextureSet.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <set>

class TextureStreamingManager;

// The remaining budget of one streaming update. The first operation of each kind is always allowed, whatever its size.
struct StreamingBudget
{
  static constexpr int kMebibyte = 1 << 20;

  int freeLevels = 1;         // mip levels that may be activated in excess of the byte budget
  int levelOperations = 32;   // mip levels that may be activated or dropped
  int bytes = 4 * kMebibyte;  // bytes that may be activated or dropped
  int requests = 0;           // reads that may be started
  int freeDrops = 1;          // drops allowed in excess of the drop budget
  int dropBytes = 4 * kMebibyte;

  // Size on the GPU. A larger texture is uploaded alone in its frame.
  static constexpr int kUploadBytes = 2 * kMebibyte;
  int uploadBytes = kUploadBytes;
  // A larger value would only make workers decode levels that must wait for their upload.
  int requestBytes = uploadBytes;
};

// A streamed ".zct" texture. It keeps its mip levels from the smallest one up to the level that its users need. When
// the needed level changes, the texture is only added to the manager's queue. The manager then loads or removes levels
// during the next frames. Main thread only.
//
// Level 0 is the full size. The level count stands for no level, so that base <= loaded <= count.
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
  // Creates an image in the GUI atlas. It has no mip levels of its own.
  StreamedTexture(TextureStreamingManager& manager, const char* fileName, int width, int height, VDeviceTexture* atlas);
  ~StreamedTexture() override;
  void LeaveManager();  // stops streaming and keeps its current levels

  // Requested level of detail
  void SetLoD(int textureClass);  // no effect while the manager is frozen
  int GetRequiredLoD();
  void ApplyRequiredLoD() { SetLoD(GetRequiredLoD()); }
  void AddUser(StreamingTextureOwner* owner);  // ignores null
  void RemoveUser(StreamingTextureOwner* owner);
  bool IsUsedBy(StreamingTextureOwner* owner) const;
  bool HasUsers() const { return !m_Users.empty(); }
  void SetWidthCap(int width);            // no effect if the width is less than 1
  int m_FixedClass = kTextureClass_None;  // replaces the class that the users need
  bool m_IsForced = false;                // the texture is kept at a low resolution because memory is short

  // Steps of streaming, which the manager calls. Each returns true when it is complete.
  bool Step(StreamingBudget& budget);  // executes all three steps
  bool Drop(StreamingBudget& budget);
  bool Load(StreamingBudget& budget);
  bool Activate(StreamingBudget& budget);
  bool HasLevelsToDrop() const { return m_LoadedLevel < m_TargetLevel; }
  bool m_IsIdle = true;  // the texture is not in the manager's queue
  // The pictures of a menu that opens don't wait for those of the rooms.
  bool IsOfInterface() const { return m_Kind == Kind::Gui; }

  // Current state
  int GetTargetLevel() const { return m_TargetLevel; }
  int GetLoadedLevel() const { return m_LoadedLevel; }
  int GetActiveLevel() const { return m_ActiveLevel; }
  // The result includes all smaller levels.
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

  TextureStreamingManager* m_Manager;  // null after the manager was destroyed
  std::set<VSmartPtr<StreamingTextureSet>> m_Users;
  Kind m_Kind = Kind::Other;
  std::vector<int> m_LevelBytes{0};
  int m_DeviceBytes = 0;

  int m_BaseLevel = 0;                   // level of this texture that is level 0 of the device texture
  int m_LoadedLevel = 0;                 // most detailed level that was uploaded
  int m_ActiveLevel = 0;                 // most detailed level that is used for drawing
  int m_TargetLevel = 0;                 // most detailed level that is needed
  int m_MaxDrop = 0;                     // coarsest level that is allowed as target
  int m_MinDrop = 0;                     // finest level that is allowed as target, from the scene's mip list
  int m_LastClass = kTextureClass_None;  // class of the last call of SetLoD
  bool m_HasWarned = false;
  int m_FinestSoundLevel = 0;  // above 0 if more detailed levels could not be loaded
  // Set after unloading; the next SetLoD adds the texture to the queue even if the target is the same.
  bool m_NeedsReapply = false;

  int m_Ticket = 0;  // ticket of the current read
  int m_RequestFirstLevel = 0;
  int m_RequestLevelCount = 0;
  std::optional<std::vector<DecodedMip>> m_ArrivedLevels;  // decoded levels that wait for their upload
};

// These functions accept any texture and null. They don't change textures that are not streamed.
StreamedTexture* FindStreamedTexture(VTextureObject* texture);  // null if the texture is not streamed
void KeepTextureAtFullSize(VTextureObject* texture);
void AddTextureUser(VTextureObject* texture, StreamingTextureOwner* owner);
