#pragma once

#include "Engine/Scene/Object3D.h"

#include <memory>
#include <vector>

class VisPath_cl;

enum class VPathNodeType : int32_t
{
  Linear = 0,
  Curved = 1
};  // type of the segment that begins at the node

// A path node in world space. Control vectors are relative to its position. Setters ignore non-finite values.
class VisPathNode_cl
{
public:
  VisPathNode_cl() = default;
  explicit VisPathNode_cl(const hkvVec3& position) { SetPosition(position); }

  const hkvVec3& GetPosition() const { return m_Position; }
  void SetPosition(const hkvVec3& position);
  const hkvVec3& GetControlVector(int index) const { return m_Control[index]; }  // index 0: incoming, 1: outgoing
  void SetControlVectors(const hkvVec3& incoming, const hkvVec3& outgoing);
  VPathNodeType GetType() const { return m_Type; }
  void SetType(VPathNodeType type);
  int GetIndex() const { return m_Index; }
  VisPath_cl* GetPath() const { return m_Path; }
  void Serialize(VArchive& archive);

  void* m_UserData = nullptr;  // not owned by the node

private:
  friend class VisPath_cl;
  void ForgetPathLength();

  hkvVec3 m_Position;
  hkvVec3 m_Control[2] = {{-8, 0, 0}, {-8, 0, 0}};
  VPathNodeType m_Type = VPathNodeType::Linear;
  int m_Index = -1;
  VisPath_cl* m_Path = nullptr;
};

// A path through the level. Its nodes move and turn with it. On a closed path the last node repeats the first; loading
// adds that node if it is missing.
class VisPath_cl : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  static void VisPath_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;

  void AddPathNode(std::unique_ptr<VisPathNode_cl> node);
  VisPathNode_cl* GetPathNode(int index) const;  // null for a bad index
  int GetPathNodeCount() const { return static_cast<int>(m_Nodes.size()); }
  bool IsClosed() const { return m_IsClosed; }
  void SetClosed(bool closed) { m_IsClosed = closed; }

  // Sets a subclass's per-node property from a level file. Returns false for unknown names.
  virtual bool SetNodeVariable(VisPathNode_cl&, const char* /*name*/, const char* /*text*/) { return false; }

  float CalcLen() const;  // cached until a node is added or changed

  // These functions clamp t to 0..1. They return false for a path without nodes. The direction points towards
  // increasing t, is never zero and is not normalised.
  bool EvalPoint(float t, hkvVec3& point, hkvVec3* direction = nullptr) const;  // each segment has an equal share of t
  // Evaluates the path at constant speed: t is proportional to the distance.
  bool EvalPointSmooth(float t, hkvVec3& point, hkvVec3* direction = nullptr) const;
  float GetNodeParameterSmooth(int index) const;  // the t at which EvalPointSmooth reaches the node

  void DrawPath(float width = 1.0f) const;

protected:
  void OnTransformChanged() override;

private:
  friend class VisPathNode_cl;
  struct Curve;  // curve of one segment
  int GetSegmentCount() const { return GetPathNodeCount() - 1; }
  Curve GetCurve(int segment) const;
  hkvVec3 GetDirection(int segment, float t) const;
  hkvVec3 GetDirectionNear(int segment) const;
  bool Evaluate(float nodes, hkvVec3& point, hkvVec3* direction) const;
  const std::vector<float>& GetSampleLengths() const;
  void CloseLoop();

  std::vector<std::unique_ptr<VisPathNode_cl>> m_Nodes;
  hkvVec3 m_NodesPosition;  // the path's transform when the nodes were last updated
  hkvMat3 m_NodesRotation;
  mutable std::vector<float> m_SampleLengths;  // cumulative lengths at evenly spaced t; empty until computed
  bool m_IsClosed = false;
};
