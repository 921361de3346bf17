#pragma once

#include "Engine/Animation/StateMachine/Sources.h"

#include <optional>

// The containers that play several children at once. The game sees them only as containers.
namespace gstate
{
struct ParameterReference
{
  const parameters* node = nullptr;
  int index = 0;
  bool isInverted = false;  // reads as 1 - value

  float GetValue() const { return isInverted ? 1.0f - node->GetValue(index) : node->GetValue(index); }
};

// Its children lie on the axis of a parameter. Mixes the two that are nearest to the parameter's value, and keeps all
// loops below the blend in phase.
class Blend : public container
{
public:
  explicit Blend(float wrap) : container(NodeKind::Container), m_Wrap(wrap) {}

  // Building; a blend needs at least one child with a pose
  Node* AddChild(std::unique_ptr<Node> child, float position);
  void SetParameters(ParameterReference axis, std::optional<ParameterReference> rate);

  void Enter() override;
  StepMotion Advance(const Step& step) override;
  void Sample(const Sampling& sampling, std::span<GrannyTransform> pose) override;
  float GetRemainingSeconds() const override;
  float GetCyclesPerSecond() const override;
  void ExchangePlayback(GStatePlaybackRecord& record) override;

private:
  struct Point
  {
    float position;
    Node* node;
  };
  struct Mix
  {
    Node* from;
    Node* to;
    float weight;  // share of "to"

    Node* GetHeaviest() const { return weight > 0.5f ? to : from; }
    float GetWeightOf(const Node* node) const
    {
      return (node == from ? 1.0f - weight : 0.0f) + (node == to ? weight : 0.0f);
    }
  };
  Mix FindMix() const;

  GrannyArray<Point> m_Points;  // by ascending position
  float m_Wrap;                 // the length of a circular axis; 0 for an open one
  ParameterReference m_Axis;
  std::optional<ParameterReference> m_Rate;  // scales playback, and with it the root motion
  float m_Phase = 0.0f;                      // 0 .. 1
  float m_PlayedCycles = 0.0f;               // cycles since the blend was entered
};

// The first child with a pose gives the base pose and the root motion; each further one is blended on top of it.
class Layer : public container
{
public:
  struct Weighting
  {
    float constant = 1.0f;
    GrannyArray<ParameterReference> factors;
    mask_source* mask = nullptr;  // null covers all bones

    float GetWeight() const;
  };

  Layer() : container(NodeKind::Container) {}

  // Building; a layer needs at least one child with a pose
  Node* AddChild(std::unique_ptr<Node> child);
  void SetWeighting(const Node* child, Weighting weighting);

  StepMotion Advance(const Step& step) override;
  void Sample(const Sampling& sampling, std::span<GrannyTransform> pose) override;
  float GetRemainingSeconds() const override { return m_Base->GetRemainingSeconds(); }
  float GetCyclesPerSecond() const override { return m_Base->GetCyclesPerSecond(); }

private:
  struct Overlay
  {
    Node* node;
    Weighting weighting;
  };

  Node* m_Base = nullptr;
  GrannyArray<Overlay> m_Overlays;
};
}
