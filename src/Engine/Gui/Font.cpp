/*
 * Loads a typeface from its XML description and draws characters as textured quads. Metrics are
 * those of the face, scaled by the nominal size. Drawing works out the size in pixels, looks the
 * glyph up by character, size and subpixel phase, and rasterises it into a shared page on first
 * use. A full page is emptied and refilled. A font whose face did not load measures zero and draws
 * nothing.
 */
#include "Engine/Gui/Font.h"

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Utf8.h"
#include "Engine/Gui/Attributes.h"
#include "Engine/Gui/Graphics.h"
#include "Engine/Render/Overlay/ProportionalFace.h"
#include "Engine/Render/Textures/Texture.h"

#include <algorithm>

#include <tinyxml.h>

namespace
{
constexpr const char* kFontFolder = "GUI\\Fonts\\";
constexpr int kGlyphPageSize = 1024;         // pixels
constexpr float kLargestGlyphSize = 320.0f;  // pixels; larger text is stretched
constexpr float kSizeStepsPerPixel = 4.0f;   // sizes are rounded to such steps
constexpr int kGlyphPhases = 3;              // horizontal positions within a pixel that small glyphs are drawn at
constexpr float kLargestPhasedSize = 40.0f;  // pixels; larger glyphs stand on whole pixels

// White with the coverage as alpha, and a transparent border of one pixel for the filter to read.
std::vector<uint8_t> MakeGlyphPixels(const VLetterPicture& picture)
{
  std::vector<uint8_t> pixels;
  // The loops run one pixel past each side, so a picture of 3 by 2 becomes 5 by 4 pixels; GetGlyph
  // has to reserve that larger size.
  for (int y = -1; y <= picture.height; ++y)
    for (int x = -1; x <= picture.width; ++x)
    {
      const bool isInside = x >= 0 && y >= 0 && x < picture.width && y < picture.height;
      pixels.push_back(255);
      pixels.push_back(isInside ? picture.coverage[static_cast<size_t>(y * picture.width + x)] : 0);
    }
  return pixels;
}
}

// Loading

VGuiFont::VGuiFont(std::string_view name)
{
  Load(VString(kFontFolder) + name + ".xml");
}

VGuiFont::~VGuiFont() = default;

void VGuiFont::Load(const VString& fileName)
{
  TiXmlDocument document;
  const TiXmlElement* root = LoadGuiFile(document, fileName.AsChar());
  if (!root)
    return;
  const TiXmlElement* font = root->FirstChildElement("font") ? root->FirstChildElement("font") : root;
  const VGuiAttributes attributes(font);
  if (attributes.Read("size", m_Size))
    m_Size = std::max(m_Size, 1.0f);
  attributes.Read("lineheight", m_LineHeight);
  attributes.Read("capheight", m_CapHeight);
  attributes.Read("spacing", m_Spacing);

  for (const TiXmlElement* glyph = font->FirstChildElement("glyph"); glyph; glyph = glyph->NextSiblingElement("glyph"))
    if (const char* code = glyph->Attribute("code"))
      m_Pictures[static_cast<char32_t>(std::strtoul(code, nullptr, 16))] = glyph->Attribute("texture");

  VString faceName;
  attributes.Read("file", faceName);
  m_Face = VProportionalFace::Open(Vision::File.ReadAll((VString(kFontFolder) + faceName).AsChar()));
  if (!m_Face)
    attributes.Warn("the typeface \"%s\" is missing or damaged; texts in this font are not drawn", faceName.AsChar());
}

// Metrics

float VGuiFont::GetAdvance(char32_t character)
{
  // A character is measured once, at text scale 1; without a face its entry stays 0.
  const auto [entry, isNew] = m_Advances.try_emplace(character, 0.0f);
  if (isNew && m_Face)
    entry->second = m_Face->GetAdvance(character) * m_Size + m_Spacing;
  return entry->second;
}

float VGuiFont::GetKerning(char32_t left, char32_t right)
{
  return m_Face ? m_Face->GetKerning(left, right) * m_Size : 0.0f;
}

float VGuiFont::GetTextWidth(std::string_view text)
{
  float width = 0.0f;
  // VTakeCharacter removes the character from the text, which ends the loop. A previous character
  // of 0 marks the start of the line, where there is nothing to kern against.
  for (char32_t previous = 0; !text.empty();)
  {
    const char32_t character = VTakeCharacter(text);
    width += GetAdvance(character) + (previous ? GetKerning(previous, character) : 0.0f);
    previous = character;
  }
  return width;
}

const VString* VGuiFont::FindPicture(char32_t character) const
{
  const auto found = m_Pictures.find(character);
  return found == m_Pictures.end() ? nullptr : &found->second;
}

// Drawing

void VGuiFont::DrawGlyph(VGraphicsInfo& graphics, char32_t character, hkvVec2 pen, float scale, VColorRef color)
{
  const float pixelsPerUnit = graphics.GetPixelsPerUnit();
  const float wantedSize = m_Size * scale * pixelsPerUnit;
  if (!m_Face || !(wantedSize >= 1.0f))
    return;
  const float size = std::min(wantedSize, kLargestGlyphSize);
  // Above the largest size the placement stretches the glyph: 400 wanted pixels are rasterised at
  // 320 and scaled by 1.25. Dividing by the pixels per unit takes out the context's own scale,
  // which the rasterised size already contains.
  VGuiTransform placement{graphics.GetTransform().scale * (wantedSize / size / pixelsPerUnit),
                          graphics.GetTransform().Apply(pen)};

  // Unstretched glyphs are copied pixel for pixel; the fraction of their position goes into the rasteriser.
  const int phases = size <= kLargestPhasedSize ? kGlyphPhases : 1;
  // Adding half a phase makes the rounding down below pick the nearest phase. With three phases,
  // 10.4 becomes 10.57, which is pixel 10 and phase 1; 10.9 becomes 11.07, which is pixel 11 and
  // phase 0.
  const float x = placement.offset.x + 0.5f / static_cast<float>(phases);
  const int phase = std::min(static_cast<int>((x - std::floor(x)) * static_cast<float>(phases)), phases - 1);
  placement.offset = {std::floor(x), std::round(placement.offset.y)};

  const Glyph& glyph = GetGlyph(graphics, character, static_cast<int>(std::lround(size * kSizeStepsPerPixel)), phase);
  if (glyph.box.min != glyph.box.max)
    graphics.DrawPixels(m_Page, placement.Apply(glyph.box), glyph.range, color);
}

const VGuiFont::Glyph& VGuiFont::GetGlyph(VGraphicsInfo& graphics, char32_t character, int sizeSteps, int phase)
{
  // The fields cannot overlap: the size is at most 320 * 4 = 1280 steps, which fits in the 16 bits
  // below the phase.
  const uint64_t key = character | static_cast<uint64_t>(sizeSteps) << 32 | static_cast<uint64_t>(phase) << 48;
  if (const auto found = m_Glyphs.find(key); found != m_Glyphs.end())
    return found->second;

  const VLetterPicture picture = m_Face->Rasterize(character, static_cast<float>(sizeSteps) / kSizeStepsPerPixel,
                                                   static_cast<float>(phase) / kGlyphPhases);
  const int width = picture.width + 2;
  const int height = picture.height + 2;
  if (!m_Page)
    m_Page = VTextureObject::Create("GuiGlyphs", kGlyphPageSize, kGlyphPageSize, VTextureFormat::CoverageShade);
  // A character without coverage gets an empty entry, so it is not rasterised again; DrawGlyph
  // skips it by its empty box.
  if (!m_Page || picture.coverage.empty() || std::max(width, height) > kGlyphPageSize)
    return m_Glyphs[key];

  int x = 0;
  int y = 0;
  if (!Allocate(width, height, x, y))
  {
    graphics.Flush();  // the batch still refers to the old glyphs
    ClearPage();
    // On the emptied page this succeeds, because the check above limits both sides to the page
    // size.
    Allocate(width, height, x, y);
  }
  m_Page->Write(x, y, width, height, MakeGlyphPixels(picture).data());

  const hkvVec2 size(static_cast<float>(picture.width), static_cast<float>(picture.height));
  const hkvVec2 texel(static_cast<float>(x + 1), static_cast<float>(y + 1));
  constexpr float kTexelSize = 1.0f / kGlyphPageSize;
  return m_Glyphs[key] = {
             VRectanglef::FromSize({static_cast<float>(picture.left), static_cast<float>(-picture.top)}, size),
             VRectanglef::FromSize(texel * kTexelSize, size * kTexelSize)};
}

// Places a box to the right of the last one, or in a new row below the tallest box of the current
// row. At 1000, a box 30 wide starts a new row, as 1030 exceeds 1024. False means that too little
// height is left; x and y are then unchanged.
bool VGuiFont::Allocate(int width, int height, int& x, int& y)
{
  if (m_RowX + width > kGlyphPageSize)
  {
    m_RowX = 0;
    m_RowY += std::exchange(m_RowHeight, 0);
  }
  if (m_RowY + height > kGlyphPageSize)
    return false;
  x = std::exchange(m_RowX, m_RowX + width);
  y = m_RowY;
  m_RowHeight = std::max(m_RowHeight, height);
  return true;
}

// References returned by GetGlyph become invalid here. The texture keeps its old pixels until new
// glyphs overwrite them.
void VGuiFont::ClearPage()
{
  m_Glyphs.clear();
  m_RowX = m_RowY = m_RowHeight = 0;
}
