/*
 * Renders clips as a sheet of small pictures, one cell for each phase, in software. DrawStrips
 * creates the image and bakes each clip; DrawStrip then poses the phases and gives each one a Cell
 * with its own depth buffer. The main figure is played back from the baked animation, so the
 * picture shows the result of baking, while the partner comes straight from its performer. Every
 * shape ends up as spheres, which write only inside their cell.
 */
#include "Tools/Motion/Strips.h"

#include "Tools/Motion/Body.h"
#include "Tools/Motion/Easing.h"

namespace Motion
{
namespace
{
using namespace HumanoidRig;

constexpr int kPhaseCount = 10;
constexpr int kCellWidth = 156;  // pixels
constexpr int kCellHeight = 180;
// Height 0 at the view's centre falls on this row. At 0.8 pixels per cm, a body of 180 cm takes
// about 144 of the rows above it.
constexpr int kFloorRow = 168;
constexpr float kPixelsPerCm = 0.8f;
constexpr float kViewTilt = 8.0f;  // degrees from above

constexpr hkvVec3 kTrunkColour{0.42f, 0.41f, 0.48f};
constexpr hkvVec3 kPartnerColour{0.42f, 0.58f, 0.30f};
constexpr hkvVec3 kSkinColour{0.95f, 0.78f, 0.66f};
constexpr hkvVec3 kDarkColour{0.15f, 0.12f, 0.10f};
// Indexed by side, so the order must match the values of Side.
constexpr hkvVec3 kSideColours[] = {{0.30f, 0.50f, 0.85f}, {0.90f, 0.52f, 0.25f}};

// One phase of a clip. It is drawn as shaded spheres with a depth buffer.
class Cell
{
public:
  Cell(VImage& image, int column, int row, float viewDegrees, const hkvVec3& centre)
      : m_Image(image),
        m_Left(column * kCellWidth),
        m_Top(row * kCellHeight),
        m_View{{}, LeanRight(kViewTilt) * TurnLeft(-viewDegrees)},
        m_Depths(kCellWidth * kCellHeight, std::numeric_limits<float>::max())
  {
    // Moves the view so that the given centre lands in the middle column, on the floor's row.
    m_View.position = m_View.orientation * -centre;
  }

  // Draws dots at fixed positions, which show whether feet slide.
  void DrawFloor()
  {
    constexpr float kSpacing = 25.0f;
    // Undoes the view to get the centre back in world space.
    const hkvVec3 centre = m_View.GetInverse().position;
    for (int i = -4; i <= 4; ++i)
    {
      for (int j = -2; j <= 2; ++j)
      {
        // Rounding picks whole multiples of the spacing, so the dots do not move with the figure.
        // A centre at x = 40 rounds to 2 and gives dots from -50 to 150.
        const hkvVec3 dot(std::round(centre.x / kSpacing) + static_cast<float>(i),
                          std::round(centre.y / kSpacing) + static_cast<float>(j), 0);
        DrawSphere(dot * kSpacing, 1.2f, {0.6f, 0.6f, 0.6f});
      }
    }
  }

  void DrawFigure(const Figure& figure, bool isPartner)
  {
    for (const BodyCone& cone : GetBody(figure, false))
    {
      // The order must match the values of the cone's paint. A partner's limbs keep a fifth of
      // their side's colour, so left and right can still be told apart.
      const hkvVec3 colours[] = {
          isPartner ? kPartnerColour : kTrunkColour,
          isPartner ? Mix(kSideColours[cone.side], kPartnerColour, 0.8f) : kSideColours[cone.side], kSkinColour,
          kDarkColour};
      DrawCone(cone.from, cone.fromRadius, cone.to, cone.toRadius, colours[static_cast<int>(cone.paint)]);
    }
  }

  void DrawCone(const hkvVec3& from, float fromRadius, const hkvVec3& to, float toRadius, const hkvVec3& colour)
  {
    // Rounding up keeps neighbouring spheres at most 1 cm apart, which is less than a pixel. A
    // length of 30.2 cm gives 31 steps.
    const float count = std::ceil(from.GetDistanceTo(to));
    for (float i = 0.0f; i <= count; ++i)
      DrawSphere(Mix(from, to, i / count), Mix(fromRadius, toRadius, i / count), colour);
  }

private:
  void DrawSphere(const hkvVec3& centre, float radius, const hkvVec3& colour)
  {
    const hkvVec3 seen = m_View.TransformPoint(centre) * kPixelsPerCm;  // x right, y away from the viewer, z up
    const float size = radius * kPixelsPerCm;
    const float middleX = seen.x + kCellWidth / 2;
    const float middleY = kFloorRow - seen.z;
    // The bounds are cut to the cell, so a sphere that reaches beyond it does not paint into its
    // neighbours.
    const int lastX = std::min(static_cast<int>(middleX + size) + 1, kCellWidth - 1);
    const int lastY = std::min(static_cast<int>(middleY + size) + 1, kCellHeight - 1);
    for (int y = std::max(static_cast<int>(middleY - size), 0); y <= lastY; ++y)
    {
      for (int x = std::max(static_cast<int>(middleX - size), 0); x <= lastX; ++x)
      {
        const float right = (static_cast<float>(x) - middleX) / size;
        const float up = (middleY - static_cast<float>(y)) / size;
        const float facing = std::sqrt(1.0f - right * right - up * up);  // NaN outside the sphere
        float& depth = m_Depths[static_cast<size_t>(y * kCellWidth + x)];
        // The negated comparison also skips NaN, for which every comparison is false. Written with
        // >=, the corners around the sphere would be painted.
        if (!(seen.y - facing * size < depth))
          continue;
        depth = seen.y - facing * size;
        // The light comes mostly from the viewer and a little from above: the middle gets 0.9, the
        // top rim 0.6 and the bottom rim 0.1.
        const hkvVec3 lit = colour * std::clamp(0.35f + 0.55f * facing + 0.25f * up + 0.1f * right, 0.0f, 1.0f);
        for (int channel = 0; channel < 3; ++channel)
          m_Image.pixels[static_cast<size_t>(((m_Top + y) * m_Image.width + m_Left + x) * 3 + channel)] =
              static_cast<uint8_t>(lit[channel] * 255.0f);
      }
    }
  }

  VImage& m_Image;
  int m_Left;
  int m_Top;
  GrannyTransform m_View;
  std::vector<float> m_Depths;
};

void DrawStrip(VImage& image, int row, const BakedClip& baked, float viewDegrees)
{
  const Clip& clip = baked.performer.GetClip();
  for (int phase = 0; phase < kPhaseCount; ++phase)
  {
    // A repeating clip ends where it starts, so it is divided by 10 and the end is left out. Other
    // clips are divided by 9, so that the tenth phase shows their last pose.
    const float seconds = clip.seconds * static_cast<float>(phase) / (clip.Repeats() ? kPhaseCount : kPhaseCount - 1);
    Figure figure = PlayBack(*baked.animation, seconds);
    // The partner's figure is in its own space, so this one is moved there.
    figure.Move(baked.performer.GetPlacement());
    const std::optional<Figure> partner =
        baked.partner ? std::optional(baked.partner->GetFigure(seconds)) : std::nullopt;
    // Without a partner, this mixes the spine's position with itself.
    hkvVec3 centre = Mix(figure[kSpine].position, partner.value_or(figure)[kSpine].position, 0.5f);
    // The view rises only when the head is above 180 cm: a head at 230 raises it by 50, which
    // keeps high jumps in the cell.
    centre.z = std::max(figure[kHead].position.z - 180.0f, 0.0f);

    Cell cell(image, phase, row, viewDegrees, centre);
    cell.DrawFloor();
    cell.DrawFigure(figure, false);
    if (partner)
      cell.DrawFigure(*partner, true);
    if (!clip.keys.curves[kAim].empty())
      cell.DrawCone(GetPointOnWeapon(figure, {-4, 0, 6}), 2.0f, GetPointOnWeapon(figure, {30, 0, 6}), 1.2f,
                    kDarkColour);
  }
}
}

VImage DrawStrips(std::span<const Clip* const> clips, const std::vector<Clip>& allClips, float viewDegrees)
{
  VImage image{kPhaseCount * kCellWidth, static_cast<int>(clips.size()) * kCellHeight, {}};
  image.pixels.resize(static_cast<size_t>(image.width * image.height * 3), 232);
  for (size_t row = 0; row < clips.size(); ++row)
    DrawStrip(image, static_cast<int>(row), BakedClip(*clips[row], allClips), viewDegrees);
  return image;
}
}
