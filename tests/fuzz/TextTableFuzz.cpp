#include "Engine/Base/Files/Files.h"
#include "Game/Console/Texts/TextTable.h"
#include "tests/Support/TempFolder.h"

// The first byte selects the kind of the input: a table of texts, or lip-sync data.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted || size == 0)
    return 0;
  const std::string_view content(reinterpret_cast<const char*>(data) + 1, size - 1);
  const bool isLipSync = data[0] == 'L';
  folder.Write("texts.csv", isLipSync ? "a,Hello." : content);
  folder.Write("lipsync.dat", isLipSync ? content : "");

  TextTable table;
  table.Load();
  table.ResolveText("a");
  table.GetTextWithArgument("a", "{0}");
  table.GetRandomVariantId("a");
  table.GetLipSync("a");
  return 0;
}
