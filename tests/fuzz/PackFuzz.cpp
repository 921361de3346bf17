#include "Engine/Base/Files/Files.h"
#include "tests/Support/TempFolder.h"

// Any archive can be mounted or is refused. If it contains files with these names, they can be read.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  static const TempFolder folder;
  const std::string path = folder.Write("input.zip", {reinterpret_cast<const char*>(data), size});
  VisFile_cl files;
  if (!files.AddPack(path.c_str()))
    return 0;
  for (const char* name : {"a", "b.txt", "c/d.txt"})
  {
    const VInStreamPtr stream = files.Open(name);
    if (!stream)
      continue;
    std::vector<uint8_t> content(static_cast<size_t>(stream->GetSize()));
    stream->SetPos(stream->GetSize() / 2);
    stream->Read(content.data(), content.size());
  }
  return 0;
}
