#include "Engine/Base/Files/Files.h"
#include "Game/Console/Input/CommandBindings.h"
#include "tests/Support/TempFolder.h"

#include <cstdlib>

// For any content of the player's file, the bindings must belong to existing devices, and must stay the same when they
// are written and read.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("input.cfg", {reinterpret_cast<const char*>(data), size});
  CommandBindings bindings = GetBuiltInBindings();
  ReadBindings("input.cfg", bindings);

  folder.Write("input.cfg", WriteChangedBindings(bindings, GetBuiltInBindings()));
  CommandBindings readAgain = GetBuiltInBindings();
  ReadBindings("input.cfg", readAgain);
  if (readAgain != bindings)
    abort();
  return 0;
}
