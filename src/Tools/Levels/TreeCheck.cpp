/*
 * Loads the behaviour tree library and checks its trees. A failed load is reported but doesn't
 * stop the check, which then covers whatever trees the library holds.
 */
#include "Tools/Levels/TreeCheck.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Xml.h"
#include "Game/AI/BehaviorTree/AIBTCheck.h"
#include "Game/AI/BehaviorTree/AIBTLib.h"

#include <cstdlib>
#include <string_view>

void WarnAboutLoadError(const char* fileName, const VString& error)
{
  constexpr std::string_view kFileEnd = "): ", kLineStart = "Line #", kLineEnd = ": ";
  std::string_view text = error.View();
  std::string file = fileName;
  int line = 1;
  // The last "): " ends the innermost file name: "(a.xml): (b.xml): Line #7: bad" gives the file
  // b.xml and leaves "Line #7: bad".
  const size_t fileEnd = text.rfind(kFileEnd);
  if (const size_t fileStart = text.rfind('(', fileEnd); fileEnd != text.npos && fileStart != text.npos)
  {
    file = text.substr(fileStart + 1, fileEnd - fileStart - 1);
    text.remove_prefix(fileEnd + kFileEnd.size());
  }
  if (const size_t lineEnd = text.find(kLineEnd); text.starts_with(kLineStart) && lineEnd != text.npos)
  {
    line = std::atoi(text.data() + kLineStart.size());
    text.remove_prefix(lineEnd + kLineEnd.size());
  }
  // If the file can't be loaded as XML, the parser's error row replaces the line found in the
  // text.
  if (TiXmlDocument document; !LoadXml(document, file.c_str()))
    line = document.ErrorRow();
  VisError_cl::Warning("AIBTLib: %s:%i: %.*s", file.c_str(), line, static_cast<int>(text.size()), text.data());
}

void CheckBehaviorTrees()
{
  AIBTLib library;
  if (VString error; !library.LoadFromFile(error))
    WarnAboutLoadError(kAIBTLibFile, error);
  for (const auto& [alias, tree] : library.GetTrees())
    CheckBehaviorTree(library, *tree);
}
