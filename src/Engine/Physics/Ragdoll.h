#pragma once

#include "Engine/Physics/Actor.h"

#include <string_view>

class NxScene;
class VisBaseEntity_cl;
struct GrannyMatrix4;
struct GrannyModelInstance;
struct GrannyWorldPose;

// This header connects a skeleton with the physics world. Main thread only.

// The bodies and joints of a ragdoll file; docs/physics.md describes the file.
struct grp_collection;
grp_collection* grp_loadCollection(const char* fileName);  // null after one warning
void grp_releaseCollection(grp_collection* collection);  // existing mappings don't need the collection; null is allowed

// One character's ragdoll: the joined actors of all bodies whose bone the model has. The actors start dynamic, in the
// rest pose at the owner's place. Rays report the owner as the object that they hit, and contact reports contain the
// mapping's own physics object.
struct grp_mapping;
grp_mapping* grp_createMapping(const grp_collection& collection, NxScene& scene, const GrannyModelInstance& model,
                               VisBaseEntity_cl& owner);  // null when the model has none of the bones
void grp_releaseMapping(grp_mapping* mapping);            // call this before the owner is deleted; null is allowed

// Actors, in the file's order. The pose of an actor is that of its bone.
int grp_getNumActors(const grp_mapping& mapping);
NxActor* grp_getActor(const grp_mapping& mapping, int index);  // null for a bad index
// Finds a bone by its exact name; null if there is none.
NxActor* grp_findActorByName(const grp_mapping& mapping, std::string_view name);

// From the animation to the actors
// Places all actors at once, without velocity.
void grp_setWorldPose(grp_mapping& mapping, const GrannyWorldPose& pose);
void grp_moveWorldPose(grp_mapping& mapping, const GrannyWorldPose& pose);  // sets the targets of the kinematic actors
// Sets velocities that bring the dynamic actors to the pose, so that they still collide. The owner gets a contact
// message for each touch that begins in the next step.
void grp_moveWorldPoseDynamic(grp_mapping& mapping, const GrannyWorldPose& pose);

// From the actors to the animation. The pose must hold the character's last pose: bones without an actor keep their
// transform relative to their parent, and bones without a parent take their rest transform below the root.
void grp_getWorldPose(const grp_mapping& mapping, const GrannyMatrix4& root, GrannyWorldPose& pose);
