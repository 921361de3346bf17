#pragma once

#include "Game/Entities/Cover/VaelDockingObject.h"

// A place where guards take cover. It notifies others through OnCoverAdded and OnCoverRemoved.
class VaelCover : public VaelDockingObject
{
  V_DECLARE_CLASS

public:
  void OnLoaded() override;

protected:
  void OnDispose() override;
  void OnUsableChanged() override;

private:
  void SetRegistered(bool isRegistered);

  bool m_IsLoaded = false;
  bool m_IsRegistered = false;
};

void UpdateCoverVisibility();  // follows g_showVaelCovers; call it once a frame
void RegisterCoverConsole();
