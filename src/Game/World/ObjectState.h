#pragma once

class VaelSaveGame;
class VisObject3D_cl;
class VisTypedEngineObject_cl;

// What is saved of an object of the scene. Each function writes it or gives it back, as the stream goes.

void ExchangePlace(VaelSaveGame& stream, VisObject3D_cl& object);
void ExchangeActivity(VaelSaveGame& stream, VisTypedEngineObject_cl& object);  // whether it is seen, or a light is on
void ExchangeOwnState(VaelSaveGame& stream, VisTypedEngineObject_cl& object);  // what its class saves by message
