/*
 * Implements the tree of windows that makes up a dialog: building from XML, ticking, painting,
 * placement, tweens and the item collections. Ticks, context, alpha, placement and text refreshes
 * run from a window down to its items. A collection holds its items by smart pointer while an item
 * knows its owner by plain pointer, so the collection resets that pointer whenever it lets an item
 * go. An item needs owner and context before it is built, since its placement depends on both.
 */
#include "Engine/Gui/Window.h"

#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/TextStates.h"
#include "Engine/Gui/Tween.h"

#include <algorithm>
#include <sstream>
#include <typeinfo>

#include <tinyxml.h>

V_DEFINE_ABSTRACT_CLASS(VWindowBase, VTypedObject, Vision::EngineModule);
V_DEFINE_CLASS(VDlgControlBase, VWindowBase, Vision::EngineModule);

// Visits the items by index and holds each one, because a visit may add or remove items.
template <typename Visitor>
static void ForEachItem(VWindowBase& window, Visitor visit)
{
  // The count is read again in each round, so items appended by a visit are visited in the same
  // pass. Windows without a collection are skipped.
  const VMenuItemCollection* items = window.GetItems();
  for (int i = 0; items && i < items->Count(); ++i)
  {
    const VSmartPtr<VDlgControlBase> item = items->GetAt(i);
    visit(*item);
  }
}

// Life

VWindowBase::VWindowBase() = default;

VWindowBase::~VWindowBase()
{
  // All weak references share this cell and may outlive the window; clearing it turns them null
  // together.
  if (m_WeakTarget)
    *m_WeakTarget = nullptr;
}

const std::shared_ptr<VWindowBase*>& VWindowBase::GetWeakTarget()
{
  // Created on first use, so a window that nobody refers to has no cell.
  if (!m_WeakTarget)
    m_WeakTarget = std::make_shared<VWindowBase*>(this);
  return m_WeakTarget;
}

// Creates the cell if there is none yet, so that references made before the next renewal are null
// too.
void VWindowBase::ExpireWeakReferences()
{
  *GetWeakTarget() = nullptr;
}

void VWindowBase::RenewWeakReferences()
{
  // Only an expired cell is dropped. Old references keep their share of it and stay null, while a
  // live cell stays in use and its references remain valid.
  if (m_WeakTarget && !*m_WeakTarget)
    m_WeakTarget = nullptr;
}

bool VWindowBase::Build(TiXmlElement* element, const char* /*path*/, bool write)
{
  if (!element || write)
    return false;
  const VGuiAttributes attributes(element);
  if (const char* name = attributes.Find("ID"))
    SetIDName(name);

  attributes.Read("size", m_Size);
  attributes.Read("pos", m_FilePosition);
  ReadPlacement(element);
  // With both positions equal, PlaceOnCanvas finds no movement to keep. It also needs the size
  // read above. Without a placement or a context, "pos" itself stays the position.
  m_Position = m_StartPosition = m_FilePosition;
  PlaceOnCanvas();

  // Flags that the file does not mention keep their value; a new window is visible and enabled.
  for (const auto& [name, flag] :
       {std::pair("visible", kStatus_Visible), {"enabled", kStatus_Enabled}, {"selected", kStatus_Selected}})
    if (bool on = false; attributes.Read(name, on))
      SetStatus(flag, on);
  return true;
}

static VSmartPtr<VDlgControlBase> CreateControl(const VGuiAttributes& attributes)
{
  const char* className = attributes.Find("class");
  if (!className)
    return new VDlgControlBase;
  const VType* type = Vision::FindType(className);
  // The check for the base class is what makes the static_cast valid.
  if (type && !type->IsAbstract() && type->IsDerivedFrom(VDlgControlBase::s_Type))
    return static_cast<VDlgControlBase*>(type->CreateInstance());
  attributes.Warn("\"%s\" is not a control class; the control is left out", className);
  return nullptr;
}

void VWindowBase::BuildItems(TiXmlElement* element, const char* path)
{
  // Requires a class with items: GetItems must not return null here.
  VMenuItemCollection& items = *GetItems();
  for (TiXmlElement* child = element->FirstChildElement("control"); child; child = child->NextSiblingElement("control"))
  {
    const VSmartPtr<VDlgControlBase> control = CreateControl(VGuiAttributes(child));
    if (!control)
      continue;
    // Appended before it is built, because Append sets the owner and context that Build uses for
    // placement. A control whose Build fails is taken out again, while the smart pointer still
    // holds it.
    items.Append(control);
    if (!control->Build(child, path, false))
      items.Remove(control);
  }
}

void VWindowBase::OnTick(float seconds)
{
  RunTweens(seconds);
  ForEachItem(*this, [&](VDlgControlBase& item) { item.OnTick(seconds); });
}

void VWindowBase::OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info)
{
  // Iterates over the collection directly, so painting must not add or remove items.
  if (const VMenuItemCollection* items = GetItems())
    for (VDlgControlBase* item : *items)
      item->Paint(graphics, info.alpha);
}

void VWindowBase::Paint(VGraphicsInfo& graphics, float alpha)
{
  if (!IsVisible())
    return;
  // Restored at the end, so that the scale covers this window and its items but not the windows
  // painted after it.
  const VGraphicsInfo::State outer = graphics.GetState();
  if (m_Scale != hkvVec2(1.0f, 1.0f))
    graphics.ScaleAbout(GetBoundingBox().GetCenter(), m_Scale);
  OnPaint(graphics, {alpha, GetCurrentState()});
  graphics.SetState(outer);
}

// Identity and status

void VWindowBase::SetIDName(std::string_view name)
{
  m_IDName = name;
  m_ID = name.empty() ? 0 : VGUIManager::GetID(name);
}

void VWindowBase::SetContext(IVGUIContext* context)
{
  // Shares the context's own pointer cell instead of a plain pointer, so clearing that cell
  // reaches every window at once.
  m_Context = context ? context->m_Self : nullptr;
  ForEachItem(*this, [&](VDlgControlBase& item) { item.SetContext(context); });
}

void VWindowBase::SetStatus(int flags, bool on)
{
  const int oldFlags = m_Status;
  m_Status = on ? m_Status | flags : m_Status & ~flags;
  // Called after the change and only for a real one: showing a visible window again has no effect.
  // Several flags changed together give one call.
  if (m_Status != oldFlags)
    OnStatusFlagsChanged(oldFlags, m_Status);
}

VControlState VWindowBase::GetCurrentState() const
{
  if (!IsEnabled())
    return kState_Disabled;
  if (IsSelected())
    return kState_Selected;
  return m_Status & kStatus_MouseOver ? kState_MouseOver : kState_Normal;
}

// Geometry

hkvVec2 VWindowBase::GetAbsPosition() const
{
  return m_Owner ? m_Owner->GetAbsPosition() + m_Position : m_Position;
}

// Reads the "place" attribute. One word sets both axes: an axis that the word does not name is centred.
void VWindowBase::ReadPlacement(TiXmlElement* element)
{
  using enum Placement;
  struct Word
  {
    std::string_view name;
    Placement x, y;
  };
  // None means that the word leaves the axis as it is, so "right bottom" sets one axis with each
  // word. The word "none" therefore changes nothing.
  static constexpr Word kWords[] = {{"none", None, None},  {"center", Center, Center}, {"fill", Fill, Fill},
                                    {"left", Start, None}, {"right", End, None},       {"top", None, Start},
                                    {"bottom", None, End}};
  const VGuiAttributes attributes(element);
  const char* place = attributes.Find("place");
  if (!place)
    return;
  std::istringstream words(place);
  for (std::string name; words >> name;)
  {
    const Word* word = std::ranges::find(kWords, name, &Word::name);
    if (word == std::end(kWords))
    {
      attributes.Warn("place=\"%s\" is not a known value and is ignored", name.c_str());
      continue;
    }
    m_PlacementX = word->x == None ? m_PlacementX : word->x;
    m_PlacementY = word->y == None ? m_PlacementY : word->y;
  }
  // Completes a single word: "left" gives Start and None, and the second axis becomes Center.
  // Afterwards either both axes are None or neither is, so PlaceOnCanvas needs to test only one.
  if ((m_PlacementX == None) != (m_PlacementY == None))
    (m_PlacementX == None ? m_PlacementX : m_PlacementY) = Center;
}

// Keeps the distance by which code has moved the window from its start position.
void VWindowBase::PlaceOnCanvas()
{
  const IVGUIContext* context = GetContext();
  if (!context || m_PlacementX == Placement::None)
    return;
  // Returns the offset on the canvas. With a canvas of 1280 and a size of 200, Center gives 540,
  // End 1080 and Start 0. Fill also overwrites the size.
  const auto place = [](Placement placement, float canvas, float& size) {
    if (placement == Placement::Fill)
      size = canvas;
    return placement == Placement::Center ? (canvas - size) * 0.5f : placement == Placement::End ? canvas - size : 0.0f;
  };
  const hkvVec2 canvas = context->GetClientSize();
  const hkvVec2 corner(place(m_PlacementX, canvas.x, m_Size.x), place(m_PlacementY, canvas.y, m_Size.y));
  // The placement refers to the canvas but positions are relative to the owner, hence the
  // subtraction. The owner must have its final position by now.
  const hkvVec2 start = corner + m_FilePosition - (m_Owner ? m_Owner->GetAbsPosition() : hkvVec2());
  // If the start was 540, code moved the window to 560 and the new start is 640, the window goes
  // to 660. The old start is needed here, so it is replaced only afterwards.
  m_Position = m_Position + (start - m_StartPosition);
  m_StartPosition = start;
}

void VWindowBase::ApplyPlacement()
{
  // The window goes first, because its items subtract its absolute position.
  PlaceOnCanvas();
  ForEachItem(*this, [](VDlgControlBase& item) { item.ApplyPlacement(); });
}

// Text

void VWindowBase::SetTextId(std::string_view id)
{
  if (VTextStates* texts = GetTextStates())
    texts->SetTextId(id);
}

void VWindowBase::SetText(std::string_view text)
{
  if (VTextStates* texts = GetTextStates())
    texts->SetText(text);
}

VString VWindowBase::GetText() const
{
  // There is no const version of GetTextStates; the states are only read here.
  const VTextStates* texts = const_cast<VWindowBase*>(this)->GetTextStates();
  return texts ? (*texts)[GetCurrentState()].text : VString();
}

void VWindowBase::RefreshTexts()
{
  // Only texts with an id can be resolved again; a text set directly stays as it is.
  if (VTextStates* texts = GetTextStates(); texts && !texts->GetTextId().IsEmpty())
    texts->SetTextId(VString(texts->GetTextId()));
  ForEachItem(*this, [](VDlgControlBase& item) { item.RefreshTexts(); });
}

// Alpha

void VWindowBase::SetAlpha(float alpha)
{
  m_Alpha = std::clamp(alpha, 0.0f, 1.0f);
  // Rounds to the nearest byte, so 0.5 becomes 128. The byte replaces the alpha of each state
  // colour, including one that came from the file.
  const auto byte = static_cast<uint8_t>(std::lround(m_Alpha * 255.0f));
  if (VImageStates* images = GetImageStates())
    for (VImageState& image : *images)
      image.color.a = byte;
  if (VTextStates* texts = GetTextStates())
    for (VTextState& text : *texts)
      text.color.a = byte;
  ForEachItem(*this, [&](VDlgControlBase& item) { item.SetAlpha(alpha); });
}

float VWindowBase::GetAlpha()
{
  // Reads the drawn colour, text before image, and so also sees changes made by the colour
  // setters. The result carries the rounding of the byte: after SetAlpha(0.5f) it is 128 / 255,
  // about 0.502.
  if (const VTextStates* texts = GetTextStates())
    return (*texts)[GetCurrentState()].color.a / 255.0f;
  if (const VImageStates* images = GetImageStates())
    return (*images)[GetCurrentState()].color.a / 255.0f;
  return m_Alpha;
}

// Tweens

void VWindowBase::AddTween(std::unique_ptr<Tween> tween, TweenMode mode)
{
  const Tween& added = *tween;
  // Compares the animated window as well as the class, because this window may run tweens for
  // others. Queued tweens are not removed.
  if (mode == TweenMode::Replace)
    std::erase_if(m_RunningTweens, [&](const std::shared_ptr<Tween>& entry) {
      const Tween& running = *entry;
      return typeid(running) == typeid(added) && running.GetWindow() == added.GetWindow();
    });
  // A queued tween behind others must wait for its turn, even if it is instant.
  const bool startsNow = mode != TweenMode::Queue || m_QueuedTweens.empty();
  // An instant tween takes effect within this call and is not stored when it ends at once.
  if (startsNow && tween->IsInstant() && tween->Advance(0.0f))
    return;
  (mode == TweenMode::Queue ? m_QueuedTweens : m_RunningTweens).push_back(std::move(tween));
}

// Stops the animations where they are; the values do not jump to their targets.
void VWindowBase::ClearTweens()
{
  m_QueuedTweens.clear();
  m_RunningTweens.clear();
}

// A callback may add and clear tweens, so each one is held while it runs and looked up again afterwards.
void VWindowBase::RunTweens(float seconds)
{
  for (bool isFirst = true; !m_QueuedTweens.empty(); isFirst = false)
  {
    const std::shared_ptr<Tween> tween = m_QueuedTweens.front();
    // Only the first queued tween gets the frame time; later ones run in the same frame only if
    // they are instant. With a wait, an instant change and a fade in the queue, the change happens
    // in the frame in which the wait ends, and the fade starts in the next.
    if (!(isFirst || tween->IsInstant()) || !tween->Advance(seconds))
      break;
    // Erased by value, because the tween may have cleared the queue; then nothing is found.
    std::erase(m_QueuedTweens, tween);
  }
  // Walks over a copy, as the list may change. The search skips tweens that an earlier one has
  // removed, and tweens added during the loop first run in the next frame.
  for (const std::shared_ptr<Tween>& tween : std::vector(m_RunningTweens))
    if (std::ranges::find(m_RunningTweens, tween) != m_RunningTweens.end() && tween->Advance(seconds))
      std::erase(m_RunningTweens, tween);
}

// Controls

bool VDlgControlBase::Build(TiXmlElement* element, const char* path, bool write)
{
  if (!VWindowBase::Build(element, path, write))
    return false;
  const VGuiAttributes attributes(element);
  attributes.Read("template", m_Template);
  // Comes before the alpha, because SetAlpha writes to the states and items that exist at that
  // time. Without the attribute, the colours keep their own alpha.
  BuildContent(element, path);
  if (float alpha = 1.0f; attributes.Read("alpha", alpha))
    SetAlpha(alpha);
  return true;
}

void VDlgControlBase::ResolveNegativeSize(hkvVec2 naturalSize)
{
  const hkvVec2 size = GetSize();
  if (size.x >= 0.0f && size.y >= 0.0f)
    return;
  // Each axis is resolved alone: a size of (-1, 40) with a natural size of (120, 30) becomes (120,
  // 40).
  SetSize({size.x < 0.0f ? naturalSize.x : size.x, size.y < 0.0f ? naturalSize.y : size.y});
  // Centred and end placements depend on the size, so they are computed again.
  ApplyPlacement();
}

// Item collections

VMenuItemCollection::~VMenuItemCollection()
{
  Clear();
  for (VDlgControlBase* standIn : m_StandIns)
    standIn->SetOwner(nullptr);
}

VDlgControlBase* VMenuItemCollection::FindItem(std::string_view name) const
{
  const auto found =
      std::ranges::find_if(m_Items, [&](const VDlgControlBase* item) { return item->GetIDName() == name; });
  // The first match in painting order wins. An empty name finds nothing, though unnamed controls
  // would match it.
  return found == m_Items.end() || name.empty() ? nullptr : found->Get();
}

VDlgControlBase* VMenuItemCollection::FindItem(int id) const
{
  const auto found = std::ranges::find_if(m_Items, [&](const VDlgControlBase* item) { return item->GetID() == id; });
  return found == m_Items.end() || id == 0 ? nullptr : found->Get();
}

VDlgControlBase& VMenuItemCollection::Require(std::string_view name, const VType& type)
{
  for (const auto* controls : {&m_Items, &m_StandIns})
    for (VDlgControlBase* control : *controls)
      if (control->GetIDName() == name && control->IsOfType(type))
        return *control;

  // The topmost owner supplies the file name for the message; if it is not a dialog, nothing is
  // reported.
  const VWindowBase* root = &m_Owner;
  while (root->GetOwner())
    root = root->GetOwner();
  if (const auto* dialog = VCast<VDialog>(root); dialog && !m_Owner.m_IsStandIn)
    VGUIManager::GlobalManager().WarnOnce(FormatString("%s has no %s \"%s\"; an invisible one takes its place",
                                                       dialog->GetFileName().AsChar(), type.GetClassName(),
                                                       VString(name).AsChar()));
  VDlgControlBase& standIn = *m_StandIns.emplace_back(static_cast<VDlgControlBase*>(type.CreateInstance()));
  standIn.m_IsStandIn = true;
  standIn.SetIDName(name);
  standIn.SetOwner(&m_Owner);
  standIn.SetContext(m_Owner.GetContext());
  return standIn;
}

void VMenuItemCollection::Append(VDlgControlBase* item)
{
  m_Items.emplace_back(item);
  item->SetOwner(&m_Owner);
  item->SetContext(m_Owner.GetContext());
}

void VMenuItemCollection::Remove(VDlgControlBase* item)
{
  const auto found = std::ranges::find(m_Items, item, &VSmartPtr<VDlgControlBase>::Get);
  if (found == m_Items.end())
    return;
  // Must precede the erase, which may release the last reference and delete the item.
  item->SetOwner(nullptr);
  m_Items.erase(found);
}

void VMenuItemCollection::Clear()
{
  for (VDlgControlBase* item : m_Items)
    item->SetOwner(nullptr);  // a menu may hold the item for longer
  m_Items.clear();
}
