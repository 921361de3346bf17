#pragma once

#include "Game/GUI/GameMode.h"

class VDialog;
struct CampaignLevel;

// Base of the screens before and after a challenge, which is a level with a time limit. They show the times for medals.
class ChallengeMode : public GameMode
{
  V_DECLARE_CLASS

public:
  ChallengeMode();
  ~ChallengeMode() override;
  void Update() override {}
  void OnLeave(GameMode* next) override;

protected:
  VDialog* Open(const char* fileName);  // null if the file is missing
  void ShowMedalTimes(const CampaignLevel& level);

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;
};

// The screen before a challenge. The player can open the skill menu from here.
class ChallengeIntroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
};

// The screen after a challenge: success with the time and possibly a new record, or failure.
class ChallengeExtroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void OnEnter() override;
  float GetSecondsToNotice() const override { return kSecondsToNoticeResult; }

private:
  void ShowSuccess(const CampaignLevel& level);
};
