#pragma once

#include "Tools/Motion/Curves.h"
#include "Tools/Motion/Limbs.h"

namespace Motion
{
// Turns a clip's keys into poses, and adds what makes them alive: the shift of weight, lag, breath and drift.
class Performer
{
public:
  Performer(const Clip& clip, const Performer* partner);  // both must outlive it

  const Clip& GetClip() const { return m_Clip; }
  const Footwork& GetFootwork() const { return m_Footwork; }
  GrannyTransform GetPlacement() const;  // in the partner's space

  // Times count in the clip as it is written, before it is reversed.
  Figure GetFigure(float seconds) const;
  Heading GetRoot(float seconds) const;
  bool IsPlanted(Side side, float seconds) const;  // the sole stands, and must not slip
  // How far a palm that grips the partner is from its place; 0 for other palms.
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

  Heading GetSupport(float seconds) const;  // a written root path carries the hips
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
  std::vector<float> m_HipDrop;  // cm, at even times: lowers the hips where a standing foot is out of reach
};
}
