#pragma once

#include "Engine/Base/Ref.h"

// Texture classes: how much of the mip chain is loaded.
enum TextureClass : int
{
  kTextureClass_None = -1,
  kTextureClass_Unloaded = 0,
  kTextureClass_Small = 1,   // a sixteenth of the full width
  kTextureClass_Medium = 2,  // a quarter of the full width
  kTextureClass_High = 3
};

class StreamingTextureOwner;

// A reference-counted link to a texture owner. Textures hold it, and it may outlive the owner.
class StreamingTextureSet : public VRefTarget
{
public:
  explicit StreamingTextureSet(const StreamingTextureOwner* owner) : m_Owner(owner) {}

  const StreamingTextureOwner* m_Owner;  // null after the owner was destroyed
};

// A user of streamed textures that determines their level of detail; usually a zone.
class StreamingTextureOwner
{
public:
  StreamingTextureOwner() = default;
  StreamingTextureOwner(const StreamingTextureOwner&) = delete;
  StreamingTextureOwner& operator=(const StreamingTextureOwner&) = delete;
  virtual ~StreamingTextureOwner();

  StreamingTextureSet* GetStreamingTextureSet();  // created on first use

  int m_WantedTextureClass = kTextureClass_Medium;  // call TextureStreamingManager::UpdateAllLoDs after changing it

private:
  VSmartPtr<StreamingTextureSet> m_TextureSet;
};

// Textures that are created during the lifetime of this object get the owner as their first user.
class LoadingOwnerScope
{
public:
  explicit LoadingOwnerScope(StreamingTextureOwner* owner);  // the owner may be null
  ~LoadingOwnerScope();
  LoadingOwnerScope(const LoadingOwnerScope&) = delete;
  LoadingOwnerScope& operator=(const LoadingOwnerScope&) = delete;

  static StreamingTextureOwner* GetOwner();  // null if there is none

private:
  StreamingTextureOwner* m_Outer;
};
