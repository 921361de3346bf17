/*
 * Defines the lamps of the catalogue: a body built from simple pieces, and the lights that belong
 * to it. The Build functions add geometry and a halo to the Shape they get and keep no state. The
 * table in GetLampKinds pairs each of them with light data put together by MakePoint, MakeSpot,
 * WithShadow and WithFlare, and FindLampKind searches that table by name. Body and lights share
 * only the origin, so whoever moves a bulb or a halo must also move the light's position in the
 * table.
 */
#include "Tools/Places/Catalogue/Lamps.h"

#include "Tools/Textures/Recipe.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr hkvVec3 kWarm = Rgb(255, 180, 95), kCase = Rgb(255, 215, 160), kViolet = Rgb(120, 52, 255),
                  kExit = Rgb(60, 200, 120);

void BuildPendant(Shape& shape)  // hangs over a showcase
{
  shape.Lathe(Finish::Brass, {{15, 0}, {15.4f, 0.5f}, {13, 6}, {8, 11}, {4, 13}, {3, 17}, {1, 18}, {0, 18}}, 16);
  // The lining runs from the axis out to the rim, opposite to the brass shell, and lies just
  // inside it: at radius 8 it is at height 10.5, the brass at 11. Both end at the same rim, {15,
  // 0}.
  shape.Lathe(Finish::WhitePlaster, {{0, 12}, {8, 10.5f}, {13, 5.5f}, {15, 0}}, 16);
  shape.Ball(Finish::Bulb, {0, 0, 5}, 4.5f, 8);
  shape.Halo({0, 0, 3}, 26);
}

void BuildPictureLamp(Shape& shape)  // is fixed above a picture frame, whose top is the origin
{
  shape.Rod(Finish::Brass, {0, -4, 10}, {0, -16, 24}, 0.7f, 5);
  shape.Rod(Finish::Brass, {0, -16, 24}, {0, -26, 20}, 0.7f, 5);
  shape.Rod(Finish::Brass, {-22, -27, 18}, {22, -27, 18}, 3.2f, 8);
  // The glowing strip lies just below the tube. The tube's underside is at 18 - 3.2 = 14.8, and
  // the strip slopes from there to 14.4.
  shape.Rectangle(Finish::Bulb, {-20, -25.6f, 14.8f}, {40, 0, 0}, {0, -3, -0.4f});
  shape.Halo({0, -30, 14}, 30);
}

void BuildSconce(Shape& shape)
{
  // The round plate is centred 1 in front of the wall, so its rear half disappears in the wall.
  shape.At({0, -1, 0}, 0, [&] { shape.Lathe(Finish::Brass, {{0, -22}, {3, -19}, {5, -12}, {3, -6}, {0, -5}}, 8); });
  shape.Rod(Finish::Brass, {0, -1, -8}, {0, -15, -10}, 1.2f);
  shape.Rod(Finish::Brass, {0, -15, -10}, {0, -16, 0}, 1.2f);
  shape.At({0, -16, 0}, 0, [&] {
    shape.Lathe(Finish::Brass, {{2, 0}, {7, 3}, {7.6f, 4.4f}, {3, 5}}, 12);
    shape.Lathe(Finish::Bulb, {{4, 5}, {7, 12}, {6.6f, 22}, {4, 28}, {0, 29}}, 12);
  });
  shape.Halo({0, -20, 16}, 44);
}

void BuildSun(Shape& shape)  // the sun of the orrery
{
  shape.Ball(Finish::Bulb, {}, 15, 16);
  shape.Halo({}, 95);
}

void BuildChandelier(Shape& shape)
{
  // Builds one arm along +x, which Around then repeats. Only the tube gives way; the pan, the
  // candle and the flame are added outside that call.
  const auto buildArm = [&] {
    Path arm;
    for (int i = 0; i <= 8; ++i)
    {
      const float share = static_cast<float>(i) / 8;
      // The sine makes the arm sag and rise again: its height is 6 at the start, about -12 near
      // the middle and about 19 at the end. The end is at x = 6 + 60 = 66, where the candle is
      // placed, so both numbers must change together.
      arm.push_back({6 + 60 * share, 0, 6 - 20 * std::sin(share * 3.6f) + 4 * share});
    }
    shape.GivingWay([&] { shape.Sweep(Finish::Brass, MakeCircle(1.3f, 6), arm, false, {0, 1, 0}); });
    shape.At({66, 0, arm.back().z}, 0, [&] {
      shape.Lathe(Finish::Brass, {{1.5f, 0}, {6, 3}, {6.4f, 4}, {2.4f, 4.2f}, {2.4f, 7}}, 10);
      shape.Lathe(Finish::WhitePlaster, {{1.7f, 7}, {1.7f, 17}, {0, 17.4f}}, 8);
      shape.Lathe(Finish::Bulb, {{0, 17}, {1.9f, 20}, {1.4f, 23}, {0, 27}}, 8);
    });
  };
  shape.GivingWay([&] {  // the camera looks through it from the stairs
    shape.Rod(Finish::Iron, {0, 0, 50}, {0, 0, 98}, 1, 5);
    shape.Lathe(Finish::Brass,
                {{0, -34},
                 {3, -31},
                 {1.5f, -27},
                 {6, -20},
                 {9, -12},
                 {6, -5},
                 {3, 0},
                 {4, 10},
                 {8, 16},
                 {5, 24},
                 {2.4f, 30},
                 {3, 44},
                 {6, 48},
                 {1, 52}},
                16);
    shape.Ring(Finish::Brass, {0, 0, 4}, {1, 0, 0}, {0, 1, 0}, 62, 1.6f, 32);
  });
  shape.Around(8, buildArm);
  shape.Halo({0, 0, 16}, 115);
}

void BuildDeskLamp(Shape& shape)
{
  shape.Lathe(Finish::Brass, {{9, 0}, {9, 1.5f}, {2, 3}, {1.2f, 6}, {1.2f, 26}, {0, 27}}, 14);
  shape.Rod(Finish::GreenBulb, {-14, 0, 28}, {14, 0, 28}, 5, 10);
  // The balls are a little wider than the tube, 5.8 against 5, and so cover its ends.
  for (const float x : {-14.0f, 14.0f})
    shape.Ball(Finish::Brass, {x, 0, 28}, 5.8f, 10);
  shape.Halo({0, 0, 28}, 40);
}

void BuildExitSign(Shape& shape)
{
  shape.Box(Finish::Iron, {-20, -4, 0}, {20, 0, 16}, 0.5f);
  // The lit face is 0.3 in front of the box, whose front is at y = -4; in the same plane the two
  // would flicker.
  shape.Rectangle(Finish::GreenBulb, {-18, -4.3f, 2}, {36, 0, 0}, {0, 0, 12});
  shape.Halo({0, -6, 8}, 34);
}

void BuildStreetLantern(Shape& shape)  // the light is 300 above the ground
{
  constexpr float kLight = 300;
  shape.GivingWay([&] {
    shape.Lathe(Finish::Iron,
                {{16, 0},
                 {16, 8},
                 {11, 12},
                 {9, 30},
                 {7, 34},
                 {5, 40},
                 {4, 180},
                 {5.5f, 182},
                 {5.5f, 186},
                 {3.4f, 188},
                 {3, 266},
                 {6, 270},
                 {8, 274},
                 {12, 277}},
                12);
  });
  // The head is built around the light, so its heights are relative to 300. Its underside at 300 -
  // 24 = 276 dips into the top of the post at 277, which leaves no gap.
  shape.At({0, 0, kLight}, 45, [&] {
    shape.Around(4, [&] { shape.Rod(Finish::Iron, {13, 0, -22}, {20, 0, 20}, 1, 4); });
    shape.Lathe(Finish::Bulb, {{8, -21}, {12.4f, 18}}, 4);
    shape.Lathe(Finish::Iron, {{0, 19}, {24, 19}, {24, 22}, {15, 32}, {7, 38}, {6, 42}, {2, 46}, {2.6f, 49}, {0, 52}},
                4);
    shape.Lathe(Finish::Iron, {{0, -24}, {12, -24}, {13, -21}}, 4);
  });
  shape.Halo({0, 0, kLight}, 120);
  AddSoftShadow(shape, 14, 14, 14);
  // The solid has two parts: a wide one for the foot and a thin one for the shaft. The head has
  // none.
  shape.SolidPost(Finish::Iron, 12, 34);
  shape.SolidPost(Finish::Iron, 5, 270);  // as thin as it looks, or it would hide whoever stands behind it
}

void BuildVioletLamp(Shape& shape)
{
  shape.Rod(Finish::Iron, {0, 0, 20}, {0, 0, 330}, 0.8f, 4);
  shape.Lathe(Finish::Iron, {{24, 0}, {24, 6}, {14, 16}, {5, 22}, {0, 22}}, 14);
  shape.Rod(Finish::VioletBulb, {-16, 0, 2}, {16, 0, 2}, 3, 8);
  shape.Halo({}, 90);
}

void BuildPathLamp(Shape& shape)
{
  shape.Lathe(Finish::Iron, {{5, 0}, {5, 2}, {2, 5}, {1.6f, 40}, {4, 43}}, 8);
  shape.Lathe(Finish::Bulb, {{3.4f, 43}, {4.4f, 54}}, 8);
  shape.Lathe(Finish::Iron, {{0, 54}, {9, 54}, {7, 57}, {1, 62}, {0, 63}}, 8);
  shape.Halo({0, 0, 49}, 34);
  shape.SolidPost(Finish::Iron, 9, 60);
}

void BuildAlarmLamp(Shape& shape)
{
  shape.Box(Finish::Iron, {-9, -4, -9}, {9, 0, 9}, 1);
  // The frame turns the lathe's axis to -y, so that the dome points away from the wall. It ends at
  // y = -4 - 12 = -16.
  shape.InFrame({0, -4, 0}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, [&] {
    shape.Lathe(Finish::RedBulb, {{7, 0}, {7, 6}, {5, 10}, {0, 12}}, 12);
  });
  shape.Halo({0, -12, 0}, 110);
}

// The fields that are not set here keep their defaults: a point light without shadow, cone or
// flare.
LightData MakePoint(const hkvVec3& at, const hkvVec3& color, float radius, float strength)
{
  LightData light;
  light.position = at;
  light.color = color;
  light.radius = radius;
  light.strength = strength;
  return light;
}

LightData MakeSpot(const hkvVec3& at, const hkvVec3& direction, const hkvVec3& color, float radius, float angle,
                   float strength, float density = 0)
{
  LightData light = MakePoint(at, color, radius, strength);
  light.kind = LightData::Spot;
  // Callers may pass a direction of any length except zero. The picture lamp's {0, 42, -95} starts
  // 40 in front of the wall and meets it about 68 below the top of the frame.
  light.direction = direction.GetNormalized();
  light.angle = angle;
  light.density = density;
  return light;
}

// Lets the light cast shadows. The lamp's own body casts none, because it is nearer than the start.
LightData WithShadow(LightData light, int size, float start)
{
  // The start has to exceed the reach of the body around the light. The chandelier's pans end 66 +
  // 6.4 = 72.4 from its axis, hence its 75.
  light.shadowSize = size;
  light.shadowStart = start;
  return light;
}

// Like WithShadow, this changes a copy and returns it, so the calls can be nested around a light
// in the table.
LightData WithFlare(LightData light, float scale)
{
  light.flareScale = scale;
  return light;
}

constexpr hkvVec3 kDown(0, 0, -1);
}

// The table is built on the first call and never changes afterwards, so references and pointers
// into it stay valid. The light that gives the body its colour must come first. The lantern splits
// its work among three lights: a wide spot casts the shadows, a point light carries the flare, and
// a weak, narrow spot has the volumetric cone.
const std::vector<LampKind>& GetLampKinds()
{
  static const std::vector<LampKind> kKinds = {
      {"pendant", BuildPendant, {MakeSpot({0, 0, 2}, kDown, kCase, 560, 100, 4.2f)}},
      {"picture", BuildPictureLamp, {MakeSpot({0, -40, 22}, {0, 42, -95}, kCase, 360, 124, 3.2f)}},
      {"sconce", BuildSconce, {MakePoint({0, -36, 15}, kWarm, 430, 1.25f)}},
      {"hall_sconce", BuildSconce, {MakePoint({0, -36, 20}, kWarm, 520, 1.7f)}},
      {"sun", BuildSun, {MakePoint({}, Rgb(255, 176, 92), 1500, 1.5f)}},
      {"chandelier", BuildChandelier, {WithShadow(MakePoint({0, 0, 20}, Rgb(255, 186, 104), 980, 1.7f), 64, 75)}},
      {"desk", BuildDeskLamp, {MakePoint({0, -12, 34}, Rgb(120, 220, 150), 300, 1.5f)}, 0.9f},
      {"exit", BuildExitSign, {MakePoint({0, -22, 4}, kExit, 180, 0.8f)}, 0.9f},
      {"lantern",
       BuildStreetLantern,
       {WithShadow(MakeSpot({0, 0, 300}, kDown, kWarm, 1000, 150, 3.9f), 112, 45),
        WithFlare(MakePoint({0, 0, 300}, kWarm, 800, 0.9f), 1.4f),
        MakeSpot({0, 0, 310}, kDown, kWarm, 440, 80, 0.3f, 200)}},
      {"violet",
       BuildVioletLamp,
       {WithShadow(MakeSpot({}, kDown, kViolet, 900, 72, 4.5f, 2.5f), 64, 20),
        MakePoint({0, 0, -300}, kViolet, 520, 1.1f)},
       2.4f},
      {"path", BuildPathLamp, {MakePoint({0, 0, 60}, kWarm, 330, 1.5f)}},
      {"alarm", BuildAlarmLamp, {MakePoint({0, -30, 0}, Rgb(255, 30, 20), 1100, 3.2f)}, 2.9f},
  };
  return kKinds;
}

const LampKind* FindLampKind(std::string_view name)
{
  const std::vector<LampKind>& kinds = GetLampKinds();
  // This compares the text of the names, not their addresses, and is case-sensitive.
  const auto kind = std::ranges::find(kinds, name, &LampKind::name);
  return kind == kinds.end() ? nullptr : &*kind;
}
