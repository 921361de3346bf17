#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Files/Xml.h"
#include "tests/Support/TempFolder.h"

// Any document loads or fails; what has loaded can be walked and freed.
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
