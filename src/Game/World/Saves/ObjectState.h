#pragma once

class VaelSaveGame;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// Saved state of objects in the scene. These functions read or write, depending on the stream's direction.

void ExchangeTransform(VaelSaveGame& stream, VisObject3D_cl& object);
// Sends VAEL_MSG_SAVE_STATE or VAEL_MSG_LOAD_STATE.
void ExchangeOwnState(VaelSaveGame& stream, VisTypedEngineObject_cl& object);
