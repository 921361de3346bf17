#pragma once

class VaelSaveGame;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// The saved state of a scene object. Each function writes or reads, depending on the stream's direction.

void ExchangeTransform(VaelSaveGame& stream, VisObject3D_cl& object);
void ExchangeOwnState(VaelSaveGame& stream, VisTypedEngineObject_cl& object);  // sends the save or load message
