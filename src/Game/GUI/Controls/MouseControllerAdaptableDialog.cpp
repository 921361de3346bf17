#include "Game/GUI/Controls/MouseControllerAdaptableDialog.h"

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
}

void MouseControllerAdaptableDialog::UpdateText()
{
  const bool padActive = GetInputMap()->m_ActiveDevice == 1;
  if (baseTextId.IsEmpty() || (!dirty && padActive == lastPadActive))
    return;
  const VString mouseTextId = baseTextId + "_mouse";
  const bool usesMouseText = !padActive && GetGameGlobals()->GetTexts().HasText(mouseTextId);
  Items().Require("TEXT").SetTextId(usesMouseText ? mouseTextId : baseTextId);
  lastPadActive = padActive;
  dirty = false;
}
