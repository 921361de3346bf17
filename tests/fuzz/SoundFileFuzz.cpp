#include "Engine/Media/Sound/SoundFile.h"

#include <cmath>

// When libsndfile refuses a file's header, it leaks a few kilobytes of the Vorbis decoder.
extern "C" const char* __lsan_default_suppressions()
{
  return "leak:libvorbis\n";
}

// Any recording must be decoded or refused. A decoded one has a length, and gives finite samples from any position.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  const std::shared_ptr<VSoundFile> file = VSoundFile::Decode({data, data + size});
  if (!file)
    return 0;
  const std::unique_ptr<VSoundReader> reader = file->OpenReader();
  std::vector<float> samples(4096);
  reader->Seek(file->GetFrameCount() / 2);
  samples.resize(reader->Read(samples));
  if (file->GetLength() <= 0 || !std::ranges::all_of(samples, [](float sample) { return std::isfinite(sample); }))
    abort();
  return 0;
}
