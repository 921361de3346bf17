#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Media/Sound/SampleSource.h"

#include <memory>

class VSoundDevice;
class VSoundVoice;

// The sound of a video, and its clock. The clock advances with the frame time and is corrected towards the sound that
// is being heard. So it runs smoothly, and goes on when the samples have ended or the device fails.
class VSoundStream : public VRefTarget
{
public:
  VSoundStream(std::unique_ptr<VSampleSource> source, float volume) : m_Source(std::move(source)), m_Volume(volume) {}

  double GetTime() const { return m_Time; }           // seconds since the start; never goes back
  float GetFrameTime() const { return m_FrameTime; }  // seconds of the last update
  // Seconds, as the device has reported it; negative before the first report.
  double GetHeardTime() const { return m_LatestHeardTime; }
  bool IsStopped() const { return m_IsStopped; }
  void Stop();

  void Update(VSoundDevice* device, float seconds);  // called by the sound manager; the device may be null

private:
  void Start(VSoundDevice* device);
  double GetCorrection(float seconds);

  std::shared_ptr<VSampleSource> m_Source;
  float m_Volume;
  VSoundDevice* m_Device = nullptr;
  VSoundVoice* m_Voice = nullptr;
  bool m_HasStarted = false;
  bool m_IsStopped = false;
  double m_Time = 0.0;
  float m_FrameTime = 0.0f;
  double m_LatestHeardTime = -1.0;
  float m_StalledSeconds = 0.0f;  // time since the device last advanced
};
