/*
 * Builds dialogs from XML, fades them and keeps them in front-to-back order. A resource parses its
 * document and expands the templates once; Construct then makes an object of the requested class
 * and BuildInstance fills it, two steps that let a context list the dialog in between. Changes of
 * visibility set m_Fade to 0 or 1, StepFade moves it with each tick, and OnPaint multiplies it
 * into the alpha. A finished fade-out hides the dialog and may close it through its context.
 */
#include "Engine/Gui/Dialog.h"

#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/Templates.h"

#include <algorithm>

V_DEFINE_CLASS(VDialog, VWindowBase, Vision::EngineModule);

// Life

bool VDialog::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VWindowBase::Build(element, path, write))
    return false;
  const VGuiAttributes attributes(element);
  attributes.Read("order", m_Order);
  attributes.Read("fadeTime", m_FadeTime);
  attributes.Read("deleteAfterFadeOut", m_DeleteAfterFadeOut);
  bool fadesIn = false;
  attributes.Read("fadeInOnShow", fadesIn);
  // Starts transparent; StepFade then raises the value while the dialog is visible. Without a fade
  // time the dialog appears at once.
  if (fadesIn && m_FadeTime > 0.0f)
    m_Fade = 0.0f;
  BuildItems(element, path);
  return true;
}

void VDialog::OnTick(float seconds)
{
  VWindowBase::OnTick(seconds);
  StepFade(seconds);
}

void VDialog::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  // The factors multiply: a passed alpha of 0.8, a fade of 0.5 and an opacity of 0.5 give 0.2. At
  // 0 the items are not painted at all.
  const float alpha = info.alpha * m_Fade * m_Opacity;
  if (alpha > 0.0f)
    VWindowBase::OnPaint(graphics, {alpha, info.state});
}

void VDialog::Close()
{
  if (IVGUIContext* context = GetContext())
    context->CloseDialog(this);
}

void VDialog::BringToFront()
{
  if (m_IsOpen)
    GetContext()->GetDialogs().MoveToFront(this);
}

// Fading

void VDialog::OnStatusFlagsChanged(int oldFlags, int newFlags)
{
  // The XOR keeps the bits that differ, so changes of other flags, such as mouse-over, don't
  // disturb a running fade.
  if (!((oldFlags ^ newFlags) & kStatus_Visible))
    return;
  m_Fade = IsVisible() ? 1.0f : 0.0f;
  if (IsVisible())
    m_IsFadingOut = false;
}

void VDialog::FadeIn()
{
  // SetVisible may set m_Fade to 1 through OnStatusFlagsChanged, so the old value is saved and put
  // back. A dialog halfway through fading out rises again from there without a jump.
  const float fade = m_Fade;
  SetVisible(true);
  m_Fade = m_FadeTime > 0.0f ? fade : 1.0f;
  m_IsFadingOut = false;
}

void VDialog::FadeOutAndDelete()
{
  m_DeleteAfterFadeOut = true;
  FadeOut();
}

void VDialog::StepFade(float seconds)
{
  // With a fade time of 0.5 and ticks of 0.1 seconds, each step is 0.2 and a full fade takes five
  // ticks. Without a fade time one step covers the whole range.
  const float step = m_FadeTime > 0.0f ? seconds / m_FadeTime : 1.0f;
  if (!m_IsFadingOut)
  {
    if (IsVisible())
      m_Fade = std::min(m_Fade + step, 1.0f);
    return;
  }
  m_Fade = std::max(m_Fade - step, 0.0f);
  if (m_Fade > 0.0f)
    return;
  SetVisible(false);
  if (m_DeleteAfterFadeOut)
    Close();
}

// Dialog lists

bool VDialogCollection::Contains(const VDialog* dialog) const
{
  return std::ranges::find(m_Dialogs, dialog, &VSmartPtr<VDialog>::Get) != m_Dialogs.end();
}

void VDialogCollection::SortByOrder()
{
  // Smaller orders come first, which is nearer the front. The stable sort leaves dialogs of equal
  // order in their present sequence.
  std::ranges::stable_sort(m_Dialogs, {}, [](const VDialog* dialog) { return dialog->GetOrder(); });
}

void VDialogCollection::MoveToFront(VDialog* dialog)
{
  // Remove may drop the list's reference, and the dialog's order is still needed for the search
  // below.
  const VSmartPtr<VDialog> held = dialog;
  Remove(dialog);
  // Just topmost dialogs with a smaller order stay ahead. A normal dialog therefore goes behind
  // the topmost ones but before other normal ones, whatever their order; among equal topmost
  // orders the moved one comes first.
  const auto staysInFront = [&](const VDialog* other) {
    return other->GetOrder() <= kDialogOrder_Topmost && other->GetOrder() < dialog->GetOrder();
  };
  m_Dialogs.insert(std::ranges::find_if_not(m_Dialogs, staysInFront), held);
}

void VDialogCollection::Remove(const VDialog* dialog)
{
  std::erase_if(m_Dialogs, [&](const VDialog* entry) { return entry == dialog; });
}

// Resources

VDialogResource::VDialogResource(const char* name) : m_Document(std::make_unique<TiXmlDocument>(name)) {}

VDialogResource::VDialogResource(VGUIManager& manager, const char* fileName) : VDialogResource(fileName)
{
  // On failure m_Element stays null, and Construct then returns null.
  if (LoadGuiFile(*m_Document, fileName))
    Expand(manager);
}

VDialogResourceMemory::VDialogResourceMemory(VGUIManager& manager, const char* text)
    : VDialogResource("generated dialog")
{
  m_Document->Parse(text, nullptr, TIXML_ENCODING_UTF8);
  if (!m_Document->Error() && m_Document->RootElement())
    Expand(manager);
  else
    manager.WarnOnce(FormatString("a generated dialog (line #%i) is malformed and is left out: %s",
                                  m_Document->ErrorRow(), m_Document->ErrorDesc()));
}

VDialogResource::~VDialogResource() = default;

void VDialogResource::Expand(VGUIManager& manager)
{
  TiXmlElement* root = m_Document->RootElement();
  // The element stays owned by m_Document. Templates are expanded in place, so later instances are
  // built from the expanded tree.
  m_Element = root->FirstChildElement("DIALOG");
  if (m_Element)
    manager.GetTemplates().Expand(*m_Element);
  else
    VGuiAttributes(root).Warn("there is no DIALOG element; the dialog is left out");
}

VSmartPtr<VDialog> VDialogResource::Construct(IVGUIContext* context) const
{
  if (!m_Element)
    return nullptr;
  const VGuiAttributes attributes(m_Element);
  const char* className = attributes.Find("class");
  const VType* type = className ? Vision::FindType(className) : &VDialog::s_Type;
  // The check has to come before the static_cast below, since the class name is free text from the
  // file.
  if (!type || type->IsAbstract() || !type->IsDerivedFrom(VDialog::s_Type))
  {
    attributes.Warn("\"%s\" is not a dialog class; the dialog is left out", className);
    return nullptr;
  }
  const VSmartPtr<VDialog> dialog = static_cast<VDialog*>(type->CreateInstance());
  dialog->m_FileName = m_Document->Value();
  dialog->SetContext(context);
  return dialog;
}

bool VDialogResource::BuildInstance(VDialog& dialog) const
{
  // Needs a dialog from a successful Construct, which guarantees that m_Element is not null.
  return dialog.Build(m_Element, m_Document->Value(), false);
}

VSmartPtr<VDialog> VDialogResource::CreateInstance(IVGUIContext* context)
{
  const VSmartPtr<VDialog> dialog = Construct(context);
  // The dialog is built but not yet open; IVGUIContext::ShowDialog lists it later.
  return dialog && BuildInstance(*dialog) ? dialog : nullptr;
}
