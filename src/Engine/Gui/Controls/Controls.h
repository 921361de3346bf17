#pragma once

#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"
#include "Engine/Gui/Window.h"

// A picture. Reads the "image" sub-element.
class VImageControl : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VImageStates& Image() { return m_Image; }
  VImageStates* GetImageStates() override { return &m_Image; }

protected:
  void BuildContent(TiXmlElement* element, const char* path) override;

private:
  VImageStates m_Image;
};

// A text. Reads the "text" sub-element.
class VTextLabel : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VTextStates& Text() { return m_Text; }
  VTextStates* GetTextStates() override { return &m_Text; }

  int GetNumLines();      // number of lines after wrapping; 0 for a label that does not wrap
  float GetLineHeight();  // line height of the font, times the text scale

protected:
  void BuildContent(TiXmlElement* element, const char* path) override;

private:
  VTextStates m_Text;
};

// A text over a picture. It raises no events: menus test the mouse and the input themselves.
class VPushButton : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VImageStates& Image() { return m_Image; }
  VTextStates& Text() { return m_Text; }
  VImageStates* GetImageStates() override { return &m_Image; }
  VTextStates* GetTextStates() override { return &m_Text; }

protected:
  void BuildContent(TiXmlElement* element, const char* path) override;

private:
  VImageStates m_Image;
  VTextStates m_Text;
};

// A group of controls, whose positions are relative to the container.
class VItemContainer : public VDlgControlBase
{
  V_DECLARE_CLASS

public:
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  VMenuItemCollection& Items() { return m_Items; }
  VMenuItemCollection* GetItems() override { return &m_Items; }

protected:
  void BuildContent(TiXmlElement* element, const char* path) override;

private:
  VMenuItemCollection m_Items{*this};
  bool m_ClipsItems = false;
};
