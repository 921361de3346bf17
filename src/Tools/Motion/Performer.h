#pragma once

#include "Tools/Motion/Curves.h"
#include "Tools/Motion/Limbs.h"

namespace Motion
{
// Turns a clip's keys into poses, and adds what makes them look alive: the shift of weight, lag, breath and drift.
class Performer
{
public:
  Performer(const Clip& clip, const Performer* partner);  // the clip and the partner must outlive this object

  const Clip& GetClip() const { return m_Clip; }
  const Footwork& GetFootwork() const { return m_Footwork; }
  GrannyTransform GetPlacement() const;  // placement in the partner's space

  // Times refer to the clip as it is written, before it is reversed.
  Figure GetFigure(float seconds) const;
  Heading GetRoot(float seconds) const;
  bool IsPlanted(Side side, float seconds) const;  // true if the sole stands, so that it must not slip
  // Returns the distance of a palm that holds the partner from its wanted position, or 0 for other palms.
  float GetGripError(const Figure& figure, Side side, float seconds) const;

private:
  struct Life
  {
    float breath = 0.0f;  // -1 breathed out, 1 breathed in
    Values at{}, hips{}, back{}, look{};
  };
  struct HandPlace
  {
    hkvVec3 palm;
    float weight = 0.0f;
    bool gripsPartner = false;
  };

  Heading GetSupport(float seconds) const;  // a root path in the clip also moves the hips
  Life GetLife(float seconds) const;
  void PlanHipDrop();
  float GetHipDrop(float seconds) const;
  void PoseHips(Figure& figure, float seconds, const Life& life) const;
  void PoseTrunk(Figure& figure, float seconds, const Life& life) const;
  LegGoal GetLegGoal(Side side, float seconds) const;
  void LiftOffFloor(Figure& figure, float seconds) const;
  ArmGoal GetArmGoal(const Figure& figure, Side side, float seconds, const Life& life) const;
  HandPlace GetHandPlace(const Figure& figure, Side side, float seconds) const;
  hkvVec3 ResolveHandKey(const Figure& figure, const HandKey& key, float seconds) const;
  void PoseFace(Figure& figure, float seconds) const;

  const Clip& m_Clip;
  const Performer* m_Partner;
  Curves m_Curves;
  Footwork m_Footwork;
  // Cm by which the hips are lowered so that the standing feet reach the ground, at regular times.
  std::vector<float> m_HipDrop;
};
}
