/*
 * Keeps a front-to-back list of dialogs and carries them through mouse input, ticking and drawing
 * in client units that m_Transform maps to pixels. Showing a dialog marks it open and lists it;
 * closing clears the mark first, then notifies the dialog and takes it out. Tick finds the control
 * under the mouse before it ticks the dialogs, while Paint draws one layer from back to front. The
 * size, space and scale setters feed RebuildTransform, whose result GetMousePosition inverts and
 * GetPlace adjusts for anchors.
 */
#include "Engine/Gui/Context.h"

#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

// Life

IVGUIContext::IVGUIContext(VCompiledTechnique* technique)
    : m_Self(std::make_shared<IVGUIContext*>(this)),
      m_Technique(technique)
{
  // The manager's list holds a plain pointer here, so the destructor has to take it out again.
  VGUIManager::GlobalManager().m_Contexts.push_back(this);
}

IVGUIContext::~IVGUIContext()
{
  AddRef();  // keeps an OnClosing that holds the context for a moment from deleting it again
  std::erase(VGUIManager::GlobalManager().m_Contexts, this);
  CloseAllDialogs();
  *m_Self = nullptr;
}

void IVGUIContext::Activate(bool active)
{
  m_IsActive = active;
}

// Dialogs

void IVGUIContext::Open(VDialog& dialog)
{
  // Undoes the expiry in CloseDialog, so that a dialog shown again can be referenced weakly again.
  dialog.RenewWeakReferences();
  dialog.m_IsOpen = true;
  m_Dialogs.MoveToFront(&dialog);
}

// The dialog is in the list before it is built, so that dialogs opened by its Build end up in front of it.
VDialog* IVGUIContext::ShowDialog(const char* fileName)
{
  const VSmartPtr<VDialogResource> resource = VGUIManager::GlobalManager().LoadDialog(fileName);
  const VSmartPtr<VDialog> dialog = resource ? resource->Construct(this) : nullptr;
  if (!dialog)
    return nullptr;
  Open(*dialog);
  if (!resource->BuildInstance(*dialog))
  {
    dialog->m_IsOpen = false;
    m_Dialogs.Remove(dialog);
  }
  // Open placed the dialog before Build had read its order, so a topmost one is now sorted in by
  // its real order. After a failed build this does nothing, because the dialog is no longer open.
  if (dialog->GetOrder() <= kDialogOrder_Topmost)
    dialog->BringToFront();
  // The dialog may have been closed during its own Build, and then the caller gets null as well.
  return dialog->IsOpen() ? dialog.Get() : nullptr;
}

VDialog* IVGUIContext::ShowDialog(VDialog* dialog)
{
  // A dialog that is open in another context is refused. One that is already open here just moves
  // to the front.
  if (!dialog || (dialog->IsOpen() && dialog->GetContext() != this))
    return nullptr;
  dialog->SetContext(this);
  Open(*dialog);
  return dialog;
}

void IVGUIContext::CloseDialog(VDialog* dialog)
{
  if (!m_Dialogs.Contains(dialog) || !dialog->IsOpen())
    return;
  // Removal from the list may drop the last other reference, and the dialog is still used until
  // the end. Clearing m_IsOpen before OnClosing makes a nested CloseDialog for the same dialog
  // return at once.
  const VSmartPtr<VDialog> held = dialog;
  dialog->m_IsOpen = false;
  dialog->OnClosing();
  dialog->SetVisible(false);
  dialog->ExpireWeakReferences();
  m_Dialogs.Remove(dialog);
  if (m_ModalDialog == dialog)
    m_ModalDialog = nullptr;
}

void IVGUIContext::CloseAllDialogs()
{
  // Searches from the front again after each close, because OnClosing may change the list. A
  // dialog that it opens here is closed too.
  while (VDialog* dialog = GetFirstOpenDialog())
    CloseDialog(dialog);
}

VDialog* IVGUIContext::GetFirstOpenDialog() const
{
  const auto found = std::ranges::find_if(m_Dialogs, [](const VDialog* dialog) { return dialog->IsOpen(); });
  return found == m_Dialogs.end() ? nullptr : found->Get();
}

// Mouse

// A context may draw to an eye's picture or to a texture. The position of the mouse is scaled from the window to that
// output.
hkvVec2 IVGUIContext::GetMousePosition() const
{
  hkvVec2 pixel;
  VInput::GetMousePosition(pixel.x, pixel.y);
  // The output is taken as the space plus an equal margin on both sides. With a window 1920 wide,
  // a space of 800 and an offset of 100, the output is 1000 wide and a mouse at 960 lands on pixel
  // 500. For a client width of 1920 the scale is 800 / 1920, so (500 - 100) / scale gives unit
  // 960, the middle.
  if (!m_IsFixed && VVideoDevice::HasWindow())
    pixel = {pixel.x / static_cast<float>(VVideoDevice::GetWidth()) * (m_SpaceSize.x + 2.0f * m_Transform.offset.x),
             pixel.y / static_cast<float>(VVideoDevice::GetHeight()) * (m_SpaceSize.y + 2.0f * m_Transform.offset.y)};
  // The scale is 0 when the client size is not positive; the result is then 0 instead of a
  // division by zero.
  const auto toUnits = [](float distance, float scale) { return scale != 0.0f ? distance / scale : 0.0f; };
  return {toUnits(pixel.x - m_Transform.offset.x, m_Transform.scale.x),
          toUnits(pixel.y - m_Transform.offset.y, m_Transform.scale.y)};
}

bool IVGUIContext::IsMouseActive() const
{
  return VGUIManager::GlobalManager().IsMouseActive();
}

static VWindowBase* FindControlAt(const VMenuItemCollection& items, hkvVec2 point)
{
  for (auto entry = items.end(); entry != items.begin();)  // the last one is on top
  {
    VDlgControlBase* item = *--entry;
    if (!item->IsVisible())
      continue;
    const VMenuItemCollection* children = item->GetItems();
    if (VWindowBase* child = children ? FindControlAt(*children, point) : nullptr)
      return child;
    // A container is never the result itself. If none of its children is hit, the search goes on
    // with the items below it.
    if (!children && item->GetBoundingBox().Contains(point) && item->GetAlpha() > 0.0f)
      return item;
  }
  return nullptr;
}

static VWindowBase* FindControlAt(const VDialogCollection& dialogs, hkvVec2 point)
{
  for (VDialog* dialog : dialogs)
  {
    if (!dialog->IsVisible() || dialog->IsFadingOut())
      continue;
    VWindowBase* control = FindControlAt(dialog->Items(), point);
    // A modal dialog ends the search even without a hit, so controls behind it get no mouse-over.
    if (control || dialog->GetDialogFlags() & kDialogFlag_Modal)
      return control;
  }
  return nullptr;
}

void IVGUIContext::UpdateMouseOver()
{
  // A hidden or anchored context takes no mouse. The control is then null, which also clears the
  // status of the one that had it.
  const bool takesMouse = IsMouseActive() && m_Render && m_Anchor == Anchor::None;
  VWindowBase* control = takesMouse ? FindControlAt(m_Dialogs, GetMousePosition()) : nullptr;
  if (control == m_MouseOver)
    return;
  if (m_MouseOver)
    m_MouseOver->SetStatus(kStatus_MouseOver, false);
  m_MouseOver = control;
  if (control)
    control->SetStatus(kStatus_MouseOver, true);
}

// Transform

void IVGUIContext::SetClientSize(float width, float height)
{
  m_ClientSize = {width, height};
  RebuildTransform();
  for (VDialog* dialog : m_Dialogs)
    dialog->ApplyPlacement();
}

void IVGUIContext::SetGUISpace(float width, float height, float offsetX, float offsetY)
{
  m_SpaceSize = {width, height};
  m_SpaceOffset = {offsetX, offsetY};
  RebuildTransform();
}

void IVGUIContext::SetFixedScale(float scaleX, float scaleY, float offsetX, float offsetY)
{
  m_FixedScale = {scaleX, scaleY};
  m_FixedOffset = {offsetX, offsetY};
  RebuildTransform();
}

void IVGUIContext::RebuildTransform()
{
  // Splits the formula into a scale and an offset for each axis. With client size 1000, space 500,
  // space offset 0.1, fixed offset 10 and fixed scale 2, the scale is 1 and the offset (50 + 10) *
  // 2 = 120, so unit 100 lands on pixel 220.
  for (float hkvVec2::*axis : {&hkvVec2::x, &hkvVec2::y})
  {
    const float normalisation = m_ClientSize.*axis > 0.0f ? 1.0f / m_ClientSize.*axis : 0.0f;
    m_Transform.scale.*axis = normalisation * m_SpaceSize.*axis * m_FixedScale.*axis;
    m_Transform.offset.*axis = (m_SpaceOffset.*axis * m_SpaceSize.*axis + m_FixedOffset.*axis) * m_FixedScale.*axis;
  }
}

void IVGUIContext::SetScreenAnchor(const hkvVec3& position)
{
  m_Anchor = Anchor::Screen;
  m_AnchorPosition = position;
}

void IVGUIContext::SetWorldAnchor(const hkvVec3& position)
{
  m_Anchor = Anchor::World;
  m_AnchorPosition = position;
}

bool IVGUIContext::GetPlace(const VisRenderContext_cl& view, VGuiTransform& transform) const
{
  transform = m_Transform;
  if (m_Anchor == Anchor::Screen)
    transform.offset = hkvVec2(m_AnchorPosition.x, m_AnchorPosition.y);
  // Without a world anchor, or with rendering off, the flag alone decides. The transform has been
  // filled in either way.
  if (m_Anchor != Anchor::World || !m_Render)
    return m_Render;
  hkvVec2 center;
  if (!view.Project(m_AnchorPosition, center.x, center.y))
    return false;
  // Moves the origin back by half the scaled client size. A point projected to 800, with client
  // width 400 and scale 0.5, gives the offset 700.
  transform.offset = center - VGuiTransform{transform.scale, {}}.Apply(m_ClientSize) * 0.5f;
  return true;
}

// Output

void IVGUIContext::SetPicture(VTextureObject* texture, const VRectanglef& range)
{
  m_Picture = texture;
  m_PictureRange = range;
}

void IVGUIContext::SetRenderContext(VisRenderContext_cl* target)
{
  m_RenderContext = target;
}

// Passes

void IVGUIContext::Tick(float seconds)
{
  if (std::exchange(m_IsTicking, true))
    return;
  UpdateMouseOver();
  // Walks a copy, because OnTick may open or close dialogs. The copy keeps them alive, and the
  // test skips those closed earlier in the same pass.
  for (VDialog* dialog : VDialogCollection(m_Dialogs))
    if (dialog->IsOpen())
      dialog->OnTick(seconds);
  m_IsTicking = false;
}

void IVGUIContext::Paint(VGraphicsInfo& graphics, Layer layer)
{
  VCompiledTechnique* technique = m_Technique ? m_Technique.Get() : VGUIManager::GlobalManager().GetDefaultTechnique();
  VGuiTransform transform;
  // The exchange comes last, so a return for a missing technique or place doesn't leave
  // m_IsPainting set and block later paints.
  if (!technique || !GetPlace(*VisRenderContext_cl::GetCurrentContext(), transform) ||
      std::exchange(m_IsPainting, true))
    return;
  graphics.Begin(transform, *technique);
  if (layer == Layer::Normal)
    graphics.DrawQuad(m_Picture, {{}, m_ClientSize}, m_PictureRange, {255, 255, 255});
  for (auto entry = m_Dialogs.end(); entry != m_Dialogs.begin();)
  {
    VDialog* dialog = *--entry;
    // Both sides are booleans, so a dialog is painted in exactly one of the two layers.
    if ((dialog->GetOrder() <= kDialogOrder_Topmost) == (layer == Layer::Topmost))
      dialog->Paint(graphics, 1.0f);
  }
  graphics.Flush();
  m_IsPainting = false;
}
