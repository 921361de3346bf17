/*
 * Keeps a control's text for its four states: reads it from a dialog element, measures it and
 * paints it. Build applies the control's element to each state and then the state's own child
 * element on top. Measuring and painting go through GetLayout, which fits one shared layout to the
 * state asked for, so a returned reference describes that state only until the next call. The
 * setters write all four states and level out what the file gave to single ones.
 */
#include "Engine/Gui/TextStates.h"

#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"

#include <algorithm>

#include <tinyxml.h>

static void ReadTextState(const TiXmlElement* element, VTextState& state)
{
  constexpr float kLargestScale = 16.0f;
  if (!element)
    return;
  VGUIManager& manager = VGUIManager::GlobalManager();
  const VGuiAttributes attributes(element);
  // With both attributes present, the id wins and "value" is not read.
  if (const char* id = attributes.Find("id"))
    state.text = manager.ResolveTextId(id);
  else
    attributes.Read("value", state.text);
  if (const char* font = attributes.Find("font"))
    state.font = manager.LoadFont(font);
  if (attributes.Read("scale", state.scale))
    state.scale = std::clamp(state.scale, 0.0f, kLargestScale);
  // The index of the word becomes the enum value, so the words must keep the order of
  // VTextAlignment. A negative index leaves the alignment as it was.
  if (const int align = attributes.ReadChoice("align", {"left", "center", "right"}); align >= 0)
    state.horizontalAlignment = static_cast<VTextAlignment>(align);
  if (const int align = attributes.ReadChoice("valign", {"top", "center", "bottom"}); align >= 0)
    state.verticalAlignment = static_cast<VTextAlignment>(align);
  attributes.Read("color", state.color);
  attributes.Read("offset", state.offset);
  attributes.Read("wrap", state.wraps);
  attributes.Read("outline", state.outline);
}

bool VTextStates::Build(TiXmlElement* element, const char* /*path*/, bool write)
{
  if (!element || write)
    return false;
  for (int state = 0; state < kStateCount; ++state)
  {
    ReadTextState(element, (*this)[state]);
    ReadTextState(element->FirstChildElement(kStateElementNames[state]), (*this)[state]);
  }

  const VGuiAttributes attributes(element);
  // A literal text drops an older id; otherwise RefreshTexts would replace the text with that of
  // the id.
  if (!attributes.Read("id", m_TextId) && attributes.Find("value"))
    m_TextId = {};
  // Must come before the next two reads, which override this default.
  if (attributes.Read("color", m_NormalColor))
    m_FocusedColor = m_DisabledColor = m_NormalColor;
  attributes.Read("focused", m_FocusedColor);
  // A child element for the disabled state takes precedence over this attribute, even if it gives
  // no colour.
  if (attributes.Read("disabled", m_DisabledColor) && !element->FirstChildElement(kStateElementNames[kState_Disabled]))
    (*this)[kState_Disabled].color = m_DisabledColor;
  attributes.Read("highlight", m_HighlightColor);
  if (VColorRef rest; attributes.Read("rest", rest))
    m_RestColor = rest;
  return true;
}

const VTextLayout& VTextStates::GetLayout(int state, float width)
{
  VTextState& text = (*this)[state];
  if (!text.font)
    text.font = VGUIManager::GlobalManager().LoadFont(VGUIManager::kDefaultFont);
  // The width counts only for text that wraps; other text is laid out with 0.
  m_Layout.Update(text.text, *text.font, text.scale, text.wraps ? width : 0.0f);
  return m_Layout;
}

VRectanglef VTextStates::GetTextBox(int state, const VRectanglef& box)
{
  const VTextState& text = (*this)[state];
  // Text that would not be seen gets an empty box at the top left corner, without the offset.
  if (text.text.IsEmpty() || text.color.a == 0)
    return {box.min, box.min};
  const VTextLayout& layout = GetLayout(state, box.GetSize().x);
  return layout.GetBox({box.min + text.offset, box.max + text.offset}, text.horizontalAlignment,
                       text.verticalAlignment);
}

void VTextStates::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info, const VRectanglef& box)
{
  const VTextState& text = (*this)[info.state];
  const VColorRef color = ScaleAlpha(text.color, info.alpha);
  if (text.text.IsEmpty() || color.a == 0)
    return;
  // Already includes info.alpha: an opaque text at info.alpha 0.5 gives about 0.5 here. The markup
  // colours thus fade with the text and must not be scaled by info.alpha again.
  const float alpha = color.a / 255.0f;
  const VTextLayout::Style style{color,
                                 ScaleAlpha(m_HighlightColor, alpha),
                                 m_RestColor ? ScaleAlpha(*m_RestColor, alpha) : color,
                                 text.horizontalAlignment,
                                 text.verticalAlignment,
                                 text.outline};
  GetLayout(info.state, box.GetSize().x).Paint(graphics, {box.min + text.offset, box.max + text.offset}, style);
}

void VTextStates::SetText(std::string_view text)
{
  const VString copy = text;  // necessary, because the view may point into one of the states
  for (VTextState& state : m_States)
    state.text = copy;
  m_TextId = {};
}

void VTextStates::SetTextId(std::string_view id)
{
  // Copied first and stored last, because SetText clears m_TextId, into which the view may point.
  VString copy = id;
  SetText(VGUIManager::GlobalManager().ResolveTextId(id));
  m_TextId = std::move(copy);
}

void VTextStates::SetFont(VGuiFont* font)
{
  for (VTextState& state : m_States)
    state.font = font;
}

// Replaces the alpha as well, but leaves the colours from the file alone.
void VTextStates::SetColor(VColorRef color)
{
  for (VTextState& state : m_States)
    state.color = color;
}

void VTextStates::SetScale(float scale)
{
  for (VTextState& state : m_States)
    state.scale = scale;
}

void VTextStates::SetOffset(hkvVec2 offset)
{
  for (VTextState& state : m_States)
    state.offset = offset;
}

void VTextStates::SetAlignment(VTextAlignment horizontal, VTextAlignment vertical)
{
  for (VTextState& state : m_States)
  {
    state.horizontalAlignment = horizontal;
    state.verticalAlignment = vertical;
  }
}
