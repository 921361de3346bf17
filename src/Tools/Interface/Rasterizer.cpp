/*
 * Turns paths and text into FreeType outlines and blends their coverage onto a canvas. Fill,
 * Stroke and Write differ in how they get an outline: from the contours, from the stroker's
 * borders, or from the glyphs of a font. All of them transform the points to pixels first and end
 * in Render. The library handle and the opened fonts are shared by all calls and live as long as
 * the rasterizer.
 */
#include "Tools/Interface/Rasterizer.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_STROKER_H

namespace
{
// FreeType outlines have 26.6 fixed-point coordinates, so 1.5 pixels are 96 units.
constexpr float kUnitsPerPixel = 64.0f;

FT_Vector ToFreeType(hkvVec2 pixel)
{
  return {std::lround(pixel.x * kUnitsPerPixel), std::lround(pixel.y * kUnitsPerPixel)};
}

// Owns the arrays of a FreeType outline. Their size is fixed at construction, and Add doesn't
// check it, so the counts must cover everything that is added.
class Outline
{
public:
  Outline(FT_Library library, size_t pointCount, size_t contourCount) : m_Library(library)
  {
    FT_Outline_New(library, static_cast<FT_UInt>(pointCount), static_cast<FT_Int>(contourCount), &m_Outline);
    // FT_Outline_New sets the counts to the full capacity. Add and FT_Stroker_Export append behind
    // the current counts, so these must start at zero.
    m_Outline.n_points = m_Outline.n_contours = 0;
  }
  ~Outline() { FT_Outline_Done(m_Library, &m_Outline); }
  Outline(const Outline&) = delete;

  void Add(const VectorPath::Contour& contour, const VTransform2D& transform)
  {
    for (const VectorPath::Point& point : contour.points)
    {
      // FreeType expects cubic control points in pairs between two points on the curve, which is
      // how VectorPath::CurveTo stores them.
      m_Outline.tags[m_Outline.n_points] = point.isControl ? FT_CURVE_TAG_CUBIC : FT_CURVE_TAG_ON;
      m_Outline.points[m_Outline.n_points++] = ToFreeType(transform.Apply(point.position));
    }
    // FreeType wants the index of a contour's last point: two contours of 4 points give 3 and 7.
    m_Outline.contours[m_Outline.n_contours++] = static_cast<short>(m_Outline.n_points - 1);
  }
  FT_Outline& Get() { return m_Outline; }

private:
  FT_Library m_Library;
  FT_Outline m_Outline{};
};
}

Rasterizer::Rasterizer(std::string fontFolder) : m_FontFolder(std::move(fontFolder))
{
  FT_Init_FreeType(&m_Library);
}

Rasterizer::~Rasterizer()
{
  // This also frees the faces opened from the library, so m_Faces needs no cleanup.
  FT_Done_FreeType(m_Library);
}

// Blends the spans directly, because the y axes of the outline and of the canvas both point down.
void Rasterizer::Render(Canvas& canvas, FT_Outline& outline, const hkvVec4& color)
{
  // Carries the canvas and the colour through the single user pointer, because a lambda that
  // serves as a C callback can't capture. It has to live only until FT_Outline_Render returns.
  std::pair<Canvas&, hkvVec4> target(canvas, color);
  FT_Raster_Params parameters{};
  parameters.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  // Canvas::Blend doesn't check its coordinates, so spans outside the canvas must be clipped here.
  parameters.clip_box = {0, 0, canvas.GetWidth(), canvas.GetHeight()};
  parameters.user = &target;
  parameters.gray_spans = [](int y, int count, const FT_Span* spans, void* user) {
    auto& [picture, paint] = *static_cast<decltype(target)*>(user);
    for (const FT_Span& span : std::span(spans, static_cast<size_t>(count)))
      for (int x = span.x; x < span.x + span.len; ++x)
        picture.Blend(x, y, paint * (span.coverage / 255.0f));
  };
  FT_Outline_Render(m_Library, &outline, &parameters);
}

void Rasterizer::Fill(Canvas& canvas, const VectorPath& path, const VTransform2D& transform, const hkvVec4& color)
{
  // Counts first, because the arrays of the outline can't grow.
  size_t pointCount = 0;
  for (const VectorPath::Contour& contour : path.GetContours())
    pointCount += contour.points.size();
  Outline outline(m_Library, pointCount, path.GetContours().size());
  for (const VectorPath::Contour& contour : path.GetContours())
    outline.Add(contour, transform);
  // With this rule a contour inside another cuts a hole whatever its direction, so two nested
  // circles make a ring.
  outline.Get().flags |= FT_OUTLINE_EVEN_ODD_FILL;
  Render(canvas, outline.Get(), color);
}

// Strokes the contours one by one, because the stroker treats all contours of an outline as open or all as closed.
void Rasterizer::Stroke(Canvas& canvas, const VectorPath& path, const VTransform2D& transform, const hkvVec4& color,
                        float widthInPixels, LineEnd ends)
{
  FT_Stroker stroker = nullptr;
  FT_Stroker_New(m_Library, &stroker);
  // The stroker takes half the width in 26.6 units: 3 pixels become 96.
  FT_Stroker_Set(stroker, std::lround(widthInPixels * 0.5f * kUnitsPerPixel),
                 ends == LineEnd::Flat ? FT_STROKER_LINECAP_BUTT : FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND,
                 0);
  for (const VectorPath::Contour& contour : path.GetContours())
  {
    Outline middle(m_Library, contour.points.size(), 1);
    middle.Add(contour, transform);
    // Parsing rewinds the stroker, so one stroker serves all contours. The last argument says
    // whether the contour is open and gets line ends.
    FT_Stroker_ParseOutline(stroker, &middle.Get(), !contour.isClosed);
    FT_UInt pointCount = 0;
    FT_UInt contourCount = 0;
    FT_Stroker_GetCounts(stroker, &pointCount, &contourCount);
    Outline border(m_Library, pointCount, contourCount);
    FT_Stroker_Export(stroker, &border.Get());
    // Each contour is blended on its own, so a translucent colour gets denser where two contours
    // cross.
    Render(canvas, border.Get(), color);
  }
  FT_Stroker_Done(stroker);
}

bool Rasterizer::Write(Canvas& canvas, const Text& text, const VTransform2D& transform, const hkvVec4& color)
{
  // Creates an empty entry for a new font. The reference lets FT_New_Face fill it, so later texts
  // find the font open.
  FT_Face& face = m_Faces[text.font];
  if (!face && FT_New_Face(m_Library, (m_FontFolder + '/' + text.font + ".ttf").c_str(), 0, &face) != 0)
    return false;
  // Glyphs are loaded in font units, and this brings them to the units of the text size.
  const float scale = text.size / face->units_per_EM;
  const auto loadGlyph = [&](char character) {  // returns its advance
    // Each load replaces the glyph in the face's single slot. The cast keeps characters above 127
    // from becoming negative codes.
    FT_Load_Char(face, static_cast<unsigned char>(character), FT_LOAD_NO_SCALE);
    return static_cast<float>(face->glyph->advance.x) * scale;
  };

  // Moves the pen left by half the total advance: advances of 10 and 20 start the text 15 left of
  // the centre. The glyphs are loaded again for drawing.
  hkvVec2 pen = text.center;
  for (const char character : text.characters)
    pen.x -= 0.5f * loadGlyph(character);
  for (const char character : text.characters)
  {
    const float advance = loadGlyph(character);
    FT_Outline& outline = face->glyph->outline;
    // Changes the loaded glyph in place, which the next load overwrites. Fonts have their y axis
    // pointing up, hence the minus sign.
    for (FT_Vector& point : std::span(outline.points, static_cast<size_t>(outline.n_points)))
      point =
          ToFreeType(transform.Apply(pen + hkvVec2(static_cast<float>(point.x), static_cast<float>(-point.y)) * scale));
    Render(canvas, outline, color);
    pen.x += advance;
  }
  return true;
}
