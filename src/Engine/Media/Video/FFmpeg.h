#pragma once

// This header is private to the folder, and the only one that includes FFmpeg's headers.
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

// clang-format off
#define V_FFMPEG_FUNCTIONS(X) \
  X(av_log_set_level) X(av_dict_set) X(av_dict_free) X(av_strerror) X(av_frame_alloc) X(av_frame_free) \
  X(av_channel_layout_default) X(av_packet_alloc) X(av_packet_free) X(av_packet_unref) \
  X(avformat_open_input) X(avformat_close_input) X(avformat_find_stream_info) X(av_find_best_stream) X(av_read_frame) \
  X(avcodec_alloc_context3) X(avcodec_free_context) X(avcodec_parameters_to_context) X(avcodec_open2) \
  X(avcodec_send_packet) X(avcodec_receive_frame) \
  X(swr_alloc_set_opts2) X(swr_init) X(swr_convert) X(swr_get_out_samples) X(swr_free) \
  X(sws_getCachedContext) X(sws_scale) X(sws_freeContext)
// clang-format on

// The functions of FFmpeg that we call. The first video loads the libraries, because they and the more than a hundred
// others that they need take 0.1 s, which every tool and test would spend too.
struct VFFmpeg
{
  static const VFFmpeg* Get();  // null, after one warning, when the libraries are not installed

#define V_DECLARE_FUNCTION(name) decltype(&::name) name = nullptr;
  V_FFMPEG_FUNCTIONS(V_DECLARE_FUNCTION)
#undef V_DECLARE_FUNCTION
};
