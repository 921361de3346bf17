#pragma once

#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Ref.h"

class Curve2D;

float WrapAngle360(float degrees);  // into [0, 360)
hkvVec3 RotateAroundUpAxis(const hkvVec3& vector, float degrees);

hkvQuat RotationBetweenVectors(const hkvVec3& from, const hkvVec3& to);  // the shortest arc
hkvVec3 RotateVectorTowards(const hkvVec3& direction, const hkvVec3& target, float maxDegrees);
hkvQuat RotateTowards(const hkvQuat& rotation, const hkvQuat& target, float maxDegrees);  // turns the x axes together

void DirectionToEuler(const hkvVec3& direction, float& yaw, float& pitch, float& roll);
hkvVec3 EulerToDirection(float yaw, float pitch, float roll);
// Moves yaw, pitch and roll (x, y, z) towards the target, by the rate in degrees per 1/60 s. True once it is there.
bool EulerDifference(hkvVec3& current, const hkvVec3& target, float rate, float seconds);

// The way to turn from a to b in the ground plane: +1 left, -1 right, 0 within one degree or without a direction.
int TurnSign(const hkvVec3& a, const hkvVec3& b);
// The point of the segment nearest to the given one. Gives +1 when that lies left of the segment or on it, else -1.
float ProjectPointOntoSegment(const hkvVec3& point, const hkvVec3& start, const hkvVec3& end, hkvVec3& nearest);

// Points (0, y, z) around a vertical segment of the given length, centred on the origin.
hkvVec3 RandomPointInCapsuleArea(float length, float radius);
hkvVec3 RandomPointAroundCapsuleArea(float length, float radius);  // 50 to 100 outside the radius

// "x,y,in x,in y,out x,out y#..." Never null; fewer than two whole points give a curve without points.
VSmartPtr<Curve2D> ParseCurve(const char* text);
