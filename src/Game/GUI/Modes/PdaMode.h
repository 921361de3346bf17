#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;

// A letter or note that the player has found, over the frozen world.
class PdaMode : public GameMode
{
  V_DECLARE_CLASS

public:
  PdaMode();
  ~PdaMode() override;

  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;

  VString m_PageName;  // text ID of the page; set before the switch

private:
  VSmartPtr<VDialog> m_Dialog;
};
