#pragma once

class VisMouseCamera_cl;
class VisObject3D_cl;
struct hkvVec3;

// Creates the free-flying debug camera, replacing any existing one. The main camera follows it. Warns and returns null
// on failure.
VisMouseCamera_cl* CreateFreeMouseCamera(const hkvVec3& position, const hkvVec3& direction);
VisMouseCamera_cl* GetFreeCamera();  // or null
VisObject3D_cl* GetViewCamera();     // the free camera, else the main one

// Creates the free camera and captures the mouse for it.
void OpenFreeCamera(const hkvVec3& position, const hkvVec3& direction);
void CloseFreeCamera();   // no effect without one
void ToggleFreeCamera();  // starts at the main camera's position

void ApplyFreeCameraFieldOfView();  // the player's setting; no effect without a free camera
void PlaceFreeCamera(const hkvVec3& position, const hkvVec3& orientation);  // opens it if there is none
void FollowFreeCamera();  // call once a frame; enters the zone that the camera has flown into, even through a wall
