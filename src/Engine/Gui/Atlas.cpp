/*
 * Reads named pixel rectangles from an XML file and redirects pictures to their part of one shared
 * texture. Load fills the map with texture fractions, and FixGuiImageState swaps a state's texture
 * and base range when FindGuiTexture knows the texture's name. The entries hold plain pointers to
 * the texture that m_Texture keeps alive, so Unload drops both together.
 */
#include "Engine/Gui/Atlas.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Gui/ImageStates.h"
#include "Engine/Render/Textures/Texture.h"

#include <tinyxml.h>

VaelTextureAtlas::VaelTextureAtlas() = default;
VaelTextureAtlas::~VaelTextureAtlas() = default;

static std::string_view GetAtlasKey(std::string_view name)
{
  // Without a separator, npos + 1 wraps to 0 and nothing is removed. "gui/icons/ok.tga" becomes
  // "ok".
  name.remove_prefix(name.find_last_of("/\\") + 1);
  return name.substr(0, name.rfind('.'));
}

void VaelTextureAtlas::Load(const char* fileName)
{
  Unload();
  // Set before anything can fail, so IsLoaded is also true for an atlas that stays empty.
  m_IsLoaded = true;
  TiXmlDocument document;
  const TiXmlElement* root = Vision::File.Exists(fileName) ? LoadGuiFile(document, fileName) : nullptr;
  if (!root)
    return;

  const VGuiAttributes atlas(root);
  VString textureName;
  hkvVec2 size;
  atlas.Read("texture", textureName);
  atlas.Read("width", size.x);
  atlas.Read("height", size.y);
  if (textureName.IsEmpty() || size.x < 1.0f || size.y < 1.0f)
    return atlas.Warn("the atlas needs a texture, a width and a height; it stays empty");
  m_Texture = VGUIManager::GlobalManager().LoadTexture(textureName);
  if (!m_Texture)
    return;

  // In a 512 by 256 atlas, the rectangle 128,64,256,128 becomes 0.25,0.25,0.5,0.5.
  const VGuiTransform toFractions{{1.0f / size.x, 1.0f / size.y}, {}};
  for (const TiXmlElement* element = root->FirstChildElement("image"); element;
       element = element->NextSiblingElement("image"))
  {
    const VGuiAttributes image(element);
    VString name;
    VRectanglef pixels;
    if (image.Read("name", name) && image.Read("rect", pixels))
      m_Images[GetAtlasKey(name)] = {m_Texture, toFractions.Apply(pixels)};
  }
}

void VaelTextureAtlas::Unload()
{
  m_Images.clear();
  m_Texture = nullptr;
  m_IsLoaded = false;
}

const VAtlasImage* VaelTextureAtlas::FindGuiTexture(std::string_view name) const
{
  const auto found = m_Images.find(GetAtlasKey(name));
  return found == m_Images.end() ? nullptr : &found->second;
}

void VaelTextureAtlas::FixGuiImageState(VImageState& state) const
{
  const VAtlasImage* image = state.texture ? FindGuiTexture(state.texture->GetName()) : nullptr;
  if (!image)
    return;
  state.texture = image->texture;
  state.baseRange = image->range;
}
