/*
 * Reads a scene's table of texture widths and finds entries by bare file name. Read and Find both
 * remove folder and extension, so their keys match.
 */
#include "Game/Rendering/Streaming/SceneMipList.h"

#include "Engine/Base/Files/Files.h"
#include "Game/App/TextHelpers.h"

#include <cstdlib>

constexpr int kExtensionLength = 4;  // length of ".zct"

static VString CutMipListExtension(const VString& name)
{
  // "rock_diff.zct" becomes "rock_diff". Names with fewer than four characters stay as they are.
  return name.GetLength() < kExtensionLength ? name : name.Mid(0, name.GetLength() - kExtensionLength);
}

MipListMode GetMipListMode(const VString& setting)
{
  if (setting.EqualsI("low") || setting.EqualsI("xbox"))
    return MipListMode::Low;
  return setting.EqualsI("full") ? MipListMode::Full : MipListMode::High;
}

void SceneMipList::Read(std::span<const VString> lines, MipListMode mode)
{
  m_Widths.clear();
  for (const VString& line : lines)
  {
    const std::vector<VString> columns = SplitString(line, ',');
    if (columns.size() < 3)
      continue;
    const VString name = VPathHelper::GetFilename(columns[0].AsChar());
    const VString& width = columns[mode == MipListMode::Low ? 2 : 1];
    // If a name occurs twice, the later line wins. Text that isn't a number gives 0.
    m_Widths[name.Contains(".") ? CutMipListExtension(name) : name] = std::atoi(width.AsChar());
  }
}

int SceneMipList::Find(const char* fileName) const
{
  // A null name gives -1, like an unknown one.
  const auto entry = fileName ? m_Widths.find(CutMipListExtension(VPathHelper::GetFilename(fileName))) : m_Widths.end();
  return entry == m_Widths.end() ? -1 : entry->second;
}
