#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"

#include <vector>

class VArchive;

struct VCurvePoint
{
  hkvVec2 position;
  hkvVec2 tangentIn;   // offset from the point
  hkvVec2 tangentOut;  // offset from the point
};

// A function y(x) made of cubic Bézier segments; zero tangents give straight lines. A curve without points means "no
// curve", so callers should test HasPoints.
class VCurve2DBase
{
public:
  bool HasPoints() const { return !m_Points.empty(); }
  int GetPointCount() const { return static_cast<int>(m_Points.size()); }
  const VCurvePoint& GetPoint(int index) const { return m_Points[static_cast<size_t>(index)]; }
  void AddPoint(const VCurvePoint& point);  // kept in order of x
  void SetPoint(int index, const VCurvePoint& point);
  void Clear();

  float GetMaxX() const;          // 0 without points
  float GetValue(float x) const;  // clamped to the end values; 0 without points

  // Builds a lookup table of evenly spaced samples over x = 0 .. range, to be read with t = 0 .. 1.
  void CreateLookup(int sampleCount, float range = 1.0f);
  void UpdateCurve();  // rebuilds the lookup table after points have changed
  float GetLookupValue(float t) const;

  void Serialize(VArchive& archive);

private:
  std::vector<VCurvePoint> m_Points;
  std::vector<float> m_Lookup;
  float m_LookupRange = 1.0f;
};

class VCurve2D : public VCurve2DBase
{};

// A reference-counted curve.
class Curve2D : public VCurve2DBase, public VRefTarget
{};

VSmartPtr<Curve2D> ReadCurve(VArchive& archive);                   // always a new curve, maybe without points
void ExchangeCurve(VArchive& archive, VSmartPtr<Curve2D>& curve);  // null is written as a curve without points
