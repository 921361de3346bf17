#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"

class Curve2D;

float WrapAngle360(float degrees);  // returns a value in [0, 360)
hkvVec3 RotateAroundUpAxis(const hkvVec3& vector, float degrees);
float RandomBetween(float low, float high);  // may return both ends
bool DrawChance(float chance);               // 0 to 1, in steps of one percent

hkvQuat RotationBetweenVectors(const hkvVec3& from, const hkvVec3& to);  // the shortest rotation
hkvVec3 RotateVectorTowards(const hkvVec3& direction, const hkvVec3& target, float maxDegrees);
// Rotates by at most maxDegrees, so that the x axis approaches that of the target.
hkvQuat RotateTowards(const hkvQuat& rotation, const hkvQuat& target, float maxDegrees);

void DirectionToEuler(const hkvVec3& direction, float& yaw, float& pitch, float& roll);
hkvVec3 EulerToDirection(float yaw, float pitch, float roll);
// Moves yaw, pitch and roll (x, y, z) towards the target. The rate is in degrees per 1/60 s. Returns true on arrival.
bool EulerDifference(hkvVec3& current, const hkvVec3& target, float rate, float seconds);

// Returns the direction of the turn from a to b in the ground plane: +1 left, -1 right, 0 if the angle is less than one
// degree or one of the vectors is zero.
int TurnSign(const hkvVec3& a, const hkvVec3& b);
// Finds the nearest point on the segment. Returns +1 if the given point is left of the segment or on it, else -1.
float ProjectPointOntoSegment(const hkvVec3& point, const hkvVec3& start, const hkvVec3& end, hkvVec3& nearest);

// Return a random point (0, y, z) in or around a vertical segment of the given length, which is centred on the origin.
hkvVec3 RandomPointInCapsuleArea(float length, float radius);
hkvVec3 RandomPointAroundCapsuleArea(float length, float radius);  // distance from the radius: 50 to 100

// Parses "x,y,in x,in y,out x,out y#...". Never returns null; fewer than two complete points give an empty curve.
VSmartPtr<Curve2D> ParseCurve(const char* text);
