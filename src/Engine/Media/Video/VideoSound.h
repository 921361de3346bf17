#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Media/Sound/SampleSource.h"

#include <memory>

struct VFFmpeg;

// The sound track of a video file, in stereo and starting at the file's time 0. Null for a video without one.
std::unique_ptr<VSampleSource> OpenVideoSound(const VFFmpeg& ffmpeg, const VString& path);
