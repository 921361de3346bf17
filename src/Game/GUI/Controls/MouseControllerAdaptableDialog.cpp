/*
 * Keeps the text of a dialog in step with the active input device and fits the layout around it.
 * ShowText stores a base text ID, and UpdateText chooses between this ID and its "_mouse" variant,
 * at once and again in a later tick if the device changes or dirty is set. A new choice ends in
 * FitToText, since the height depends on the text.
 */
#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"

#include "Engine/Gui/Controls/Controls.h"
#include "Game/App/GameGlobals.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"

V_DEFINE_CLASS(MouseControllerAdaptableDialog, VDialog, GameModule);

bool MouseControllerAdaptableDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  dirty = true;
  return VDialog::Build(element, path, write);
}

void MouseControllerAdaptableDialog::OnTick(float seconds)
{
  VDialog::OnTick(seconds);
  UpdateText();
}

// The variant appears at once: a picture with the plain text would show names of controls in place of their signs.
void MouseControllerAdaptableDialog::ShowText(const VString& textId)
{
  baseTextId = textId;
  dirty = true;
  UpdateText();
  FitToText();
}

void MouseControllerAdaptableDialog::UpdateText()
{
  const bool padActive = GetInputMap()->m_ActiveDevice == 1;
  if (baseTextId.IsEmpty() || (!dirty && padActive == lastPadActive))
    return;
  const VString mouseTextId = baseTextId + "_mouse";
  // A text without a variant appears in its pad form for the mouse too.
  const bool usesMouseText = !padActive && GetGameGlobals()->GetTexts().HasText(mouseTextId);
  Items().Require("TEXT").SetTextId(usesMouseText ? mouseTextId : baseTextId);
  lastPadActive = padActive;
  dirty = false;
  FitToText();
}

// The dialog hides as little of the scene as possible.
void MouseControllerAdaptableDialog::FitToText()
{
  constexpr float kBorder = 26.0f, kGapBelow = 8.0f;
  auto& text = Items().Require<VTextLabel>("TEXT");
  const VRectanglef box = text.Text().GetTextBox(text.GetCurrentState(), text.GetBoundingBox());
  // A text box 100 units high gives 100 + 2 * 26 = 152 for text and panel, and puts the items
  // below at 160.
  const float height = box.GetSize().y + 2.0f * kBorder;
  text.SetSize({text.GetSize().x, height});
  VDlgControlBase& panel = Items().Require("panel");
  panel.SetSize({panel.GetSize().x, height});
  for (const char* name : {"HINT", "back_button"})
  {
    VDlgControlBase& below = Items().Require(name);
    below.SetPosition({below.GetPosition().x, height + kGapBelow});
  }
}
