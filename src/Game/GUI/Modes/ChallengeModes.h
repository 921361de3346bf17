#pragma once

#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/GUI/GameMode.h"

#include <optional>

class VDialog;
class VMenuItemCollection;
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

  // Each choice has a button for the mouse. With other devices, a line of text names the controls.
  void ShowChoices();
  bool IsChosen(const char* button, int trigger);
  VMenuItemCollection& GetButtons();

  VSmartPtr<VDialog> m_Dialog;
  VSmartPtr<VDialog> m_Background;
};

// The screen before a challenge. The player can open the skill menu from here. After a try, he keeps the gifts that he
// had chosen for it, unless he chooses others.
class ChallengeIntroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  void OnLeave(GameMode* next) override;
  void TryAgain();  // starts the current challenge again; no effect in other levels

private:
  bool KeepsGifts() const;
  void ShowGifts();
  void Begin();

  std::optional<SkillManager::Choice> m_LastChoice;  // is made again when the challenge begins
};

// The screen after a challenge: success with the time and possibly a new record, or failure.
class ChallengeExtroMode : public ChallengeMode
{
  V_DECLARE_CLASS

public:
  void ProcessInput() override;
  void Update() override;
  void OnEnter() override;
  float GetSecondsToNotice() const override { return kSecondsToNoticeResult; }

private:
  void ShowSuccess(const CampaignLevel& level);
};
