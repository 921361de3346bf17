/*
 * Keeps a detailed graphics setting in step with its row on screen by looking the row's ID up in
 * one of two tables. A choice row cycles through words or toggles on and off, while a slider row
 * scales a stored number to a tick bar and back. Build hands over to SetUpRows, which calls
 * RefreshRows to fill in the stored values. After that, the base class turns input into ChangeRow,
 * which writes the setting and then updates the row. A new row of an existing kind needs a table
 * entry and matching controls in the dialog's file.
 */
#include "Engine/Base/Files/Xml.h"
#include "Game/App/Display.h"
#include "Game/App/GameModule.h"
#include "Game/App/Platform/LightFxController.h"
#include "Game/App/TextHelpers.h"
#include "Game/GUI/Controls/ProgressBars.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/GUI/Menus/Options/OptionRowsDialog.h"

namespace
{
struct GraphicsChoiceRow
{
  std::string_view id;
  const char* key;
  const char* choices;  // separated by blanks, in the order in which they are selected; null for on and off
};

// The words are both the stored values and the ends of text IDs: "medium" for "ssao" is saved as
// it stands and shown through "ui_option_status_medium". Renaming a word therefore affects saved
// settings as well as texts. The rows "anisotropic" and "dancers" get their text in another way,
// see ShowChoice.
constexpr GraphicsChoiceRow kGraphicsChoiceRows[] = {
    {"texture_resolution", "Graphics.MipLevel", "low high"},
    {"fxaa", "Graphics.FXAA", nullptr},
    {"volumes", "Graphics.Volumes", nullptr},
    {"ssao", "Graphics.SSAO", "off medium high"},
    {"shadows", "Graphics.Shadow.PresetAmount", "none static medium high"},
    {"shadow_quality", "Graphics.Shadow.PresetQuality", "low medium high"},
    {"texture_filter", "Graphics.TextureFilter", "bilinear trilinear anisotropic"},
    {"anisotropic", "Graphics.MaxAnisotropy", "2 4 8 16"},
    {"dancers", "Misc.AmbientNpcs", "3 4 5"},
    {"blurring", "Graphics.DOF", "off low medium high"},
    {"alienfx", "AlienFX.Enabled", nullptr},
    {"vr_output_mode", "Screen.Stereo3D.Mode", "none side_by_side top_bottom anaglyph_color rift"},
    {"vr_swap_eyes", "Screen.Stereo3D.SwapEyes", nullptr},
};

struct GraphicsSliderRow
{
  std::string_view id;
  const char* key;
  float barPerStored;  // factor between the stored value and the bar; 100 shows percent
  bool showsTenths;
};

// With a factor of 100, a stored strength of 0.5 puts the bar at 50, and a bar at 75 is stored as
// 0.75.
constexpr GraphicsSliderRow kGraphicsSliderRows[] = {
    {"fov", "FOV.Fixed", 1.0f, false},
    {"vr_ipd", "Screen.Stereo3D.IPD", 1.0f, true},
    {"vr_strength", "Screen.Stereo3D.Strength", 100.0f, true},
};

// Null means that the ID isn't in this table, which lets callers try one table after the other.
template <typename Row, size_t Count>
const Row* FindGraphicsRow(const Row (&rows)[Count], std::string_view id)
{
  const Row* row = std::ranges::find(rows, id, &Row::id);
  return row == std::end(rows) ? nullptr : row;
}

const char* GetAmbientNpcsTextId(int count)
{
  constexpr const char* kIds[] = {"ui_option_status_low", "ui_option_status_medium", "ui_option_status_high"};
  // The range check guards the array access: 3 maps to index 0 and 5 to index 2, and other counts
  // get the custom text.
  return count >= 3 && count <= 5 ? kIds[count - 3] : "ui_option_status_custom";
}
}

// The dialogs for detailed graphics settings, and for settings of view, stereo and keyboard lighting. Both files use
// this class.
class GraphicAdvancedDialog : public OptionRowsDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;

private:
  // Settings
  void Leave() override;
  void OnSettingsRestored() override {}
  void OnSettingChanged(const Settings& /*settings*/, const VString& /*key*/) override {}
  void ReturnToOptions() { ReturnToOptionsDialog(m_SubDialogType.AsChar()); }

  // Rows
  void RefreshRows() override;
  void ChangeRow(const VString& id, int direction, std::optional<float> delta) override;
  void ShowChoice(const GraphicsChoiceRow& row);
  void CycleSetting(const GraphicsChoiceRow& row, int direction);
  void ToggleSetting(const GraphicsChoiceRow& row);
  float GetSliderValue(const GraphicsSliderRow& row) const;
  void ShowSliderValue(const GraphicsSliderRow& row, float value);
  void ChangeSlider(const GraphicsSliderRow& row, int direction, std::optional<float> delta);

  VString m_SubDialogType;  // the row of the options page that has opened this dialog
};

V_DEFINE_CLASS(GraphicAdvancedDialog, VDialog, GameModule);

bool GraphicAdvancedDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!OptionsDialogBase::Build(element, path, write))
    return false;
  // The name must be read here, because Leave passes it on as the row that the options page
  // focuses.
  XMLHelper::Exchange_String(element, "subDialogType", m_SubDialogType, write);
  if (!GetLightFx().m_Available)
    for (const char* name : {"alienfx", "alienfx_dash", "alienfx_value"})
      SetItemVisible(*this, name, false);
  // This has to follow the loading of the controls, as it collects the rows and fills in their
  // values. The empty name leaves the initial focus to the navigator.
  SetUpRows("");
  return true;
}

// Leaves the dialog and sets the mouse mode again, because the stereo mode determines whether the hardware cursor is
// used.
void GraphicAdvancedDialog::Leave()
{
  const int mouseMode = GetMouseMode();
  ApplyMouseMode(0);
  ApplyMouseMode(mouseMode);
  ReturnToOptions();
}

void GraphicAdvancedDialog::RefreshRows()
{
  // Rows found in neither table keep the text from the dialog's file.
  for (const VString& id : GetRowNames())
  {
    if (const GraphicsChoiceRow* choice = FindGraphicsRow(kGraphicsChoiceRows, id))
      ShowChoice(*choice);
    else if (const GraphicsSliderRow* slider = FindGraphicsRow(kGraphicsSliderRows, id))
      ShowSliderValue(*slider, GetSliderValue(*slider));
  }
}

void GraphicAdvancedDialog::ChangeRow(const VString& id, int direction, std::optional<float> delta)
{
  // Sliders are handled first because they move continuously while a direction is held. The step
  // limit of BeginValueStep is only for choices.
  if (const GraphicsSliderRow* slider = FindGraphicsRow(kGraphicsSliderRows, id))
    return ChangeSlider(*slider, direction, delta);
  const GraphicsChoiceRow* row = FindGraphicsRow(kGraphicsChoiceRows, id);
  // BeginValueStep copies the old text for its animation, so it must run before ShowChoice
  // replaces that text. It also returns false while the last step is too recent, and then the
  // setting stays as it is.
  if (!row || !BeginValueStep(id, direction))
    return;
  if (row->choices)
    CycleSetting(*row, direction);
  else
    ToggleSetting(*row);
  ShowChoice(*row);
}

// Rows with choices

void GraphicAdvancedDialog::ShowChoice(const GraphicsChoiceRow& row)
{
  VDlgControlBase& label = GetValueLabel(row.id);
  if (!row.choices)
    label.SetTextId(GetBool(row.key) ? "ui_option_status_on" : "ui_option_status_off");
  else if (row.id == "anisotropic")
    label.SetTextRaw(GetString(row.key));
  else if (row.id == "dancers")
    label.SetTextId(GetAmbientNpcsTextId(GetInt(row.key)));
  else
    label.SetTextId("ui_option_status_" + GetString(row.key));
}

// Selects the next value. If the stored value is none of the choices, it counts as if it came after the last one.
void GraphicAdvancedDialog::CycleSetting(const GraphicsChoiceRow& row, int direction)
{
  const std::vector<VString> choices = SplitString(row.choices, ' ');
  const auto count = std::ssize(choices);
  const auto index = std::ranges::find(choices, GetString(row.key)) - choices.begin();
  // Adding the count keeps the dividend from going negative. With three choices, a step to the
  // left from index 0 gives (0 - 1 + 3) % 3 = 2, the last choice.
  SetString(choices[(index + direction + count) % count], row.key);
}

void GraphicAdvancedDialog::ToggleSetting(const GraphicsChoiceRow& row)
{
  const bool isOn = !GetBool(row.key);
  SetBool(isOn, row.key);
  // The keyboard lighting is switched at once, in addition to storing the value.
  if (row.id == "alienfx")
    GetLightFx().SetEnabled(isOn);
}

// Sliders

float GraphicAdvancedDialog::GetSliderValue(const GraphicsSliderRow& row) const
{
  constexpr float kAutomaticEyeDistance = 6.2f;  // cm; the stereo modes use this value, too
  // The stored value can be the word "auto", which isn't a number, so it is checked before
  // GetFloat. As soon as the slider is moved, ChangeSlider replaces the word with a number.
  if (row.id == "vr_ipd" && GetString(row.key) == "auto")
    return kAutomaticEyeDistance;
  return GetFloat(row.key) * row.barPerStored;
}

void GraphicAdvancedDialog::ShowSliderValue(const GraphicsSliderRow& row, float value)
{
  if (ProgressTickBar* bar = FindTickBar(row.id))
    bar->SetValue(value);
  // Truncating first keeps "%.0f" from rounding up: 74.9 is shown as 74, not 75.
  if (VDlgControlBase* number = FindSliderPart(row.id, "_number"))
    number->SetText(row.showsTenths ? FormatString("%.1f", value) : FormatString("%.0f", std::trunc(value)));
}

void GraphicAdvancedDialog::ChangeSlider(const GraphicsSliderRow& row, int direction, std::optional<float> delta)
{
  constexpr float kIncrementsPerSecond = 20.0f / 3.0f;
  ProgressTickBar* bar = FindTickBar(row.id);
  if (!bar)
    return;
  PlaySliderSound();
  // Scaling by the frame time makes the speed independent of the frame rate. A held direction
  // moves the bar by 20 increments in 3 seconds, which is about 0.22 increments in a frame of 1/30
  // second.
  const float heldStep = static_cast<float>(direction) * m_FrameTime * bar->GetIncrement() * kIncrementsPerSecond;
  // A given delta replaces the held step, and the direction is then ignored. Arrow clicks and
  // mouse drags come in this way.
  const float value = MoveSlider(*bar, bar->value + delta.value_or(heldStep));
  ShowSliderValue(row, value);
  // Stores the limited value, not the requested one, and undoes the scaling of GetSliderValue.
  SetFloat(value / row.barPerStored, row.key);
}
