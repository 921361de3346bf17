#include "Game/GUI/Menus/Options/OptionsPageDialog.h"

#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/App/Program/VaelApp.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Avatar/Camera/CameraManager.h"
#include "Game/Avatar/Skills/SkillManager.h"
#include "Game/Console/Settings/Settings.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(OptionsPageDialog, VDialog, GameModule);

// A row of an options page and the setting behind it.
struct OptionsPageRow
{
  enum Kind
  {
    Slider,
    OnOff,
    Difficulty,
    VerticalSync,
    Preset,
    Resolution
  };

  VString id;
  Kind kind;
  VString key;

  VString GetTextId(const VString& choice) const
  {
    return (kind == Difficulty ? "ui_loadsave_difficulty_" : "ui_option_status_") + choice;
  }
};

static std::optional<OptionsPageRow> FindOptionsPageRow(const VString& id)
{
  static const OptionsPageRow kRows[] = {
      {"difficulty", OptionsPageRow::Difficulty, "Gameplay.difficulty"},
      {"crosshair", OptionsPageRow::OnOff, "Gameplay.crosshair"},
      {"mission_goal", OptionsPageRow::OnOff, "Gameplay.mission_goal"},
      {"subtitles", OptionsPageRow::OnOff, "Gameplay.subtitles"},
      {"invertcontrollery", OptionsPageRow::OnOff, "Gameplay.invertcontrollery"},
      {"x_sensitivity", OptionsPageRow::Slider, "Gameplay.x_sensitivity"},
      {"y_sensitivity", OptionsPageRow::Slider, "Gameplay.y_sensitivity"},
      {"brightness", OptionsPageRow::Slider, "Graphics.Brightness"},
      {"gamma", OptionsPageRow::Slider, "Graphics.Gamma"},
      {"vsync", OptionsPageRow::VerticalSync, "Screen.VSync"},
      {"fullscreen", OptionsPageRow::OnOff, "Screen.Fullscreen"},
      {"resolution", OptionsPageRow::Resolution, ""},
      {"performance_preset", OptionsPageRow::Preset, "Graphics.Preset"},
  };
  if (id.BeginsWith("sound_"))  // for example, "sound_music" stands for "Sound.MusicVolume"
    return OptionsPageRow{id, OptionsPageRow::Slider, "Sound." + id.Mid(6, 1).ToUpper() + id.Mid(7) + "Volume"};
  const auto row = std::ranges::find(kRows, id, &OptionsPageRow::id);
  return row == std::end(kRows) ? std::nullopt : std::optional(*row);
}

static const char* GetDifficultyName()
{
  const GameGlobals& globals = *GetGameGlobals();
  if (globals.IsFlagSet("skill_difficulty_easy"))
    return "easy";
  return globals.IsFlagSet("skill_difficulty_hard") ? "hard" : "normal";
}

bool OptionsPageDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!OptionsDialogBase::Build(element, path, write))
    return false;
  if (VaelGame::Get()->m_ChallengeMode)  // challenges always have normal difficulty
    for (const char* name : {"difficulty", "difficulty_dash", "difficulty_value"})
      SetEntryEnabled(name, false);
  SetUpRows(GetMenuArgument());
  return true;
}

void OptionsPageDialog::OnMenuTick(float seconds)
{
  if (VDlgControlBase* controls = Items().FindItem("controls"))
    controls->SetTextId(IsMouseActive(*this) ? "ui_option_keybindings" : "ui_option_controls");
  OptionRowsDialog::OnMenuTick(seconds);
}

// Settings

void OptionsPageDialog::Leave()
{
  if (m_PendingSubDialog.IsEmpty())
    FadeOut();
  else
    OpenSubDialog(m_PendingSubDialog);
  m_PendingSubDialog = "";
  m_Finished = true;
}

void OptionsPageDialog::OnSettingsRestored()
{
  m_PendingSubDialog = "";
  m_Finished = true;
}

void OptionsPageDialog::OnSettingChanged(const Settings& settings, const VString& key)
{
  constexpr float kNeutralGamma = 2.2f;
  if (key.EqualsI("gameplay.difficulty"))
  {
    GetGameGlobals()->RecordLowestDifficulty();
    if (const Avatar* avatar = VaelGame::Get()->m_Avatar)
      avatar->GetSkillManager().UpdateValues();
  }
  else if (key.EqualsI("graphics.brightness"))
    GetVaelApp()->SetBrightness(settings.GetFloat(key));
  else if (key.EqualsI("graphics.gamma"))
    GetVaelApp()->SetGamma(settings.GetFloat(key) * kNeutralGamma);
  else if (key.EqualsI("gameplay.invertcontrollery"))
    VaelGame::Get()->GetCameraManager().UpdateInvertY();
  else if (key.EqualsI("gameplay.x_sensitivity") || key.EqualsI("gameplay.y_sensitivity"))
    VaelGame::Get()->GetCameraManager().UpdateSensitivity();
}

// Rows

void OptionsPageDialog::RefreshRows()
{
  for (const VString& id : GetRowNames())
  {
    const std::optional<OptionsPageRow> row = FindOptionsPageRow(id);
    if (!row)
      continue;
    if (row->kind == OptionsPageRow::Resolution)
      ListResolutions();
    else if (row->kind != OptionsPageRow::Slider)
      GetValueLabel(id).SetTextId(row->GetTextId(GetChoice(*row)));
    else if (ProgressTickBar* bar = FindTickBar(id))
      bar->SetValue(GetFloat(row->key));
  }
}

void OptionsPageDialog::ChangeRow(const VString& id, int direction, std::optional<float> delta)
{
  const std::optional<OptionsPageRow> row = FindOptionsPageRow(id);
  if (!row)
    return;
  if (row->kind == OptionsPageRow::Slider)
    ChangeSlider(*row, direction, delta);
  else if (row->kind == OptionsPageRow::Resolution)
    CycleResolution(direction);
  else
    CycleValue(*row, direction);
}

void OptionsPageDialog::ChangeSlider(const OptionsPageRow& row, int direction, std::optional<float> delta)
{
  constexpr float kSecondsForWholeRange = 3.0f;
  ProgressTickBar* bar = FindTickBar(row.id);
  if (!bar || delta == 0.0f)
    return;
  PlaySliderSound();
  const float heldStep = (bar->max - bar->min) * static_cast<float>(direction) * m_FrameTime / kSecondsForWholeRange;
  SetFloat(MoveSlider(*bar, GetFloat(row.key) + delta.value_or(heldStep)), row.key);
}

// Selects the next value. If the stored value is none of the choices, selects the first one.
void OptionsPageDialog::CycleValue(const OptionsPageRow& row, int direction)
{
  if (!BeginValueStep(row.id, direction))
    return;
  const std::vector<VString> choices = GetChoices(row);
  const auto count = std::ssize(choices);
  const auto index = std::ranges::find(choices, GetChoice(row)) - choices.begin();
  const VString& choice = choices[index == count ? 0 : (index + direction + count) % count];
  GetValueLabel(row.id).SetTextId(row.GetTextId(choice));
  if (row.kind == OptionsPageRow::OnOff)
    SetBool(choice == "on", row.key);
  else
    SetString(choice, row.key);
}

std::vector<VString> OptionsPageDialog::GetChoices(const OptionsPageRow& row) const
{
  switch (row.kind)
  {
    case OptionsPageRow::Difficulty:
      return {"easy", "normal", "hard"};
    case OptionsPageRow::VerticalSync:
      return {"off", "double", "triple"};
    case OptionsPageRow::Preset:
      if (GetChoice(row) == "custom")
        return {"low", "medium", "high", "custom"};
      return {"low", "medium", "high"};
    default:
      return {VString("on"), VString("off")};
  }
}

VString OptionsPageDialog::GetChoice(const OptionsPageRow& row) const
{
  if (row.kind == OptionsPageRow::Difficulty)
    return GetDifficultyName();
  if (row.kind == OptionsPageRow::OnOff)
    return GetBool(row.key) ? "on" : "off";
  const VString& stored = GetString(row.key);
  return row.kind == OptionsPageRow::VerticalSync && (stored == "true" || stored == "false") ? "off" : stored;
}

// Resolution

// Lists the resolutions. A window can have any size, so its current size is added if it isn't in the list.
void OptionsPageDialog::ListResolutions()
{
  const std::pair size(VVideoDevice::GetWidth(), VVideoDevice::GetHeight());
  const auto getSize = [](const ListedDisplayMode& mode) { return std::pair(mode.width, mode.height); };
  m_Resolutions = VaelApp::ListDisplayModes();
  auto current = std::ranges::lower_bound(m_Resolutions, size, std::greater(), getSize);
  if (current == m_Resolutions.end() || getSize(*current) != size)
    current =
        m_Resolutions.insert(current, {size.first, size.second, 0, FormatString("%ix%i", size.first, size.second)});
  m_ResolutionIndex = static_cast<int>(current - m_Resolutions.begin());
  GetValueLabel("resolution").SetText(current->name);
}

void OptionsPageDialog::CycleResolution(int direction)
{
  if (m_Resolutions.size() < 2 || !BeginValueStep("resolution", direction))
    return;
  const int count = static_cast<int>(m_Resolutions.size());
  m_ResolutionIndex = (m_ResolutionIndex + direction + count) % count;
  const ListedDisplayMode& mode = m_Resolutions[m_ResolutionIndex];
  GetValueLabel("resolution").SetText(mode.name);
  const VVideoConfig stored = GetVideoSettings();
  if (!stored.fullscreen && stored.width == mode.width && stored.height == mode.height)
    StoreWindowSize();
  SetInt(mode.width, "Screen.Width");
  SetInt(mode.height, "Screen.Height");
}

// Stores the current size of the window, because the player may have resized it. Otherwise, selecting the stored size
// would not count as a change.
void OptionsPageDialog::StoreWindowSize()
{
  for (const auto& [key, pixels] :
       {std::pair("Screen.Width", VVideoDevice::GetWidth()), std::pair("Screen.Height", VVideoDevice::GetHeight())})
  {
    GetGameGlobals()->GetSettings().SetInt(key, pixels);
    SetInt(pixels, key);
  }
}

// Sub-dialogs

// Opens a sub-dialog. The page must be accepted first, which may ask about a new video mode. After that, Leave opens
// the dialog.
void OptionsPageDialog::OnRowConfirmed(const VString& row)
{
  if (row != "controls" && row != "graphics_performance" && row != "graphics_other")
    return;
  m_PendingSubDialog = row;
  Accept();
}

void OptionsPageDialog::OpenSubDialog(const VString& row)
{
  if (row == "controls")
    OpenSubMenu(IsMouseActive(*this) ? "GUI\\Dialogs\\KeyBinding.xml" : "GUI\\Dialogs\\Options_controls.xml");
  else if (row == "graphics_performance")
    OpenSubMenu("GUI\\Dialogs\\Graphics_Performance.xml");
  else if (row == "graphics_other")
    OpenSubMenu("GUI\\Dialogs\\Graphics_Other.xml");
}
