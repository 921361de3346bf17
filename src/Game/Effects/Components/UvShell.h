#pragma once

#include "Game/Effects/Components/AlternativeRendering.h"

// A rippling violet shell around its owner, which stays as it is.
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
