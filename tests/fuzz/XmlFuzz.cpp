#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "tests/Support/TempFolder.h"

// Any document must load or fail. If it loads, all its elements can be visited and freed.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  static const bool isMounted = Vision::File.AddDataDirectory(folder.GetPath(), true);
  if (!isMounted)
    return 1;
  folder.Write("input.xml", {reinterpret_cast<const char*>(data), size});

  TiXmlDocument document;
  if (LoadXml(document, "input.xml"))
  {
    TiXmlPrinter printer;
    document.Accept(&printer);
  }
  return 0;
}
