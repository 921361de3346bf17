/*
 * Supplies the sound of a video as stereo floats at the mix rate. Read decodes until it has enough
 * samples: DecodeMore appends the converted samples of one frame to m_Pending, and Read takes them
 * from the front. The first frame sets up the converter through Begin, because the format is only
 * known then. The end of the file, an error or a change of format ends the sound for good.
 */
#include "Engine/Media/Video/VideoSound.h"

#include "Engine/Media/Sound/SoundManager.h"
#include "Engine/Media/Video/FFmpeg.h"
#include "Engine/Media/Video/MediaDecoder.h"

#include <algorithm>

namespace
{
class VideoSound final : public VSampleSource
{
public:
  explicit VideoSound(const VFFmpeg& ffmpeg) : m_FFmpeg(ffmpeg), m_Decoder(ffmpeg) {}
  ~VideoSound() override { m_FFmpeg.swr_free(&m_Converter); }

  bool Open(const VString& path) { return m_Decoder.Open(path, VMediaKind::Sound); }

  int GetChannelCount() const override { return kChannelCount; }
  int GetSampleRate() const override { return VSoundManager::kMixRate; }
  size_t Read(std::span<float> samples) override
  {
    while (m_Pending.size() < samples.size() && !m_HasEnded)
      m_HasEnded = !DecodeMore();
    // Fewer samples than asked for come back only at the end: with 600 left, a request for 1024
    // gives 600 and the next gives 0.
    const auto end = m_Pending.begin() + static_cast<ptrdiff_t>(std::min(m_Pending.size(), samples.size()));
    const auto count = static_cast<size_t>(std::copy(m_Pending.begin(), end, samples.begin()) - samples.begin());
    m_Pending.erase(m_Pending.begin(), end);
    return count;
  }

private:
  static constexpr int kChannelCount = 2;

  struct SampleFormat
  {
    int type;
    int rate;
    int channelCount;

    static SampleFormat Of(const AVFrame& frame)
    {
      return {frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
    }
    bool operator==(const SampleFormat&) const = default;
  };

  // Sets up the converter and fills the time before the first frame with silence.
  bool Begin(const AVFrame& frame)
  {
    m_Format = SampleFormat::Of(frame);
    // The cast comes before the doubling, so the silence holds whole pairs. At a rate of 48000, a
    // first frame at 0.5 s puts 2 * 24000 zeros in front.
    m_Pending.resize(kChannelCount * static_cast<size_t>(m_Decoder.GetFrameTime() * GetSampleRate()));
    AVChannelLayout input, output;
    m_FFmpeg.av_channel_layout_default(&input, m_Format.channelCount);
    m_FFmpeg.av_channel_layout_default(&output, kChannelCount);
    return m_FFmpeg.swr_alloc_set_opts2(&m_Converter, &output, AV_SAMPLE_FMT_FLT, GetSampleRate(), &input,
                                        static_cast<AVSampleFormat>(m_Format.type), m_Format.rate, 0, nullptr) >= 0 &&
           m_FFmpeg.swr_init(m_Converter) >= 0;
  }

  bool DecodeMore()
  {
    const AVFrame* frame = m_Decoder.DecodeFrame();
    // Begin stores the first frame's format, so that frame passes the comparison. The converter is
    // set up for this one format only.
    if (!frame || (!m_Converter && !Begin(*frame)) || SampleFormat::Of(*frame) != m_Format)
      return false;
    const size_t start = m_Pending.size();
    // An upper bound that includes samples held back in the converter; the vector is cut to the
    // real count afterwards. Counts are per channel, so 1000 samples take 2000 floats.
    const int room = std::max(0, m_FFmpeg.swr_get_out_samples(m_Converter, frame->nb_samples));
    m_Pending.resize(start + kChannelCount * static_cast<size_t>(room));
    auto* target = reinterpret_cast<uint8_t*>(m_Pending.data() + start);
    const int count = m_FFmpeg.swr_convert(m_Converter, &target, room,
                                           const_cast<const uint8_t**>(frame->extended_data), frame->nb_samples);
    m_Pending.resize(start + kChannelCount * static_cast<size_t>(std::max(count, 0)));
    LimitSamples(std::span(m_Pending).subspan(start));
    return count >= 0;
  }

  const VFFmpeg& m_FFmpeg;
  VMediaDecoder m_Decoder;
  SwrContext* m_Converter = nullptr;
  SampleFormat m_Format = {};    // format of the converter's input
  std::vector<float> m_Pending;  // converted samples that have not been read yet
  bool m_HasEnded = false;
};
}

std::unique_ptr<VSampleSource> OpenVideoSound(const VFFmpeg& ffmpeg, const VString& path)
{
  auto sound = std::make_unique<VideoSound>(ffmpeg);
  return sound->Open(path) ? std::move(sound) : nullptr;
}
