/*
 * Samples the scene at a reduced size and finds by occlusion queries how many of its pixels lie in
 * each luminance bucket. Each call of Measure first stores the result of an earlier query, which
 * also chooses the next bucket, and then starts a query for that bucket. The counts therefore come
 * from different frames. AdaptExposure trims the counts, finds the range of buckets worth showing
 * and moves the window there step by step. DrawOverlay shows counts and window on the same curved
 * scale that defines the buckets.
 */
#include "Game/Effects/PostProcess/LuminanceHistogram.h"

#include "Engine/Render/Overlay/Draw2D.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/Rendering/InferredRenderingSystem.h"
#include "Game/Rendering/Materials/VaelCompiledShaderPass.h"

#include <algorithm>
#include <cmath>
#include <numeric>

static constexpr int kLastBucket = LuminanceHistogram::kBucketCount - 1;

float AdaptationSettings::GetBucketStart(int bucket) const
{
  // With the default settings, bucket 24 starts at 1.75 * 0.5^3 = 0.21875, and bucket 48 gives
  // exactly histogramMax.
  return histogramMax * std::pow(static_cast<float>(bucket) / LuminanceHistogram::kBucketCount, bucketExponent);
}

static float GetBucketMiddle(const AdaptationSettings& settings, int bucket)
{
  return (settings.GetBucketStart(bucket) + settings.GetBucketStart(bucket + 1)) * 0.5f;
}

// Measuring

LuminanceHistogram::LuminanceHistogram(const InferredRenderingSystem& node)
    : m_Pass("ShaderLibs/ToneMapping.ShaderLib", "Histogram_OcclusionCheck")
{
  constexpr int kSampleSpacing = 8;  // pixels; some thousand samples are accurate enough
  VTextureObject& scene = *node.GetSceneColorTarget();
  // A scene of 1280 x 720 pixels gives 160 x 90 = 14400 samples.
  m_SampleContext = CreateScratchContext(node, "VaelToneMapping : Histogram", scene.GetWidth() / kSampleSpacing,
                                         scene.GetHeight() / kSampleSpacing, VTextureFormat::Color32, 0);
  const VTextureObject& samples = *m_SampleContext->GetRenderTarget(0);
  m_SampleCount = samples.GetWidth() * samples.GetHeight();
  m_PixelCount = static_cast<float>(scene.GetWidth() * scene.GetHeight());
  m_Pass.Set("InvTexSizeMask", GetInverseAndSize(scene));
  m_Pass.SetTexture(0, &scene);
}

void LuminanceHistogram::Measure(const AdaptationSettings& settings)
{
  constexpr float kBrightest = 1024.0f;
  // This must come first: it files the result under m_CurrentBucket and only then moves on to
  // another bucket.
  CollectResult();
  const auto* pass = VCast<HistogramOcclusionCheckShaderPass>(m_Pass.Get());
  // While a query is in progress, no other is started, so m_CurrentBucket still names the bucket
  // that the query measures.
  if (!pass || m_Query.IsInProgress() || !m_SampleContext->Activate())
    return;
  // The last bucket is extended far beyond histogramMax, so that very bright pixels are counted
  // there instead of being lost.
  SetPassParameter2F(*pass, settings.GetBucketStart(m_CurrentBucket),
                     m_CurrentBucket == kLastBucket ? kBrightest : settings.GetBucketStart(m_CurrentBucket + 1));
  if (!m_Query.Begin())
    return;
  m_Pass.Draw();
  m_Query.End();
}

void LuminanceHistogram::CollectResult()
{
  int samples = 0;
  // A result above the number of samples is dropped. The current bucket then stays the same and is
  // measured again.
  if (!m_Query.TakeResult(samples) || samples > m_SampleCount)
    return;
  const auto index = static_cast<size_t>(m_CurrentBucket);
  // Scales samples up to pixels of the scene: 3600 of 14400 samples are a quarter, which is 230400
  // of 921600 pixels.
  m_Counts[index] = static_cast<float>(samples) / static_cast<float>(m_SampleCount) * m_PixelCount;
  // Also resets priority and age to 0, so this must happen before the next bucket is chosen.
  m_Buckets[index] = {.isMeasured = true};
  ChooseNextBucket();
}

void LuminanceHistogram::ChooseNextBucket()
{
  constexpr float kWeightOfPixels = 12.0f;
  m_CurrentBucket = static_cast<int>(std::ranges::max_element(m_Buckets, {}, &Bucket::priority) - m_Buckets.begin());
  for (size_t i = 0; i < m_Buckets.size(); ++i)
  {
    // A bucket with a quarter of the pixels gains 0.25 * 12 + 1 = 4 each time, an empty one gains
    // 1. Thus empty buckets get their turn as well, only later.
    m_Buckets[i].priority += m_Counts[i] / m_PixelCount * kWeightOfPixels + 1.0f;
    ++m_Buckets[i].age;
  }
}

bool LuminanceHistogram::IsComplete() const
{
  return std::ranges::all_of(m_Buckets, &Bucket::isMeasured);
}

// Adapting

namespace
{
struct TrimmedHistogram
{
  int firstBucket = 0;  // first bucket after the ignored dark ones
  float average = 0.0f;
};

// The total must be above 0. With dropLowerShare = 0, empty dark buckets are still skipped,
// because their cumulative share is 0. If everything is dropped, firstBucket ends up one past the
// last bucket.
TrimmedHistogram TrimHistogram(const LuminanceHistogram::Counts& counts, float total,
                               const AdaptationSettings& settings)
{
  TrimmedHistogram trimmed;
  float cumulative = 0.0f, weightedSum = 0.0f, included = 0.0f;
  for (int i = 0; i <= kLastBucket; ++i)
  {
    const float count = std::max(counts[static_cast<size_t>(i)], 0.0f);
    cumulative += count / total;
    // A bucket that crosses the limit is kept whole: with a limit of 0.1 and two buckets of 0.06
    // each, only the first is dropped. At the bright end, a bucket is kept in spite of the limit
    // if nothing was included before it or if it alone holds at least dropUpperShare.
    if (cumulative <= settings.dropLowerShare)
      ++trimmed.firstBucket;
    else if (included == 0.0f || cumulative <= 1.0f - settings.dropUpperShare ||
             count / total >= settings.dropUpperShare)
    {
      weightedSum += GetBucketMiddle(settings, i) * count;
      included += count;
    }
  }
  trimmed.average = weightedSum / std::max(included, 1.0f);
  return trimmed;
}

// Extends a range of buckets until it contains the wanted number of pixels. In each step, it grows towards the side
// with more remaining pixels.
std::pair<int, int> FindExposedBuckets(const LuminanceHistogram::Counts& counts, int start, float wanted)
{
  const auto sum = [&](int from, int to) { return std::accumulate(&counts[0] + from, &counts[0] + to, 0.0f); };
  // The start can be one past the last bucket if all buckets were dropped.
  int low = std::min(start, kLastBucket), high = low;
  // For counts of 10, 40, 30 and 20, start 1 and 75 wanted pixels, the sum grows from 40 to 70 to
  // 90, and the range is 1 to 3. At the last bucket the upper sum is 0, so high can't leave the
  // array. The loop gives up when neither side has anything to add.
  while (sum(low, high + 1) < wanted)
  {
    if (sum(high + 1, kLastBucket + 1) > sum(0, low))
      ++high;
    else if (low > 0)
      --low;
    else
      break;
  }
  return {low, high};
}
}

ExposureWindow AdaptExposure(const ExposureWindow& window, const LuminanceHistogram::Counts& counts,
                             const AdaptationSettings& settings, float seconds)
{
  const float total = std::accumulate(counts.begin(), counts.end(), 0.0f);
  if (total <= 0.0f)
    return window;
  const TrimmedHistogram trimmed = TrimHistogram(counts, total, settings);
  const auto [low, high] = FindExposedBuckets(counts, trimmed.firstBucket, settings.shareToExpose * total);
  const float targetMinimum = settings.GetBucketStart(low), targetMaximum = settings.GetBucketStart(high + 1);

  // At 0.02 seconds and a speed of 1.25, the window moves by 0.025 of the remaining distance. The
  // limit of 1 keeps a long frame from overshooting the target.
  const float step =
      std::clamp(seconds * (trimmed.average > window.middle ? settings.speedUp : settings.speedDown), 0.0f, 1.0f);
  const float maximum = std::lerp(window.maximum, targetMaximum, step);
  // The minimum is lowered if needed, so that the window is at least as wide as the target. A
  // window from 0.5 to 1 with a target from 0 to 1 gets the minimum 0 at once.
  return {std::min(std::lerp(window.minimum, targetMinimum, step), maximum - (targetMaximum - targetMinimum)), maximum,
          std::lerp(window.middle, trimmed.average, step)};
}

// The overlay

// Returns red for a bucket that was just measured, and blue after all others have been measured, too.
static VColorRef GetBucketColor(int age)
{
  // At age 24 both colours have half their weight, so red is 137. From age 48 on, no red part is
  // left.
  const float old = static_cast<float>(age) / LuminanceHistogram::kBucketCount, fresh = std::max(1.0f - old, 0.0f);
  const auto mix = [&](float blue, float red) { return static_cast<int>(std::min(blue * old + red * fresh, 255.0f)); };
  return {mix(20, 255), mix(20, 20), mix(255, 20), mix(180, 250)};
}

void LuminanceHistogram::DrawOverlay(const AdaptationSettings& settings, const ExposureWindow& window) const
{
  constexpr float kLeft = 10.0f, kTop = 10.0f, kWidth = 200.0f, kHeight = 40.0f;
  const auto getX = [&](float luminance) {
    // Inverts the curve of GetBucketStart, so the buckets are evenly spaced on the screen.
    // Luminances above histogramMax land to the right of the diagram.
    return kLeft + kWidth * std::pow(std::max(luminance, 0.0f) / settings.histogramMax, 1.0f / settings.bucketExponent);
  };
  // The lower limit prevents a division by zero while all counts are 0.
  const float highest = std::max(std::ranges::max(m_Counts), 0.0001f);
  VDraw2D::Begin();
  for (int i = 0; i <= kLastBucket; ++i)
  {
    const float range = (settings.GetBucketStart(i + 1) - settings.GetBucketStart(i)) / settings.histogramMax;
    // A bucket covering 1/48 of the luminance range would be 3 pixels wide. The limits keep narrow
    // dark bars visible and stop wide ones at the bucket spacing of about 4 pixels.
    const float width = std::clamp(range * 3.0f * kBucketCount, 1.0f, kWidth / kBucketCount);
    // An empty bucket still gets a bar 1 pixel high, so its colour shows its age.
    const float height = kHeight * (m_Counts[static_cast<size_t>(i)] * 0.975f / highest + 0.025f);
    VDraw2D::Rectangle(getX(GetBucketMiddle(settings, i)) - width * 0.5f, kTop + kHeight - height, width, height,
                       GetBucketColor(m_Buckets[static_cast<size_t>(i)].age));
  }
  const auto drawMark = [&](float luminance, VColorRef color) {
    VDraw2D::Rectangle(getX(luminance) - 0.5f, kTop, 1.0f, kHeight, color);
  };
  drawMark(window.minimum, {255, 0, 0, 240});
  drawMark(window.maximum, {0, 255, 0, 240});
  drawMark(window.middle, {0, 255, 255, 240});
  VDraw2D::End();
}
