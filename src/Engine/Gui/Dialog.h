#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Gui/Window.h"

class TiXmlDocument;
class VGUIManager;

enum VDialogFlags
{
  kDialogFlag_Modal = 1 << 20
};

// Dialogs of this order or below stay in front of newer ones and are drawn over all contexts.
inline constexpr int kDialogOrder_Topmost = -100;

// A top-level window of a GUI context, built from a dialog file (docs/interface.md).
class VDialog : public VWindowBase, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  // Life
  bool Build(TiXmlElement* element, const char* path, bool write) override;
  // Runs the tweens, ticks the items, then advances the fade, which may close the dialog.
  void OnTick(float seconds) override;
  void OnPaint(VGraphicsInfo& graphics, const VItemRenderInfo& info) override;
  virtual void OnClosing() {}  // runs exactly once, while the dialog is still in its context's list
  void OnHandleCallback(IVisCallbackDataObject_cl* /*data*/) override {}
  bool IsOpen() const { return m_IsOpen; }
  void Close();                                              // calls IVGUIContext::CloseDialog of the dialog's context
  const VString& GetFileName() const { return m_FileName; }  // name as given to ShowDialog

  // Items
  VMenuItemCollection& Items() { return m_Items; }
  VMenuItemCollection* GetItems() override { return &m_Items; }

  // Fading. At fade value 0 the dialog becomes invisible, and closes if it is to be deleted.
  virtual void FadeIn();
  virtual void FadeOut() { m_IsFadingOut = true; }  // setting the flag starts the fade; the flag stays set afterwards
  void FadeOutAndDelete();
  void SetDeleteAfterFadeOut(bool deletes) { m_DeleteAfterFadeOut = deletes; }
  void ResetFade() { m_Fade = 0.0f; }
  float GetFadeValue() const { return m_Fade; }  // 0 to 1
  bool IsFadedIn() const { return m_Fade >= 1.0f && !m_IsFadingOut; }
  bool IsFadingOut() const { return m_IsFadingOut; }

  // Appearance and order
  void SetOpacity(float opacity) { m_Opacity = opacity; }  // 0 to 1, a factor on top of the fade
  int GetOrder() const { return m_Order; }
  // Lower values are further in front after the next VDialogCollection::SortByOrder.
  void SetOrder(int order) { m_Order = order; }
  int GetDialogFlags() const { return m_DialogFlags; }
  void SetDialogFlags(int flags) { m_DialogFlags = flags; }
  void BringToFront();

protected:
  void OnStatusFlagsChanged(int oldFlags, int newFlags) override;

private:
  friend class IVGUIContext;
  friend class VDialogResource;

  void StepFade(float seconds);

  VMenuItemCollection m_Items{*this};
  VString m_FileName;
  bool m_IsOpen = false;
  int m_Order = 0;
  int m_DialogFlags = 0;
  float m_Opacity = 1.0f;

  float m_Fade = 1.0f;
  float m_FadeTime = 0.2f;  // seconds for a whole fade; 0 switches at once
  bool m_IsFadingOut = false;
  bool m_DeleteAfterFadeOut = false;
};

// The open dialogs of a context, front to back: index 0 is ticked first and drawn last.
class VDialogCollection
{
public:
  int Count() const { return static_cast<int>(m_Dialogs.size()); }
  VDialog* GetAt(int index) const { return m_Dialogs[static_cast<size_t>(index)]; }
  bool Contains(const VDialog* dialog) const;
  auto begin() const { return m_Dialogs.begin(); }
  auto end() const { return m_Dialogs.end(); }

  void SortByOrder();                 // sorts in ascending order, and keeps equal dialogs in theirs
  void MoveToFront(VDialog* dialog);  // inserts the dialog if need be; topmost dialogs stay in front of others
  void Remove(const VDialog* dialog);

private:
  std::vector<VSmartPtr<VDialog>> m_Dialogs;
};

// A parsed dialog file with its templates expanded.
class VDialogResource : public VRefTarget
{
public:
  VDialogResource(VGUIManager& manager, const char* fileName);  // warns when the file is missing or damaged
  ~VDialogResource() override;

  bool IsValid() const { return m_Element != nullptr; }
  // A dialog that is built, but not yet shown; null on failure.
  VSmartPtr<VDialog> CreateInstance(IVGUIContext* context);

protected:
  explicit VDialogResource(const char* name);
  void Expand(VGUIManager& manager);

  std::unique_ptr<TiXmlDocument> m_Document;

private:
  friend class IVGUIContext;

  VSmartPtr<VDialog> Construct(IVGUIContext* context) const;  // an object of the file's class that is not yet built
  bool BuildInstance(VDialog& dialog) const;

  TiXmlElement* m_Element = nullptr;  // the document's "DIALOG" element
};

// A dialog whose XML text the program has put together.
class VDialogResourceMemory : public VDialogResource
{
public:
  VDialogResourceMemory(VGUIManager& manager, const char* text);
};
