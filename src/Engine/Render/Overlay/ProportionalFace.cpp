/*
 * Reads a scalable font from memory through FreeType and provides its advances, kerning and letter
 * bitmaps. Open creates the library and the face, and the other methods rely on both being valid.
 * Advances and kerning come from unscaled font units and do not depend on the size last set,
 * whereas Rasterize changes the face's size and its glyph slot.
 */
#include "Engine/Render/Overlay/ProportionalFace.h"

#include <algorithm>
#include <cmath>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H

struct VProportionalFace::Handles
{
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  // The size last set on the face in 1/64 pixel, 0 before the first; it saves setting the same
  // size again.
  FT_F26Dot6 size = 0;
};

VProportionalFace::VProportionalFace(std::vector<uint8_t> file)
    : m_File(std::move(file)),
      m_Handles(std::make_unique<Handles>())
{}

VProportionalFace::~VProportionalFace()
{
  // Runs before the members are destroyed, so m_File still exists while the face is released.
  if (m_Handles->library)
    FT_Done_FreeType(m_Handles->library);  // also frees the faces
}

std::unique_ptr<VProportionalFace> VProportionalFace::Open(std::vector<uint8_t> file)
{
  std::unique_ptr<VProportionalFace> result(new VProportionalFace(std::move(file)));
  Handles& handles = *result->m_Handles;
  // The face keeps pointing into m_File, so it is opened from the member. On failure the
  // destructor of result frees whatever was created.
  const bool isOpen = FT_Init_FreeType(&handles.library) == 0 &&
                      FT_New_Memory_Face(handles.library, result->m_File.data(),
                                         static_cast<FT_Long>(result->m_File.size()), 0, &handles.face) == 0;
  if (!isOpen || !FT_IS_SCALABLE(handles.face) || handles.face->units_per_EM == 0)
    return nullptr;
  return result;
}

float VProportionalFace::GetAdvance(char32_t character)
{
  const FT_Face face = m_Handles->face;
  FT_Fixed advance = 0;
  FT_Get_Advance(face, FT_Get_Char_Index(face, character), FT_LOAD_NO_SCALE, &advance);
  // An advance of 1024 in a font with 2048 units per em gives 0.5, which is 10 pixels at size 20.
  // Open has ruled out a divisor of zero.
  return static_cast<float>(advance) / face->units_per_EM;
}

float VProportionalFace::GetKerning(char32_t left, char32_t right) const
{
  const FT_Face face = m_Handles->face;
  if (!FT_HAS_KERNING(face))
    return 0.0f;
  FT_Vector kerning{};
  FT_Get_Kerning(face, FT_Get_Char_Index(face, left), FT_Get_Char_Index(face, right), FT_KERNING_UNSCALED, &kerning);
  return static_cast<float>(kerning.x) / face->units_per_EM;
}

VLetterPicture VProportionalFace::Rasterize(char32_t character, float size, float shift)
{
  constexpr float kUnitsPerPixel = 64.0f;
  constexpr FT_UInt kDotsPerInch = 72;  // at this resolution a point is a pixel
  const FT_Face face = m_Handles->face;
  const FT_F26Dot6 scaledSize = std::lround(size * kUnitsPerPixel);
  if (scaledSize != m_Handles->size)
    FT_Set_Char_Size(face, scaledSize, scaledSize, kDotsPerInch, kDotsPerInch);
  m_Handles->size = scaledSize;

  // Light hinting only changes heights, so the glyph keeps the width that the layout has reserved.
  if (FT_Load_Char(face, character, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0)
    return {};
  const FT_GlyphSlot slot = face->glyph;
  // Must happen between loading and rendering, while the glyph is still an outline; a shift of
  // 0.25 moves it by 16 units. FT_LOAD_NO_BITMAP above keeps embedded bitmaps from being loaded
  // instead.
  FT_Outline_Translate(&slot->outline, std::lround(shift * kUnitsPerPixel), 0);
  if (FT_Render_Glyph(slot, FT_RENDER_MODE_LIGHT) != 0)
    return {};

  const FT_Bitmap& bitmap = slot->bitmap;
  VLetterPicture picture{
      static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows), slot->bitmap_left, slot->bitmap_top, {}};
  picture.coverage.reserve(size_t{bitmap.width} * bitmap.rows);
  // Rows in the FreeType bitmap are pitch bytes apart, which can exceed the width, so they are
  // copied one by one into a packed array.
  for (int y = 0; y < picture.height; ++y)
    std::copy_n(bitmap.buffer + y * bitmap.pitch, picture.width, std::back_inserter(picture.coverage));
  return picture;
}
