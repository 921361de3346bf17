#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

// The luminances that tone mapping turns into black and white, and the scene's average.
struct ExposureWindow
{
  float minimum = 0.0f;
  float maximum = 0.0f;
  float middle = 0.0f;
};

// How the histogram is divided and how the eye follows it. Shares run from 0 to 1.
struct AdaptationSettings
{
  float bucketExponent = 3.0f;  // above 1 the dark buckets are narrower
  float histogramMax = 1.75f;   // luminance at the end of the last bucket
  float dropLowerShare = 0.0f;
  float dropUpperShare = 0.0f;
  float shareToExpose = 0.75f;  // of the pixels, which the window must hold
  float speedUp = 1.25f;        // per second, while the scene gets brighter
  float speedDown = 0.75f;

  float GetBucketStart(int bucket) const;  // luminance; bucket 48 is the end of the last one
};

// The scene's pixels counted by luminance. An occlusion query measures one bucket a frame, crowded ones more often.
class LuminanceHistogram
{
public:
  static constexpr int kBucketCount = 48;
  using Counts = std::array<float, kBucketCount>;

  explicit LuminanceHistogram(const InferredRenderingSystem& node);

  void Measure(const AdaptationSettings& settings);     // changes the current context
  bool IsComplete() const;                              // every bucket has been measured
  const Counts& GetCounts() const { return m_Counts; }  // in pixels of the scene

  void DrawOverlay(const AdaptationSettings& settings, const ExposureWindow& window) const;

private:
  struct Bucket
  {
    float priority = 0.0f;  // the highest is measured next
    int age = 0;            // measurements of other buckets since its own
    bool isMeasured = false;
  };
  void CollectResult();  // never waits
  void ChooseNextBucket();

  EffectPass m_Pass;
  VSmartPtr<VisRenderContext_cl> m_SampleContext;  // each of its pixels samples one pixel of the scene
  int m_SampleCount = 0;
  float m_PixelCount = 0.0f;  // of the scene
  VOcclusionQuery m_Query;
  int m_CurrentBucket = 0;
  Counts m_Counts{};
  std::array<Bucket, kBucketCount> m_Buckets;
};

// Moves the window towards the luminances that most pixels have. An empty histogram leaves it as it is.
ExposureWindow AdaptExposure(const ExposureWindow& window, const LuminanceHistogram::Counts& counts,
                             const AdaptationSettings& settings, float seconds);
