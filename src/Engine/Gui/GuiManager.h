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

// What a sign character in a text shows: a picture, a label on a key cap, or nothing if both are empty.
struct VGuiSign
{
  VString texture;
  VString keyLabel;
};

// Owns the resources of the interface, and ticks and draws all GUI contexts. Without a window, dialogs work too, but
// have no textures. Main thread only.
class VGUIManager : public IVisCallbackHandler_cl
{
public:
  static VGUIManager& GlobalManager();
  static VisCallback_cl OnGuiSpaceChanged;
  static constexpr const char* kDefaultFont = "proportional_standard";

  // Life
  void InitGuiAtlas();  // call this after the texture providers have been registered
  void DeInit();        // closes all dialogs, releases all resources and forgets the hooks

  // Frame
  void Update(float seconds);  // real time; ticks the active contexts in creation order
  void Render();  // draws contexts and cursor into the current render context; called by the GUI render hook
  void RenderInto(const VisRenderContext_cl* target);  // draws the contexts with this target into the current context
  // All existing contexts, in the order of their creation.
  const std::vector<IVGUIContext*>& GetContexts() const { return m_Contexts; }

  // Resources. A texture name without extension is a ".zct" file below "Textures/GUI"; "white" is plain white.
  // Returns null if the texture can't be loaded.
  VSmartPtr<VTextureObject> LoadTexture(std::string_view fileName, std::string_view folder = {});
  bool HasTexture(std::string_view fileName) const;  // true if the atlas or a file has the texture
  VTextureObject* GetPlainWhiteTexture();            // null without a window
  void FreeLargeTextures();                          // frees those that no control shows; called between scenes
  VaelTextureAtlas& GetGuiAtlas() { return *m_Atlas; }
  VGuiFont* LoadFont(std::string_view name);          // never null: a missing font warns and draws nothing
  VDialogResource* LoadDialog(const char* fileName);  // cached; null when the file is missing or damaged
  const VDialogTemplates& GetTemplates();
  VCompiledTechnique* GetDefaultTechnique();  // blends with alpha and applies the gamma; null without a window
  void SetGamma(float gamma);                 // 1 is neutral

  void WarnOnce(const VString& text);  // warns once, even if a dialog is opened again

  // Numbers for ID names. They are above 0 and stay the same until the process ends.
  static int GetID(std::string_view name);
  static VString GetIDName(int id);

  // Hooks that the game installs
  void SetTextSource(std::function<VString(std::string_view id)> source) { m_TextSource = std::move(source); }
  void SetDeviceSource(std::function<bool()> isPadActive) { m_DeviceSource = std::move(isPadActive); }
  void SetGlyphSource(std::function<VGuiSign(char32_t sign)> source) { m_GlyphSource = std::move(source); }
  // Called for each loaded texture.
  void SetTextureHook(std::function<void(VTextureObject*)> hook) { m_TextureHook = std::move(hook); }
  VString ResolveTextId(std::string_view id) const;
  VGuiSign ResolveSign(char32_t sign) const;
  void RefreshTexts();  // call this after a change of language

  // Mouse
  void SetMouseMode(bool gui, bool hardwareCursor, bool confineToWindow);  // without gui, the game captures the mouse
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
  // Kept while nothing shows them, so that a page that opens again is complete at once.
  std::map<VString, VSmartPtr<VTextureObject>, VLessI> m_Textures;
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
