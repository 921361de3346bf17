/*
 * Creates a preview image for each level on offer when the page is built, then lets the player
 * flip through them and start the one on display. Build reads the mode, fills m_Entries and shows
 * the first entry; from then on, OnMenuTick turns input into Back, Start or ShowEntry. m_Current
 * is an index into m_Entries and changes only in ShowEntry, after the animations that still need
 * the old entry.
 */
#include "Engine/Gui/Tween.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Controls/Buttons.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/MessageBoxDialog.h"
#include "Game/GUI/GameModeManager.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/GUI/Modes/MainMenuMode.h"

// The page of the main menu for replaying a chapter or selecting a challenge. It shows one level at a time.
class ChaptersMenuDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  // Holds a copy of the level together with its image. The image is also a child of the item
  // "back"; the pointer here lets FadeToEntry animate it.
  struct Entry
  {
    CampaignLevel level;
    VSmartPtr<VImageControl> preview;
  };

  void OnMenuTick(float seconds) override;
  void AddEntry(const CampaignLevel& level);
  void ShowEntry(int direction);
  void FadeToEntry(int index);
  void SlideChapterText(int direction);
  void DescribeLevel(const CampaignLevel& level);
  void Back();
  void Start();

  bool m_ChallengeMode = false;
  std::vector<Entry> m_Entries;  // unlocked levels in the order of the campaign
  int m_Current = 0;
};

V_DEFINE_CLASS(ChaptersMenuDialog, VDialog, GameModule);

bool ChaptersMenuDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  const MainMenuMode* mode = GetCurrentMainMenuMode();
  m_ChallengeMode = mode && mode->ShowsChallenges();
  // The first campaign level is accepted without being unlocked, so a new player still finds a
  // chapter to start.
  for (const CampaignLevel& level : GetVaelApp()->GetCampaignLevels())
    if (level.isChallenge == m_ChallengeMode && (level.id == kFirstCampaignLevel || IsLevelUnlocked(level)))
      AddEntry(level);
  if (m_Entries.empty())
    // Don't close here, because the mode doesn't know this page until Build has returned; the first tick goes back.
    return true;

  // The press that opened this page would otherwise count again here in the same frame, and could
  // start a level or go back at once.
  ConsumeTriggers({kTrigger_Back, kTrigger_Enter, kTrigger_Confirm});
  Items().Require("prev").SetAlpha(0.0f);
  Items().Require("next").SetAlpha(m_Entries.size() > 1 ? 1.0f : 0.0f);
  StartArrowPulse();
  // Direction 0 fills in the texts without sound, vibration or animation.
  ShowEntry(0);
  return true;
}

void ChaptersMenuDialog::AddEntry(const CampaignLevel& level)
{
  const VSmartPtr<VImageControl> preview = new VImageControl;
  Items().Require<VItemContainer>("back").Items().Append(preview);
  preview->SetIDName(level.id);
  preview->SetPosition({1116.0f, 0.0f});
  preview->SetSize({804.0f, 1080.0f});
  preview->Image().SetTexture(LoadLevelPreview(FormatString("chapter_preview_%s.zct", level.previewId.AsChar())));
  for (VImageState& state : preview->Image())
    state.covers = true;  // stretch the image to the whole screen, like in the loading screen
  // Must come before push_back: the list is still empty for the first level, so only that image
  // begins opaque.
  preview->SetAlpha(m_Entries.empty() ? 1.0f : 0.0f);
  m_Entries.push_back({level, preview});
}

void ChaptersMenuDialog::OnMenuTick(float seconds)
{
  const bool usesMouse = IsMouseActive(*this);
  ShowDeviceHints();
  SetItemVisible(*this, "start", usesMouse);
  // The order sets the priority: going back wins over starting, and starting over flipping.
  // Testing for an empty list first also keeps Start from indexing it.
  if (m_Entries.empty() || IsBackRequested())
    Back();
  else if (TakeButtonClick(Items(), "start") || IsTriggered(kTrigger_Enter) ||
           (!usesMouse && IsTriggered(kTrigger_Confirm)))
    Start();
  else if (const int direction = TakePageFlip(seconds))
    ShowEntry(direction);
}

void ChaptersMenuDialog::Back()
{
  PlayMenuFeedback(kMenuSound_Cancel);
  ReturnToFirstMenuPage(m_ChallengeMode ? "challenges" : "chapters");
}

void ChaptersMenuDialog::Start()
{
  PlayMenuFeedback(kMenuSound_Confirm);
  const CampaignLevel& level = m_Entries[m_Current].level;
  // A challenge starts at once, while a chapter first asks for confirmation. The callback copies
  // the level, because it runs when the box is answered and must not depend on this page or its
  // entries still existing.
  if (level.isChallenge)
    GetVaelApp()->RequestLevel(level.id, level.intro, kGameMode_ChallengeIntro);
  else
    MessageBoxDialog::Show(GetContext(), "ui_xbox_warn_autosaves", MessageBoxMode::OkBack, true,
                           [level] { GetVaelApp()->RequestLevel(level.id, level.intro, kGameMode_Play); });
}

// Showing an entry

void ChaptersMenuDialog::ShowEntry(int direction)
{
  // There is no wrap-around. With 3 entries, flipping forward from index 2 gives 3, which returns
  // without sound or movement.
  const int index = m_Current + direction;
  if (index < 0 || index >= std::ssize(m_Entries))
    return;
  if (direction != 0)
  {
    PlayMenuSound(kMenuSound_Select);
    PlayMoveVibration();
    FadeToEntry(index);
    SlideChapterText(direction);
  }
  // Both steps must follow the animations: FadeToEntry finds the old image through m_Current, and
  // SlideChapterText copies the old chapter text before DescribeLevel replaces it.
  m_Current = index;
  DescribeLevel(m_Entries[index].level);
}

// Fades to the image of an entry. The old image stays until the new one is opaque, so that the background never becomes
// visible.
void ChaptersMenuDialog::FadeToEntry(int index)
{
  constexpr float kSeconds = 0.1f;
  // The first of the two queued tweens keeps the old image opaque for 0.1 s while the new one
  // fades in; the second then fades it out, so the whole change takes 0.2 s.
  m_Entries[m_Current].preview->Animate<AlphaTween>(TweenMode::Queue, 1.0f, kSeconds);
  m_Entries[m_Current].preview->Animate<AlphaTween>(TweenMode::Queue, 0.0f, kSeconds);
  m_Entries[index].preview->Animate<AlphaTween>(TweenMode::Parallel, 1.0f, kSeconds);

  const bool isLast = index + 1 == std::ssize(m_Entries);
  Items().Require("prev").Animate<AlphaTween>(TweenMode::Parallel, index == 0 ? 0.0f : 1.0f, kSeconds);
  Items().Require("next").Animate<AlphaTween>(TweenMode::Parallel, isLast ? 0.0f : 1.0f, kSeconds);
}

// The starting alpha is the opposite of the target, so a target of 0 fades out from 1, and a
// target of 1 fades in from 0.
static void SlideText(VDlgControlBase& text, hkvVec2 from, hkvVec2 to, float targetAlpha)
{
  constexpr float kSeconds = 0.2f;
  text.SetPosition(from);
  text.SetAlpha(1.0f - targetAlpha);
  text.Animate<PositionTween>(TweenMode::Parallel, to, kSeconds, TweenInterpolation::Ease);
  text.Animate<AlphaTween>(TweenMode::Parallel, targetAlpha, kSeconds, TweenInterpolation::Ease);
}

// Animates the text of the chapter. The item "flyer" moves the old text away while the new one comes in from the other
// side.
void ChaptersMenuDialog::SlideChapterText(int direction)
{
  VDlgControlBase& chapter = Items().Require("chapter");
  VDlgControlBase& flyer = Items().Require("chapter_flyer");
  // The start position is used instead of the current one, because a quick second flip may find
  // the text still moving, and its resting place would drift.
  const hkvVec2 home = chapter.GetStartPosition();
  const hkvVec2 left = home - hkvVec2(150.0f, 0.0f);
  const hkvVec2 right = home + hkvVec2(800.0f, 0.0f);
  flyer.SetText(chapter.GetText());
  // Flipping forward moves the old text 150 units to the left while the new one arrives from 800
  // units to the right. Flipping back swaps the sides.
  SlideText(flyer, home, direction > 0 ? left : right, 0.0f);
  SlideText(chapter, direction > 0 ? right : left, home, 1.0f);
}

void ChaptersMenuDialog::DescribeLevel(const CampaignLevel& level)
{
  Items().Require("chapter").SetText(FormatChapterText(level.chapter));
  Items().Require("name").SetTextId(FormatString("ui_scene_%s_name", level.id.AsChar()));
  SetItemVisible(*this, "dlc", level.isDlc);
  SetItemVisible(*this, "dlc_text", level.isDlc);

  LevelProgress progress;
  VaelApp::AccessLevelProgress(level.id, progress, false);
  const VString skillLabel = GetGameGlobals()->GetTexts().GetText("ui_loadsave_skill");
  // Skill points are shown only for chapters, and 0 points leave the text empty.
  const bool hasPoints = !m_ChallengeMode && progress.skillPoints != 0;
  Items().Require("sp").SetText(hasPoints ? FormatString("%s: %i", skillLabel.AsChar(), progress.skillPoints) : "");

  // A best time of 0 means that there is no record yet.
  const bool hasRecord = m_ChallengeMode && progress.bestTime != 0.0f;
  for (const char* name : {"time_header", "time", "time_cup"})
    SetItemVisible(*this, name, hasRecord);
  if (!hasRecord)
    return;
  SetChallengeTimeText("ui_challenge_time_record", this, "time", progress.bestTime);
  // Must come after the loop that shows the items, because it hides the cup again if the time
  // earned no trophy.
  SetChallengeTrophy(this, "time_cup", progress.bestTime, level);
}
