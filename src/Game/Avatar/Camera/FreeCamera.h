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

// In a scene in which nobody plays, the free camera stands for the player.
void OpenFreeCameraAtStart();
void ApplyFreeCameraFieldOfView();                 // the player's setting; no effect without a free camera
void TeleportFreeCamera(const hkvVec3& position);  // through no stage portal; no effect without one
void FollowFreeCamera();           // once a frame: it flies through walls, too, and enters the zones behind them
void RegisterFreeCameraConsole();  // "beam", "pos"
