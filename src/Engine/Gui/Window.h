#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"
#include "Engine/Gui/Rectangle.h"

#include <memory>
#include <vector>

class IVGUIContext;
class TiXmlElement;
class Tween;
class VDlgControlBase;
class VGraphicsInfo;
class VImageStates;
class VMenuItemCollection;
class VTextStates;

enum VWindowStatus
{
  kStatus_Visible = 1,
  kStatus_Enabled = 2,
  kStatus_MouseOver = 4,  // set by the context
  kStatus_Selected = 32
};

// Index into the four image and text states of a control.
enum VControlState
{
  kState_Normal,
  kState_Disabled,
  kState_MouseOver,
  kState_Selected,
  kStateCount
};

enum class TweenMode
{
  Queue = 0,    // starts when the tweens queued before it have ended
  Replace = 1,  // starts at once and removes running tweens of the same class
  Parallel = 2  // starts at once beside all others
};

struct VItemRenderInfo
{
  float alpha = 1.0f;  // product of the owners' opacities and fades
  int state = kState_Normal;
};

// Base of dialogs and controls: a rectangle with status flags and tweens. Positions and sizes are in the client units
// of the GUI context, origin top left. Main thread only.
class VWindowBase : public VTypedObject
{
  V_DECLARE_CLASS

public:
  VWindowBase();
  ~VWindowBase() override;

  // Life. Dialog files are only read: Build fails when asked to write. The path is the name of the dialog file.
  virtual bool Build(TiXmlElement* element, const char* path, bool write);
  virtual void OnTick(float seconds);  // real time; runs the tweens, then ticks the items
  virtual void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info);  // paints the visible items in order
  void Paint(VGraphicsInfo& graphics, float alpha);  // paints a visible window with its state and scale

  // Identity and owners
  const VString& GetIDName() const { return m_IDName; }
  void SetIDName(std::string_view name);
  int GetID() const { return m_ID; }  // VGUIManager::GetID of the name; 0 without a name
  VWindowBase* GetOwner() const { return m_Owner; }
  void SetOwner(VWindowBase* owner) { m_Owner = owner; }
  IVGUIContext* GetContext() const { return m_Context ? *m_Context : nullptr; }  // null once the context is gone
  void SetContext(IVGUIContext* context);                                        // sets the context of all items, too

  // Status
  void SetStatus(int flags, bool on);
  bool IsVisible() const { return m_Status & kStatus_Visible; }
  bool IsEnabled() const { return m_Status & kStatus_Enabled; }
  bool IsSelected() const { return m_Status & kStatus_Selected; }
  void SetVisible(bool visible) { SetStatus(kStatus_Visible, visible); }
  void SetEnabled(bool enabled) { SetStatus(kStatus_Enabled, enabled); }
  void SetSelected(bool selected) { SetStatus(kStatus_Selected, selected); }
  VControlState GetCurrentState() const;  // disabled, else selected, else mouse over, else normal

  // Geometry
  hkvVec2 GetPosition() const { return m_Position; }  // relative to the owner
  void SetPosition(hkvVec2 position) { m_Position = position; }
  hkvVec2 GetStartPosition() const { return m_StartPosition; }  // position given by the file's "pos" and "place"
  hkvVec2 GetSize() const { return m_Size; }
  void SetSize(hkvVec2 size) { m_Size = size; }
  hkvVec2 GetAbsPosition() const;
  VRectanglef GetBoundingBox() const { return VRectanglef::FromSize(GetAbsPosition(), m_Size); }
  hkvVec2 GetScale() const { return m_Scale; }
  void SetScale(hkvVec2 scale) { m_Scale = scale; }  // scales about the centre; affects painting only
  void ApplyPlacement();                             // adapts the window and all its items to a new canvas size

  // Text. These functions have no effect on a window without text states.
  void SetTextId(std::string_view id);  // shows the localised text and keeps the id for a change of language
  void SetText(std::string_view text);
  void SetTextRaw(std::string_view text) { SetText(text); }
  VString GetText() const;
  void RefreshTexts();  // resolves the text ids of the window and all its items again

  // Parts. Each is null if the class has none.
  virtual VImageStates* GetImageStates() { return nullptr; }
  virtual VTextStates* GetTextStates() { return nullptr; }
  virtual VMenuItemCollection* GetItems() { return nullptr; }

  // Alpha, 0 to 1. It is stored in the alpha byte of every state colour; a window with items passes it on to them.
  virtual void SetAlpha(float alpha);
  virtual float GetAlpha();

  // Tweens. A tween may animate another window than the one that runs it.
  void AddTween(std::unique_ptr<Tween> tween, TweenMode mode);
  // Adds a tween that animates this window: label.Animate<AlphaTween>(TweenMode::Replace, 1.0f, 0.3f).
  template <typename TweenClass, typename... Arguments>
  void Animate(TweenMode mode, Arguments&&... arguments)
  {
    AddTween(std::make_unique<TweenClass>(*this, std::forward<Arguments>(arguments)...), mode);
  }
  void ClearTweens();
  bool HasTweens() const { return !m_QueuedTweens.empty() || !m_RunningTweens.empty(); }

protected:
  virtual void OnStatusFlagsChanged(int /*oldFlags*/, int /*newFlags*/) {}
  void ExpireWeakReferences();
  void RenewWeakReferences();                                // references made from now on are valid again
  void BuildItems(TiXmlElement* element, const char* path);  // appends a control for each "control" child

private:
  template <typename T>
  friend class VWindowWeakPtr;
  friend class VMenuItemCollection;

  // Position of the window on the canvas along one axis, as set by "place".
  enum class Placement : uint8_t
  {
    None,
    Start,
    Center,
    End,
    Fill
  };

  void ReadPlacement(TiXmlElement* element);
  void PlaceOnCanvas();
  void RunTweens(float seconds);
  const std::shared_ptr<VWindowBase*>& GetWeakTarget();

  VString m_IDName;
  int m_ID = 0;
  VWindowBase* m_Owner = nullptr;
  std::shared_ptr<IVGUIContext*> m_Context;
  int m_Status = kStatus_Visible | kStatus_Enabled;
  bool m_IsStandIn = false;  // stands for a missing control; its own missing items are not reported

  hkvVec2 m_Position;
  hkvVec2 m_Size;
  hkvVec2 m_Scale{1.0f, 1.0f};
  hkvVec2 m_FilePosition;  // the "pos" attribute
  hkvVec2 m_StartPosition;
  Placement m_PlacementX = Placement::None;
  Placement m_PlacementY = Placement::None;

  float m_Alpha = 1.0f;  // the last value given to SetAlpha
  std::vector<std::shared_ptr<Tween>> m_QueuedTweens;
  std::vector<std::shared_ptr<Tween>> m_RunningTweens;
  std::shared_ptr<VWindowBase*> m_WeakTarget;
};

// A reference that does not keep its window alive. It becomes null when the window is deleted, and when a dialog is
// closed.
template <typename T>
class VWindowWeakPtr
{
public:
  VWindowWeakPtr() = default;
  VWindowWeakPtr(T* window) : m_Target(window ? window->GetWeakTarget() : nullptr) {}

  T* Get() const { return m_Target ? static_cast<T*>(*m_Target) : nullptr; }
  T* operator->() const { return Get(); }
  T& operator*() const { return *Get(); }
  operator T*() const { return Get(); }

private:
  std::shared_ptr<VWindowBase*> m_Target;
};

// Base of all controls. On its own it is an empty rectangle.
class VDlgControlBase : public VWindowBase
{
  V_DECLARE_CLASS

public:
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  const VString& Template() const { return m_Template; }  // the name that the control's element gives; may be empty

protected:
  // Reads the control's own sub-elements. Runs inside Build, before the "alpha" attribute is applied.
  virtual void BuildContent(TiXmlElement* /*element*/, const char* /*path*/) {}
  void ResolveNegativeSize(hkvVec2 naturalSize);  // a negative width or height becomes the natural one

private:
  VString m_Template;
};

// The controls of a dialog or container, in painting order. Lookups see direct items only and compare names exactly.
class VMenuItemCollection
{
public:
  explicit VMenuItemCollection(VWindowBase& owner) : m_Owner(owner) {}
  ~VMenuItemCollection();
  VMenuItemCollection(const VMenuItemCollection&) = delete;
  VMenuItemCollection& operator=(const VMenuItemCollection&) = delete;

  VDlgControlBase* FindItem(std::string_view name) const;  // null if there is none
  VDlgControlBase* FindItem(int id) const;
  template <typename T>
  T* FindItem(std::string_view name) const  // null if there is none of this class
  {
    return VCast<T>(FindItem(name));
  }

  // Finds a control that the file must have. A missing one is reported once and replaced by an invisible stand-in.
  template <typename T = VDlgControlBase>
  T& Require(std::string_view name)
  {
    return static_cast<T&>(Require(name, T::s_Type));
  }

  void Append(VDlgControlBase* item);  // sets the item's owner and context
  void Remove(VDlgControlBase* item);  // no effect for null or a foreign item
  void Clear();

  int Count() const { return static_cast<int>(m_Items.size()); }
  VDlgControlBase* GetAt(int index) const { return m_Items[static_cast<size_t>(index)]; }
  auto begin() const { return m_Items.begin(); }
  auto end() const { return m_Items.end(); }

private:
  VDlgControlBase& Require(std::string_view name, const VType& type);

  VWindowBase& m_Owner;
  std::vector<VSmartPtr<VDlgControlBase>> m_Items;
  std::vector<VSmartPtr<VDlgControlBase>> m_StandIns;
};
