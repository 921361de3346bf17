#include "Game/Avatar/Selection/InScenePrompt.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/Controls/Controls.h"
#include "Game/Avatar/Selection/SelectionView.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/GuiContexts.h"
#include "Game/GUI/Hud/GUIIngame.h"

#include <algorithm>
#include <array>

InScenePrompt::InScenePrompt() = default;
InScenePrompt::~InScenePrompt() = default;

void InScenePrompt::Close()
{
  m_Context = nullptr;
}

void InScenePrompt::Show(const PromptTexts& texts)
{
  VDialog* dialog = Open(texts.isMultiRow);
  if (!dialog)
    return Close();
  if (texts.isMultiRow)
    return FillRows(*dialog, texts);
  dialog->Items().Require("text").SetTextId(texts.main.text.View());
  dialog->Items().Require("button").SetTextId(texts.main.action.View());
}

// Opens the dialog in a GUI context of its own, which is anchored to a point in the scene.
VDialog* InScenePrompt::Open(bool isMultiRow)
{
  if (m_Context && m_IsMultiRow == isMultiRow)
    return m_Context->GetFirstOpenDialog();
  m_IsMultiRow = isMultiRow;
  m_EmptyHeight = 0.0f;
  m_Context = isMultiRow ? CreateMenuGUIContext() : CreateHudGUIContext();
  VDialog* dialog =
      m_Context->ShowDialog(isMultiRow ? "GUI\\Dialogs\\InSceneGui.xml" : "GUI\\Dialogs\\InSceneGuiInteraction.xml");
  if (!dialog || isMultiRow)
    return dialog;
  const hkvVec2 size = dialog->GetSize();
  m_Context->SetClientSize(size.x, size.y);
  m_Context->SetGUISpace(size.x, size.y, 0.0f, 0.0f);
  return dialog;
}

// Fills the rows from the last one upwards, so that the text ends at the pin.
void InScenePrompt::FillRows(VDialog& dialog, const PromptTexts& texts)
{
  constexpr int kRowCount = 3;
  std::array<const PromptRow*, kRowCount> rows{};
  int first = kRowCount;
  for (const PromptRow* row : {&texts.skill, &texts.second, &texts.main})
    if (!row->text.IsEmpty())
      rows[static_cast<size_t>(--first)] = row;
  const int highest = std::min(first, kRowCount - 1);
  m_EmptyHeight = dialog.Items().Require(FormatString("b%d", highest + 1).View()).GetPosition().y;

  static const PromptRow kEmptyRow;
  for (int i = 0; i < kRowCount; ++i)
  {
    const PromptRow& row = rows[static_cast<size_t>(i)] ? *rows[static_cast<size_t>(i)] : kEmptyRow;
    const auto item = [&](const char* prefix) -> VDlgControlBase& {
      return dialog.Items().Require(FormatString("%s%d", prefix, i + 1).View());
    };
    item("b").SetVisible(!row.text.IsEmpty());
    item("u").SetTextId(row.action.View());
    item("t").SetTextId(row.text.View());

    static constexpr std::pair<const char*, const char*> kIcons[] = {{"l", "e"}, {"m", "f"}};
    size_t icon = 0;
    for (const auto& [notice, texture] : {std::pair(kPromptNotice_Heard, "\\Textures\\GUI\\eldar_ear.zct"),
                                          std::pair(kPromptNotice_Seen, "\\Textures\\GUI\\eldar_eye.zct")})
    {
      if (!(row.notice & notice))
        continue;
      if (VImageStates* image = item(kIcons[icon].second).GetImageStates())
        SetImageStatesTextureFile(*image, texture);
      ++icon;
    }
    for (size_t j = 0; j < std::size(kIcons); ++j)
    {
      item(kIcons[j].first).SetVisible(j < icon);
      item(kIcons[j].second).SetVisible(j < icon);
    }
  }
}

// Places the dialog so that the pin at its left edge points at the object. If the object reaches out of the picture,
// the prompt stays inside, because its controls work all the same.
void InScenePrompt::Place(float screenX, float screenY, float depth, float alpha)
{
  constexpr hkvVec2 kPin(10.0f, 30.0f);
  constexpr hkvVec2 kMultiRowPin(10.0f, 160.0f);
  constexpr float kTopMargin = 190.0f;              // the player's blood, the alarm and notices are there
  constexpr float kBottomMargin = 220.0f;           // subtitles are there
  constexpr hkvVec2 kLessonCorner(570.0f, 330.0f);  // lower right corner of a lesson (TutorialMessage.xml)
  VDialog* dialog = m_Context ? m_Context->GetFirstOpenDialog() : nullptr;
  if (!dialog)
    return;
  const hkvVec2 pin = m_IsMultiRow ? kMultiRowPin : kPin;
  const hkvVec2 scale = m_Context->GetScale();
  const hkvVec2 size(dialog->GetSize().x * scale.x, dialog->GetSize().y * scale.y);
  const hkvVec2 picture = GetPictureSize();
  const float top = (kTopMargin - m_EmptyHeight) * scale.y;
  const float bottom = std::max(picture.y - size.y - kBottomMargin * scale.y, top);
  const float y = std::clamp(screenY - pin.y * scale.y, top, bottom);
  const bool isBesideLesson =
      GetGUIIngame()->m_Lessons.GetTutorialMessageId() != 0 && y < (kLessonCorner.y - m_EmptyHeight) * scale.y;
  const float left = isBesideLesson ? kLessonCorner.x * scale.x : 0.0f;
  const float right = std::max(picture.x - size.x, left);
  m_Context->SetScreenAnchor({std::clamp(screenX - pin.x * scale.x, left, right), y, depth});
  dialog->SetOpacity(alpha);
}
