#pragma once

struct hkvVec2;
struct hkvVec3;

// Calculations in the player's view. Positions are in pixels.
bool ProjectToScreen(const hkvVec3& point, float& x, float& y, float& depth);  // false for points behind the camera
hkvVec2 GetPictureSize();
float GetSquaredDistanceToScreenCenter(float x, float y);
bool IsOnScreen(float x, float y, float border);  // the border is a fraction of the picture's size
bool IsInPicture(const hkvVec3& point);
bool IsBlockedFromCamera(const hkvVec3& point);
