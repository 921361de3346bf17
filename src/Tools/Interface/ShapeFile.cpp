/*
 * Interprets a text file line by line and draws the textures it describes. A texture line opens a
 * canvas, modifier lines collect settings, and the next layer line uses them up. A layer is drawn
 * on a transparent canvas of its own, gets its gradients and blur, and is then blended onto the
 * texture or cut out of it. The first malformed line ends the reading and discards what was drawn.
 * The blood trail is computed separately, pixel by pixel.
 */
#include "Tools/Interface/ShapeFile.h"

#include "Engine/Base/Error.h"
#include "Tools/Interface/Rasterizer.h"

#include <algorithm>
#include <fstream>
#include <sstream>

namespace
{
// Holds the state between lines: the colours, the finished textures, the current texture with its
// scale, and the pending modifiers. The order of lines therefore matters: a colour must be defined
// before a layer names it, and a texture must exist before it is copied.
class ShapeReader
{
public:
  explicit ShapeReader(const std::string& fontFolder) : m_Rasterizer(fontFolder) {}

  bool ReadLine(std::istream& line);  // returns false for a malformed line
  NamedCanvases TakeTextures() { return std::move(m_Textures); }

private:
  bool DefineColor(std::istream& line);
  bool BeginTexture(std::istream& line);
  bool CopyTexture(std::istream& line);
  bool ReadModifier(const std::string& name, size_t numberCount, std::istream& line);

  bool DrawLayer(const std::string& kind, std::istream& line);
  std::optional<hkvVec4> ReadColor(std::istream& line) const;
  bool DrawPath(Canvas& layer, const std::string& kind, const hkvVec4& color, std::istream& line);
  bool DrawText(Canvas& layer, const hkvVec4& color, std::istream& line);
  bool DrawNumerals(Canvas& layer, const hkvVec4& color, std::istream& line);
  void ApplyGradients(Canvas& layer) const;
  VTransform2D GetTransform(float degrees) const;
  const std::vector<float>* FindModifier(const char* name) const;

  Rasterizer m_Rasterizer;
  std::map<std::string, hkvVec3> m_Palette;
  NamedCanvases m_Textures;

  // Points into m_Textures and is null until the first texture line. Adding entries to a std::map
  // doesn't move the others, so it stays valid.
  Canvas* m_Texture = nullptr;
  // Maps shape coordinates to pixels for the current texture.
  VGuiTransform m_ToPixels;
  std::map<std::string, std::vector<float>> m_Modifiers;  // modifiers for the next layer
};

bool ShapeReader::ReadLine(std::istream& line)
{
  // How many numbers must follow each modifier.
  static const std::map<std::string, size_t> kModifiers = {{"turn", 1}, {"rot", 1},   {"blur", 1},
                                                           {"fade", 6}, {"round", 6}, {"cut", 0}};
  std::string word;
  // Blank lines and lines with nothing but a comment are fine.
  if (!(line >> word))
    return true;
  if (word == "color")
    return DefineColor(line);
  if (word == "texture")
    return BeginTexture(line);
  // Everything below works on the current texture, whereas colours may come before the first one.
  if (!m_Texture)
    return false;
  if (word == "copy")
    return CopyTexture(line);
  if (const auto modifier = kModifiers.find(word); modifier != kModifiers.end())
    return ReadModifier(word, modifier->second, line);
  // Any other word counts as a kind of layer; DrawPath rejects the unknown ones.
  return DrawLayer(word, line);
}

bool ShapeReader::DefineColor(std::istream& line)
{
  std::string name;
  hkvVec3 color;
  line >> name >> color.x >> color.y >> color.z;
  // The file has channels from 0 to 255. Defining a name again affects later layers only.
  m_Palette[name] = color / 255.0f;
  return !line.fail();
}

bool ShapeReader::BeginTexture(std::istream& line)
{
  constexpr int kLargestSide = 4096;
  std::string name;
  int width = 0;
  int height = 0;
  // The limit also keeps width times height well inside an int.
  if (!(line >> name >> width >> height) || std::min(width, height) < 1 || std::max(width, height) > kLargestSide)
    return false;
  auto boxWidth = static_cast<float>(width);
  float marginPercent = 0.0f;
  // A missing number keeps its default. A word that isn't a number stores 0 in the box width,
  // which the return statement rejects.
  line >> boxWidth >> marginPercent;  // both numbers are optional
  const float margin = static_cast<float>(width) * marginPercent / 100.0f;
  // Fits the box between the left and right margins. A width of 256, a box of 100 and a margin of
  // 10 percent give a margin of 25.6 and a scale of 2.048, so x = 100 lands on pixel 230.4. The
  // height uses the same scale, which keeps circles round.
  const float scale = (static_cast<float>(width) - 2.0f * margin) / boxWidth;
  m_ToPixels = {{scale, scale}, {margin, margin}};
  // A repeated name starts again with a transparent canvas.
  m_Texture = &(m_Textures[name] = Canvas(width, height));
  // Modifiers that no layer has used don't carry over to the new texture.
  m_Modifiers.clear();
  return boxWidth > 0.0f;
}

bool ShapeReader::CopyTexture(std::istream& line)
{
  std::string name;
  line >> name;
  const auto source = m_Textures.find(name);
  if (source != m_Textures.end())
    *m_Texture = source->second;
  return source != m_Textures.end();
}

bool ShapeReader::ReadModifier(const std::string& name, size_t numberCount, std::istream& line)
{
  // Starts from a fresh vector, so a repeated modifier replaces the earlier one. "cut" has no
  // numbers, and its mere presence in the map is the signal.
  for (float& number : m_Modifiers[name] = std::vector<float>(numberCount))
    line >> number;
  return !line.fail();
}

const std::vector<float>* ShapeReader::FindModifier(const char* name) const
{
  // The pointer is valid until the modifiers change.
  const auto found = m_Modifiers.find(name);
  return found == m_Modifiers.end() ? nullptr : &found->second;
}

// Layers

bool ShapeReader::DrawLayer(const std::string& kind, std::istream& line)
{
  const std::optional<hkvVec4> color = ReadColor(line);
  // A separate canvas keeps gradients, blur and cutting away from the layers below.
  Canvas layer(m_Texture->GetWidth(), m_Texture->GetHeight());
  if (!color || !(kind == "text"       ? DrawText(layer, *color, line)
                  : kind == "numerals" ? DrawNumerals(layer, *color, line)
                                       : DrawPath(layer, kind, *color, line)))
    return false;
  // The gradients come before the blur, so the blur softens them too.
  ApplyGradients(layer);
  if (const std::vector<float>* blur = FindModifier("blur"))
    layer.Blur(blur->front() * m_ToPixels.scale.x);
  if (FindModifier("cut"))
    m_Texture->Erase(layer);
  else
    m_Texture->Blend(layer);
  // Modifiers apply to one layer and must be stated again for the next.
  m_Modifiers.clear();
  return true;
}

// Reads a colour such as "brass" or "brass/60".
std::optional<hkvVec4> ShapeReader::ReadColor(std::istream& line) const
{
  std::string word;
  line >> word;
  const size_t slash = word.find('/');
  // Without a slash, substr takes the whole word.
  const auto color = m_Palette.find(word.substr(0, slash));
  if (color == m_Palette.end())
    return std::nullopt;
  const float alpha = slash == std::string::npos ? 1.0f : std::strtof(word.c_str() + slash + 1, nullptr) / 100.0f;
  // Multiplies all four channels, because canvases are premultiplied: "brass/60" has alpha 0.6 and
  // 60 percent of its colour.
  return hkvVec4(color->second, 1.0f) * alpha;
}

// Returns the transform from shape coordinates to pixels, with a rotation about the middle of the texture.
VTransform2D ShapeReader::GetTransform(float degrees) const
{
  const hkvVec2 size(static_cast<float>(m_Texture->GetWidth()), static_cast<float>(m_Texture->GetHeight()));
  const VTransform2D rotation = VTransform2D::RotationAbout(size * 0.5f, degrees / kDegreesPerRadian);
  // Scaling comes first and the rotation second, so the offset has to be rotated as well.
  return {rotation.xAxis * m_ToPixels.scale.x, rotation.yAxis * m_ToPixels.scale.y, rotation.Apply(m_ToPixels.offset)};
}

bool ShapeReader::DrawPath(Canvas& layer, const std::string& kind, const hkvVec4& color, std::istream& line)
{
  float width = 0.0f;
  // Rejects unknown kinds, and also lines without a width, which stands before the path.
  if (kind != "fill" && !((kind == "line" || kind == "butt") && line >> width))
    return false;
  // Takes the rest of the line, spaces included.
  const std::optional<VectorPath> path = VectorPath::Parse(std::string(std::istreambuf_iterator<char>(line), {}));
  if (!path)
    return false;
  // Only paths use "rot" and "turn"; text and numerals ignore them.
  const float rotation = FindModifier("rot") ? FindModifier("rot")->front() : 0.0f;
  const float copies = FindModifier("turn") ? FindModifier("turn")->front() : 1.0f;
  for (float copy = 0.0f; copy < copies; ++copy)
  {
    // Spreads the copies evenly over a full turn: "turn 4" with "rot 10" draws at 10, 100, 190 and
    // 280 degrees.
    const VTransform2D transform = GetTransform(rotation + 360.0f * copy / copies);
    if (kind == "fill")
      m_Rasterizer.Fill(layer, *path, transform, color);
    else
      m_Rasterizer.Stroke(layer, *path, transform, color, width * m_ToPixels.scale.x,
                          kind == "butt" ? Rasterizer::LineEnd::Flat : Rasterizer::LineEnd::Round);
  }
  return true;
}

bool ShapeReader::DrawText(Canvas& layer, const hkvVec4& color, std::istream& line)
{
  constexpr float kHalfCapHeight = 0.36f;
  Rasterizer::Text text{};
  // The characters are read as one word, so a text can't contain spaces.
  if (!(line >> text.font >> text.size >> text.center.x >> text.center.y >> text.characters))
    return false;
  // The file gives the middle of the capitals, but Write wants the baseline. With y pointing down,
  // a size of 50 moves it down by 18.
  text.center.y += kHalfCapHeight * text.size;
  return m_Rasterizer.Write(layer, text, GetTransform(0.0f), color);
}

bool ShapeReader::DrawNumerals(Canvas& layer, const hkvVec4& color, std::istream& line)
{
  constexpr const char* kHours[] = {"XII", "I", "II", "III", "IV", "V", "VI", "VII", "VIII", "IX", "X", "XI"};
  Rasterizer::Text text{};
  float radius = 0.0f;
  if (!(line >> text.font >> text.size >> radius))
    return false;
  text.center = {static_cast<float>(layer.GetWidth()) * 0.5f, static_cast<float>(layer.GetHeight()) * 0.5f - radius};
  for (size_t hour = 0; hour < std::size(kHours); ++hour)
  {
    text.characters = kHours[hour];
    // An hour takes 30 degrees, so "III" is turned by 90. The whole text turns with it.
    if (!m_Rasterizer.Write(layer, text, GetTransform(30.0f * static_cast<float>(hour)), color))
      return false;
  }
  return true;
}

// Applies the linear and the radial gradient. Each has two numbers for a point, two for its extent, and the alphas at
// its ends.
void ShapeReader::ApplyGradients(Canvas& layer) const
{
  const std::vector<float>* linear = FindModifier("fade");
  const std::vector<float>* radial = FindModifier("round");
  if (!linear && !radial)
    return;
  const auto getAlpha = [](const std::vector<float>& numbers, float t) {
    return std::lerp(numbers[4], numbers[5], t) / 100.0f;
  };
  for (int y = 0; y < layer.GetHeight(); ++y)
    for (int x = 0; x < layer.GetWidth(); ++x)
    {
      // Takes the middle of the pixel back to shape coordinates. The rotation plays no part, so
      // gradients stay put when a path is turned.
      const hkvVec2 point = (hkvVec2(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f) - m_ToPixels.offset) *
                            (1.0f / m_ToPixels.scale.x);
      if (linear)
      {
        const hkvVec2 start((*linear)[0], (*linear)[1]);
        const hkvVec2 way = hkvVec2((*linear)[2], (*linear)[3]) - start;
        // Projects the point onto the way from start to end, which must differ because of the
        // division. From (0, 0) to (0, 100), a point at y = 25 gives 0.25, and alphas of 100 and 0
        // give 0.75.
        layer.At(x, y) =
            layer.At(x, y) * getAlpha(*linear, std::clamp((point - start).Dot(way) / way.Dot(way), 0.0f, 1.0f));
      }
      if (radial)
      {
        const float distance = (point - hkvVec2((*radial)[0], (*radial)[1])).GetLength();
        // Runs from the inner to the outer radius. With radii of 10 and 30, a distance of 15 gives
        // 0.25, which the smooth step below turns into about 0.16.
        const float t = std::clamp((distance - (*radial)[2]) / ((*radial)[3] - (*radial)[2]), 0.0f, 1.0f);
        layer.At(x, y) = layer.At(x, y) * getAlpha(*radial, t * t * (3.0f - 2.0f * t));
      }
    }
}
}

std::optional<NamedCanvases> DrawShapeFile(const std::string& path, const std::string& fontFolder)
{
  std::ifstream file(path);
  if (!file)
  {
    VisError_cl::Warning("DrawShapeFile: %s can't be read", path.c_str());
    return std::nullopt;
  }
  ShapeReader reader(fontFolder);
  int lineNumber = 1;
  for (std::string text; std::getline(file, text); ++lineNumber)
  {
    // Cuts off the comment; the warning below still shows the full line.
    std::istringstream line(text.substr(0, text.find("//")));
    if (reader.ReadLine(line))
      continue;
    VisError_cl::Warning("DrawShapeFile: %s (line #%i): malformed, or names an unknown colour, font or texture: %s",
                         path.c_str(), lineNumber, text.c_str());
    return std::nullopt;
  }
  return reader.TakeTextures();
}

// Draws a thin line that wavers on its way down, with a wet highlight on its left.
Canvas DrawBloodTrail()
{
  constexpr hkvVec3 kBlood(92.0f, 3.0f, 10.0f);
  constexpr hkvVec3 kHighlight(120.0f, 60.0f, 60.0f);
  Canvas trail(128, 512);
  for (int y = 0; y < trail.GetHeight(); ++y)
  {
    // Runs from 0 to 1 down the picture, so the waves don't depend on its height.
    const float v = (static_cast<float>(y) + 0.5f) / static_cast<float>(trail.GetHeight());
    const float center = 64.0f + 1.8f * std::sin(9.0f * v) + 0.8f * std::sin(27.0f * v + 1.0f);
    // Stays between 2.0 and 4.8 pixels, so dividing by it below is fine.
    const float halfWidth = 3.4f + 0.9f * std::sin(19.0f * v + 2.0f) + 0.5f * std::sin(43.0f * v);
    for (int x = 0; x < trail.GetWidth(); ++x)
    {
      const float offset = static_cast<float>(x) + 0.5f - center;
      // The edge fades over 1.5 pixels: at a half width of 3.4, an offset of 2.65 gives half of
      // 0.92.
      const float alpha = 0.92f * std::clamp((halfWidth - std::abs(offset)) / 1.5f, 0.0f, 1.0f);
      // Peaks at 40 percent of the half width left of the centre and ends 22 percent to either
      // side.
      const float gloss = 0.5f * std::max(0.0f, 1.0f - std::abs(offset / halfWidth + 0.4f) / 0.22f);
      trail.At(x, y) = hkvVec4((kBlood + kHighlight * gloss) / 255.0f, 1.0f) * alpha;
    }
  }
  return trail;
}
