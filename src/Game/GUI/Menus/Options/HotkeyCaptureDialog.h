#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Media/Input/Input.h"
#include "Game/GUI/Menus/MenuDialog.h"
#include "Game/World/GameHolds.h"

// Waits for a key, a mouse button or the wheel, and binds it to a command. Escape cancels, and Backspace removes the
// binding.
class HotkeyCaptureDialog : public MenuDialog
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  void Begin(const VString& command, VDlgControlBase& valueControl);  // the control shows a prompt, and then the result
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void OnClosing() override;

private:
  static constexpr int kNothingYet = -1;
  static constexpr int kCancelled = -2;

  void OnMenuTick(float seconds) override;
  void OnKeyDown(int keyCode);
  void OnMouseButtonDown(int button);
  void ReadWheel();
  void SetCapturing(bool isCapturing);

  int m_Control = kNothingYet;  // or a control code, or kControl_None to remove the binding
  VInputDevice m_Device = VInputDevice::Keyboard;
  int m_Wheel = 0;  // wheel position when the dialog has begun to wait
  bool m_IsCapturing = false;
  MouseHold m_MouseHold;

  VString m_Command;
  VSmartPtr<VDlgControlBase> m_ValueControl;
  VString m_OldText;
  VColorRef m_OldColor;
};

VString GetBindingText(int controlCode);  // the long display name; "" for kControl_None
