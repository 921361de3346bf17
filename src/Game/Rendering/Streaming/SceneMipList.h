#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <span>

// Selects the column of a scene's mip list.
enum class MipListMode
{
  Full = 0,  // no limits
  High = 1,
  Low = 2
};
MipListMode GetMipListMode(const VString& setting);  // parses "Graphics.MipLevel"; unknown values give High

// The maximum widths of a scene's textures, read from lines such as "rock_diff.zct,1024,512".
class SceneMipList
{
public:
  void Read(std::span<const VString> lines, MipListMode mode);  // replaces the content
  int Find(const char* fileName) const;                         // -1 if there is no entry; case-sensitive

private:
  std::map<VString, int> m_Widths;  // by name without folder and extension
};
