#pragma once

#include "Engine/Base/VString.h"

#include <map>
#include <span>

// Which column of a scene's list counts.
enum class MipListMode
{
  Full = 0,  // none
  High = 1,
  Low = 2
};
MipListMode GetMipListMode(const VString& setting);  // a value of "Graphics.MipLevel"; high for one that is not known

// The greatest widths that textures may have in a scene. Its file has a line for each: "rock_diff.zct,1024,512".
class SceneMipList
{
public:
  void Read(std::span<const VString> lines, MipListMode mode);  // in place of what it held
  int Find(const char* fileName) const;                         // -1 without an entry; letter case matters

private:
  std::map<VString, int> m_Widths;  // by name without folder and extension
};
