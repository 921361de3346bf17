/*
 * Evaluates and measures a path whose nodes are joined by straight or cubic Bézier segments.
 * EvalPoint scales its parameter by the number of segments, while EvalPointSmooth first converts a
 * distance with a table of cumulative lengths; both then go through Evaluate, which picks the
 * segment's curve. GetSampleLengths builds the table on demand, and adding a node or changing one
 * through its setters clears it. When the path's transform changes, the nodes are moved along,
 * because they are stored in world space.
 */
#include "Engine/Scene/Path.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Render/Overlay/DebugDraw.h"

#include <algorithm>
#include <utility>

V_DEFINE_CLASS(VisPath_cl, VisObject3D_cl, Vision::EngineModule);
V_REGISTER_VARIABLES(VisPath_cl, VisPath_BuildVarList, "Path");

// The length table has this many entries per segment, so node i is at entry i * 16.
constexpr int kSamplesPerSegment = 16;  // samples for measuring lengths

// Nodes

void VisPathNode_cl::ForgetPathLength()
{
  // A node has no path until AddPathNode, and its setters may run before that.
  if (m_Path)
    m_Path->m_SampleLengths.clear();
}

void VisPathNode_cl::SetPosition(const hkvVec3& position)
{
  if (!position.IsValid())
    return;
  m_Position = position;
  ForgetPathLength();
}

void VisPathNode_cl::SetControlVectors(const hkvVec3& incoming, const hkvVec3& outgoing)
{
  // Both vectors are checked first, so a bad one leaves the old pair untouched.
  if (!incoming.IsValid() || !outgoing.IsValid())
    return;
  m_Control[0] = incoming;
  m_Control[1] = outgoing;
  ForgetPathLength();
}

void VisPathNode_cl::SetType(VPathNodeType type)
{
  m_Type = type;
  ForgetPathLength();
}

void VisPath_cl::AddPathNode(std::unique_ptr<VisPathNode_cl> node)
{
  // The index is taken before the node is appended, so the first node gets 0.
  node->m_Index = GetPathNodeCount();
  node->m_Path = this;
  m_Nodes.push_back(std::move(node));
  m_SampleLengths.clear();
}

VisPathNode_cl* VisPath_cl::GetPathNode(int index) const
{
  return index >= 0 && index < GetPathNodeCount() ? m_Nodes[static_cast<size_t>(index)].get() : nullptr;
}

void VisPath_cl::OnTransformChanged()
{
  // The transpose of a rotation is its inverse, so this is the turn since the last update: from 90
  // to 120 degrees about one axis, it turns by 30.
  const hkvMat3 turn = GetRotationMatrix() * m_NodesRotation.GetTransposed();
  for (const std::unique_ptr<VisPathNode_cl>& node : m_Nodes)
  {
    // The offset from the old path position is turned and applied to the new one. Control vectors
    // are relative to their node, so they are only turned.
    node->SetPosition(GetPosition() + turn * (node->GetPosition() - m_NodesPosition));
    node->SetControlVectors(turn * node->GetControlVector(0), turn * node->GetControlVector(1));
  }
  // These must be stored after the loop, which still needs the old position.
  m_NodesPosition = GetPosition();
  m_NodesRotation = GetRotationMatrix();
}

// Archives

void VisPath_cl::VisPath_BuildVarList(VARIABLE_LIST& list)
{
  list.Add<&VisPath_cl::m_IsClosed>("closed", "FALSE", "The last node leads back to the first");
}

void VisPath_cl::Serialize(VArchive& archive)
{
  VisObject3D_cl::Serialize(archive);
  archive.ExchangeVersion(1);
  // The loop is closed before the nodes are counted, so that the added node is saved as well.
  if (archive.IsSaving())
    CloseLoop();
  archive.Exchange(m_IsClosed);
  // The size is that of one node in the archive: three vectors and a 32-bit type.
  const int32_t count = archive.ExchangeCount(GetPathNodeCount(), 3 * sizeof(hkvVec3) + sizeof(int32_t));
  if (archive.IsLoading())
    m_Nodes.clear();
  for (int32_t i = 0; i < count; ++i)
  {
    if (archive.IsLoading())
      AddPathNode(std::make_unique<VisPathNode_cl>());
    m_Nodes[static_cast<size_t>(i)]->Serialize(archive);
  }
}

void VisPathNode_cl::Serialize(VArchive& archive)
{
  // Loaded values pass through the setters, so non-finite ones leave the node's current values in
  // place. When saving, the setters only store the same values again.
  hkvVec3 position = m_Position;
  hkvVec3 control[2] = {m_Control[0], m_Control[1]};
  archive.Exchange(position, control[0], control[1], m_Type);
  SetPosition(position);
  SetControlVectors(control[0], control[1]);
}

void VisPath_cl::CloseLoop()
{
  // Nodes A, B, C become A, B, C, A, and a second call changes nothing. A single node is repeated
  // too, since it can't count as its own end.
  if (!m_IsClosed || m_Nodes.empty() || (m_Nodes.size() > 1 && m_Nodes.back()->m_Position == m_Nodes[0]->m_Position))
    return;
  auto last = std::make_unique<VisPathNode_cl>(m_Nodes[0]->m_Position);
  last->SetControlVectors(m_Nodes[0]->m_Control[0], m_Nodes[0]->m_Control[1]);
  // A segment takes its type from its first node, so this one matters only if another node
  // follows.
  last->SetType(m_Nodes[0]->m_Type);
  AddPathNode(std::move(last));
}

// Evaluation

struct VisPath_cl::Curve
{
  hkvVec3 points[4];  // start, two control points and end

  hkvVec3 GetPoint(float t) const
  {
    // At t = 0.5 the four points weigh 1/8, 3/8, 3/8 and 1/8.
    const float rest = 1.0f - t;
    return points[0] * (rest * rest * rest) + points[1] * (3.0f * rest * rest * t) + points[2] * (3.0f * rest * t * t) +
           points[3] * (t * t * t);
  }
  hkvVec3 GetTangent(float t) const
  {
    // This is the derivative without its factor of 3, so only its direction is meaningful, not its
    // length.
    const float rest = 1.0f - t;
    return (points[1] - points[0]) * (rest * rest) + (points[2] - points[1]) * (2.0f * rest * t) +
           (points[3] - points[2]) * (t * t);
  }
};

VisPath_cl::Curve VisPath_cl::GetCurve(int segment) const
{
  const VisPathNode_cl& from = *GetPathNode(segment);
  const VisPathNode_cl& to = *GetPathNode(segment + 1);
  if (from.m_Type == VPathNodeType::Curved)
    return {{from.m_Position, from.m_Position + from.m_Control[1], to.m_Position + to.m_Control[0], to.m_Position}};
  // Control points at the thirds make the cubic a straight line at constant speed: with 0, 3, 6
  // and 9, t = 0.5 gives 4.5.
  const hkvVec3 third = (to.m_Position - from.m_Position) / 3.0f;
  return {{from.m_Position, from.m_Position + third, to.m_Position - third, to.m_Position}};
}

hkvVec3 VisPath_cl::GetDirection(int segment, float t) const
{
  const Curve curve = GetCurve(segment);
  // If a control vector is zero, the tangent at its node is zero, too. Then the direction leads to the next control
  // point.
  const auto& points = curve.points;
  // The last choice is the line from start to end. If that is zero as well, the neighbouring
  // segments decide.
  for (const hkvVec3& way :
       {curve.GetTangent(t), t < 0.5f ? points[2] - points[0] : points[3] - points[1], points[3] - points[0]})
  {
    if (!way.IsZero())
      return way;
  }
  return GetDirectionNear(segment);
}

// Returns the direction of the next segment that has a length, or of the last one before. Nodes may share a position.
hkvVec3 VisPath_cl::GetDirectionNear(int segment) const
{
  // Only node positions count here. With nodes at x = 0, 0 and 5, segment 0 has no length and gets
  // (5, 0, 0) from segment 1.
  const auto getWay = [this](int i) { return GetPathNode(i + 1)->m_Position - GetPathNode(i)->m_Position; };
  for (int i = segment; i < GetSegmentCount(); ++i)
  {
    if (!getWay(i).IsZero())
      return getWay(i);
  }
  for (int i = segment - 1; i >= 0; --i)
  {
    if (!getWay(i).IsZero())
      return getWay(i);
  }
  // All nodes share one position, so a fixed axis keeps the direction from being zero.
  return {1, 0, 0};
}

// Returns a point on the path. The parameter counts nodes: 1.5 is in the middle of the second segment.
bool VisPath_cl::Evaluate(float nodes, hkvVec3& point, hkvVec3* direction) const
{
  if (m_Nodes.empty())
    return false;
  // The end of the path belongs to the last segment: with three nodes, 2.0 gives segment 1 and t =
  // 1. A single node gives segment -1, which means that there is no curve.
  const int segment = std::min(static_cast<int>(nodes), GetSegmentCount() - 1);
  const float t = nodes - static_cast<float>(segment);
  const bool hasSegments = segment >= 0;
  point = hasSegments ? GetCurve(segment).GetPoint(t) : m_Nodes[0]->m_Position;
  if (direction)
    *direction = hasSegments ? GetDirection(segment, t) : hkvVec3(1, 0, 0);
  return true;
}

static float ClampParameter(float t)
{
  // NaN has to be caught here, because Evaluate converts the parameter to an integer.
  return t > 0.0f ? std::min(t, 1.0f) : 0.0f;  // also 0 for NaN
}

bool VisPath_cl::EvalPoint(float t, hkvVec3& point, hkvVec3* direction) const
{
  // With five nodes, t = 0.375 becomes 1.5, the middle of the second segment.
  return Evaluate(ClampParameter(t) * static_cast<float>(GetSegmentCount()), point, direction);
}

bool VisPath_cl::EvalPointSmooth(float t, hkvVec3& point, hkvVec3* direction) const
{
  const std::vector<float>& lengths = GetSampleLengths();
  const float length = ClampParameter(t) * lengths.back();
  // The first entry is 0 and the length is never below it, so the entry found always has a
  // predecessor. The predecessor is not above the length and the entry is, so the division below
  // can't be by zero.
  const auto next = std::ranges::upper_bound(lengths, length);
  // This is the case at t = 1 and for a path without length or nodes.
  if (next == lengths.end())
    return Evaluate(static_cast<float>(GetSegmentCount()), point, direction);
  // With entries 0, 10 and 20 and a length of 15, next has index 2 and the result is 2 - 5 / 10 =
  // 1.5 samples.
  const float samples = static_cast<float>(next - lengths.begin()) - (*next - length) / (*next - next[-1]);
  return Evaluate(samples / kSamplesPerSegment, point, direction);
}

float VisPath_cl::CalcLen() const
{
  return GetSampleLengths().back();
}

float VisPath_cl::GetNodeParameterSmooth(int index) const
{
  const int last = std::max(GetSegmentCount(), 0);
  index = std::clamp(index, 0, last);
  // The ends are exact without the table. A path with one node or none gives 0.
  if (index == 0 || index == last)
    return index == 0 ? 0.0f : 1.0f;
  const float length = CalcLen();
  const float lengthToNode = GetSampleLengths()[static_cast<size_t>(index * kSamplesPerSegment)];
  return length > 0.0f ? lengthToNode / length : 0.0f;
}

const std::vector<float>& VisPath_cl::GetSampleLengths() const
{
  if (!m_SampleLengths.empty())
    return m_SampleLengths;
  // The sum is kept in double so that rounding errors don't build up over many short pieces.
  double length = 0.0;
  // The leading 0 keeps the table from being empty even without segments, so callers may use
  // back(). Three nodes give 1 + 2 * 16 = 33 entries.
  m_SampleLengths.push_back(0.0f);
  for (int segment = 0; segment < GetSegmentCount(); ++segment)
  {
    const Curve curve = GetCurve(segment);
    hkvVec3 last = curve.points[0];
    for (int i = 1; i <= kSamplesPerSegment; ++i)
    {
      const hkvVec3 point = curve.GetPoint(static_cast<float>(i) / kSamplesPerSegment);
      length += last.GetDistanceTo(point);
      m_SampleLengths.push_back(static_cast<float>(length));
      last = point;
    }
  }
  return m_SampleLengths;
}

void VisPath_cl::DrawPath(float width) const
{
  for (int segment = 0; segment < GetSegmentCount(); ++segment)
  {
    const Curve curve = GetCurve(segment);
    // A straight segment needs just one line.
    const int lineCount = GetPathNode(segment)->m_Type == VPathNodeType::Curved ? kSamplesPerSegment : 1;
    for (int i = 0; i < lineCount; ++i)
    {
      const float step = 1.0f / static_cast<float>(lineCount);
      VDebugDraw::Line(curve.GetPoint(static_cast<float>(i) * step), curve.GetPoint(static_cast<float>(i + 1) * step),
                       VColorRef(255, 255, 255), false, width);
    }
  }
}
