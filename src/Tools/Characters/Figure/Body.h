#pragma once

#include "Tools/Characters/Figure/Hand.h"
#include "Tools/Characters/Figure/ModellingPose.h"

// A person from the shoulders down, in the modelling pose. Every garment is a solid layer that consists of the layer
// below, inflated and cut. Thin shells that nearly touch would get holes on the grid.
class Body
{
public:
  // The thickness of cloth that hangs free is a factor from 1. The coarse grids of distant levels of detail need
  // thicker cloth.
  Body(const Person& person, const ModellingPose& pose, float clothThickness);

  NearestLayer Sample(const hkvVec3& p) const;

  float GetTorsoDistance(const hkvVec3& p) const;          // distance to the bare torso with the slope of the shoulders
  float GetSleeveDistance(const hkvVec3& armPoint) const;  // the point is in the left arm's rest space
  float GetChestFront(float z, float y = 0) const;         // x of the bare torso's front

private:
  struct Place;
  Place Locate(const hkvVec3& p) const;

  // Functions in Body.cpp
  void AddBareTorso(const Place& at, NearestLayer& layers) const;
  void AddBareLeg(const Place& at, NearestLayer& layers) const;
  void AddArmAndHand(const Place& at, NearestLayer& layers) const;

  // Functions in Clothes.cpp
  void AddTrousers(const Place& at, NearestLayer& layers) const;
  void AddShoe(const Place& at, NearestLayer& layers) const;
  void AddShirt(const Place& at, NearestLayer& layers) const;
  void AddTie(const Place& at, NearestLayer& layers) const;
  void AddVest(const Place& at, NearestLayer& layers) const;
  void AddApron(const Place& at, NearestLayer& layers) const;
  void AddJacket(const Place& at, NearestLayer& layers) const;
  void AddJacketTrimmings(const Place& at, NearestLayer& layers) const;
  void AddCoat(const Place& at, NearestLayer& layers) const;
  void AddCoatTrimmings(const Place& at, NearestLayer& layers) const;
  void AddCape(const Place& at, NearestLayer& layers) const;

  // Functions in Gear.cpp
  void AddBelt(const Place& at, NearestLayer& layers) const;
  void AddBreastplate(const Place& at, NearestLayer& layers) const;
  void AddLimbPlates(const Place& at, NearestLayer& layers) const;
  void AddHarness(const Place& at, NearestLayer& layers) const;
  void AddWindingKey(const Place& at, NearestLayer& layers) const;

  const Person& m_Person;
  const ModellingPose& m_Pose;
  float m_ClothThickness;
  Loft m_Torso, m_Arm, m_Sleeve, m_Leg, m_TrouserLeg, m_Skirt;
  Hand m_LeftHand, m_RightHand;
};

// A point, with the values at this point that several layers need.
struct Body::Place
{
  hkvVec3 p;
  hkvVec3 left;            // point mirrored to the left side
  hkvVec3 arm, leg, foot;  // points in the rest spaces of the left limbs
  float torso = 0;         // distances
  float sleeve = 0;
  float trouserLeg = 0;
  float armFolds = 0;  // heights of the cloth's folds
  float legFolds = 0;
  float torsoFolds = 0;
};

// Returns half the width of a jacket's opening at the height z. The opening begins at the other height.
inline float GetLapelGap(float z, float opening)
{
  return z > opening ? 0.12f + 0.4f * (z - opening) * (1 - 0.008f * (z - opening)) : 0;
}

// Cuts the opening for the neck out of a garment, given as a signed distance.
inline float CutNeckHole(float distance, const hkvVec3& left, float height)
{
  return Trim(distance, Min(left.z - height, 8.6f - left.y), 0.4f);
}
