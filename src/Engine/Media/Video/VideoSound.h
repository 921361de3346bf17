#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Media/Sound/SampleSource.h"

#include <memory>

struct VFFmpeg;

// Opens the sound track of a video file, in stereo and from the file's time 0 on. Returns null for a video without
// sound.
std::unique_ptr<VSampleSource> OpenVideoSound(const VFFmpeg& ffmpeg, const VString& path);
