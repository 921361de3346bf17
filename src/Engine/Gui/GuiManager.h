#pragma once

#include "Engine/Base/Callback.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

class IVGUIContext;
class VCompiledTechnique;
class VDialogResource;
class VDialogTemplates;
class VGraphicsInfo;
class VGuiFont;
class VTextureObject;
class VaelTextureAtlas;
class VisRenderContext_cl;

// What a sign character in a text shows: a picture, or a label on a key cap. With neither it shows nothing.
struct VGuiSign
{
  VString texture;
  VString keyLabel;
};

// Owns the resources of the interface, and ticks and draws all GUI contexts. Dialogs also build and tick without a
// window; they then have no textures. Main thread only.
class VGUIManager : public IVisCallbackHandler_cl
{
public:
  static VGUIManager& GlobalManager();
  static VisCallback_cl OnGuiSpaceChanged;
  static constexpr const char* kDefaultFont = "proportional_standard";

  // Life
  void InitGuiAtlas();  // after the texture providers are registered
  void DeInit();        // closes all dialogs, releases all resources and forgets the hooks

  // Frame
  void Update(float seconds);  // real time; ticks the active contexts in creation order
  void Render();               // contexts and cursor into the current render context; called by the GUI render hook
  void RenderInto(const VisRenderContext_cl* target);  // the contexts given this target, into the current context
  const std::vector<IVGUIContext*>& GetContexts() const { return m_Contexts; }  // all that exist, in creation order

  // Resources. A texture name without extension is a ".zct" file below "Textures/GUI"; "white" is plain white.
  VSmartPtr<VTextureObject> LoadTexture(std::string_view fileName, std::string_view folder = {});  // or null
  bool HasTexture(std::string_view fileName) const;  // as a file or in the atlas
  VTextureObject* GetPlainWhiteTexture();            // or null
  VaelTextureAtlas& GetGuiAtlas() { return *m_Atlas; }
  VGuiFont* LoadFont(std::string_view name);          // never null: a missing font warns and draws nothing
  VDialogResource* LoadDialog(const char* fileName);  // cached; null when the file is missing or damaged
  const VDialogTemplates& GetTemplates();
  VCompiledTechnique* GetDefaultTechnique();  // alpha blended, with the gamma applied; null without a window
  void SetGamma(float gamma);                 // 1 is neutral

  void WarnOnce(const VString& text);  // a dialog that is opened again does not repeat its warnings

  // ID names as numbers above 0, stable until the process ends
  static int GetID(std::string_view name);
  static VString GetIDName(int id);

  // Hooks that the game installs
  void SetTextSource(std::function<VString(std::string_view id)> source) { m_TextSource = std::move(source); }
  void SetDeviceSource(std::function<bool()> isPadActive) { m_DeviceSource = std::move(isPadActive); }
  void SetGlyphSource(std::function<VGuiSign(char32_t sign)> source) { m_GlyphSource = std::move(source); }
  void SetTextureHook(std::function<void(VTextureObject*)> hook) { m_TextureHook = std::move(hook); }  // each load
  VString ResolveTextId(std::string_view id) const;
  VGuiSign ResolveSign(char32_t sign) const;
  void RefreshTexts();  // after a change of language

  // Mouse
  void SetMouseMode(bool gui, bool hardwareCursor, bool confineToWindow);  // not gui: captured for the game
  bool IsMouseActive() const;

private:
  friend class IVGUIContext;

  VGUIManager();
  ~VGUIManager() override;
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;
  void PaintCursor(const VisRenderContext_cl* target);

  std::vector<IVGUIContext*> m_Contexts;
  std::unique_ptr<VGraphicsInfo> m_Graphics;

  std::unique_ptr<VaelTextureAtlas> m_Atlas;
  std::unique_ptr<VDialogTemplates> m_Templates;
  std::map<VString, VSmartPtr<VGuiFont>, VLessI> m_Fonts;
  std::map<VString, VSmartPtr<VDialogResource>, VLessI> m_Dialogs;
  std::map<VString, VSmartPtr<VTextureObject>, VLessI> m_Textures;  // kept, so that a reopened page is complete at once
  VSmartPtr<VCompiledTechnique> m_DefaultTechnique;
  float m_Gamma = 1.0f;
  std::set<VString> m_Warnings;

  std::function<VString(std::string_view)> m_TextSource;
  std::function<bool()> m_DeviceSource;
  std::function<VGuiSign(char32_t)> m_GlyphSource;
  std::function<void(VTextureObject*)> m_TextureHook;

  bool m_IsMouseFree = false;
  bool m_UsesHardwareCursor = false;
};
