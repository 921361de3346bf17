/*
 * Loads FFmpeg's shared libraries at run time and fills a table of function pointers from them.
 * The first call of Get does the work, and its result is kept, even a failure.
 */
#include "Engine/Media/Video/FFmpeg.h"

#include "Engine/Base/Error.h"

#include <optional>
#include <vector>

#include <dlfcn.h>

namespace
{
// The library versions must be those of the headers in the build. These two load libavcodec and libavutil themselves.
constexpr const char* kFFmpegLibraries[] = {"libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR),
                                            "libswresample.so." AV_STRINGIFY(LIBSWRESAMPLE_VERSION_MAJOR),
                                            "libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR)};

// A lookup through a handle also searches the libraries that it depends on, which is how the
// functions of libavcodec and libavutil are found.
template <typename Function>
bool FindFunction(const std::vector<void*>& libraries, const char* name, Function& function)
{
  for (void* library : libraries)
    if ((function = reinterpret_cast<Function>(dlsym(library, name))))
      return true;
  return false;
}

std::optional<VFFmpeg> LoadFFmpeg()
{
  const auto fail = [] {
    VisError_cl::Warning("VideoEngineRenderer: %s; videos are skipped", dlerror());
    return std::nullopt;
  };
  std::vector<void*> libraries;
  for (const char* name : kFFmpegLibraries)
    if (!libraries.emplace_back(dlopen(name, RTLD_LAZY | RTLD_LOCAL)))
      return fail();

  VFFmpeg ffmpeg;
// The names become a chain of && that stops at the first missing function, so dlerror still
// describes that one.
#define V_FIND_FUNCTION(name) FindFunction(libraries, #name, ffmpeg.name)&&
  if (!(V_FFMPEG_FUNCTIONS(V_FIND_FUNCTION) true))
    return fail();
#undef V_FIND_FUNCTION
  ffmpeg.av_log_set_level(AV_LOG_QUIET);
  return ffmpeg;
}
}

const VFFmpeg* VFFmpeg::Get()
{
  static const std::optional<VFFmpeg> s_FFmpeg = LoadFFmpeg();
  return s_FFmpeg ? &*s_FFmpeg : nullptr;
}
