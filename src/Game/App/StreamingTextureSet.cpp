/*
 * Links textures to their owner through a set that is made on demand, and keeps the current
 * loading owner in one global.
 */
#include "Game/App/StreamingTextureSet.h"

static StreamingTextureOwner* g_LoadingOwner = nullptr;

StreamingTextureOwner::~StreamingTextureOwner()
{
  if (m_TextureSet)
    m_TextureSet->m_Owner = nullptr;
}

StreamingTextureSet* StreamingTextureOwner::GetStreamingTextureSet()
{
  if (!m_TextureSet)
    m_TextureSet = new StreamingTextureSet(this);
  return m_TextureSet;
}

// Nested scopes must end in reverse order, since each puts back the owner it replaced.
LoadingOwnerScope::LoadingOwnerScope(StreamingTextureOwner* owner) : m_Outer(std::exchange(g_LoadingOwner, owner)) {}

LoadingOwnerScope::~LoadingOwnerScope()
{
  g_LoadingOwner = m_Outer;
}

StreamingTextureOwner* LoadingOwnerScope::GetOwner()
{
  return g_LoadingOwner;
}
