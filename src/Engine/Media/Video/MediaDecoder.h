#pragma once

#include "Engine/Base/VString.h"

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct VFFmpeg;

enum class VMediaKind
{
  Pictures,
  Sound
};

// Decodes the pictures or the sound of a video file. Each decoder opens the file for itself, so they never wait for
// each other.
class VMediaDecoder
{
public:
  explicit VMediaDecoder(const VFFmpeg& ffmpeg) : m_FFmpeg(ffmpeg) {}
  ~VMediaDecoder();
  VMediaDecoder(const VMediaDecoder&) = delete;
  VMediaDecoder& operator=(const VMediaDecoder&) = delete;

  bool Open(const VString& path, VMediaKind kind);
  const VFFmpeg& GetFFmpeg() const { return m_FFmpeg; }
  const AVCodecContext& GetCodec() const { return *m_Codec; }

  const AVFrame* DecodeFrame();                        // valid until the next call; null at the end and after an error
  double GetFrameTime() const { return m_FrameTime; }  // time of that frame in seconds; never goes back
  VString GetError() const;                            // empty unless something has failed

private:
  bool Succeeds(int result);
  bool SendPacket();
  void UpdateFrameTime();

  const VFFmpeg& m_FFmpeg;
  AVFormatContext* m_File = nullptr;
  AVCodecContext* m_Codec = nullptr;
  AVPacket* m_Packet = nullptr;
  AVFrame* m_Frame = nullptr;
  int m_StreamIndex = -1;
  int m_Error = 0;
  double m_FrameTime = 0.0;
};
