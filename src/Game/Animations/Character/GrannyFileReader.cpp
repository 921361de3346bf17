/*
 * Lets the animation runtime read engine streams through three callbacks, which
 * OpenGrannyFileReader installs in each reader it creates.
 */
#include "Game/Animations/Character/GrannyFileReader.h"

#include "Engine/Animation/AnimationFile.h"
#include "Engine/Base/Files/Files.h"

namespace
{
// The callbacks cast the base pointer back to this type, so they must only receive readers made
// here.
struct EngineFileReader : GrannyFileReader
{
  VInStreamPtr stream;
};

void CloseGrannyFileReader(GrannyFileReader* reader)
{
  // Deleting the derived type also releases the stream.
  delete static_cast<EngineFileReader*>(reader);
}

size_t ReadGrannyFileAtMost(GrannyFileReader* reader, size_t position, size_t count, void* buffer)
{
  IVFileInStream& stream = *static_cast<EngineFileReader*>(reader)->stream;
  // A failed seek counts as zero bytes read.
  return stream.SetPos(static_cast<int64_t>(position)) ? stream.Read(buffer, count) : 0;
}

bool GetGrannyFileReaderSize(GrannyFileReader* reader, size_t& size)
{
  size = static_cast<size_t>(static_cast<EngineFileReader*>(reader)->stream->GetSize());
  return true;
}
}

GrannyFileReader* OpenGrannyFileReader(const char* path)
{
  VInStreamPtr stream = Vision::File.Open(path);
  if (!stream)
    return nullptr;
  auto* reader = new EngineFileReader;
  GrannyInitializeFileReader(CloseGrannyFileReader, ReadGrannyFileAtMost, GetGrannyFileReaderSize, *reader);
  reader->stream = std::move(stream);
  return reader;
}
