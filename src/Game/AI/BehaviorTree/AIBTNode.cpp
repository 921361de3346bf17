/*
 * Runs, saves and displays the nodes of a behaviour tree, each of which owns its children. A tick
 * goes down through tickChild, which stamps the node with its result and the frame number. The
 * debugging code reads those stamps afterwards: logExecution prints what ran in the current frame,
 * and drawDebugView fades a node by the age of its last tick. Saving and layout descriptions visit
 * a parent before its children, in stored order.
 */
#include "Game/AI/BehaviorTree/AIBTNode.h"

#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/AIContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/BehaviorTree/AIBTNodeType.h"
#include "Game/AI/BehaviorTree/AIBehaviorTree.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/VaelGame.h"

AIBTNode::AIBTNode(const AIBTConstructionContext& context)
    : m_BlueprintNumber(context.blueprintNumber),
      m_Owner(context.owner)
{}

AIBTNode::~AIBTNode() = default;

AIContext& AIBTNode::GetAI() const
{
  return m_Owner.GetAI();
}

void AIBTNode::AddChild(std::unique_ptr<AIBTNode> child)
{
  // Must come before the move below, which leaves child empty. The raw pointer stays valid because
  // the parent owns the child.
  child->m_Parent = this;
  m_Children.push_back(std::move(child));
}

AIBTNodeStatus AIBTNode::tickChild(AIBTNode& child)
{
  // During doExecute the child still carries the status and frame of its previous tick.
  child.m_LastStatus = child.doExecute();
  child.m_LastFrame = VaelGame::Get()->GetFrameCounter();
  return child.m_LastStatus;
}

void AIBTNode::serializeTree(bool saving)
{
  // No node count or name is written here, so loading has to walk the same nodes in the same order
  // as saving did.
  serialize(saving);
  for (const std::unique_ptr<AIBTNode>& child : m_Children)
    child->serializeTree(saving);
}

void AIBTNode::describeLayout(AIString& layout)
{
  // The brackets keep different nestings apart: A with the children B and C gives "A(B()C())",
  // while A above B above C gives "A(B(C()))".
  layout += GetKind();
  layout += '(';
  for (const std::unique_ptr<AIBTNode>& child : m_Children)
    child->describeLayout(layout);
  layout += ')';
}

// Debugging

static VColorRef GetFadedStatusColor(AIBTNodeStatus status, int frameCount)
{
  constexpr float kFadeFrames = 30.0f;
  // After 15 frames the strength is 0.5, so a RUNNING node is drawn as (127, 255, 127). From 30
  // frames on it is 0 and the three statuses all turn white.
  const float strength = std::clamp(1.0f - static_cast<float>(frameCount) / kFadeFrames, 0.0f, 1.0f);
  const auto fade = [strength](int channel) {
    return static_cast<int>(255.0f * (1.0f - strength) + static_cast<float>(channel) * strength);
  };
  switch (status)
  {
    case AIBTNodeStatus::RUNNING:
      return {fade(0), fade(255), fade(0)};
    case AIBTNodeStatus::SUCCEEDED:
      return {fade(0), fade(0), fade(255)};
    case AIBTNodeStatus::FAILED:
      return {fade(255), fade(0), fade(0)};
  }
  return {fade(0), fade(0), fade(0), fade(0)};
}

// The labels are padded to nine characters so that the names behind them line up.
static const char* GetStatusLabel(AIBTNodeStatus status)
{
  switch (status)
  {
    case AIBTNodeStatus::RUNNING:
      return "RUNNING  ";
    case AIBTNodeStatus::SUCCEEDED:
      return "SUCCEEDED";
    case AIBTNodeStatus::FAILED:
      return "FAILED   ";
  }
  return "(AIBTNodeStatus omitted)";
}

// Returns "[name] [state] (comment)" without the parts that are empty.
VString AIBTNode::Describe(const VString& name)
{
  VString text = "[" + name + "]";
  if (const VString state = debugText(); !state.IsEmpty())
    text += " [" + state + "]";
  if (!m_DebugComment.empty())
    text += " (" + VString(m_DebugComment) + ")";
  return text;
}

void AIBTNode::logExecution(AIBTExecutionLogger& logger)
{
  // A node that was not ticked in this frame is left out together with everything below it.
  if (m_LastFrame < VaelGame::Get()->GetFrameCounter())
    return;
  logger.WriteLine(GetStatusLabel(m_LastStatus), false);
  logger.WriteLine(Describe(FormatString("%s {%i}", m_TypeName.c_str(), m_BlueprintNumber)) + "\n", true);
  logger.ChangeIndent(1);
  for (const std::unique_ptr<AIBTNode>& child : m_Children)
    child->logExecution(logger);
  logger.ChangeIndent(-1);
}

void AIBTNode::drawDebugView(float& verticalOffset)
{
  std::string indentation;
  for (const AIBTNode* node = m_Parent; node; node = node->m_Parent)
    indentation += "        ";
  const int frame = VaelGame::Get()->GetFrameCounter();
  const VString text = FormatString("[%6i] %s%s", frame, indentation.c_str(), Describe(VString(m_TypeName)).AsChar());

  constexpr float kHeight = 150.0f, kLineHeight = 20.0f;
  const hkvVec3 position = GetAI().enemy->GetPosition() + hkvVec3(0.0f, 0.0f, kHeight + verticalOffset) +
                           GetMainCamera()->GetRotationMatrix() * hkvVec3(0.0f, g_AIDebug.ai_showBT_yOffset, 0.0f);
  GetDebugPrimitives().AddText(text, GetFadedStatusColor(m_LastStatus, frame - m_LastFrame), 0.0f, position);
  for (const std::unique_ptr<AIBTNode>& child : m_Children)
  {
    // The offset is shared by the whole walk, so a node's next sibling lands below all of its
    // descendants. Starting at 0, a root, its first child, a grandchild and the second child are
    // drawn at 0, -20, -40 and -60.
    verticalOffset -= kLineHeight;
    child->drawDebugView(verticalOffset);
  }
}

// Kinds

AIBTNodeType::AIBTNodeType(const char* name, int minChildren, int maxChildren, bool isLeaf)
    : AINamedKind(name),
      m_Name(name),
      m_MinChildren(minChildren),
      m_MaxChildren(maxChildren),
      m_IsLeaf(isLeaf)
{}
