/*
 * Evaluates a curve y(x) through points sorted by x, with an optional table of samples. GetValue
 * finds the segment by binary search, and EvaluatePiece solves its Bézier for x. Changing points
 * leaves the table as it was until UpdateCurve runs; CreateLookup and Serialize call it
 * themselves.
 */
#include "Engine/Base/Math/Curve.h"

#include "Engine/Base/Types/Archive.h"

#include <algorithm>

namespace
{
// Limits a tangent to the width of its segment and to the direction into it, so that x never decreases along the curve.
hkvVec2 FitTangent(hkvVec2 tangent, float width)
{
  if (tangent.x <= 0.0f)
    return {0.0f, tangent.y};
  // Scaling both parts keeps the slope: (4, 2) in a segment of width 2 becomes (2, 1).
  return tangent.x > width ? tangent * (width / tangent.x) : tangent;
}

float EvaluateBezier(float start, float startControl, float endControl, float end, float t)
{
  const float rest = 1.0f - t;
  return rest * rest * rest * start + 3.0f * rest * rest * t * startControl + 3.0f * rest * t * t * endControl +
         t * t * t * end;
}

float EvaluatePiece(const VCurvePoint& start, const VCurvePoint& end, float x)
{
  const hkvVec2 size = end.position - start.position;
  const float offset = x - start.position.x;
  if (offset == 0.0f)
    return start.position.y;
  // The width is not 0 here, because GetValue picks a segment whose end lies beyond x.
  if (start.tangentOut == hkvVec2() && end.tangentIn == hkvVec2())
    return start.position.y + size.y * (offset / size.x);

  const hkvVec2 startControl = FitTangent(start.tangentOut, size.x);
  // The incoming tangent points back from the end, so it is flipped for fitting. With size (4, 2),
  // a tangent of (-1, 0) puts the control point at (3, 2).
  const hkvVec2 endControl = size - FitTangent(end.tangentIn * -1.0f, size.x);
  float low = 0.0f;
  float high = 1.0f;
  for (int i = 0; i < 24; ++i)  // one bisection per binary digit of a float
  {
    // The wanted x stays between the positions at low and high. This relies on x never decreasing,
    // which FitTangent ensures.
    const float middle = (low + high) * 0.5f;
    (EvaluateBezier(0.0f, startControl.x, endControl.x, size.x, middle) < offset ? low : high) = middle;
  }
  return start.position.y + EvaluateBezier(0.0f, startControl.y, endControl.y, size.y, high);
}

bool IsLeftOfPoint(float x, const VCurvePoint& point)
{
  return x < point.position.x;
}
}

void VCurve2DBase::AddPoint(const VCurvePoint& point)
{
  // A point with the same x as others goes behind them.
  m_Points.insert(std::upper_bound(m_Points.begin(), m_Points.end(), point.position.x, IsLeftOfPoint), point);
}

void VCurve2DBase::SetPoint(int index, const VCurvePoint& point)
{
  // The new x may belong elsewhere in the order, so the point can have another index afterwards.
  m_Points.erase(m_Points.begin() + index);
  AddPoint(point);
}

void VCurve2DBase::Clear()
{
  m_Points.clear();
}

float VCurve2DBase::GetMaxX() const
{
  return m_Points.empty() ? 0.0f : m_Points.back().position.x;
}

float VCurve2DBase::GetValue(float x) const
{
  if (m_Points.empty())
    return 0.0f;
  const auto next = std::upper_bound(m_Points.begin(), m_Points.end(), x, IsLeftOfPoint);
  if (next == m_Points.begin())
    return m_Points.front().position.y;
  if (next == m_Points.end())
    return m_Points.back().position.y;
  return EvaluatePiece(next[-1], *next, x);
}

void VCurve2DBase::CreateLookup(int sampleCount, float range)
{
  m_Lookup.resize(static_cast<size_t>(std::max(sampleCount, 0)));
  m_LookupRange = range;
  UpdateCurve();
}

void VCurve2DBase::UpdateCurve()
{
  // At least 1, so that a single sample does not compute 0 / 0. Five samples over a range of 2 lie
  // at 0, 0.5, 1, 1.5 and 2.
  const float lastIndex = std::max(static_cast<float>(m_Lookup.size()) - 1.0f, 1.0f);
  for (size_t i = 0; i < m_Lookup.size(); ++i)
    m_Lookup[i] = GetValue(m_LookupRange * (static_cast<float>(i) / lastIndex));
}

float VCurve2DBase::GetLookupValue(float t) const
{
  if (m_Lookup.empty())
    return GetValue(t * m_LookupRange);
  const size_t lastIndex = m_Lookup.size() - 1;
  const float position = std::min(std::max(0.0f, t), 1.0f) * static_cast<float>(lastIndex);
  const size_t index = static_cast<size_t>(position);
  // At t = 1 there is no next sample to mix with.
  if (index >= lastIndex)
    return m_Lookup.back();
  const float share = position - static_cast<float>(index);
  return m_Lookup[index] + (m_Lookup[index + 1] - m_Lookup[index]) * share;
}

void VCurve2DBase::Serialize(VArchive& archive)
{
  constexpr size_t kBytesPerPoint = 6 * sizeof(float);
  std::vector<VCurvePoint> points = std::move(m_Points);
  points.resize(static_cast<size_t>(archive.ExchangeCount(static_cast<int32_t>(points.size()), kBytesPerPoint)));
  // A moved-from vector has no guaranteed content, so it is cleared before the points are added
  // again. When saving, this restores the same order.
  Clear();
  for (VCurvePoint& point : points)
  {
    for (hkvVec2* part : {&point.position, &point.tangentIn, &point.tangentOut})
    {
      archive.Exchange(part->x);
      archive.Exchange(part->y);
    }
    AddPoint(point);
  }
  UpdateCurve();
}

VSmartPtr<Curve2D> ReadCurve(VArchive& archive)
{
  VSmartPtr<Curve2D> curve = new Curve2D;
  archive.Exchange(*curve);
  return curve;
}

void ExchangeCurve(VArchive& archive, VSmartPtr<Curve2D>& curve)
{
  if (archive.IsLoading())
  {
    curve = ReadCurve(archive);
    return;
  }
  VCurve2DBase none;
  archive.Exchange(curve ? *curve : none);
}
