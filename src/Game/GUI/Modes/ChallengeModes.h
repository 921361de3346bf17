#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
struct CampaignLevel;

// Base of the two screens around a challenge, a level that is played for time. They show its medal times.
class ChallengeMode : public GameMode
{
  V_DECLARE_CLASS

public:
  ChallengeMode();
  ~ChallengeMode() override;
  void Update() override {}
  void OnLeave(GameMode* next) override;

protected:
  VDialog* Open(const char* fileName);  // null when it is missing
  void ShowMedalTimes(const CampaignLevel& level);

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;
};

// Before a challenge. The player may look at the skills first.
class ChallengeIntroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
};

// Its result: success with the time and perhaps a record, or failure.
class ChallengeExtroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void OnEnter() override;

private:
  void ShowSuccess(const CampaignLevel& level);
};
