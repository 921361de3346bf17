#pragma once

#include "Engine/Gui/Dialog.h"

class VCompiledTechnique;
class VTextureObject;
class VisRenderContext_cl;

// A canvas with dialogs on it, and the mapping of its client units to output pixels.
class IVGUIContext : public VRefTarget
{
public:
  ~IVGUIContext() override;  // closes its dialogs

  void Activate(bool active);  // the manager ticks and draws active contexts only
  bool IsActive() const { return m_IsActive; }

  // Dialogs
  VDialog* ShowDialog(const char* fileName);  // null, after one warning, when the file is missing or damaged
  VDialog* ShowDialog(VDialog* dialog);       // shows a dialog made by VDialogResource::CreateInstance
  void CloseDialog(VDialog* dialog);          // no effect for null or a dialog that is not open here
  void CloseAllDialogs();
  VDialogCollection& GetDialogs() { return m_Dialogs; }
  VDialog* GetFirstOpenDialog() const;  // front-most dialog, or null

  // Input
  hkvVec2 GetMousePosition() const;  // client units
  bool IsMouseActive() const;        // true if the cursor is free and the pad is not the active device
  void SetFocus(VWindowBase* window) { m_Focus = window; }
  VWindowBase* GetFocus() const { return m_Focus; }
  // The message box or key capture that keeps the other dialogs from acting. Closing it empties the slot.
  VDialog* GetModalDialog() const { return m_ModalDialog; }
  void SetModalDialog(VDialog* dialog) { m_ModalDialog = dialog; }

  // Transform: pixel = (((unit / client size) + space offset) * space size + fixed offset) * fixed scale
  hkvVec2 GetClientSize() const { return m_ClientSize; }
  void SetClientSize(float width, float height);  // places the dialogs with a "place" attribute again
  hkvVec2 GetGUISpaceSize() const { return m_SpaceSize; }
  void SetGUISpace(float width, float height, float offsetX, float offsetY);
  bool IsFixed() const { return m_IsFixed; }
  void SetFixed(bool fixed) { m_IsFixed = fixed; }  // fixed contexts keep their proportions
  void SetFixedScale(float scaleX, float scaleY, float offsetX, float offsetY);
  hkvVec2 GetScale() const { return m_Transform.scale; }    // pixels per client unit
  hkvVec2 GetOffset() const { return m_Transform.offset; }  // position of the client origin in pixels

  // Anchor. An anchored context ignores its offsets and is drawn at the anchor.
  enum class Anchor
  {
    None,
    Screen,
    World
  };
  Anchor GetAnchor() const { return m_Anchor; }
  // True if the context belongs to the scene. It is then drawn below menus and the HUD.
  bool IsInScene() const { return m_IsFixed || m_Anchor != Anchor::None; }
  void SetScreenAnchor(const hkvVec3& position);  // pixels and depth of the point where the client origin goes
  // Centres the context on the projected point; hides it behind the camera.
  void SetWorldAnchor(const hkvVec3& position);
  // Calculates where the context is drawn in that view. Returns false if it isn't drawn, because rendering is off, or
  // a world anchor lies behind the camera.
  bool GetPlace(const VisRenderContext_cl& view, VGuiTransform& transform) const;

  // Output
  void SetRender(bool render) { m_Render = render; }                   // a context that is not drawn still ticks
  void SetPicture(VTextureObject* texture, const VRectanglef& range);  // fills the client area in place of dialogs
  // Null, the default, draws to the screen at the GUI render hook. VGUIManager::RenderInto draws contexts with a
  // target.
  void SetRenderContext(VisRenderContext_cl* target);
  VisRenderContext_cl* GetRenderContext() const { return m_RenderContext; }

  // The manager's passes. Each returns at once when it is called from inside itself.
  void Tick(float seconds);
  enum class Layer
  {
    Normal,
    Topmost
  };
  void Paint(VGraphicsInfo& graphics, Layer layer);

protected:
  explicit IVGUIContext(VCompiledTechnique* technique);

private:
  friend class VWindowBase;

  void Open(VDialog& dialog);
  void RebuildTransform();
  void UpdateMouseOver();

  const std::shared_ptr<IVGUIContext*> m_Self;  // shared with the windows; becomes null at the end of the destructor
  VDialogCollection m_Dialogs;
  VSmartPtr<VDialog> m_ModalDialog;
  VWindowWeakPtr<VWindowBase> m_Focus;
  VWindowWeakPtr<VWindowBase> m_MouseOver;
  bool m_IsActive = false;
  bool m_IsTicking = false;
  bool m_IsPainting = false;

  hkvVec2 m_ClientSize{1920.0f, 1080.0f};
  hkvVec2 m_SpaceSize{1920.0f, 1080.0f};
  hkvVec2 m_SpaceOffset;
  bool m_IsFixed = false;
  hkvVec2 m_FixedScale{1.0f, 1.0f};
  hkvVec2 m_FixedOffset;
  VGuiTransform m_Transform;
  Anchor m_Anchor = Anchor::None;
  hkvVec3 m_AnchorPosition;

  bool m_Render = true;
  VSmartPtr<VCompiledTechnique> m_Technique;
  VSmartPtr<VisRenderContext_cl> m_RenderContext;
  VSmartPtr<VTextureObject> m_Picture;
  VRectanglef m_PictureRange = kUnitRectangle;
};

class VGUIMainContext : public IVGUIContext
{
public:
  // A null technique stands for the manager's default one.
  explicit VGUIMainContext(VCompiledTechnique* technique = nullptr) : IVGUIContext(technique) {}
};
