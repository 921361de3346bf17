/*
 * Builds a character's ragdoll from a shape file and copies poses between its actors and the
 * skeleton. grp_createMapping makes the actors for the bones that the model has and then joins
 * them; the mapping holds them until grp_releaseMapping. The grp_set and grp_move functions send
 * an animation pose to the limbs through ForEachLimbPose. grp_getWorldPose goes the other way and
 * derives bones without an actor from their parents.
 */
#include "Engine/Physics/Ragdoll.h"

#include "Engine/Animation/Pose.h"
#include "Engine/Physics/Bullet/JointFriction.h"
#include "Engine/Physics/Bullet/PhysicsWorld.h"
#include "Engine/Physics/PhysicsScene.h"
#include "Engine/Scene/Entity.h"

#include <algorithm>

struct grp_collection : ShapeFile
{};

// Stands for a ragdoll and its owner in contact reports. It is no component of the owner and has no actor of its own.
class vPhysXRagdoll : public vPhysXObject
{
  V_DECLARE_CLASS
};
V_DEFINE_ABSTRACT_CLASS(vPhysXRagdoll, vPhysXObject, Vision::EngineModule);

struct grp_mapping
{
  struct Limb
  {
    VSmartPtr<BulletActor> actor;
    int bone;
  };

  // Returns the first match if several bodies share a name. The pointer goes into the vector, so
  // it is valid only until another limb is added.
  const Limb* FindLimb(std::string_view name) const
  {
    const auto limb = std::ranges::find_if(limbs, [name](const Limb& each) { return each.actor->GetName() == name; });
    return limb != limbs.end() ? &*limb : nullptr;
  }

  VSmartPtr<const GrannyModel> model;
  VSmartPtr<vPhysXRagdoll> object;
  std::vector<Limb> limbs;
  // Indexed by bone, with one entry for each bone of the skeleton. The pointers hold no reference;
  // limbs keeps the actors alive.
  std::vector<const BulletActor*> actorOfBone;  // null for bones without an actor
};

namespace
{
hkvMat4 ToEngineMatrix(const GrannyMatrix4& matrix)
{
  return {matrix.GetRotation(), matrix.GetTranslation()};
}

GrannyMatrix4 ToGrannyMatrix(const hkvMat4& matrix)
{
  GrannyMatrix4 result;
  // The two matrix types store their elements in transposed order, so a plain copy would swap rows
  // and columns.
  std::ranges::copy(matrix.GetTransposed().m, result.m);
  return result;
}

// Correct only for a rotation with a translation, without scale: the transpose then is the inverse
// rotation. For a turn of 90 degrees about z and the translation (10, 0, 0), the inverse
// translation is (0, 10, 0).
hkvMat4 InvertRigidPose(const hkvMat4& pose)
{
  const hkvMat3 inverse = pose.GetRotation().GetTransposed();
  return {inverse, -(inverse * pose.GetTranslation())};
}

hkvMat4 GetBoneRestPose(const grp_mapping& mapping, int bone)
{
  // The skeleton stores the matrix from model space to the bone, so its inverse is the bone's
  // place in the model.
  return InvertRigidPose(ToEngineMatrix(mapping.model->skeleton.GetBone(bone).inverseWorld));
}

// Returns the frame relative to the limb's centre of mass. The given frame is in the model's space at rest.
btTransform ToLimbFrame(const grp_mapping& mapping, const grp_mapping::Limb& limb, const hkvMat4& frame)
{
  // Goes from model space to the bone and from there to the centre of mass. Without rotations, a
  // joint at z 100 on a bone that rests at z 100, with its centre of mass 20 above the bone, ends
  // up 20 below that centre.
  return limb.actor->GetShape().GetFrame().inverseTimes(
      ToBullet(InvertRigidPose(GetBoneRestPose(mapping, limb.bone)) * frame));
}

// Makes a joint at the origin of the child, which is the later bone.
std::unique_ptr<btTypedConstraint> MakeRagdollJoint(const grp_mapping& mapping, const JointDescription& joint,
                                                    const grp_mapping::Limb& from, const grp_mapping::Limb& to)
{
  // A parent has a lower index than its children in the skeleton, so the file may name the two
  // bodies in either order.
  const grp_mapping::Limb &parent = from.bone < to.bone ? from : to, &child = from.bone < to.bone ? to : from;
  const hkvMat4 pivot = GetBoneRestPose(mapping, child.bone);
  if (joint.isHinge)
  {
    // The hinge takes its bodies in the file's order, not as parent and child. The order sets the
    // sign of the angle: with the bodies swapped, limits of -10 and 90 degrees would act as -90
    // and 10.
    const hkvMat4 frame = pivot * hkvMat4(joint.hingeFrame, {});
    auto hinge = std::make_unique<btHingeConstraint>(
        to.actor->GetBody(), from.actor->GetBody(), ToLimbFrame(mapping, to, frame), ToLimbFrame(mapping, from, frame));
    constexpr float kSoftness = 0.9f, kBias = 0.3f, kBounce = 0.0f;
    hinge->setLimit(btRadians(joint.minimum), btRadians(joint.maximum), kSoftness, kBias, kBounce);
    return hinge;
  }
  // The turn enters only the parent's frame, which moves the middle of the cone away from the rest
  // pose. Without a turn, both frames coincide at rest.
  auto cone = std::make_unique<btConeTwistConstraint>(parent.actor->GetBody(), child.actor->GetBody(),
                                                      ToLimbFrame(mapping, parent, pivot * hkvMat4(joint.turn, {})),
                                                      ToLimbFrame(mapping, child, pivot));
  cone->setLimit(btRadians(joint.swing), btRadians(joint.swing2), btRadians(joint.twist));
  return cone;
}

template <typename Action>
void ForEachLimbPose(grp_mapping& mapping, const GrannyWorldPose& pose, Action action)
{
  for (const grp_mapping::Limb& limb : mapping.limbs)
  {
    // A limb whose bone has no matrix in the pose is left as it is.
    if (const GrannyMatrix4* matrix = GrannyGetWorldPose4x4(pose, limb.bone))
      action(*limb.actor, ToEngineMatrix(*matrix));
  }
}
}

// Life

grp_collection* grp_loadCollection(const char* fileName)
{
  std::optional<ShapeFile> file = ShapeFile::Load(fileName);
  // The caller owns the result and frees it with grp_releaseCollection.
  return file ? new grp_collection{std::move(*file)} : nullptr;
}

void grp_releaseCollection(grp_collection* collection)
{
  delete collection;
}

grp_mapping* grp_createMapping(const grp_collection& collection, NxScene& scene, const GrannyModelInstance& model,
                               VisBaseEntity_cl& owner)
{
  auto mapping = std::make_unique<grp_mapping>();
  mapping->model = model.model;
  mapping->object = new vPhysXRagdoll;
  // This also runs RebuildActor, but the class inherits the CreateActor that returns null, so the
  // object gets no actor and no place in the module's list.
  mapping->object->SetOwner(&owner);
  mapping->actorOfBone.resize(model.model->skeleton.bones.size());
  const hkvMat4 placement(owner.GetRotationMatrix(), owner.GetPosition());
  for (const BodyDescription& body : collection.bodies)
  {
    int bone = 0;
    // A body for a bone that this model lacks is left out, so one file can serve models with
    // different skeletons.
    if (!GrannyFindBoneByName(model.model->skeleton, body.bone, bone))
      continue;
    // The limb added below takes the reference that keeps the actor alive. With the owner at (100,
    // 0, 0), unrotated, a bone that rests at (0, 0, 90) starts at (100, 0, 90).
    auto* actor = new BulletActor(scene.GetWorld(), ActorShape::FromPrimitive(body.shape),
                                  {.role = ActorRole::Limb,
                                   .mode = PhysicsMode::Dynamic,
                                   .group = kCollisionGroup_CharacterRagdoll,
                                   .pose = placement * GetBoneRestPose(*mapping, bone),
                                   .mass = body.mass,
                                   .friction = body.friction,
                                   .owner = &owner,
                                   .object = mapping->object,
                                   .name = body.bone});
    mapping->limbs.push_back({actor, bone});
    // If two bodies name the same bone, both become limbs, but the later one supplies the bone's
    // pose.
    mapping->actorOfBone[static_cast<size_t>(bone)] = actor;
  }
  // Joints come after all bodies, because a joint may name any two of them and FindLimb's pointers
  // need a vector that no longer grows.
  for (const JointDescription& joint : collection.joints)
  {
    const grp_mapping::Limb *from = mapping->FindLimb(joint.from), *to = mapping->FindLimb(joint.to);
    if (!from || !to)
      continue;
    scene.GetWorld().AddJoint(MakeRagdollJoint(*mapping, joint, *from, *to));
    scene.GetWorld().AddJoint(std::make_unique<JointFriction>(from->actor->GetBody(), to->actor->GetBody()));
  }
  return mapping->limbs.empty() ? nullptr : mapping.release();
}

void grp_releaseMapping(grp_mapping* mapping)
{
  if (!mapping)
    return;
  // The actors leave the world while the object that they name in contact reports still exists.
  for (const grp_mapping::Limb& limb : mapping->limbs)
    limb.actor->Leave();
  mapping->object->SetOwner(nullptr);
  delete mapping;
}

// Actors

int grp_getNumActors(const grp_mapping& mapping)
{
  return static_cast<int>(mapping.limbs.size());
}

NxActor* grp_getActor(const grp_mapping& mapping, int index)
{
  return index >= 0 && index < grp_getNumActors(mapping) ? mapping.limbs[static_cast<size_t>(index)].actor.Get()
                                                         : nullptr;
}

NxActor* grp_findActorByName(const grp_mapping& mapping, std::string_view name)
{
  const grp_mapping::Limb* limb = mapping.FindLimb(name);
  return limb ? limb->actor.Get() : nullptr;
}

// Poses

void grp_setWorldPose(grp_mapping& mapping, const GrannyWorldPose& pose)
{
  ForEachLimbPose(mapping, pose, [](BulletActor& actor, const hkvMat4& matrix) {
    actor.SetGlobalPose(matrix);
    // Without this, the limbs would carry the speed of their former motion into the new pose.
    actor.SetLinearVelocity({});
    actor.SetAngularVelocity({});
  });
}

void grp_moveWorldPose(grp_mapping& mapping, const GrannyWorldPose& pose)
{
  ForEachLimbPose(mapping, pose, [](BulletActor& actor, const hkvMat4& matrix) { actor.MoveGlobalPose(matrix); });
}

void grp_moveWorldPoseDynamic(grp_mapping& mapping, const GrannyWorldPose& pose)
{
  ForEachLimbPose(mapping, pose, [](BulletActor& actor, const hkvMat4& matrix) { actor.DriveTo(matrix); });
}

void grp_getWorldPose(const grp_mapping& mapping, const GrannyMatrix4& root, GrannyWorldPose& pose)
{
  const GrannySkeleton& skeleton = mapping.model->skeleton;
  GrannyLocalPose local;
  // The transforms relative to the parents must be taken before the loop overwrites the old
  // matrices. A pose of another size, such as an empty one, holds no usable last pose, so the rest
  // pose stands in.
  if (pose.matrices.size() == skeleton.bones.size())
    GrannyLocalPoseFromWorldPoseNoScale(skeleton, pose, root, local);
  else
    GrannyBuildRestLocalPose(skeleton, local);
  pose.matrices.resize(skeleton.bones.size());
  // Needs parents to come before their children, so that the parent's matrix is already the new
  // one. If a forearm's actor is now at (50, 0, 0), unrotated, a hand without an actor that lies
  // 10 further along x lands at (60, 0, 0).
  for (size_t i = 0; i < skeleton.bones.size(); ++i)
  {
    const GrannyBone& bone = skeleton.bones[i];
    if (const BulletActor* actor = mapping.actorOfBone[i])
      pose.matrices[i] = ToGrannyMatrix(actor->GetDrawnPose());
    else if (bone.parent < 0)
      pose.matrices[i] = root * GrannyBuildCompositeTransform4x4(bone.localTransform);
    else
      pose.matrices[i] =
          pose.matrices[static_cast<size_t>(bone.parent)] * GrannyBuildCompositeTransform4x4(local.transforms[i]);
  }
}
