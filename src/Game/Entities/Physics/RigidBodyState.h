#pragma once

class VaelSaveGame;
class VisBaseEntity_cl;

// The rigid body of an entity in zone layers and saved games. Both functions accept entities without one.
void SetRigidBodyEnabled(VisBaseEntity_cl& entity, bool enabled);
void ExchangeRigidBodyState(VaelSaveGame& stream, VisBaseEntity_cl& entity);  // after the entity's transform
