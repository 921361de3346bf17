/*
 * These nodes bring an object to a target, either by steering it there over time or by placing it
 * there directly. The steering node hands one request to the object's VaelSteerer at the start and
 * afterwards only asks whether the steerer is still busy; if the cutscene is skipped, it jumps to
 * the destination instead. The placing node resolves its target in each frame, so the object stays
 * attached to a target that moves. Both prepare the avatar and have an enemy's guard post updated
 * at the end, because the enemy no longer stands where it was.
 */
#include "Engine/Base/Types/Type.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Camera.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Cutscenes/NodeClass.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/VaelGame.h"

// Nodes that move an object to another place

class MoveNavMeshNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = MoveNavMeshNode;
    list.Add<&This::m_Target>("Target", "", "Destination marker.", "VaelReference");
    list.Add<&This::m_Speed>("Speed", "1.0",
                             "Relative speed of the entity compared to its 'normal walking speed' 1.0 = walking, 4.5 = "
                             "approx. running.");
    list.Add<&This::m_LookAtWhenArrive>("LookAtWhenArrive", "",
                                        "If set, arrive looking at this point. The entity will turn itself before it "
                                        "arrives the point accordingly.",
                                        "VaelReference");
    list.Add<&This::m_DistanceToGoal>("DistanceToGoal", "10",
                                      "The acceptable distance to the goal. In theory, if you put this to 0, you will "
                                      "always end up exactly on-spot (at the moment, 10cm is minimum).");
    list.Add<&This::m_BlendToIdle>("BlendToIdleAndPerfectlyArriveAtTarget", "FALSE",
                                   "Ignores DistanceToGoal and perfectly arrives at the target. This will blend the "
                                   "steerer into its idle state before he arrives, so don't follow up with other "
                                   "movements.");
  }
  void OnStart() override
  {
    auto* object = GetObject<VisObject3D_cl>();
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    // Leaves before the avatar is prepared, so a node without object or target has no effect on
    // the cutscene's locks.
    if (!object || !target)
      return;
    GetCutscene()->GetLocks().PrepareAvatar(true);
    if (auto* enemy = VCast<Enemy>(object))
      GetCutscene()->GetActors().UpdateGuardPostAtEnd(*enemy);
    // An object without a steerer isn't moved, and IsFinished then reports true at once.
    if (VaelSteerer* steerer = GetSteerer(object))
      StartMove(*steerer, *target);
  }
  void OnResume() override
  {
    const VaelSteerer* steerer = GetSteerer(GetObject<VisObject3D_cl>());
    // An idle or absent steerer has no move to continue, so the start is repeated in full, with
    // the object's present position as the starting point.
    if (!steerer || !steerer->IsBusy())  // a busy steerer continues its move by itself
      OnStart();
  }
  // The steerer alone decides when the move is over; Node::IsFinished isn't asked, so Length
  // doesn't limit it. The method also has a side effect: during skipping it completes the move.
  // JumpToDestination stops the steerer, and the return statement then asks for its state again.
  bool IsFinished() override
  {
    auto* object = GetObject<VisObject3D_cl>();
    VaelSteerer* steerer = GetSteerer(object);
    if (steerer && steerer->IsBusy() && GetCutscene()->IsSkipping())
      JumpToDestination(*object, *steerer);
    return !steerer || !steerer->IsBusy();
  }
  // After a normal arrival, the steerer is idle and is left alone. Only a move that is still going
  // on gets stopped.
  void OnEnd() override
  {
    VaelSteerer* steerer = GetSteerer(GetObject<VisObject3D_cl>());
    if (steerer && steerer->IsBusy())
      steerer->Stop(false);
  }
  void OnAbort() override
  {
    if (VaelSteerer* steerer = GetSteerer(VaelReference<VisObject3D_cl>::Get(*this, false)))
      steerer->Stop(true);
  }

private:
  // Chooses between three kinds of request. A target that isn't a path node is approached by its
  // position. A path node without a facing needs only RequestMoveTo, which takes no facing; with
  // one, a full SteerRequest has to be filled in.
  void StartMove(VaelSteerer& steerer, const PositionTracker& target)
  {
    constexpr float kBrakeFactor = 0.6f;
    const hkvVec3 facing = GetFacing(target);
    VisPathNode_cl* pathNode = target.GetPathNode();
    // The facing may be unset here; it is passed on without a check.
    if (!pathNode)
      return steerer.MoveTo(target.GetPosition(), m_Speed, facing, m_DistanceToGoal, m_BlendToIdle);
    if (!facing.IsValid())
    {
      steerer.RequestMoveTo(nullptr, pathNode, SteerDirection::ByNodeOrder, m_Speed, m_DistanceToGoal, m_BlendToIdle);
      return;
    }
    SteerRequest request(m_Speed, nullptr, pathNode, SteerDirection::ByNodeOrder);
    // The same facing goes into both fields, so the arrival direction doesn't depend on which of
    // them the steerer uses.
    request.forwardFacing = request.backwardFacing = facing;
    request.brakeFactor = kBrakeFactor;
    request.arrivalRadius = m_DistanceToGoal;
    request.handOver = m_BlendToIdle;
    steerer.SetRequest(request);
  }
  // Returns the direction to face on arrival, if one is set.
  hkvVec3 GetFacing(const PositionTracker& target)
  {
    // The result isn't normalized: a look point at (300, 0, 0) and a target at (100, 0, 0) give
    // (200, 0, 0).
    const hkvVec3 lookPoint = GetLookPoint(target);
    return lookPoint.IsValid() ? lookPoint - target.GetPosition() : hkvVec3::Unset();
  }
  // Returns the point to look at on arrival. If that object is also the target, the character faces in the target's
  // direction.
  hkvVec3 GetLookPoint(const PositionTracker& target)
  {
    constexpr float kAhead = 100.0f;
    const auto* object = VaelReference<VisObject3D_cl>::Resolve(m_LookAtWhenArrive, *this, false);
    // The reference may describe a position instead of an object. If that can't be resolved
    // either, the point is invalid and GetFacing returns an unset vector.
    if (!object)
      return ResolvePositionReference(m_LookAtWhenArrive.AsChar(), GetCutscene());
    // With object and target the same, the difference in GetFacing would be zero. An object at
    // (500, 0, 0) that faces (0, 1, 0) gives the point (500, 100, 0), and so the facing (0, 100,
    // 0).
    return object->GetPosition() + (object == target.GetObject() ? object->GetDirection() * kAhead : hkvVec3());
  }
  // Produces the state after a finished move without walking: position first, then direction, then
  // the enemy's guard points, and the steerer is stopped last.
  void JumpToDestination(VisObject3D_cl& object, VaelSteerer& steerer)
  {
    // Read while the move is still active, since the steerer is the source of the destination.
    const hkvVec3 destination = steerer.GetDestination();
    if (auto* character = VCast<GrannyEntity>(&object))
    {
      character->TeleportTo(destination, true, true);
      // A turn that is still running could rotate the character away from the direction set below.
      character->StopTurning();
    }
    else
      object.SetPosition(destination);
    // StartMove doesn't keep the facing, so it is worked out again from the target.
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    const hkvVec3 facing = target ? GetFacing(*target) : hkvVec3::Unset();
    // A look point straight above or below the target has no horizontal part; the object then
    // keeps its direction.
    if (facing.IsValid() && !Flatten(facing).IsZero())
      object.SetDirection(Flatten(facing));
    // Must follow the changes above, so that the guard points are updated with the enemy at its
    // final place.
    if (auto* enemy = VCast<Enemy>(&object))
      enemy->UpdateBrainGuardPoints();
    steerer.Stop(true);
  }

  VString m_Target;
  float m_Speed = 1.0f;  // factor on the walk speed
  VString m_LookAtWhenArrive;
  float m_DistanceToGoal = 10.0f;
  bool m_BlendToIdle = false;
};
V_DEFINE_NODE(MoveNavMeshNode, Node, "Node component for all scene object nodes", "MoveNavMesh");

// Sets the position and direction of an object in every frame.
class SetPositionAndOrientationNode : public Node
{
  V_DECLARE_CLASS

public:
  static void AddProperties(NodeProperties& list)
  {
    using This = SetPositionAndOrientationNode;
    list.SetArchiveVersion(1);
    list.Add<&This::m_Target>("Target", "",
                              "Destination position. The object will be placed like this position (place and "
                              "orientation). Navmesh-mover will be clamped to the navmesh height (if any). Entities "
                              "with a head-mesh will never bend forward/backward.",
                              "VaelReference");
    list.Add<&This::m_LookAtTarget>("LookAtTarget", "",
                                    "Destination lookat position. If this is set, it is used instead of the Target's "
                                    "orientation (if the target has an orientation).",
                                    "VaelReference");
  }
  void OnStart() override
  {
    GetCutscene()->GetLocks().PrepareAvatar(true);
    if (auto* enemy = VaelReference<Enemy>::Get(*this, false))
      GetCutscene()->GetActors().UpdateGuardPostAtEnd(*enemy);
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    // Announces the jump to the camera once, at the start, and only while the camera manager is
    // blocked. The later frames follow the target without it.
    if (target && VCast<CameraPositionEntity>(target->GetObject()) && IsCameraBlocked())
      GetMainCamera()->MarkTeleported();
  }
  void ExecEachFrame() override
  {
    auto* object = GetObject<VisObject3D_cl>();
    if (!object)
      return;
    const std::unique_ptr<PositionTracker> target = CreatePositionTracker(m_Target);
    const std::unique_ptr<PositionTracker> lookAt = CreatePositionTracker(m_LookAtTarget);
    // A target can be a mere position without an object. It then places the object but has no
    // rotation to copy.
    const VisObject3D_cl* targetObject = target ? target->GetObject() : nullptr;
    // Has to come before the turn, which measures from the new position. If the object moves from
    // (0, 0, 0) to (100, 0, 0) and looks at (100, 50, 0), the direction is (0, 50, 0); measured
    // from the old place, it would be (100, 50, 0).
    if (target)
      Place(*object, target->GetPosition());
    if (const auto* cameraPosition = VCast<CameraPositionEntity>(targetObject))
      SetUpCamera(*cameraPosition);
    // The look target takes precedence over the target's rotation and also works without a target.
    // With neither, the direction stays unchanged.
    if (lookAt)
      Turn(*object, lookAt->GetPosition() - object->GetPosition());
    else if (targetObject)
      TurnLike(*object, *targetObject);
    if (auto* character = VCast<GrannyEntity>(object))
      character->m_Feet.stepper.Reset();  // otherwise, they stay planted while he turns, and his legs cross
  }

private:
  static bool IsCameraBlocked() { return VaelGame::Get()->IsBlocked(BlockKind::CameraManager); }
  // Runs in each frame, so a character is teleported and reset again and again while the node
  // lasts. The initial position moves along, and the reset follows the teleport so that it applies
  // to the new place.
  static void Place(VisObject3D_cl& object, const hkvVec3& position)
  {
    auto* character = VCast<GrannyEntity>(&object);
    if (!character)
      return object.SetPosition(position);
    character->m_InitialPosition = position;
    character->TeleportTo(position, true, true);
    character->ResetAfterTeleport();
    if (auto* avatar = VCast<Avatar>(character))
      avatar->MarkAsPlaced();
  }
  static void SetUpCamera(const CameraPositionEntity& place)
  {
    CameraManager& manager = VaelGame::Get()->GetCameraManager();
    // Zero in either field means that no focus is set: a focus point of 300 with a depth of 0
    // still resets the parameters.
    if (place.m_FocusPoint == 0.0f || place.m_FocusDepth == 0.0f)
      manager.ResetParameters();
    else
      manager.SetModeOverrides(place.m_FocusDepth, place.m_FocusPoint,
                               GetGameGlobals()->GetConstants().camera.dof_default_blurradius);
    // The focus settings above apply in both cases, but the field of view is requested only while
    // the camera manager is blocked.
    if (!IsCameraBlocked())
      return;
    // Used when the camera position has no angle of its own: an m_FovX of 0 gives 90, while 60
    // stays 60.
    constexpr float kDefaultFov = 90.0f;
    GetVaelApp()->RequestFieldOfView(place.m_FovX == 0.0f ? kDefaultFov : place.m_FovX);
  }
  // The tracker is created only to test whether the bone exists. An object that isn't an entity
  // counts as having no head.
  static bool HasHead(VisObject3D_cl& object)
  {
    return CreateBonePositionTracker(VCast<VisBaseEntity_cl>(&object), "Head") != nullptr;
  }
  static void Turn(VisObject3D_cl& object, const hkvVec3& direction)
  {
    object.SetDirection(HasHead(object) ? Flatten(direction) : direction);
  }
  static void TurnLike(VisObject3D_cl& object, const VisObject3D_cl& target)
  {
    // The character first takes over the full rotation. If it has a head, the Turn below then
    // replaces the direction with the horizontal one.
    if (auto* character = VCast<GrannyEntity>(&object))
      character->SetRotation(target.GetRotationMatrix());
    // An object without a head copies the whole matrix, which also keeps the target's roll; a
    // direction alone couldn't carry it.
    if (HasHead(object))
      Turn(object, target.GetDirection());
    else
      object.SetRotationMatrix(target.GetRotationMatrix());
  }

  VString m_Target;
  VString m_LookAtTarget;
};
V_DEFINE_NODE(SetPositionAndOrientationNode, Node,
              "Set the object to the target position, looking into the same direction as the target. Navmesh-mover "
              "will be clamped to the navmesh height (if any). Entities with a head-mesh will never bend "
              "forward/backward.");
