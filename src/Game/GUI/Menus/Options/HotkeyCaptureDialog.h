#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Media/Input/Input.h"
#include "Game/GUI/Menus/MenuDialog.h"

// Waits for one key, mouse button or wheel step and binds it to a command. Escape cancels; Backspace unbinds.
class HotkeyCaptureDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void Begin(const VString& command, VDlgControlBase& valueControl);  // the control shows the prompt, then the result
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void OnClosing() override;

private:
  static constexpr int kNothingYet = -1;
  static constexpr int kCancelled = -2;

  void OnMenuTick(float seconds) override;
  void OnKeyDown(int keyCode);
  void OnMouseButtonDown(int button);
  void ReadWheel();
  void TellOtherUse();
  void SetCapturing(bool isCapturing);

  int m_Control = kNothingYet;  // else a control code, or kControl_None to unbind
  VInputDevice m_Device = VInputDevice::Keyboard;
  int m_Wheel = 0;  // the running count when the capture began
  bool m_IsCapturing = false;

  VString m_Command;
  VSmartPtr<VDlgControlBase> m_ValueControl;
  VString m_OldText;
  VColorRef m_OldColor;
};

VString GetBindingText(int controlCode);  // the long display name; empty for kControl_None
