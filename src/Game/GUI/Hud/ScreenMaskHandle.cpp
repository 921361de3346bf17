/*
 * Builds a screen mask from a texture name and records its size in pixels. The GUI atlas is
 * searched first; a name it doesn't contain is loaded as a separate texture, but only if there is
 * a window. The size is read back from the mask at the end, so it is set the same way in both
 * cases.
 */
#include "Game/GUI/Hud/ScreenMaskHandle.h"

#include "Engine/Gui/Atlas.h"
#include "Engine/Gui/GuiManager.h"
#include "Engine/Render/Device/VideoDevice.h"
#include "Engine/Render/Overlay/ScreenMask.h"
#include "Engine/Render/Textures/Texture.h"

ScreenMaskHandle::ScreenMaskHandle(const char* textureName) : m_Mask(new VisScreenMask_cl)
{
  const VAtlasImage* image = VGUIManager::GlobalManager().GetGuiAtlas().FindGuiTexture(textureName);
  if (image)
  {
    const hkvVec2 atlasSize(static_cast<float>(image->texture->GetWidth()),
                            static_cast<float>(image->texture->GetHeight()));
    const VRectanglef texels = VGuiTransform{atlasSize, {0.5f, 0.5f}}.Apply(image->range);
    m_Mask->SetTexture(image->texture);
    m_Mask->SetTextureRange(texels.min.x, texels.min.y, texels.max.x, texels.max.y);
    m_Mask->SetWrapping(false, false);
    // Cuts the size to whole pixels, so 63.9 becomes 63.
    m_Mask->SetTargetSize(std::trunc(texels.GetSize().x), std::trunc(texels.GetSize().y));
  }
  else if (VVideoDevice::HasWindow())
    m_Mask->LoadTexture(textureName);
  m_IsFromAtlas = image != nullptr;
  m_Width = static_cast<int>(m_Mask->GetTargetSize().x);
  m_Height = static_cast<int>(m_Mask->GetTargetSize().y);
}

ScreenMaskHandle::~ScreenMaskHandle() = default;
