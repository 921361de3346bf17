#pragma once

class VisMouseCamera_cl;
class VisObject3D_cl;
struct hkvVec3;

// Creates the free-flying debug camera and replaces any existing one. The main camera follows it. On failure, prints a
// warning and returns null.
VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction);
VisMouseCamera_cl* GetFreeCamera();  // null if there is none
VisObject3D_cl* GetViewCamera();     // the free camera or, if there is none, the main camera

// Creates the free camera and captures the mouse for it.
void OpenFreeCamera(const hkvVec3& position, const hkvVec3& direction);
void CloseFreeCamera();   // no effect without one
void ToggleFreeCamera();  // starts at the main camera's position

void ApplyFreeCameraFieldOfView();  // applies the player's setting; no effect without a free camera
void PlaceFreeCamera(const hkvVec3& position, const hkvVec3& orientation);  // opens the camera if there is none
void FollowFreeCamera();  // call this once a frame; enters the zone that the camera has reached, even through a wall
