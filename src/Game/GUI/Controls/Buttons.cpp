/*
 * Gives menu buttons their standard look and turns mouse presses into a flag that a dialog can
 * fetch later. OnTick sets the flag, and it stays set until TakeClick or Build resets it, so
 * several clicks before a read count as one.
 */
#include "Game/GUI/Controls/Buttons.h"

#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Textures/Texture.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelTriggers.h"
#include "Game/GUI/Controls/GuiHelpers.h"

V_DEFINE_CLASS(MenuButton, VPushButton, GameModule);
V_DEFINE_CLASS(MouseButton, VPushButton, GameModule);

bool MenuButton::Build(TiXmlElement* element, const char* path, bool write)
{
  VGUIManager& manager = VGUIManager::GlobalManager();
  // The defaults are set before the base class reads the element, so that the file can replace
  // them. The selected state follows the call that sets all states, which would otherwise
  // overwrite it.
  SetImageStatesTextureFile(Image(), "\\Textures\\GUI\\menu_button.zct");
  Image()[kState_Selected].SetTexture(manager.LoadTexture("\\Textures\\GUI\\menu_button_selected.zct"));
  SetTextStatesFont(Text(), manager.LoadFont(VGUIManager::kDefaultFont));
  Text().SetColor({255, 255, 255});
  Text()[kState_Selected].color = {0, 0, 0};
  if (const char* name = VGuiAttributes(element).Find("ID"))
    SetTextId(name);
  return VPushButton::Build(element, path, write);
}

bool MouseButton::Build(TiXmlElement* element, const char* path, bool write)
{
  clicked = false;
  return VPushButton::Build(element, path, write);
}

// Hidden dialogs and containers still update their items, so all owners must be tested.
static bool IsShownWithOwners(const VWindowBase& window)
{
  return window.IsVisible() && (!window.GetOwner() || IsShownWithOwners(*window.GetOwner()));
}

void MouseButton::OnTick(float seconds)
{
  VPushButton::OnTick(seconds);
  // The trigger is read last, because reading it can use up the press, which must remain available
  // if this button isn't hit. A fully transparent image can't be clicked.
  if (IsMouseClicked() && IsShownWithOwners(*this) && Image()[GetCurrentState()].color.a != 0 && IsMouseInside(*this) &&
      IsTriggered(kTrigger_Confirm))
    clicked = true;
}

bool TakeButtonClick(const VMenuItemCollection& items, std::string_view name)
{
  auto* button = items.FindItem<MouseButton>(name);
  return button && button->TakeClick();
}
