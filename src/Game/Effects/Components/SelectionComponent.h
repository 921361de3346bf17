#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

class VisBaseEntity_cl;

// Fades in an outline around its entity while that is selected.
class SelectionComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  static inline VisBaseEntity_cl* SelectedEntity = nullptr;  // the entity that the player can use at the moment

  void Think() override;

  hkvVec3 GetColor() const { return m_Color * m_Fade; }  // the outline's current colour
  bool m_IsEmissive = true;                              // the outline is emissive

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void UpdateOutlines();

  hkvVec3 m_Color{0.455f, 0.325f, 0.65f};
  float m_Fade = 0.0f;
};
