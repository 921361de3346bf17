#include "Engine/Base/Files/Files.h"
#include "Game/AI/BehaviorTree/AIBTCheck.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"
#include "tests/Support/TempFolder.h"

// The input is the library of behaviour trees, a tree file and a subtree file at the same time. Each reader uses its
// own elements. Any files must load or fail. If they load, they can be checked and loaded again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write(kAIBTLibFile, {reinterpret_cast<const char*>(data), size});

  AIBTLib library;
  VString error;
  library.LoadFromFile(error);
  for (const auto& [alias, tree] : library.GetTrees())
  {
    CheckBehaviorTree(library, *tree);
    for (const auto& [subtreeAlias, subtree] : tree->GetSubtrees())
      library.ReloadSubtree(alias.c_str(), subtreeAlias.c_str());
  }
  return 0;
}
