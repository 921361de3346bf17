#pragma once

#include <optional>

class Enemy;
class VisTypedEngineObject_cl;
struct SelectionCandidate;
struct hkvAlignedBBox;
struct hkvVec2;
struct hkvVec3;

// Calculations in the player's view. Positions are in pixels.
bool ProjectToScreen(const hkvVec3& point, float& x, float& y, float& depth);  // false for points behind the camera
hkvVec2 GetPictureSize();
float GetSquaredDistanceToScreenCenter(float x, float y);
bool IsOnScreen(float x, float y, float border);  // the border is a fraction of the picture's size
bool IsBlockedFromCamera(const hkvVec3& point);
hkvVec3 GetRightOfView();  // horizontal, in the world
// Returns the x coordinate right beside the avatar if his body covers that point of the picture.
std::optional<float> FindXBesideAvatar(float x, float y);
bool IsFaceOrChestInSight(const Enemy& enemy);

// The player looks at somebody if he looks at any part of the body, from the feet to the head. This moves the candidate
// to the part that is nearest to the middle of the picture.
void MoveToMostCentralPart(const hkvAlignedBBox& body, SelectionCandidate& candidate);
float GetDistanceToMiddle(const Enemy& enemy);  // from the middle of the picture, as a fraction of its height
inline constexpr float kMiddleRadius = 0.1f;    // the same fraction; whoever is nearer is the one the player looks at
