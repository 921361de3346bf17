#pragma once

#include "Engine/Render/Overlay/FontFace.h"

// A scalable typeface with glyphs of individual widths. Metrics are unhinted fractions of the font size.
class VProportionalFace
{
public:
  // Null when the file is not a scalable font.
  static std::unique_ptr<VProportionalFace> Open(std::vector<uint8_t> file);
  ~VProportionalFace();

  float GetAdvance(char32_t character);
  float GetKerning(char32_t left, char32_t right) const;

  // The size is in pixels; the shift, 0 to 1 pixel, moves the outline to the right before it is rasterised.
  VLetterPicture Rasterize(char32_t character, float size, float shift);

private:
  struct Handles;
  explicit VProportionalFace(std::vector<uint8_t> file);

  std::vector<uint8_t> m_File;  // FreeType reads from the file as long as the face lives
  std::unique_ptr<Handles> m_Handles;
};
