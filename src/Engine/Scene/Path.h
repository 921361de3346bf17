#pragma once

#include "Engine/Scene/Object3D.h"

#include <memory>
#include <vector>

class VisPath_cl;

enum class VPathNodeType : int32_t
{
  Linear = 0,
  Curved = 1
};  // of the segment that begins at the node

// A node in the world. Control vectors are offsets from it.
class VisPathNode_cl
{
public:
  VisPathNode_cl() = default;
  explicit VisPathNode_cl(const hkvVec3& position) : m_Position(position) {}

  const hkvVec3& GetPosition() const { return m_Position; }
  void SetPosition(const hkvVec3& position);
  const hkvVec3& GetControlVector(int index) const { return m_Control[index]; }  // 0 incoming, 1 outgoing
  void SetControlVectors(const hkvVec3& incoming, const hkvVec3& outgoing);
  VPathNodeType GetType() const { return m_Type; }
  void SetType(VPathNodeType type);
  int GetIndex() const { return m_Index; }
  VisPath_cl* GetPath() const { return m_Path; }

  void* m_UserData = nullptr;  // belongs to whoever sets it

private:
  friend class VisPath_cl;
  hkvVec3 m_Position;
  hkvVec3 m_Control[2] = {{-8, 0, 0}, {-8, 0, 0}};
  VPathNodeType m_Type = VPathNodeType::Linear;
  int m_Index = -1;
  VisPath_cl* m_Path = nullptr;
};

// A way through the level. On a closed path the last node repeats the first.
class VisPath_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  VisPath_cl();
  ~VisPath_cl() override;
  void Serialize(VArchive& archive) override;

  void AddPathNode(std::unique_ptr<VisPathNode_cl> node);
  VisPathNode_cl* GetPathNode(int index) const;  // null for a bad index
  int GetPathNodeCount() const { return static_cast<int>(m_Nodes.size()); }
  bool IsClosed() const { return m_IsClosed; }
  void SetClosed(bool closed) { m_IsClosed = closed; }

  float CalcLen();  // kept until a node is added or moved
  void ForgetLength() { m_Length = -1.0f; }

  // t outside 0..1 is clamped. False, untouched, for a path without nodes. The direction follows rising t and is never
  // zero; its length says nothing.
  bool EvalPoint(float t, hkvVec3& point, hkvVec3* direction = nullptr) const;  // t shared evenly by the segments
  bool EvalPointSmooth(float t, hkvVec3& point, hkvVec3* direction = nullptr);  // t by length: constant speed
  float GetNodeParameterSmooth(int index);                                      // where EvalPointSmooth meets the node

  void DrawPath(float width = 1.0f) const;

private:
  void UpdateLength();

  std::vector<std::unique_ptr<VisPathNode_cl>> m_Nodes;
  std::vector<float> m_SampleLengths;  // length up to evenly spaced samples of each segment
  float m_Length = -1.0f;
  bool m_IsClosed = false;
};
