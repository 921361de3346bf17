#pragma once

class VaelSaveGame;
class VisBaseEntity_cl;

// The state of an entity's rigid body in zone layers and saved games. Both functions accept entities without a rigid
// body.
void SetRigidBodyEnabled(VisBaseEntity_cl& entity, bool enabled);
// Must be called after the entity's transform has been restored.
void ExchangeRigidBodyState(VaelSaveGame& stream, VisBaseEntity_cl& entity);
