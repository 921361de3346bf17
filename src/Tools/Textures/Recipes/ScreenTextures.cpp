/*
 * Draws line pictures as functions that turn a point into a brightness, and colours them either as
 * glowing screens or as printed posters. PaintScreen and PaintPoster convert u, v to picture
 * coordinates, call the drawing they got as a template argument, and mix two colours by the
 * result. Drawings combine their strokes with std::max, so crossing lines don't add up. Since a
 * drawing knows nothing about colour or medium, DrawHours and DrawClosed serve both. The table at
 * the end lists the combinations.
 */
#include "Tools/Textures/Recipe.h"

// Pictures on displays, which use one colour of light on dark glass, and posters with similar drawings. Level objects
// refer to them by name.

namespace
{
constexpr hkvVec3 kAmber = Rgb(255, 176, 72), kScreenRed = Rgb(255, 74, 48), kGreen = Rgb(120, 255, 168),
                  kGrey = Rgb(168, 205, 190);

struct Point  // coordinates in a picture that is 4 wide and 3 high; the origin is in the middle, y points up
{
  float x;
  float y;
};

float GetDistance(const Point& point, const Point& from, const Point& to)  // distance from a line
{
  // The nearest point is the projection onto the line, with its share clamped to 0 to 1 so that it
  // stays between the ends. The ends must differ, or the division is 0 / 0.
  const float wayX = to.x - from.x, wayY = to.y - from.y, x = point.x - from.x, y = point.y - from.y;
  const float share = Clamp01((x * wayX + y * wayY) / (wayX * wayX + wayY * wayY));
  return std::hypot(x - share * wayX, y - share * wayY);
}

// Draws an open line through the points; to close it, repeat the first point at the end. Taking
// the smallest distance first keeps the joints as bright as the rest.
float Draw(const Point& point, std::initializer_list<Point> way, float halfWidth = 0.045f)
{
  // Farther than the strokes reach, so a way with a single point draws nothing.
  float distance = 9;
  for (auto to = way.begin() + 1; to < way.end(); ++to)
    distance = std::min(distance, GetDistance(point, to[-1], *to));
  return Line(distance, halfWidth, 0.02f);
}

float Disc(const Point& point, const Point& center, float radius)
{
  return 1 - Rise(radius - 0.02f, radius, std::hypot(point.x - center.x, point.y - center.y));
}

float Ring(const Point& point, float radius, float halfWidth = 0.045f)
{
  return Line(std::hypot(point.x, point.y) - radius, halfWidth, 0.02f);
}

float DrawHours(const Point& point)  // a clock from nine to five
{
  // With x before y, the angle is 0 at the top and grows clockwise. In hours it runs from -6 to 6:
  // a point to the right gives 3, one to the left -3, which is nine o'clock.
  const float angle = std::atan2(point.x, point.y) / (2 * kPi) * 12, radius = std::hypot(point.x, point.y);
  const bool isOpen = angle < 5 && angle > -3;
  // The fraction gives the distance from the nearest full hour, so this makes twelve marks.
  const float hours = Line(Fraction(angle + 0.5f) - 0.5f, 0.06f, 0.04f) * Line(radius - 1.05f, 0.1f, 0.02f);
  const float open = isOpen ? 0.45f * Line(radius - 0.66f, 0.16f, 0.02f) : 0;
  // The two hands are equally long, about 0.8, and point to nine and five, the ends of the filled
  // arc.
  return std::max({Ring(point, 1.28f), hours, open, Draw(point, {{0, 0}, {-0.8f, 0}}),
                   Draw(point, {{0, 0}, {0.4f, -0.69f}}), Disc(point, {}, 0.12f)});
}

float DrawClosed(const Point& point)  // a moon behind a bar
{
  // A disc minus a shifted, smaller disc leaves the crescent.
  const float moon = Disc(point, {0, 0}, 0.85f) * (1 - Disc(point, {0.36f, 0.2f}, 0.78f));
  // The gap follows the bar but is wider, and cuts a dark strip of 0.08 on both sides of it out of
  // the moon.
  const float bar = Draw(point, {{-1.05f, 0.62f}, {1.05f, -0.62f}}, 0.09f),
              gap = Draw(point, {{-1.05f, 0.62f}, {1.05f, -0.62f}}, 0.17f);
  return std::max({Ring(point, 1.25f, 0.07f), 0.7f * moon * (1 - gap), bar});
}

float DrawCamera(const Point& point)  // the gallery in the picture of the guards' camera
{
  // Corners of the far wall, anticlockwise from the lower left. The lines from them to the
  // picture's border give the depth.
  const Point far[] = {{-0.7f, -0.3f}, {0.8f, -0.3f}, {0.8f, 0.7f}, {-0.7f, 0.7f}};
  float room =
      std::max(Draw(point, {far[0], far[1], far[2], far[3], far[0]}, 0.015f),
               std::max(Draw(point, {far[0], {-2, -1.4f}}, 0.015f), Draw(point, {far[1], {2, -1.3f}}, 0.015f)));
  room = std::max({room, Draw(point, {far[2], {2, 1.5f}}, 0.015f), Draw(point, {far[3], {-2, 1.5f}}, 0.015f)});
  float cases = 0;
  for (int i = 0; i < 6; ++i)
  {
    // Two cases stand in each of three rows. The integer division i / 2 is the row, so near is 1,
    // 0.53 and 0.36, and the cases shrink and move towards the middle with it.
    const float near = 1 / (1 + 0.9f * static_cast<float>(i / 2)), x = (i % 2 ? 0.78f : -0.62f) * near * 1.2f + 0.05f,
                y = -0.1f - 0.85f * near, half = 0.4f * near, height = 0.42f * near;
    // Below 1 inside the rectangle and 1 on its edge, whatever its proportions.
    const float box = std::max(std::fabs(point.x - x) / half, std::fabs(point.y - y) / height);
    cases = std::max(cases, box < 1 ? 0.35f + 0.4f * Rise(0.9f, 0.96f, box) + (point.y > y ? 0.15f : 0) : 0);
  }
  // The absolute values mirror one angle bracket into all four corners; the condition cuts its two
  // lines short.
  const float mark =
      std::fabs(std::fabs(point.x) - 1.6f) < 0.22f && std::fabs(std::fabs(point.y) - 1.15f) < 0.16f
          ? std::max(Line(std::fabs(point.x) - 1.8f, 0.02f, 0.01f), Line(std::fabs(point.y) - 1.3f, 0.02f, 0.01f))
          : 0;
  return std::max({0.10f + 0.06f * point.y, 0.5f * room, cases, mark, Disc(point, {-1.5f, 1.05f}, 0.07f)});
}

float DrawShutter(const Point& point, float lowerEdge)
{
  // Slats repeat every 0.2 units, with 0.12 of slat and 0.08 of gap. A higher lowerEdge shows the
  // shutter raised: -1.05 is shut, 0.45 is mostly open.
  const bool isSlat = std::fabs(point.x) < 0.8f && point.y < 1 && point.y > lowerEdge && Fraction(point.y * 5) < 0.6f;
  return std::max(Draw(point, {{-0.95f, -1.1f}, {-0.95f, 1.15f}, {0.95f, 1.15f}, {0.95f, -1.1f}}, 0.06f),
                  isSlat ? 0.6f : 0.0f);
}

float DrawShut(const Point& point)
{
  return DrawShutter(point, -1.05f);
}

float DrawReady(const Point& point)  // an arrow: the lift is ready to go up
{
  return std::max({DrawShutter(point, 0.45f), Draw(point, {{0, -0.95f}, {0, 0.1f}}, 0.07f),
                   Draw(point, {{-0.35f, -0.25f}, {0, 0.12f}, {0.35f, -0.25f}}, 0.07f)});
}

float DrawPower(const Point& point)
{
  return std::max(Draw(point, {{0.25f, 1.1f}, {-0.4f, 0.02f}, {0.35f, 0.1f}, {-0.25f, -1.1f}}, 0.12f),
                  Ring(point, 1.32f, 0.03f));
}

// Drawing and colour are template arguments, so each combination is a plain function that fits
// into the table. A colour passed by reference must be a constant with static storage.
template <float (*draw)(const Point&), const hkvVec3& color>
void PaintScreen(Texel& texel, float u, float v)
{
  const Point point{(u - 0.5f) * 4, (0.5f - v) * 3};
  // 96 scan lines over the height vary the light between 0.64 and 1. The bounds of Rise are
  // reversed, so the light fades out over the last 14% towards each side.
  const float lines = 0.82f + 0.18f * std::sin(v * 96 * 2 * kPi),
              border = Rise(1, 0.86f, std::fabs(2 * u - 1)) * Rise(1, 0.86f, std::fabs(2 * v - 1));
  const float light = draw(point) * lines * border;
  texel.color = Mix(Rgb(10, 14, 14), color, Clamp01(0.05f * border + 0.95f * light));
  texel.gloss = 1;
}

float DrawOrbits(const Point& point)
{
  // Each small disc sits on an orbit: the distance of (0.39, 0.39) from the middle is 0.55, of
  // (-0.85, 0.3) 0.9, and of (0.43, -1.17) 1.25.
  const float orbits = std::max({Ring(point, 0.55f, 0.012f), Ring(point, 0.9f, 0.012f), Ring(point, 1.25f, 0.012f)});
  return std::max({orbits, Disc(point, {}, 0.26f), Disc(point, {0.39f, 0.39f}, 0.08f),
                   Disc(point, {-0.85f, 0.3f}, 0.13f), Disc(point, {0.43f, -1.17f}, 0.1f)});
}

float DrawMoth(const Point& point)
{
  // Mirrors the point, so only the right half needs to be described.
  const Point side{std::fabs(point.x), point.y};
  const float wings = std::max(Disc({side.x * 0.75f, side.y - 0.35f * side.x}, {0.52f, 0.1f}, 0.45f),
                               Disc(side, {0.46f, -0.5f}, 0.38f));
  // The smaller disc is taken out of the larger one, which leaves a ring; this is then cut out of
  // the wing.
  const float eyes = Disc(side, {0.8f, 0.42f}, 0.17f) - Disc(side, {0.8f, 0.42f}, 0.07f);
  return std::max({0.8f * (wings - eyes), Draw(side, {{0, 0.4f}, {0, -0.6f}}, 0.07f),
                   Draw(side, {{0, 0.4f}, {0.12f, 0.85f}, {0.36f, 1.1f}}, 0.012f)});
}

constexpr hkvVec3 kPosterBlue = Rgb(28, 44, 84), kPosterWine = Rgb(104, 26, 32), kPosterCream = Rgb(226, 210, 170),
                  kPosterGold = Rgb(222, 176, 92);

// Paints an emblem in a ruled border, with a headline and lines of small print below it.
template <float (*draw)(const Point&), const hkvVec3& paper, const hkvVec3& ink>
void PaintPoster(Texel& texel, float u, float v)
{
  // Width and height have the ratio 1 to 2 like kPosterSize, so circles stay round.
  const Point point{(u - 0.5f) * 3.4f, (0.5f - v) * 6.8f};
  const float border = Line(std::max(std::fabs(point.x) - 1.55f, std::fabs(point.y) - 3.25f), 0.012f, 0.015f);
  const auto print = [&](float y, float halfHeight, float halfWidth, int line) {
    // Number of the letter's cell. Adding 40 keeps it positive, since the cast to int rounds
    // towards 0: at the left border, the smallest print gives about -22.7 + 40 = 17.3.
    const float letter = point.x / (1.5f * halfHeight) + 40;
    // Ink fills 72% of a cell; cells that draw a low random number stay empty and look like spaces
    // between words.
    const bool isInked = Fraction(letter) < 0.72f && Random(static_cast<int>(letter), line, 5) > 0.17f;
    return isInked && std::fabs(point.x) < halfWidth ? Line(point.y - y, halfHeight, 0.015f) : 0.0f;
  };
  const float inked =
      std::max({draw({point.x, point.y - 1.15f}), border, print(-1.1f, 0.16f, 1.2f, 0), print(-1.8f, 0.05f, 1.05f, 1),
                print(-2.1f, 0.05f, 1.2f, 2), print(-2.4f, 0.05f, 0.75f, 3)});
  texel.color = Mix(paper, ink, Clamp01(inked)) * (0.9f + 0.2f * Clouds(u, v, 3, 6, 4, 2));
}

constexpr hkvVec2 kSize(40, 30), kPosterSize(60, 120);
constexpr TextureRecipe kScreenTextures[] = {
    {"ligh_screen_hours01", 512, 512, kSize, PaintScreen<DrawHours, kAmber>},
    {"ligh_screen_closed01", 512, 512, kSize, PaintScreen<DrawClosed, kScreenRed>},
    {"ligh_screen_camera01", 512, 512, kSize, PaintScreen<DrawCamera, kGrey>},
    {"ligh_screen_shut01", 256, 256, kSize, PaintScreen<DrawShut, kScreenRed>},
    {"ligh_screen_ready01", 256, 256, kSize, PaintScreen<DrawReady, kGreen>},
    {"ligh_screen_power01", 256, 256, kSize, PaintScreen<DrawPower, kAmber>},
    {"deca_poster01", 256, 512, kPosterSize, PaintPoster<DrawOrbits, kPosterBlue, kPosterGold>},
    {"deca_poster02", 256, 512, kPosterSize, PaintPoster<DrawHours, kPosterWine, kPosterCream>},
    {"deca_poster03", 256, 512, kPosterSize, PaintPoster<DrawMoth, kPosterCream, kPosterBlue>},
    {"deca_poster04", 256, 512, kPosterSize, PaintPoster<DrawClosed, kPosterCream, kPosterWine>},
};
}

std::span<const TextureRecipe> GetScreenTextures()
{
  return kScreenTextures;
}
