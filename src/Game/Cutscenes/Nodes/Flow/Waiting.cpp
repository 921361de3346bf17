/*
 * Holds up a cutscene until something has happened or a time is over. The distance node checks
 * positions every frame and uses its outcome channel as the mark that it is done. The random node
 * only picks its remaining time at the start and leaves the rest to the base class. The drain node
 * names an enemy to the InstantKillManager as forced target, counts down while that enemy is being
 * drained, and withdraws the target at its end.
 */
#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Timer.h"
#include "Engine/Base/Vision.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Kills/InstantKillManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"

#include <cmath>

// Nodes that wait

class WaitUntilTargetIsCloseNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = WaitUntilTargetIsCloseNode;
    list.Add<&This::m_Target>("Target", "",
                              "The target to wait for. Stop when we are close (air distance) to 'Target' or 'Length' "
                              "seconds are over.",
                              "VaelReference");
    list.Add<&This::m_Distance>("Distance", "10",
                                "Stop if we (engineObjectID) is closer than this many cm to 'Target'.");
    list.Add<&This::m_WaitUntilNotClose>("WaitUntilNotClose", "FALSE", "Waits until the Target is not close anymore");
    list.Add<&This::m_OnlyXYDistance>("OnlyXYDistance", "FALSE",
                                      "Only measure xy distance, z value is clamped by MinZ and MaxZ");
    constexpr const char* kOffsetHelp =
        "Only Used when OnlyXYDistance is active, this value is an offset from the source entity position";
    list.Add<&This::m_MinZ>("MinZ", "0", kOffsetHelp);
    list.Add<&This::m_MaxZ>("MaxZ", "0", kOffsetHelp);
  }
  void ExecEachFrame() override
  {
    const hkvVec3 from = FindPosition("engineObjectID", m_EngineObjectID);
    // An invalid start position is passed on as the target position, so the single check below
    // covers both.
    const hkvVec3 to = from.IsValid() ? FindPosition("Target", m_Target) : from;
    // The comparison with the flag inverts the test: without the flag the node waits for IsClose
    // to be true, with it for false.
    if (to.IsValid() && IsClose(to - from) != m_WaitUntilNotClose)
      SetOutcomeChannel(m_WaitUntilNotClose ? "NotClose" : "Close");
  }
  bool IsFinished() override
  {
    // Lengths of 0 and -1 both mean no time limit.
    const bool hasTimeLimit = m_Length != 0.0f && m_Length != -1.0f;
    // A result found by ExecEachFrame takes precedence: "Timeout" is set only while the channel is
    // still empty.
    if (GetOutcomeChannel().IsEmpty() && hasTimeLimit && GetRemainingTime() <= 0.0f)
      SetOutcomeChannel("Timeout");
    return !GetOutcomeChannel().IsEmpty();
  }
  void GetOutcomeChannels(std::vector<VString>& channels) override
  {
    channels.insert(channels.end(), {"Close", "Timeout", "NotClose"});
  }
  void CollectReferences(EntitySet&, const CutsceneParameterMap&) override {}

private:
  bool IsClose(hkvVec3 offset) const
  {
    // The height must be checked before z is cleared for the flat distance. With MinZ 0, MaxZ 200
    // and a distance of 10, an offset of (3, 4, 150) is close, since 9 + 16 is less than 100; at a
    // height of 250 it isn't. If both limits keep their default of 0, only a target at exactly the
    // same height is accepted.
    const bool isHeightRight = !m_OnlyXYDistance || (offset.z >= m_MinZ && offset.z <= m_MaxZ);
    offset.z = m_OnlyXYDistance ? 0.0f : offset.z;
    return isHeightRight && offset.GetLengthSquared() < m_Distance * m_Distance;
  }

  VString m_Target;
  float m_Distance = 10.0f;
  bool m_WaitUntilNotClose = false;
  bool m_OnlyXYDistance = false;
  float m_MinZ = 0.0f;
  float m_MaxZ = 0.0f;
};
V_DEFINE_NODE(WaitUntilTargetIsCloseNode, Node);

class WaitRandomNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    list.Add<&WaitRandomNode::m_WaitMin>("WaitMin", "0", "Minimum wait time");
    list.Add<&WaitRandomNode::m_WaitMax>("WaitMax", "0", "Maximum wait time");
  }
  void OnStart() override
  {
    const float share = static_cast<float>(EngineRand()) / kEngineRandMax;
    // Accepts the two limits in either order: 5 and 2 with a share of 0.5 give 2 + 3 * 0.5 = 3.5
    // seconds.
    SetRemainingTime(std::min(m_WaitMin, m_WaitMax) + std::abs(m_WaitMax - m_WaitMin) * share);
  }

private:
  float m_WaitMin = 0.0f;
  float m_WaitMax = 0.0f;
};
V_DEFINE_NODE(WaitRandomNode, Node);

// Waits until the player has drained the enemy for some seconds.
class WaitForDrainNode : public Node
{
  V_DECLARE_CLASS

public:
  void OnStart() override
  {
    if (Enemy* enemy = GetObject<Enemy>())
      GetInstantKillManager().m_pForcedDrainTarget = enemy;
    m_Countdown = kDrainTime;
  }
  void ExecEachFrame() override
  {
    if (!IsDrainingEnemy())
      return;
    // The exact comparison works because the countdown keeps its start value until draining first
    // subtracts time. This limits "StartDrain" to the beginning of the drain.
    if (m_Countdown == kDrainTime)
      EmitChannel("StartDrain");
    // Only time spent draining counts, and a break doesn't reset it: 2 seconds and later 3 more
    // are enough.
    m_Countdown -= Vision::GetTimer()->GetTimeDifference();
  }
  bool IsFinished() override
  {
    // A length of -1 keeps the node from finishing by itself. Otherwise both the node's own time
    // and the countdown must be over.
    const bool isOver = m_Length != -1.0f && GetRemainingTime() <= 0.0f && m_Countdown <= 0.0f;
    // While the enemy exists, the node ends only during a drain, not in a break. Without an enemy
    // this last condition is dropped.
    return isOver && (!GetObject<Enemy>() || IsDrainingEnemy());
  }
  void OnEnd() override { GetInstantKillManager().m_pForcedDrainTarget = {}; }
  void GetOutcomeChannels(std::vector<VString>& channels) override { channels.emplace_back("StartDrain"); }
  void ExchangeState() override
  {
    Node::ExchangeState();
    // A loaded game continues with the drain time already achieved and doesn't emit "StartDrain"
    // again.
    SaveGameExchangeFloat(m_Countdown);
  }
  void CollectReferences(EntitySet&, const CutsceneParameterMap&) override {}

private:
  static constexpr float kDrainTime = 5.0f;  // seconds
  bool IsDrainingEnemy()
  {
    const Enemy* enemy = GetObject<Enemy>();
    // The victim is compared too, so draining some other enemy doesn't count.
    return enemy && GetInstantKillManager().IsRunning() && GetInstantKillManager().m_pVictim.Get() == enemy;
  }

  float m_Countdown = kDrainTime;
};
V_DEFINE_NODE(WaitForDrainNode, Node);
