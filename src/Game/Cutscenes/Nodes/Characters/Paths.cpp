/*
 * A point travels along a path as the node progresses, and the object looks at it, moves with it
 * or also turns along the path. FollowPath converts the progress to a share of the path, evaluates
 * the point there and passes it to the virtual ApplyPathPoint, which is the step that MovePathNode
 * replaces. LookAlongPathNode has no path of its own: it finds the MovePathNode with the same
 * object ID and switches its turning on and off. The state of that turn is therefore kept and
 * saved by the MovePathNode.
 */
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Engine/Scene/Path.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/MathHelpers.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <optional>

// Nodes that use a point which travels along a path

static constexpr const char* kPathNodeDescription = "Node component for all scene object nodes";

// Makes the object look at the point.
class LookAtPathNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = LookAtPathNode;
    list.SetArchiveVersion(1);
    list.Add<&This::m_Path>("Path", "", "Path for the camera to follow.", "VaelReference(VisPath_cl)");
    list.Add<&This::m_UsesBubbleDistance>("UseBubbleDistanceForSpeed", "FALSE",
                                          "If true, then the higher density of bubbles, the slower the speed.");
    list.Add<&This::m_FirstBubble>("FirstBubble", "",
                                   "First bubble node to use in the path. If empty, use the first node of the path.",
                                   "VaelReference(VisPathNode_cl)");
    list.Add<&This::m_LastBubble>("LastBubble", "",
                                  "Last bubble node to use in the path. If empty, use the last node of the path.",
                                  "VaelReference(VisPathNode_cl)");
  }
  void ExecEachFrame() override { FollowPath(GetProgress(0.0f)); }
  // The last frame may have stopped short of 1, so the end of the path is applied explicitly.
  void OnEnd() override { FollowPath(1.0f); }

protected:
  struct PathPoint
  {
    hkvVec3 position;
    hkvVec3 direction;
  };
  // An object with a head isn't turned here at all. The path's own direction is unused in this
  // version; MovePathNode needs it.
  virtual void ApplyPathPoint(VisObject3D_cl& object, const PathPoint& point)
  {
    if (!CreateBonePositionTracker(VCast<VisBaseEntity_cl>(&object), "Head"))
      object.SetDirection(point.position - object.GetPosition());
  }
  // Must use the same kind of parameter as GetBubbleShare. If one were smooth and the other not,
  // the point would miss the chosen bubbles.
  PathPoint Evaluate(const VisPath_cl& path, float share) const
  {
    PathPoint point;
    if (m_UsesBubbleDistance)
      path.EvalPoint(share, point.position, &point.direction);
    else
      path.EvalPointSmooth(share, point.position, &point.direction);
    return point;
  }
  // Does nothing if the object, the path or a usable section of the path is absent.
  void FollowPath(float progress)
  {
    auto* object = GetObject<VisObject3D_cl>();
    const VisPath_cl* path = object ? FindObject<VisPath_cl>("Path", m_Path) : nullptr;
    const std::optional<float> share = path ? GetShareOfPath(*path, progress) : std::nullopt;
    if (share)
      ApplyPathPoint(*object, Evaluate(*path, *share));
  }

  // Converts the node's progress to a position on the path, from 0 to 1. If the first bubble is the last node of the
  // path, the point travels back to the start. Returns nothing if start and end are the same.
  std::optional<float> GetShareOfPath(const VisPath_cl& path, float progress)
  {
    const int lastIndex = path.GetPathNodeCount() - 1;
    const VisPathNode_cl* first = FindBubble("FirstBubble", m_FirstBubble, path);
    const VisPathNode_cl* last = FindBubble("LastBubble", m_LastBubble, path);
    if (lastIndex < 0)
      return std::nullopt;
    if (!first && !last)
      return progress;
    // Indices are limited to this path: index 9 on a path with 5 nodes becomes 4.
    const int firstIndex = first ? std::min(first->GetIndex(), lastIndex) : 0;
    // On a path with 5 nodes, a first bubble of index 4 without a last one gives the end index 0.
    // With bubble distance, the share then runs from 1 down to 0 and is 0.75 at a progress of
    // 0.25.
    const int endIndex = last ? std::min(last->GetIndex(), lastIndex) : (firstIndex == lastIndex ? 0 : lastIndex);
    // Also catches a path with a single node, for which GetBubbleShare would divide by zero.
    if (firstIndex == endIndex)
      return std::nullopt;
    const float start = GetBubbleShare(path, firstIndex);
    // With bubble distance, 5 nodes and the bubbles 1 and 3, the section runs from 0.25 to 0.75,
    // so a progress of 0.5 gives 0.5. If the last bubble lies before the first, the difference is
    // negative and the point travels backwards.
    return start + (GetBubbleShare(path, endIndex) - start) * progress;
  }

  VString m_Path;

private:
  const VisPathNode_cl* FindBubble(const char* property, const VString& reference, const VisPath_cl& path)
  {
    const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(reference);
    const VisPathNode_cl* node = tracker ? tracker->GetPathNode() : nullptr;
    // A bubble on another path is reported but still returned, so its index is applied to this
    // path.
    if (node && node->GetPath() != &path)
      AppendErrorText(property, VString(property) + " is not on the same path as Path target");
    return node;
  }
  float GetBubbleShare(const VisPath_cl& path, int index) const
  {
    return m_UsesBubbleDistance ? static_cast<float>(index) / static_cast<float>(path.GetPathNodeCount() - 1)
                                : path.GetNodeParameterSmooth(index);
  }

  bool m_UsesBubbleDistance = false;  // if set, each segment between two bubbles takes the same time
  VString m_FirstBubble;
  VString m_LastBubble;
};
V_DEFINE_NODE(LookAtPathNode, Node, kPathNodeDescription, "LookAtPath");

// Moves the object with the point. A LookAlongPathNode also turns it along the path.
class MovePathNode : public LookAtPathNode
{
  V_DECLARE_CLASS

public:
  void Serialize(VArchive& archive) override
  {
    LookAtPathNode::Serialize(archive);
    archive.ExchangeVersion(4);
  }
  void ExecEachFrame() override
  {
    // Advances before the path point is applied, so the direction set in this frame already
    // includes the frame's time.
    m_TurnElapsed += Vision::GetTimer()->GetTimeDifference();
    LookAtPathNode::ExecEachFrame();
  }
  void OnEnd() override
  {
    // The final point is applied while m_LooksAlong is still set, so the object gets its direction
    // too. StopLookAlong then clears the flag.
    LookAtPathNode::OnEnd();
    StopLookAlong();
  }
  void ExchangeState() override
  {
    LookAtPathNode::ExchangeState();
    SaveGameExchangeBool(m_LooksAlong);
    SaveGameExchangeFloat(m_TurnDuration);
    SaveGameExchangeFloat(m_TurnElapsed);
    SaveGameExchangeVec3(m_TurnStart);
    SaveGameExchangeVec3(m_TurnEnd);
  }

  // Turns the object within the given time, to the direction that the path will have then.
  void StartLookAlong(float seconds)
  {
    const auto* object = GetObject<VisObject3D_cl>();
    const VisPath_cl* path = object ? FindObject<VisPath_cl>("Path", m_Path) : nullptr;
    if (!path)
      return;
    m_LooksAlong = true;
    m_TurnElapsed = 0.0f;
    // The move's Length is the divisor below, so without one there is no gradual turn.
    m_TurnDuration = m_Length > 0.0f ? std::max(seconds, 0.0f) : 0.0f;
    // With no duration, ApplyPathPoint uses the path's direction from the next point on, and the
    // turn's start and end aren't needed.
    if (m_TurnDuration == 0.0f)
      return;
    m_TurnStart = object->GetDirection();
    // Progress of the move at the moment the turn will be complete. With a Length of 10, 7 seconds
    // remaining and a turn of 2 seconds, it is (10 - 7 + 2) / 10 = 0.5. A turn that outlasts the
    // move aims at the end of the path.
    const float progress = std::min((m_Length - GetRemainingTime() + m_TurnDuration) / m_Length, 1.0f);
    m_TurnEnd = Evaluate(*path, GetShareOfPath(*path, progress).value_or(progress)).direction;
  }
  // Completes an unfinished turn, because the player may have skipped the rest of it.
  void StopLookAlong()
  {
    // After a completed turn, the object already follows the path's direction, so only a turn cut
    // short, such as 1.5 of 2 seconds, needs correcting.
    auto* object = m_LooksAlong && m_TurnElapsed < m_TurnDuration ? GetObject<VisObject3D_cl>() : nullptr;
    if (object)
      object->SetDirection(m_TurnEnd);
    m_LooksAlong = false;
  }

protected:
  void ApplyPathPoint(VisObject3D_cl& object, const PathPoint& point) override
  {
    if (auto* character = VCast<GrannyEntity>(&object))
      character->TeleportTo(point.position, false, true);  // doesn't interrupt the character's animation
    else
      object.SetPosition(point.position);
    // During the turn, the direction is interpolated towards a fixed end; afterwards it follows
    // the path frame by frame. Without m_LooksAlong, the object keeps its direction while it
    // moves.
    if (m_LooksAlong)
      object.SetDirection(m_TurnElapsed < m_TurnDuration ? GetTurnDirection() : point.direction);
  }

private:
  // Call only while m_TurnElapsed is below m_TurnDuration. The duration is then above zero and the
  // share stays under 1.
  hkvVec3 GetTurnDirection() const
  {
    constexpr hkvVec3 kForward(1, 0, 0);
    return hkvQuat::Slerp(RotationBetweenVectors(kForward, m_TurnStart), RotationBetweenVectors(kForward, m_TurnEnd),
                          m_TurnElapsed / m_TurnDuration) *
           kForward;
  }

  bool m_LooksAlong = false;
  float m_TurnDuration = 0.0f;  // seconds
  float m_TurnElapsed = 0.0f;
  hkvVec3 m_TurnStart;  // directions at the start and the end of the turn
  hkvVec3 m_TurnEnd;
};
V_DEFINE_NODE(MovePathNode, LookAtPathNode, kPathNodeDescription, "LookAtPath");

class LookAlongPathNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list) { list.SetArchiveVersion(0); }
  void OnStart() override
  {
    // This node's Length becomes the duration of the turn, not of the looking along, which lasts
    // until OnEnd.
    if (MovePathNode* mover = FindMover(GetStartGroup()))
      mover->StartLookAlong(m_Length);
  }
  // Deliberately empty: the MovePathNode restores its unfinished turn from the save, and
  // StartLookAlong would reset the elapsed time.
  void OnResume() override {}
  void OnEnd() override
  {
    if (MovePathNode* mover = FindMover(GetEndGroup()))
      mover->StopLookAlong();
  }

private:
  // Finds the MovePathNode for the same object. It is running already, or starts or ends together with this node.
  MovePathNode* FindMover(const std::vector<Node*>& group) const
  {
    // The running nodes are searched first. The group covers a mover that starts or ends in the
    // same step and may not be in that list.
    for (const std::vector<Node*>* nodes : {&GetCutscene()->GetGraph().GetRunningNodes(), &group})
    {
      for (Node* node : *nodes)
      {
        auto* mover = VCast<MovePathNode>(node);
        if (mover && mover->m_EngineObjectID == m_EngineObjectID)
          return mover;
      }
    }
    return nullptr;
  }
};
V_DEFINE_NODE(LookAlongPathNode, Node,
              "Setting direction of things to the path they are currently walking on. The entity must execute a "
              "MovePath in parallel to this node to work.");
