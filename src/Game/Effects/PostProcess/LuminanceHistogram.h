#pragma once

#include "Game/Effects/PostProcess/EffectPass.h"

#include <array>

// The luminances that tone mapping displays as black and white, and the average of the scene.
struct ExposureWindow
{
  float minimum = 0.0f;
  float maximum = 0.0f;
  float middle = 0.0f;
};

// Defines the buckets of the histogram and the speed of the eye's adaptation. Shares range from 0 to 1.
struct AdaptationSettings
{
  float bucketExponent = 3.0f;  // if above 1, dark buckets are narrower
  float histogramMax = 1.75f;   // luminance at the end of the last bucket
  float dropLowerShare = 0.0f;
  float dropUpperShare = 0.0f;
  float shareToExpose = 0.75f;  // share of the pixels that the exposure window must contain
  float speedUp = 1.25f;        // speed per second while the scene becomes brighter
  float speedDown = 0.75f;

  float GetBucketStart(int bucket) const;  // returns a luminance; bucket 48 stands for the end of the last one
};

// Counts the scene's pixels by luminance. An occlusion query measures one bucket in each frame; full buckets are
// measured more often.
class LuminanceHistogram
{
public:
  static constexpr int kBucketCount = 48;
  using Counts = std::array<float, kBucketCount>;

  explicit LuminanceHistogram(const InferredRenderingSystem& node);

  void Measure(const AdaptationSettings& settings);     // changes the current context
  bool IsComplete() const;                              // true if every bucket has been measured
  const Counts& GetCounts() const { return m_Counts; }  // in pixels of the scene

  void DrawOverlay(const AdaptationSettings& settings, const ExposureWindow& window) const;

private:
  struct Bucket
  {
    float priority = 0.0f;  // the bucket with the highest priority is measured next
    int age = 0;            // number of measurements of other buckets since the last one of this bucket
    bool isMeasured = false;
  };
  void CollectResult();  // doesn't wait for the graphics card
  void ChooseNextBucket();

  EffectPass m_Pass;
  VSmartPtr<VisRenderContext_cl> m_SampleContext;  // each of its pixels samples one pixel of the scene
  int m_SampleCount = 0;
  float m_PixelCount = 0.0f;  // number of pixels in the scene
  VOcclusionQuery m_Query;
  int m_CurrentBucket = 0;
  Counts m_Counts{};
  std::array<Bucket, kBucketCount> m_Buckets;
};

// Moves the window towards the luminances of most pixels. If the histogram is empty, the window stays unchanged.
ExposureWindow AdaptExposure(const ExposureWindow& window, const LuminanceHistogram::Counts& counts,
                             const AdaptationSettings& settings, float seconds);
