#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

class VDialog;
class VGUIMainContext;

// Tells whether guards would hear or see an action. Bits of PromptRow::notice.
enum PromptNotice
{
  kPromptNotice_Heard = 2,
  kPromptNotice_Seen = 4
};

struct PromptRow
{
  VString text;    // text ID; "" hides the row
  VString action;  // text ID of the control's symbol
  int notice = 0;
};

struct PromptTexts
{
  PromptRow main;
  PromptRow second;  // another possible action on the same object
  PromptRow skill;
  bool isMultiRow = false;  // shows all three rows with their notices
};

// A short label in the scene, beside an object that the player can use. It shows the control of the current input
// device.
class InScenePrompt
{
public:
  InScenePrompt();
  ~InScenePrompt();

  void Show(const PromptTexts& texts);  // opens the prompt if necessary
  void Place(float screenX, float screenY, float depth, float alpha);
  void Close();
  bool IsOpen() const { return m_Context; }

private:
  VDialog* Open(bool isMultiRow);
  void FillRows(VDialog& dialog, const PromptTexts& texts);

  VSmartPtr<VGUIMainContext> m_Context;
  bool m_IsMultiRow = false;
  float m_EmptyHeight = 0.0f;  // height of the unused rows at the top of the dialog
};
