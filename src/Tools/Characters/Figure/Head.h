#pragma once

#include "Tools/Characters/Figure/Body.h"

// A person's head, neck and hat, and the collars and knots around the neck, which need the head's fine grid.
//
// Features are written in face space, where every person's left eye, nose and mouth have the same place. The head
// itself is a little larger than life, which reads better from afar.
class Head
{
public:
  static constexpr hkvVec3 kEye{7.75f, 3.15f, 170.4f};  // the centre of the eyeball, in face space

  // An open mouth has a cavity with teeth. The rest pose closes the mouth.
  Head(const Person& person, const Body& body, bool isMouthOpen, float clothThickness);

  NearestLayer Sample(const hkvVec3& p) const;

  // Places in face space
  hkvVec3 ToFace(const hkvVec3& p) const;
  float GetMouthLine(const hkvVec3& face) const;  // height of the middle between the lips
  float GetLipGap(const hkvVec3& face) const;     // distance from the mouth line to each lip
  float GetHairDepth(const hkvVec3& face) const;  // cm behind the hairline; negative on the face
  struct EyeOpening
  {
    float across;  // -1 at the nose, 1 at the temple
    float top;     // heights of the edges of the lids
    float bottom;
  };
  EyeOpening GetEyeOpening(const hkvVec3& face) const;

  static float GetJawDegrees(const Person& person);  // rotation of the jaw bone that closes an open mouth

private:
  struct Place
  {
    hkvVec3 p;
    hkvVec3 skull;  // point at life size
    hkvVec3 face;
    hkvVec3 jaw;  // point in the face space of the open jaw
  };

  // Functions in Head.cpp
  float GetSkull(const Place& at) const;
  float AddNose(const Place& at, float skin) const;
  float AddMouth(const Place& at, float skin) const;
  float AddLids(const Place& at, float skin) const;
  float GetEar(const Place& at) const;
  float GetNeck(const hkvVec3& p) const;
  void AddTeeth(const Place& at, NearestLayer& layers) const;
  void AddMoustache(const Place& at, NearestLayer& layers) const;
  void AddHair(const Place& at, NearestLayer& layers) const;

  // Functions in Hats.cpp
  void AddHats(const Place& at, float skin, NearestLayer& layers) const;

  // Functions in Neckwear.cpp
  void AddNeckwear(const hkvVec3& p, NearestLayer& layers) const;

  const Person& m_Person;
  const Body& m_Body;
  float m_JawAngle;  // radians
  float m_JawSine;
  float m_JawCosine;
  float m_ClothThickness;
};
