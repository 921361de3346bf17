/*
 * Gives the GUI manager the functions through which it asks the game for texts, the active device
 * and the symbols of controls, and gives texture streaming access to the GUI atlas. These
 * functions look up the game's objects at each call and keep no pointers to them.
 */
#include "Game/GUI/GuiSetup.h"

#include "Engine/Base/Utf8.h"
#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/Font.h"
#include "Engine/Gui/GuiManager.h"
#include "Game/App/GameGlobals.h"
#include "Game/Console/Input/VaelInputMap.h"
#include "Game/Console/Texts/TextTable.h"
#include "Game/Rendering/Streaming/StreamedTexture.h"
#include "Game/Rendering/Streaming/TextureStreamingManager.h"

namespace
{
// Returns an image for pad controls and the main mouse buttons, and the name on a key symbol for all others.
VGuiSign DescribeSign(char32_t sign)
{
  static constexpr std::pair<const char*, const char*> kMousePictures[] = {{"CT_MOUSE_LEFT_BUTTON", "mouse_left"},
                                                                           {"CT_MOUSE_RIGHT_BUTTON", "mouse_right"},
                                                                           {"CT_MOUSE_MIDDLE_BUTTON", "mouse_middle"}};
  const VaelInputMap* input = GetInputMap();
  // Builds the UTF-8 bytes of the sign, for example EE 88 85 for U+E205. Only the low six bits are
  // used, so signs must lie between U+E200 and U+E23F.
  const VString signText = VString("\xEE\x88") + std::string(1, static_cast<char>(0x80 | (sign & 0x3F)));
  const VString text = input ? input->ResolveSign(signText) : signText;
  // Without an input map the text is unchanged too. The result then has neither a picture nor a
  // name.
  if (text == signText || text.IsEmpty())
    return {};

  std::string_view characters = text;
  VGuiFont& font = *VGUIManager::GlobalManager().LoadFont(VGUIManager::kDefaultFont);
  // Only the first character decides whether the font has a picture for this control.
  if (const VString* picture = font.FindPicture(VTakeCharacter(characters)))
    return {*picture, {}};
  for (const auto& [control, picture] : kMousePictures)
    if (text == input->GetControlText(control))
      return {picture, {}};
  return {{}, text};
}

std::optional<ZctTextureProvider::AtlasImage> FindAtlasImage(const char* fileName)
{
  const VAtlasImage* image = VGUIManager::GlobalManager().GetGuiAtlas().FindGuiTexture(fileName);
  // A name without "GUI" in it, in upper or lower case, is refused even if the atlas has the
  // image.
  if (!image || !VString(fileName).ContainsI("GUI"))
    return std::nullopt;
  return ZctTextureProvider::AtlasImage{image->texture, image->range.GetSize().x, image->range.GetSize().y};
}
}

void InitializeGuiToolkit()
{
  VGUIManager& manager = VGUIManager::GlobalManager();
  manager.SetTextSource([](std::string_view id) { return GetGameGlobals()->GetTexts().ResolveText(id); });
  manager.SetDeviceSource([] { return GetInputMap() && GetInputMap()->m_ActiveDevice == 1; });
  manager.SetGlyphSource(DescribeSign);
  // Without a fixed size, a texture would belong to the zone that is being loaded.
  manager.SetTextureHook(KeepTextureAtFullSize);
  // The sources and the texture hook are set before this, so they are in place when the atlas is
  // loaded.
  manager.InitGuiAtlas();
  if (TextureStreamingManager* textures = TextureStreamingManager::Get())
  {
    textures->GetZctProvider().m_FindAtlasImage = FindAtlasImage;
    textures->Flush();
  }
}
