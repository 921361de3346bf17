#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <span>

// Selects a column in the mip list of a scene.
enum class MipListMode
{
  Full = 0,  // no limits
  High = 1,
  Low = 2
};
// Converts the setting "Graphics.MipLevel"; unknown values give High.
MipListMode GetMipListMode(const VString& setting);

// The largest widths of a scene's textures. They are read from lines such as "rock_diff.zct,1024,512".
class SceneMipList
{
public:
  void Read(std::span<const VString> lines, MipListMode mode);  // replaces the previous content
  int Find(const char* fileName) const;                         // -1 if there is no entry; case-sensitive

private:
  std::map<VString, int> m_Widths;  // widths, by name without folder and extension
};
