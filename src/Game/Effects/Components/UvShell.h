#pragma once

#include "Game/Effects/Components/AlternativeRendering.h"

// Draws a rippling violet shell around its owner, which is still rendered normally.
class UvShell : public AlternativeRendering
{
  V_DECLARE_CLASS

public:
  UvShell();
  virtual void CreateTechnique();
  unsigned int GetVisibilityTypeBits() const override { return kBits_UvShell; }

protected:
  void OnAttach() override;
};
