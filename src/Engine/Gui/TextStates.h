#pragma once

#include "Engine/Base/Math/Color.h"
#include "Engine/Gui/Font.h"
#include "Engine/Gui/TextLayout.h"
#include "Engine/Gui/Window.h"

#include <array>
#include <optional>

// The text of a control in one state.
struct VTextState
{
  VString text;              // UTF-8 with markup: see TextLayout.h
  VSmartPtr<VGuiFont> font;  // null selects the default font
  VColorRef color{255, 255, 255};
  float scale = 1.0f;
  hkvVec2 offset;
  VTextAlignment horizontalAlignment = VTextAlignment::Start;
  VTextAlignment verticalAlignment = VTextAlignment::Start;
  bool wraps = false;    // breaks lines at the width of the control
  float outline = 0.0f;  // width in units of a dark border, for text over the scene; such a text also has a soft shadow
};

// The four texts of a control, indexed by VControlState.
class VTextStates
{
public:
  bool Build(TiXmlElement* element, const char* path, bool write);  // keeps the values that the element does not give
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info, const VRectanglef& box);
  const VTextLayout& GetLayout(int state, float width);
  VRectanglef GetTextBox(int state, const VRectanglef& box);  // the part of the control's box that the text covers

  VTextState& operator[](int state) { return m_States[static_cast<size_t>(state)]; }
  const VTextState& operator[](int state) const { return m_States[static_cast<size_t>(state)]; }
  auto begin() { return m_States.begin(); }
  auto end() { return m_States.end(); }

  // Setters for all four states
  void SetText(std::string_view text);  // forgets the text id
  void SetTextId(std::string_view id);
  const VString& GetTextId() const { return m_TextId; }
  void SetFont(VGuiFont* font);
  void SetColor(VColorRef color);
  void SetScale(float scale);
  void SetOffset(hkvVec2 offset);
  void SetAlignment(VTextAlignment horizontal, VTextAlignment vertical);

  // Colours from the file, which menus copy into the drawn colour. The focused and the disabled colour default to the
  // normal one.
  VColorRef m_NormalColor{255, 255, 255};
  VColorRef m_FocusedColor{255, 255, 255};
  VColorRef m_DisabledColor{255, 255, 255};

  // Colours that the markup switches to. Their alpha follows that of the drawn colour.
  VColorRef m_HighlightColor{255, 255, 255};
  std::optional<VColorRef> m_RestColor;  // the drawn colour, if empty

private:
  std::array<VTextState, kStateCount> m_States;
  VString m_TextId;
  VTextLayout m_Layout;  // layout of the state that was used last
};
