#pragma once

#include "Engine/Gui/Rectangle.h"
#include "Tools/Interface/Canvas.h"
#include "Tools/Interface/VectorPath.h"

#include <map>
#include <string>

struct FT_FaceRec_;
struct FT_LibraryRec_;
struct FT_Outline_;

// Draws anti-aliased paths and text onto canvases, with FreeType. Transforms map to pixels; colours are premultiplied.
class Rasterizer
{
public:
  explicit Rasterizer(std::string fontFolder);
  ~Rasterizer();
  Rasterizer(const Rasterizer&) = delete;
  Rasterizer& operator=(const Rasterizer&) = delete;

  enum class LineEnd
  {
    Round,
    Flat
  };

  // Uses the even-odd rule.
  void Fill(Canvas& canvas, const VectorPath& path, const VTransform2D& transform, const hkvVec4& color);
  void Stroke(Canvas& canvas, const VectorPath& path, const VTransform2D& transform, const hkvVec4& color,
              float widthInPixels, LineEnd ends);

  struct Text
  {
    std::string font;  // file name without ".ttf"
    float size;
    hkvVec2 center;  // centre of the baseline
    std::string characters;
  };
  // Returns false if the font is missing.
  bool Write(Canvas& canvas, const Text& text, const VTransform2D& transform, const hkvVec4& color);

private:
  void Render(Canvas& canvas, FT_Outline_& outline, const hkvVec4& color);

  std::string m_FontFolder;
  FT_LibraryRec_* m_Library = nullptr;
  std::map<std::string, FT_FaceRec_*> m_Faces;
};
