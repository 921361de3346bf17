#include "Game/GUI/Menus/SaveDescription.h"

#include "Engine/Gui/Controls/Controls.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"

#include <ctime>

// The two private-use characters change the colour, so that the separator is darker than the digits.
static constexpr const char* kClockSeparator = " \uE103:\uE105 ";
static constexpr const char* kDateSeparator = " \uE103-\uE105 ";

VString GetSlotText(const SaveSlotInfo& save)
{
  const VString id = FormatString("ui_scene_%s_name", save.sceneName.AsChar());
  if (GetGameGlobals()->GetTexts().HasText(id))
    return id;
  return SaveGames::IsSaveSlotDlcMissing(save) ? "ui_dlc" : "ui_scene_unknown_name";
}

void ShowSaveStage(VWindowBase& label, const SaveSlotInfo& save)
{
  if (save.stageTextId.IsEmpty())
    label.SetText("");
  else
    label.SetTextId(GetGameGlobals()->GetTexts().HasText(save.stageTextId) ? save.stageTextId
                                                                           : "ui_scene_unknown_name");
}

VString FormatPlayTime(float seconds, const char* separator)
{
  constexpr float kSecondsPerDay = 24.0f * 3600.0f;
  const float timeOfDay = std::fmod(seconds, kSecondsPerDay);
  const int minutes = timeOfDay > 0.0f ? static_cast<int>(timeOfDay) / 60 : 0;
  return FormatString("%02d%s%02d", minutes / 60, separator, minutes % 60);
}

bool IsSaveLoadable(const SaveSlotInfo& save)
{
  return save.state == SaveSlotState::Loadable && !SaveGames::IsSaveSlotDlcMissing(save);
}

// Description

static VString GetBrokenReasonId(const SaveSlotInfo& save)
{
  const bool isIntact = save.state == SaveSlotState::Loadable;
  return isIntact ? "ui_xbox_game_load_dlc_removed" : GetReasonTextId(save.state);
}

static const char* GetSlotTypeTextId(int slot)
{
  if (slot == kSaveSlot_Quick)
    return "ui_loadsave_quicksave";
  return slot < kSaveSlot_FirstManual ? "ui_loadsave_autosave" : "ui_loadsave_manual";
}

static void ShowSaveTime(VMenuItemCollection& facts, std::time_t fileTime)
{
  std::tm local{};
  localtime_r(&fileTime, &local);
  facts.Require("date").SetText(FormatString("%04lld%s%02d%s%02d", local.tm_year + 1900LL, kDateSeparator,
                                             local.tm_mon + 1, kDateSeparator, local.tm_mday));
  facts.Require("time").SetText(
      FormatString("%02d%s%02d%s%02d", local.tm_hour, kClockSeparator, local.tm_min, kClockSeparator, local.tm_sec));
}

static void ShowSaveFacts(VMenuItemCollection& facts, const SaveSlotInfo& save, int slot)
{
  const CampaignLevel* level = GetVaelApp()->FindCampaignLevel(save.sceneName);
  facts.Require("playtime").SetText(FormatPlayTime(save.playTime, kClockSeparator));
  facts.Require("chapter").SetText(FormatChapterText(level ? level->chapter : 0));
  facts.Require("type").SetTextId(GetSlotTypeTextId(slot));
  facts.Require("name").SetTextId(GetSlotText(save));
  ShowSaveStage(facts.Require("stage"), save);
  ShowSaveTime(facts, save.fileTime);
  facts.Require("skill").SetText(FormatString("%d", save.skill));
  const VString preview = FormatString("loadsave_preview_%s.zct", save.sceneName.AsChar());
  facts.Require<VImageControl>("screenshot").Image().SetTexture(LoadLevelPreview(preview));
}

static void ShowEmptySlotFacts(VMenuItemCollection& facts)
{
  const VString chapterLabel = GetGameGlobals()->GetTexts().GetText("ui_menu_chapters");
  facts.Require("playtime").SetText(FormatString("--%s--", kClockSeparator));
  facts.Require("chapter").SetText(FormatString("%s --", chapterLabel.AsChar()));
  facts.Require("type").SetText("");
  facts.Require("name").SetText("--");
  facts.Require("stage").SetText("--");
  facts.Require("date").SetText("--------");
  facts.Require("time").SetText(FormatString("--%s--%s--", kClockSeparator, kClockSeparator));
  facts.Require("skill").SetText("-");
  facts.Require<VImageControl>("screenshot").Image().SetTexture(nullptr);
}

// Shortens the label in French, because it doesn't fit.
static void FitSkillLabel(VMenuItemCollection& facts)
{
  if (!GetGameGlobals()->GetSettings().GetString("Misc.Locale").EqualsI("fr"))
    return;
  VTextStates& label = facts.Require<VTextLabel>("ui_loadsave_skill").Text();
  label.SetScale(0.85f);
  label.SetOffset({0.0f, 3.0f});
}

void DescribeSave(VDialog& description, const SaveSlotInfo* save, int slot, bool isSaving)
{
  VItemContainer& broken = description.Items().Require<VItemContainer>("broken_savegame");
  VItemContainer& working = description.Items().Require<VItemContainer>("working_savegame");
  const bool isBroken = save && !IsSaveLoadable(*save);
  broken.SetVisible(isBroken);
  working.SetVisible(!isBroken);
  if (isBroken)
  {
    broken.Items().Require("reason_title").SetTextId(GetBrokenReasonId(*save) + "_title");
    broken.Items().Require("reason_text").SetTextId(GetBrokenReasonId(*save) + "_text");
    return;
  }

  VMenuItemCollection& facts = working.Items();
  FitSkillLabel(facts);
  facts.Require("button_load").SetTextId(isSaving ? "ui_loadsave_button_save" : "ui_loadsave_button_load");
  if (save)
    ShowSaveFacts(facts, *save, slot);
  else
    ShowEmptySlotFacts(facts);
}
