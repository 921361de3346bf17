/*
 * Connects the basic controls to the image and text states that do their loading and drawing.
 * BuildContent hands each state set its XML sub-element, OnTick advances the pictures after the
 * base class, and OnPaint draws into the control's current bounding box. A container builds child
 * items instead and leaves their painting to the base class, with optional clipping around it.
 */
#include "Engine/Gui/Controls/Controls.h"

#include "Engine/Base/Files/Xml.h"
#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Graphics.h"

V_DEFINE_CLASS(VImageControl, VDlgControlBase, Vision::EngineModule);
V_DEFINE_CLASS(VTextLabel, VDlgControlBase, Vision::EngineModule);
V_DEFINE_CLASS(VPushButton, VDlgControlBase, Vision::EngineModule);
V_DEFINE_CLASS(VItemContainer, VDlgControlBase, Vision::EngineModule);

// Image

void VImageControl::BuildContent(TiXmlElement* element, const char* path)
{
  m_Image.Build(XMLHelper::SubNode(element, "image"), path, false);
  // Must follow the image's Build, because the size passed on is that of the normal state's
  // picture.
  ResolveNegativeSize(m_Image[kState_Normal].GetImageSize());
}

void VImageControl::OnTick(float seconds)
{
  VDlgControlBase::OnTick(seconds);
  m_Image.OnTick(seconds);
}

void VImageControl::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  m_Image.OnPaint(graphics, info, GetBoundingBox());
}

// Label

void VTextLabel::BuildContent(TiXmlElement* element, const char* path)
{
  m_Text.Build(XMLHelper::SubNode(element, "text"), path, false);
}

void VTextLabel::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  m_Text.OnPaint(graphics, info, GetBoundingBox());
}

int VTextLabel::GetNumLines()
{
  // The layout depends on the current state and width, so the count can change with either.
  return m_Text[GetCurrentState()].wraps ? m_Text.GetLayout(GetCurrentState(), GetSize().x).GetLineCount() : 0;
}

float VTextLabel::GetLineHeight()
{
  return m_Text.GetLayout(GetCurrentState(), GetSize().x).GetLineHeight();
}

// Button

void VPushButton::BuildContent(TiXmlElement* element, const char* path)
{
  m_Image.Build(XMLHelper::SubNode(element, "image"), path, false);
  m_Text.Build(XMLHelper::SubNode(element, "text"), path, false);
  ResolveNegativeSize(m_Image[kState_Normal].GetImageSize());
}

void VPushButton::OnTick(float seconds)
{
  VDlgControlBase::OnTick(seconds);
  m_Image.OnTick(seconds);
}

void VPushButton::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  const VRectanglef box = GetBoundingBox();
  // The picture goes first so that the text lies on top.
  m_Image.OnPaint(graphics, info, box);
  m_Text.OnPaint(graphics, info, box);
}

// Container

void VItemContainer::BuildContent(TiXmlElement* element, const char* path)
{
  // Without the attribute, m_ClipsItems keeps its value and the items may draw outside the box.
  VGuiAttributes(element).Read("clip", m_ClipsItems);
  BuildItems(element, path);
}

void VItemContainer::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  // Saved so that the clipping ends with this container and doesn't affect what is painted after
  // it.
  const VGraphicsInfo::State outer = graphics.GetState();
  if (m_ClipsItems)
    graphics.Clip(GetBoundingBox());
  VDlgControlBase::OnPaint(graphics, info);
  graphics.SetState(outer);
}
