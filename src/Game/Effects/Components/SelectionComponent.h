#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Game/World/VaelComponent.h"

class VisBaseEntity_cl;

extern VisBaseEntity_cl* SelectedEntity;  // what the player could use now, or null; shaders and outlines read it

// Shows that its entity is selected: the outline around it fades in.
class SelectionComponent : public VaelComponent
{
  V_DECLARE_CLASS

public:
  void Think() override;

  hkvVec3 GetColor() const { return m_Color * m_Fade; }  // of the outline at the moment
  bool m_IsEmissive = true;                              // the outline shines

protected:
  void OnAttach() override;
  void OnDetach() override;

private:
  void UpdateOutlines();

  hkvVec3 m_Color{0.455f, 0.325f, 0.65f};
  float m_Fade = 0.0f;
};
