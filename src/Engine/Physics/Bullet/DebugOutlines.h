#pragma once

#include "Engine/Physics/PhysicsScene.h"

class BulletActor;

void AddActorOutline(BulletActor& actor, NxDebugRenderable& renderable);    // coloured by its kind and state
void AddWorldOutlines(PhysicsWorld& world, NxDebugRenderable& renderable);  // all actors and their contact points
