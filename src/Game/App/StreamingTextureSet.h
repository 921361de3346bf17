#pragma once

#include "Engine/Base/Ref.h"

// Levels of detail of textures, by how much of them is wanted.
enum TextureClass : int
{
  kTextureClass_None = -1,
  kTextureClass_Unloaded = 0,
  kTextureClass_Small = 1,   // a sixteenth of the width
  kTextureClass_Medium = 2,  // a quarter
  kTextureClass_High = 3
};

class StreamingTextureOwner;

// Stands for an owner among the users of textures, which may outlive it.
class StreamingTextureSet : public VRefTarget
{
public:
  explicit StreamingTextureSet(const StreamingTextureOwner* owner) : m_Owner(owner) {}

  const StreamingTextureOwner* m_Owner;  // null once it is gone
};

// Something that uses textures and says how fine it wants them: as a rule a zone.
class StreamingTextureOwner
{
public:
  StreamingTextureOwner() = default;
  StreamingTextureOwner(const StreamingTextureOwner&) = delete;
  StreamingTextureOwner& operator=(const StreamingTextureOwner&) = delete;
  virtual ~StreamingTextureOwner();

  StreamingTextureSet* GetStreamingTextureSet();  // made on first use

  int m_WantedTextureClass = kTextureClass_Medium;  // after a change: TextureStreamingManager::UpdateAllLoDs

private:
  VSmartPtr<StreamingTextureSet> m_TextureSet;
};

// While it lives, new textures take the owner as their first user.
class LoadingOwnerScope
{
public:
  explicit LoadingOwnerScope(StreamingTextureOwner* owner);  // or null
  ~LoadingOwnerScope();
  LoadingOwnerScope(const LoadingOwnerScope&) = delete;
  LoadingOwnerScope& operator=(const LoadingOwnerScope&) = delete;

  static StreamingTextureOwner* GetOwner();  // or null

private:
  StreamingTextureOwner* m_Outer;
};
