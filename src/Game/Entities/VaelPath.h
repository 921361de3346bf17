#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Scene/Path.h"

#include <map>

// The game's data for a node of a path. A character that reaches the node can wait or start a cutscene.
class VaelPathNodeData
{
public:
  static constexpr int kParameterCount = 5;

  explicit VaelPathNodeData(VisPathNode_cl* node) : m_Node(node) {}
  virtual ~VaelPathNodeData() = default;
  virtual void Serialize(VArchive& archive);

  // Returns the cutscene's parameters: the key-value pairs, then the non-empty "Param1" to "Param5".
  std::map<VString, VString> BuildCutsceneParameters() const;

  VisPathNode_cl* m_Node;
  hkvVec3 m_FirstPosition = hkvVec3::Unset();
  hkvVec3 m_SecondPosition = hkvVec3::Unset();
  float m_WaitTime = 0.0f;  // seconds; the character doesn't stop if it is 0 or less
  VString m_Cutscene;       // reference; "" for none
  VString m_Parameters[kParameterCount];
  VString m_ParameterPairs;  // "key=value;key=value"
};

// A path with a VaelPathNodeData on every node.
class VaelPath : public VisPath_cl
{
  V_DECLARE_CLASS

public:
  ~VaelPath() override;
  void Serialize(VArchive& archive) override;
  bool SetNodeVariable(VisPathNode_cl& node, const char* name, const char* text) override;

  static VaelPathNodeData* GetNodeData(const VisPathNode_cl& node)
  {
    return static_cast<VaelPathNodeData*>(node.m_UserData);  // null for nodes that were created by code
  }

private:
  static VaelPathNodeData& GetOrMakeNodeData(VisPathNode_cl& node);
};
