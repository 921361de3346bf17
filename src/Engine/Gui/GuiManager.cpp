/*
 * Ticks and paints the registered contexts, and caches the fonts, textures and dialog files they
 * use. Update ticks the active contexts; the render hook paints them in layers, then the cursor,
 * through one shared VGraphicsInfo. Fonts, textures and dialogs load on first request and, large
 * textures aside, stay until DeInit, which also drops the text, glyph and device sources. The
 * table of ID names is separate and survives DeInit.
 */
#include "Engine/Gui/GuiManager.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Sync.h"
#include "Engine/Base/Vision.h"
#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Context.h"
#include "Engine/Gui/Font.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Gui/Templates.h"
#include "Engine/Media/Input/Input.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/RenderLoop.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Textures/TextureManager.h"

#include <algorithm>

constinit VisCallback_cl VGUIManager::OnGuiSpaceChanged;

// Life

VGUIManager& VGUIManager::GlobalManager()
{
  static auto& manager = *new VGUIManager;  // contexts may outlast main
  return manager;
}

VGUIManager::VGUIManager()
    : m_Graphics(std::make_unique<VGraphicsInfo>()),
      m_Atlas(std::make_unique<VaelTextureAtlas>())
{
  Vision::Callbacks.OnRenderHook.RegisterCallback(this);
}

VGUIManager::~VGUIManager() = default;

void VGUIManager::InitGuiAtlas()
{
  m_Atlas->Load("Textures\\GuiAtlas.xml");
}

// Ticking or closing a dialog may create and release contexts.
static std::vector<VSmartPtr<IVGUIContext>> HoldContexts(const std::vector<IVGUIContext*>& contexts)
{
  // The copy holds a reference to each context and stays the same while m_Contexts changes.
  return {contexts.begin(), contexts.end()};
}

void VGUIManager::DeInit()
{
  // Dialogs close first, while the resources and sources that OnClosing may use are still there.
  // Afterwards the atlas needs another InitGuiAtlas; fonts, dialogs, templates and the default
  // technique come back on request.
  for (IVGUIContext* context : HoldContexts(m_Contexts))
    context->CloseAllDialogs();
  m_Dialogs.clear();
  m_Templates = nullptr;
  m_Fonts.clear();
  m_Textures.clear();
  m_Atlas->Unload();
  m_DefaultTechnique = nullptr;
  m_Warnings.clear();
  m_TextSource = nullptr;
  m_DeviceSource = nullptr;
  m_GlyphSource = nullptr;
  m_TextureHook = nullptr;
}

// Frame

void VGUIManager::Update(float seconds)
{
  V_ASSERT_MAIN_THREAD();
  // IsActive is asked when a context's turn comes, so one that an earlier tick has switched off is
  // skipped.
  for (IVGUIContext* context : HoldContexts(m_Contexts))
    if (context->IsActive())
      context->Tick(seconds);
}

void VGUIManager::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (static_cast<VRenderHookData*>(data)->m_EntryConst == kHook_Gui)
    Render();
}

void VGUIManager::Render()
{
  RenderInto(nullptr);
}

void VGUIManager::RenderInto(const VisRenderContext_cl* target)
{
  if (!VisRenderContext_cl::GetCurrentContext())
    return;
  const VPerformanceMarker marker("VGUIManager::Render");
  // Topmost dialogs are painted after the normal layer of all contexts; within a layer, contexts
  // in the scene come before the others. m_Contexts is not copied here, so painting must not
  // create or release contexts.
  for (const IVGUIContext::Layer layer : {IVGUIContext::Layer::Normal, IVGUIContext::Layer::Topmost})
    for (const bool isInScene : {true, false})
      for (IVGUIContext* context : m_Contexts)
        if (context->IsActive() && context->IsInScene() == isInScene && context->GetRenderContext() == target)
          context->Paint(*m_Graphics, layer);
  PaintCursor(target);
}

// Resources

// A name such as "255,0,0,255.col" contains the colour itself; there is no such file.
static bool IsPlainColour(std::string_view path)
{
  return path.ends_with(".col") || path.ends_with(".lincol");
}

static VString GetGuiTexturePath(std::string_view fileName, std::string_view folder)
{
  // The result is the key of m_Textures, so both kinds of slash must lead to the same path.
  // "Icons\Key" becomes "Textures/GUI/Icons/Key.zct", and "Key" with the folder "Menu" becomes
  // "Textures/GUI/Menu/Key.zct". A path that starts with "Textures/", in upper or lower case, gets
  // no prefix.
  std::string path(fileName);
  if (!folder.empty() && path.find_first_of("/\\") == std::string::npos)
    path = std::string(folder) + '/' + path;
  std::ranges::replace(path, '\\', '/');
  if (path.starts_with('/'))
    path.erase(0, 1);
  if (IsPlainColour(path))
    return path;
  if (path.find('.') == std::string::npos)
    path += ".zct";
  constexpr std::string_view kTextures = "Textures/";
  return CompareNoCase(std::string_view(path).substr(0, kTextures.size()), kTextures) == 0 ? path
                                                                                           : "Textures/GUI/" + path;
}

static constexpr std::string_view kWhiteTextureName = "white";

bool VGUIManager::HasTexture(std::string_view fileName) const
{
  const VString path = GetGuiTexturePath(fileName, {});
  return fileName == kWhiteTextureName || IsPlainColour(path) || m_Textures.contains(path) ||
         m_Atlas->FindGuiTexture(path) || Vision::File.Exists(path.AsChar());
}

VSmartPtr<VTextureObject> VGUIManager::LoadTexture(std::string_view fileName, std::string_view folder)
{
  // Without a window nothing is entered in the map, so a later call can still load the texture.
  if (fileName.empty() || !VVideoDevice::HasWindow())
    return nullptr;
  if (fileName == kWhiteTextureName)
    return GetPlainWhiteTexture();
  const auto [entry, isNew] = m_Textures.try_emplace(GetGuiTexturePath(fileName, folder));
  if (isNew)
  {
    // A null result stays in the map, so a failed load is not repeated on every call. The hook
    // runs only after a load, not when the texture is found in the map.
    entry->second = Vision::GetTextureManager().Load2DTexture(entry->first.AsChar());
    if (entry->second && m_TextureHook)
      m_TextureHook(entry->second);
  }
  return entry->second;
}

// Pictures that fill the screen or a good part of it take up to 11 MB each, and most of them belong to one level.
void VGUIManager::FreeLargeTextures()
{
  // The limit is 262144 pixels, so 512 by 512 counts as large. A reference count of 1 means that
  // only the map holds the texture; the next request loads it again.
  constexpr int kLargePixelCount = 256 * 1024;
  std::erase_if(m_Textures, [](const auto& entry) {
    const VTextureObject* texture = entry.second;
    return texture && texture->GetRefCount() == 1 && texture->GetWidth() * texture->GetHeight() >= kLargePixelCount;
  });
}

VTextureObject* VGUIManager::GetPlainWhiteTexture()
{
  return VVideoDevice::HasWindow() ? Vision::GetTextureManager().GetPlainWhiteTexture() : nullptr;
}

VGuiFont* VGUIManager::LoadFont(std::string_view name)
{
  if (const auto found = m_Fonts.find(name); found != m_Fonts.end())
    return found->second;
  // A font that failed to load is kept too, so its warnings are not repeated. The map holds the
  // reference; a caller that needs the font beyond DeInit has to hold its own.
  return m_Fonts[name] = new VGuiFont(name);
}

VDialogResource* VGUIManager::LoadDialog(const char* fileName)
{
  VSmartPtr<VDialogResource>& resource = m_Dialogs[fileName];
  if (!resource)
    resource = new VDialogResource(*this, fileName ? fileName : "");
  // An invalid resource stays in the map, so a damaged file is not read again before DeInit.
  return resource->IsValid() ? resource.Get() : nullptr;
}

const VDialogTemplates& VGUIManager::GetTemplates()
{
  if (!m_Templates)
    m_Templates = std::make_unique<VDialogTemplates>();
  return *m_Templates;
}

VCompiledTechnique* VGUIManager::GetDefaultTechnique()
{
  if (!m_DefaultTechnique && VVideoDevice::HasWindow())
  {
    // The neutral gamma has its own shader variant, because the power function takes a software driver most of a menu's
    // frame.
    const VTechniqueConfig config(m_Gamma == 1.0f ? "NEUTRAL_GAMMA" : "");
    const VString parameters = FormatString("GammaModRcp=%f,0,0,0", 1.0f / m_Gamma);
    m_DefaultTechnique =
        VisShaders_cl::LoadTechnique("shaders/Interface.ShaderLib", "Interface", &config, parameters.AsChar());
  }
  return m_DefaultTechnique;
}

void VGUIManager::SetGamma(float gamma)
{
  // Zero, negative and unchanged values do nothing. Otherwise the technique is dropped, and the
  // next GetDefaultTechnique loads one for the new gamma.
  if (gamma > 0.0f && std::exchange(m_Gamma, gamma) != gamma)
    m_DefaultTechnique = nullptr;
}

void VGUIManager::WarnOnce(const VString& text)
{
  if (m_Warnings.insert(text).second)
    VisError_cl::Warning("VGUIManager: %s", text.AsChar());
}

// ID names

namespace
{
struct IDTable
{
  std::map<std::string, int, std::less<>> numbers;
  // Entry 0 is the empty name, so the first ID given out is 1.
  std::vector<VString> names{VString()};  // indexed by ID
};

IDTable& GetIDTable()
{
  static auto& table = *new IDTable;
  return table;
}
}

int VGUIManager::GetID(std::string_view name)
{
  IDTable& table = GetIDTable();
  if (const auto found = table.numbers.find(name); found != table.numbers.end())
    return found->second;
  // IDs follow the order in which names are first asked for, so they hold for one run and must not
  // be saved.
  table.names.emplace_back(name);
  return table.numbers[std::string(name)] = static_cast<int>(table.names.size()) - 1;
}

VString VGUIManager::GetIDName(int id)
{
  const std::vector<VString>& names = GetIDTable().names;
  return id > 0 && id < static_cast<int>(names.size()) ? names[static_cast<size_t>(id)] : VString();
}

// Texts

VString VGUIManager::ResolveTextId(std::string_view id) const
{
  return m_TextSource && !id.empty() ? m_TextSource(id) : VString();
}

VGuiSign VGUIManager::ResolveSign(char32_t sign) const
{
  return m_GlyphSource ? m_GlyphSource(sign) : VGuiSign();
}

void VGUIManager::RefreshTexts()
{
  // The lists are walked directly, so a dialog must not open or close dialogs while it refreshes
  // its texts.
  for (IVGUIContext* context : m_Contexts)
    for (VDialog* dialog : context->GetDialogs())
      dialog->RefreshTexts();
}

// Mouse

void VGUIManager::SetMouseMode(bool gui, bool hardwareCursor, bool confineToWindow)
{
  m_IsMouseFree = gui;
  m_UsesHardwareCursor = hardwareCursor;
  // In captured mode the cursor choice is stored but not passed to VInput.
  if (!gui)
    return VInput::SetMouseMode(VInput::MouseMode::Captured);
  VInput::SetMouseMode(confineToWindow ? VInput::MouseMode::Confined : VInput::MouseMode::Free);
  VInput::SetHardwareCursorVisible(hardwareCursor);
}

bool VGUIManager::IsMouseActive() const
{
  // A device source that returns true turns the mouse off even in GUI mode.
  return m_IsMouseFree && !(m_DeviceSource && m_DeviceSource());
}

// The cursor belongs to the last context that is laid out for the whole screen.
void VGUIManager::PaintCursor(const VisRenderContext_cl* target)
{
  const auto found = std::find_if(m_Contexts.rbegin(), m_Contexts.rend(), [](const IVGUIContext* context) {
    return context->IsActive() && !context->IsFixed();
  });
  // GetDefaultTechnique also fills m_DefaultTechnique, which is dereferenced below.
  if (!IsMouseActive() || m_UsesHardwareCursor || found == m_Contexts.rend() || !GetDefaultTechnique())
    return;
  const IVGUIContext& context = **found;
  // RenderInto may run for several targets; the cursor appears only in the one that its context is
  // drawn to.
  if (context.GetRenderContext() != target)
    return;
  VImageState cursor;
  cursor.SetTexture(LoadTexture("cursor"));
  m_Graphics->Begin({context.GetScale(), context.GetOffset()}, *m_DefaultTechnique);
  m_Graphics->DrawImage(cursor, VRectanglef::FromSize(context.GetMousePosition(), cursor.GetImageSize()), 1.0f);
  // The cursor is painted last, so its batch has to be drawn here.
  m_Graphics->Flush();
}
