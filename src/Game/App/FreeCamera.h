#pragma once

class VisMouseCamera_cl;
class VisObject3D_cl;
struct hkvVec3;

// The camera that flies through the level. While there is one, the world is seen by it. Null after a warning.
VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction);
VisMouseCamera_cl* GetFreeCamera();  // or null
VisObject3D_cl* GetViewCamera();     // the free camera, else the main one

// For people at the game: the mouse turns it.
void OpenFreeCamera(const hkvVec3& position, const hkvVec3& direction);
void CloseFreeCamera();   // no effect without one
void ToggleFreeCamera();  // begins where the main camera is
