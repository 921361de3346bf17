#pragma once

#include "Engine/Physics/PhysicsScene.h"

class BulletActor;

// Colours the outline by the actor's kind and state.
void AddActorOutline(BulletActor& actor, NxDebugRenderable& renderable);
// Outlines all actors and their contact points.
void AddWorldOutlines(PhysicsWorld& world, NxDebugRenderable& renderable);
