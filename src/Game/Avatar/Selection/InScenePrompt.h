#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

class VDialog;
class VGUIMainContext;

// Who would notice an action. Bits of PromptRow::notice.
enum PromptNotice
{
  kPromptNotice_Heard = 2,
  kPromptNotice_Seen = 4
};

struct PromptRow
{
  VString text;    // text id; "" for no row
  VString action;  // text id of the control's sign
  int notice = 0;
};

struct PromptTexts
{
  PromptRow main;
  PromptRow second;  // another action on the same object
  PromptRow skill;
  bool isMultiRow = false;  // shown with room for all three rows and their notices
};

// A short label in the scene, beside the thing that the player could use. It names the control of the device in use.
class InScenePrompt
{
public:
  InScenePrompt();
  ~InScenePrompt();

  void Show(const PromptTexts& texts);  // opens it if need be
  void Place(float screenX, float screenY, float depth, float alpha);
  void Close();
  bool IsOpen() const { return m_Context; }

private:
  VDialog* Open(bool isMultiRow);
  static void FillRows(VDialog& dialog, const PromptTexts& texts);

  VSmartPtr<VGUIMainContext> m_Context;
  bool m_IsMultiRow = false;
};
