/*
 * Draws pictures as flat rectangles over the rendered scene. A mask enters a global list when it
 * is constructed and leaves it when it is destroyed, so DrawMasks finds it without a separate
 * registration. The range version of DrawMasks picks masks by filter bits and order and passes
 * them to the list version, which sorts them and calls Draw on each. Draw sets up a technique and
 * the texture, and takes the vertices from GetCorners. A current and a main context must exist by
 * then, because both are used without a check for null.
 */
#include "Engine/Render/Overlay/ScreenMask.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/MeshDrawer.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Render/Shaders/Shader.h"
#include "Engine/Render/Shaders/ShaderGlobals.h"
#include "Engine/Render/Textures/TextureManager.h"

#include <algorithm>
#include <cmath>

static std::vector<VisScreenMask_cl*>& GetMaskList()
{
  static auto& masks = *new std::vector<VisScreenMask_cl*>;  // masks may outlast main
  return masks;
}

const std::vector<VisScreenMask_cl*>& VisScreenMask_cl::GetScreenMasks()
{
  return GetMaskList();
}

VisScreenMask_cl::VisScreenMask_cl(const char* textureName)
{
  GetMaskList().push_back(this);
  LoadTexture(textureName);
}

VisScreenMask_cl::~VisScreenMask_cl()
{
  std::erase(GetMaskList(), this);
}

// Picture

void VisScreenMask_cl::SetTexture(VTextureObject* texture)
{
  m_Texture = texture;
  // The first picture gives the mask its size if none has been set. A size that is already there
  // stays, so replacing a 256 x 64 picture with one of 512 x 128 still fills 256 x 64 pixels.
  if (texture && m_Size == hkvVec2())
    m_Size = {static_cast<float>(texture->GetWidth()), static_cast<float>(texture->GetHeight())};
}

void VisScreenMask_cl::LoadTexture(const char* name)
{
  SetTexture(name && *name ? Vision::GetTextureManager().Load2DTexture(name).Get() : nullptr);
}

bool VisScreenMask_cl::LoadFromMemory(const void* pixels, int width, int height, int bitsPerPixel)
{
  if (bitsPerPixel != 32)
  {
    VisError_cl::Warning("VisScreenMask_cl::LoadFromMemory: pictures of %i bits are not possible", bitsPerPixel);
    return false;
  }
  SetTexture(VTextureObject::Create("ScreenMask", width, height, VTextureFormat::Color32, pixels));
  return m_Texture;
}

void VisScreenMask_cl::SetTextureRange(float left, float top, float right, float bottom)
{
  m_TexelMin = {left, top};
  m_TexelMax = {right, bottom};
}

void VisScreenMask_cl::SetWrapping(bool horizontal, bool vertical)
{
  m_WrapsHorizontally = horizontal;
  m_WrapsVertically = vertical;
}

// Drawing

void VisScreenMask_cl::SetTechnique(VCompiledTechnique* technique)
{
  m_Technique = technique;
}

void VisScreenMask_cl::SetSources(VTextureObject* color, VTextureObject* depth)
{
  m_SceneColor = color;
  m_SceneDepth = depth;
}

std::array<VSimpleVertex, 4> VisScreenMask_cl::GetCorners() const
{
  // Positions are in pixels of the main picture, but the mask may be drawn into a picture of another size.
  int width = 1;
  int height = 1;
  int mainWidth = 1;
  int mainHeight = 1;
  VisRenderContext_cl::GetCurrentContext()->GetSize(width, height);
  VisRenderContext_cl::GetMainContext()->GetSize(mainWidth, mainHeight);
  // With a main picture 1920 wide and a current one 960 wide, scaleX is 0.5, so a mask from x =
  // 100 to 300 lands at 50 to 150. The lower limit of 1 prevents a division by zero when the main
  // context has no target and reports a size of 0.
  const float scaleX = static_cast<float>(width) / static_cast<float>(std::max(mainWidth, 1));
  const float scaleY = static_cast<float>(height) / static_cast<float>(std::max(mainHeight, 1));

  const float textureWidth = m_Texture ? static_cast<float>(m_Texture->GetWidth()) : 1.0f;
  const float textureHeight = m_Texture ? static_cast<float>(m_Texture->GetHeight()) : 1.0f;
  const hkvVec2 texelMax = m_TexelMax == hkvVec2() ? hkvVec2(textureWidth, textureHeight) : m_TexelMax;
  const float angle = -m_Rotation / kDegreesPerRadian;  // negative, because y grows downwards
  const hkvVec2 center = m_Position + m_Size * 0.5f;

  std::array<VSimpleVertex, 4> corners;
  constexpr hkvVec2 kShares[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  for (size_t i = 0; i < corners.size(); ++i)
  {
    const hkvVec2 share = kShares[i];
    const hkvVec2 offset((share.x - 0.5f) * m_Size.x, (share.y - 0.5f) * m_Size.y);
    const hkvVec2 place = center + hkvVec2(offset.x * std::cos(angle) - offset.y * std::sin(angle),
                                           offset.x * std::sin(angle) + offset.y * std::cos(angle));
    corners[i].position = {place.x * scaleX, place.y * scaleY, m_Depth};
    // Dividing by the texture's size turns texels into texture coordinates. In a texture 256 wide,
    // a range from 64 to 128 gives 0.25 at the left and 0.5 at the right.
    corners[i].texCoord = {(m_TexelMin.x + (texelMax.x - m_TexelMin.x) * share.x) / textureWidth,
                           (m_TexelMin.y + (texelMax.y - m_TexelMin.y) * share.y) / textureHeight};
    corners[i].color = m_Color;
  }
  return corners;
}

void VisScreenMask_cl::Draw() const
{
  static auto& plainTechnique = *new VSmartPtr<VCompiledTechnique>;
  // The default technique is loaded by the first draw that needs it and is shared by all masks. If
  // loading fails, the pointer stays null, so this draw shows nothing and the next one tries
  // again.
  if (!m_Technique && !plainTechnique)
    plainTechnique = VisShaders_cl::LoadTechnique("shaders/Interface.ShaderLib", "Interface");
  VCompiledTechnique* technique = m_Technique ? m_Technique.Get() : plainTechnique.Get();
  if (!technique)
    return;
  VCompiledShaderPass& pass = *technique->GetPass(0);
  if (m_Technique)
  {
    pass.SetTexture("SceneColor", m_SceneColor);
    pass.SetTexture("SceneDepth", m_SceneDepth);
  }
  VShaderGlobals::SetView(*VisRenderContext_cl::GetCurrentContext());
  VShaderGlobals::SetFadeAlpha(1.0f);
  const VSurfaceState state{.transparency = m_Transparency, .isDoubleSided = true, .writesDepth = false};
  if (!pass.Apply(&state))
    return;
  const bool wraps = m_WrapsHorizontally || m_WrapsVertically;
  // Without a texture, plain white is bound, and the mask becomes a rectangle in its own colour.
  pass.BindTexture(VShaderStage::Pixel, 0,
                   m_Texture ? m_Texture.Get() : Vision::GetTextureManager().GetPlainWhiteTexture(),
                   {VTextureFilter::Bilinear, wraps ? VTextureAddress::Repeat : VTextureAddress::Clamp});
  VMeshDrawer::DrawQuads(GetCorners());
}

void VisScreenMask_cl::DrawMasks(unsigned int fromOrder, unsigned int toOrder)
{
  const unsigned int filter = VisRenderContext_cl::GetCurrentContext()->GetRenderFilterMask();
  VScreenMaskList masks;
  for (VisScreenMask_cl* mask : GetMaskList())
    if (mask->m_VisibleBitmask & filter && !mask->m_IsDrawnByEffect && mask->m_RenderOrder >= fromOrder &&
        mask->m_RenderOrder <= toOrder)
      masks.Append(mask);
  DrawMasks(masks);
}

void VisScreenMask_cl::DrawMasks(const VScreenMaskList& masks)
{
  VScreenMaskList sorted = masks;
  // The depth is negated so that larger values sort first: at equal orders, depths 10 and 2 give
  // the keys -10 and -2, and the mask at depth 2 is drawn last, on top. Masks that agree in both
  // keep their order in the list, because the sort is stable.
  std::ranges::stable_sort(sorted, {}, [](const VisScreenMask_cl* mask) {
    return std::pair(mask->m_RenderOrder, -mask->m_Depth);  // the nearest mask comes last
  });
  for (const VisScreenMask_cl* mask : sorted)
    mask->Draw();
}
