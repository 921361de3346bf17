#include "Tools/Levels/TreeCheck.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/AI/BehaviorTree/AIBTCheck.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"

#include <regex>

// The loader's errors lead through all files to the innermost: "... (AIBT/guard/idle.xml): Line #7: what is wrong".
static void WarnOfLoadError(const VString& error)
{
  static const std::regex s_Place("(?:.*\\((.*)\\): )?(?:Line #(\\d+): )?([^]*)");
  std::cmatch match;
  std::regex_match(error.AsChar(), match, s_Place);
  const std::string file = match[1].matched ? match[1].str() : kAIBTLibFile;
  int line = match[2].matched ? std::stoi(match[2]) : 1;
  if (TiXmlDocument document; !LoadXml(document, file.c_str()))
    line = document.ErrorRow();
  VisError_cl::Warning("AIBTLib: %s:%i: %s", file.c_str(), line, match[3].str().c_str());
}

void CheckBehaviorTrees()
{
  AIBTLib library;
  if (VString error; !library.LoadFromFile(error))
    WarnOfLoadError(error);
  for (const auto& [alias, tree] : library.GetTrees())
    CheckBehaviorTree(library, *tree);
}
