/*
 * Records the next key, mouse button or wheel movement and turns it into a binding. Build
 * registers for input events and becomes the modal dialog, and the caller must then call Begin to
 * name the command and the control that shows the prompt. The event handlers only store the device
 * and the control code; the tick does the binding and closes the dialog. OnClosing undoes what
 * Build and Begin have set up.
 */
#include "Game/GUI/Menus/Options/HotkeyCaptureDialog.h"

#include "Engine/Gui/Context.h"
#include "Engine/Gui/TextStates.h"
#include "Game/App/Display.h"
#include "Game/App/GameModule.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/KeyBindings.h"
#include "Game/GUI/Controls/GuiHelpers.h"
#include "Game/GUI/MenuHelpers.h"
#include "Game/World/VaelGame.h"

V_DEFINE_CLASS(HotkeyCaptureDialog, VDialog, GameModule);

VString GetBindingText(int controlCode)
{
  return controlCode == kControl_None ? "" : GetInputMap()->GetControlDisplayName(GetControlCodeName(controlCode));
}

// Life

bool HotkeyCaptureDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VDialog::Build(element, path, write))
    return false;
  VInputCallbacks::OnKeyDown.RegisterCallback(this);
  VInputCallbacks::OnMouseButtonDown.RegisterCallback(this);
  // Later positions are compared with this one, so wheel movement from before the dialog opened
  // doesn't count.
  m_Wheel = VInput::GetWheel();
  SetCapturing(true);
  GetContext()->SetModalDialog(this);
  return true;
}

// Text and colour are saved before the prompt replaces them, since OnClosing needs both.
void HotkeyCaptureDialog::Begin(const VString& command, VDlgControlBase& valueControl)
{
  m_Command = command;
  m_ValueControl = &valueControl;
  m_OldText = valueControl.GetText();
  if (const VTextStates* texts = valueControl.GetTextStates())
    m_OldColor = (*texts)[valueControl.GetCurrentState()].color;
  valueControl.SetTextId("ui_option_keybindings_press_key");
  SetTextColor(&valueControl, {255, 255, 255});
}

void HotkeyCaptureDialog::OnClosing()
{
  VInputCallbacks::OnKeyDown.DeregisterCallback(this);
  VInputCallbacks::OnMouseButtonDown.DeregisterCallback(this);
  SetCapturing(false);
  if (m_ValueControl)
  {
    SetTextColor(m_ValueControl, m_OldColor);
    // Both negative states, -1 and -2, bring back the old text, so closing without any input
    // leaves the row as it was.
    m_ValueControl->SetTextRaw(m_Control < 0 ? m_OldText : GetBindingText(m_Control));
  }
  VDialog::OnClosing();
}

// While the dialog waits for input, the cursor is hidden and keys don't execute console commands.
void HotkeyCaptureDialog::SetCapturing(bool isCapturing)
{
  // A repeated call with the same state must not change s_Hold, which is a counter and has to
  // return to its former value.
  if (std::exchange(m_IsCapturing, isCapturing) == isCapturing)
    return;
  KeyBindings::s_Hold += isCapturing ? 1 : -1;
  m_MouseHold.Set(isCapturing);
}

// Input. If there are several events in a frame, the last one is used.

void HotkeyCaptureDialog::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  const int code = static_cast<VKeyDownData*>(data)->m_Code;
  if (data->m_pSender == &VInputCallbacks::OnKeyDown)
    OnKeyDown(code);
  else
    OnMouseButtonDown(code);
}

void HotkeyCaptureDialog::OnKeyDown(int keyCode)
{
  m_Device = VInputDevice::Keyboard;
  // Escape and Backspace have fixed meanings here, so they can't be bound themselves. Other key
  // codes are shifted into the keyboard's range of control codes.
  if (keyCode == kKey_Escape)
    m_Control = kCancelled;
  else
    m_Control = keyCode == kKey_Backspace ? kControl_None : keyCode + kControl_KeyboardOffset;
}

void HotkeyCaptureDialog::OnMouseButtonDown(int button)
{
  constexpr int kButtons[] = {CT_MOUSE_LEFT_BUTTON, CT_MOUSE_RIGHT_BUTTON, CT_MOUSE_MIDDLE_BUTTON};
  // Further buttons are ignored, and the dialog goes on waiting.
  if (button >= std::ssize(kButtons))
    return;
  m_Device = VInputDevice::Mouse;
  m_Control = kButtons[button];
}

void HotkeyCaptureDialog::ReadWheel()
{
  if (VInput::GetWheel() == m_Wheel)
    return;
  m_Device = VInputDevice::Mouse;
  m_Control = VInput::GetWheel() > m_Wheel ? CT_MOUSE_WHEEL_UP : CT_MOUSE_WHEEL_DOWN;
}

void HotkeyCaptureDialog::OnMenuTick(float /*seconds*/)
{
  // The wheel has no callback here, so it is polled, and it wins over a key pressed in the same
  // frame.
  ReadWheel();
  if (m_Control == kNothingYet)
    return;
  if (m_Control != kCancelled)
    GetInputMap()->BindCommand(m_Command, m_Device, m_Control);
  GetInputMap()->ConsumeAll();
  Close();
}
