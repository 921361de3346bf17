/*
 * Models six weapons out of boxes, rods, rings and turned profiles, and hands them out as a table
 * of names and build functions. Each builder writes straight into the Shape it is given and
 * ignores its PartOptions, so size and variant change nothing here. The guns share helpers for
 * grip, stock and barrel, and add their own bodies at fixed coordinates. Each weapon gets a joint
 * named muzzle, and the four guns also one named eject. These positions are separate numbers, so
 * they must be moved by hand together with the geometry.
 */
#include "Tools/Places/Catalogue/Parts.h"

// The weapons of the guards. The origin lies in the palm, x points out of the barrel and z up.

namespace
{
// The profile consists of (radius, length).
void AddBarrel(Shape& shape, Finish finish, const hkvVec3& start, const Profile& profile)
{
  // The lathe's axis, local z, becomes the weapon's x, so lengths in the profile count forwards
  // from the start. A profile that ends with a smaller radius and a step back in length makes a
  // hollow bore.
  shape.InFrame(start, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, [&] { shape.Lathe(finish, profile, 12); });
}

void AddMuzzle(Shape& shape, const hkvVec3& position)
{
  shape.AddJoint("muzzle", position, {1, 0, 0});
}

void AddShellPort(Shape& shape, const hkvVec3& position)  // the port is on the right, away from the face
{
  shape.AddJoint("eject", position, {0, -0.9f, 0.43f});
}

void AddGrip(Shape& shape, Finish finish, float length)
{
  shape.InFrame({0.6f, 0, 2}, {0.97f, 0, 0.24f}, {0, 1, 0}, {-0.24f, 0, 0.97f}, [&] {
    shape.Box(finish, {-2, -1.3f, -length}, {2, 1.3f, 1}, 0.6f);
    shape.Box(Finish::Brass, {-2.1f, -1.4f, -length - 0.6f}, {2.1f, 1.4f, -length}, 0.3f);
  });
  // Guard and trigger stand outside the tilted frame, so a change of the grip's tilt or length
  // leaves them in place.
  shape.Ring(Finish::Iron, {4.3f, 0, 1}, {1, 0, 0}, {0, 0, 1}, 2, 0.25f, 12);  // the trigger guard
  shape.Rod(Finish::Iron, {4, 0, 2.6f}, {4.4f, 0, 0.2f}, 0.25f, 5);
}

void AddStock(Shape& shape, float length)
{
  // Local x runs backwards and slightly down, so the length counts from the body to the butt. As x
  // is reversed, y is too, which keeps the frame right-handed.
  shape.InFrame({-3, 0, 4}, {-0.98f, 0, -0.19f}, {0, -1, 0}, {-0.19f, 0, 0.98f}, [&] {
    shape.Box(Finish::Walnut, {0, -1.3f, -1.6f}, {length * 0.5f, 1.3f, 1.6f}, 0.6f);
    // Starts before the front piece ends, so that no gap opens: for a length of 26 they overlap
    // from 11.7 to 13.
    shape.Box(Finish::Walnut, {length * 0.45f, -1.6f, -6}, {length, 1.6f, 1.8f}, 0.7f);
    shape.Box(Finish::Brass, {length, -1.7f, -6.2f}, {length + 0.8f, 1.7f, 2}, 0.3f);
  });
}

void BuildPistol(Shape& shape, const PartOptions&)
{
  AddGrip(shape, Finish::Walnut, 8);
  shape.Box(Finish::Iron, {-3.5f, -1.2f, 2.4f}, {11, 1.2f, 4}, 0.3f);
  shape.Box(Finish::Iron, {-4, -1.4f, 4}, {13, 1.4f, 6.6f}, 0.5f);
  shape.Box(Finish::Brass, {1, -1.5f, 4.6f}, {4.5f, -1.3f, 6}, 0.1f);
  shape.Box(Finish::Iron, {12, -0.2f, 6.4f}, {12.6f, 0.2f, 7.3f});
  // The bore goes back only to x = 12.5 + 0.6 = 13.1, because the body reaches x = 13 and would
  // fill a deeper one.
  AddBarrel(shape, Finish::Brass, {12.5f, 0, 5.3f}, {{0.9f, 0}, {0.9f, 1.5f}, {0.5f, 1.5f}, {0.5f, 0.6f}});
  // The barrel ends at 12.5 + 1.5 = 14, so the joint lies 0.5 in front of it. The other guns keep
  // the same distance.
  AddMuzzle(shape, {14.5f, 0, 5.3f});
  AddShellPort(shape, {2.7f, -1.6f, 5.6f});
}

void BuildRifle(Shape& shape, const PartOptions&)
{
  AddGrip(shape, Finish::Walnut, 8);
  AddStock(shape, 26);
  shape.Box(Finish::Iron, {-4, -1.8f, 2.4f}, {17, 1.8f, 8}, 0.5f);
  shape.Box(Finish::Walnut, {17, -2, 2.8f}, {37, 2, 7}, 0.8f);
  shape.InFrame({11, 0, 3}, {0.98f, 0, 0.17f}, {0, 1, 0}, {-0.17f, 0, 0.98f}, [&] {  // the magazine
    shape.Box(Finish::Iron, {-2.4f, -1.2f, -13}, {2.4f, 1.2f, 0}, 0.4f);
  });
  AddBarrel(shape, Finish::Iron, {37, 0, 5.6f}, {{1, 0}, {0.9f, 13}, {1.4f, 13}, {1.4f, 17}, {0.6f, 17}, {0.6f, 15}});
  shape.Box(Finish::Brass, {46, -0.25f, 6.3f}, {47, 0.25f, 9.2f});
  shape.Box(Finish::Brass, {1, -0.9f, 8}, {3, 0.9f, 9.4f}, 0.2f);
  AddMuzzle(shape, {54.5f, 0, 5.6f});
  AddShellPort(shape, {8, -2, 6.6f});
}

void BuildHeavyGun(Shape& shape, const PartOptions&)  // has six barrels around an axle
{
  constexpr float kAxle = 4;
  AddGrip(shape, Finish::Leather, 9);
  shape.Box(Finish::Iron, {-16, -5, -2}, {14, 5, 11}, 1.2f);
  AddBarrel(shape, Finish::Brass, {14, 0, kAxle}, {{0, 0}, {6.4f, 0}, {6.4f, 5}, {5, 6}, {0, 6}});
  shape.InFrame({20, 0, kAxle}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, [&] {
    shape.Around(6, [&] {
      // Six barrels at 3.4 from the axle are also 3.4 apart, which leaves 0.8 between tubes 2.6
      // thick. They reach out to 4.7, so the brass discs of 5.2 enclose them.
      shape.At({3.4f, 0, 0}, 0, [&] { shape.Lathe(Finish::Iron, {{1.3f, 0}, {1.3f, 42}, {0.8f, 42}, {0.8f, 38}}, 8); });
    });
    for (const float z : {14.0f, 34.0f})
      shape.Lathe(Finish::Brass, {{0, z}, {5.2f, z}, {5.2f, z + 2}, {0, z + 2}}, 16);
  });
  // The drum of the ammunition belt.
  shape.At({-2, 9, -9}, 0, [&] { shape.Box(Finish::Iron, {-8, -4, 0}, {8, 5, 14}, 0.8f); });
  shape.Rod(Finish::Iron, {6, -3, 11}, {6, 3, 16}, 0.8f, 6);
  shape.Rod(Finish::Leather, {2, 3, 16}, {14, 3, 16}, 1.3f, 8);
  // One joint on the axle serves all six barrels, which end at 20 + 42 = 62.
  AddMuzzle(shape, {62.5f, 0, kAxle});
  AddShellPort(shape, {4, -5.4f, 6});
}

void AddTelescope(Shape& shape, float height)
{
  AddBarrel(shape, Finish::Brass, {-4, 0, height},
            {{0, 0}, {1.5f, 0}, {1.5f, 5}, {1.1f, 6}, {1.1f, 16}, {2, 19}, {2, 24}, {0, 24}});
  for (const float x : {3.0f, 10.0f})
    shape.Rod(Finish::Iron, {x, 0, height - 3}, {x, 0, height}, 0.5f, 5);
}

void BuildLaserRifle(Shape& shape, const PartOptions&)
{
  AddGrip(shape, Finish::Walnut, 8);
  AddStock(shape, 28);
  shape.Box(Finish::Iron, {-4, -2, 2.4f}, {20, 2, 8}, 0.6f);
  shape.Box(Finish::Walnut, {20, -1.8f, 3}, {42, 1.8f, 6}, 0.7f);
  AddBarrel(shape, Finish::Iron, {20, 0, 6}, {{1.2f, 0}, {1.2f, 52}, {2, 54}, {2, 58}, {1.4f, 58}, {1.4f, 57}});
  // The tip lies at x = 77, where the bore begins, so the lens stays 1 behind the barrel's end at
  // 78.
  AddBarrel(shape, Finish::RedBulb, {76, 0, 6}, {{1.5f, 0}, {1, 0.8f}, {0, 1}});  // the lens
  for (const float x : {26.0f, 34.0f, 42.0f, 50.0f})
    AddBarrel(shape, Finish::Brass, {x, 0, 6}, {{1.2f, 0}, {2.2f, 0.4f}, {2.2f, 1.6f}, {1.2f, 2}});
  AddTelescope(shape, 11.5f);
  AddMuzzle(shape, {78.5f, 0, 6});
  AddShellPort(shape, {8, -2.2f, 6.6f});
}

// Builds the energy source for the weapons of heavy armour. The player can pull it off.
void BuildEnergyPack(Shape& shape, const PartOptions&)  // the middle is the origin; x points up
{
  for (const float x : {-10.0f, 7.0f})
    shape.Box(Finish::Iron, {x, -6, -6}, {x + 3, 6, 6}, 1);
  AddBarrel(shape, Finish::VioletBulb, {-7, 0, 0}, {{2.4f, 0}, {2.4f, 14}});
  for (const float x : {-4.0f, 0.0f, 4.0f})
    shape.Ring(Finish::Brass, {x, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3.6f, 0.7f, 14);
  // The rods run 1 deep into both end plates, whose inner faces are at -7 and 7.
  for (const float y : {-4.6f, 4.6f})
    for (const float z : {-4.6f, 4.6f})
      shape.Rod(Finish::Brass, {-8, y, z}, {8, y, z}, 0.7f, 6);
  AddMuzzle(shape, {10, 0, 0});
}

void BuildGrenade(Shape& shape, const PartOptions&)  // the middle is the origin
{
  shape.Lathe(Finish::Iron, {{0, -4.4f}, {2.2f, -4}, {3.1f, -2}, {3.1f, 2}, {2.2f, 4}, {0, 4.4f}}, 14);
  for (const float z : {-2.2f, 0.0f, 2.2f})
    shape.Ring(Finish::Brass, {0, 0, z}, {1, 0, 0}, {0, 1, 0}, 3.1f, 0.3f, 14);
  shape.Lathe(Finish::Brass, {{1.2f, 4}, {1.2f, 5.6f}, {0, 5.8f}}, 8);
  shape.Rod(Finish::Iron, {1, 0, 5.4f}, {3.6f, 0, 1}, 0.35f, 5);
  shape.Ring(Finish::Brass, {-2.2f, 0, 5}, {1, 0, 0}, {0, 0, 1}, 1.1f, 0.2f, 10);
  // The joint sits on top of the cap, but still points along x, as AddMuzzle fixes the direction.
  AddMuzzle(shape, {0, 0, 5.8f});
}

constexpr Part kWeaponParts[] = {
    {"pistol", BuildPistol},          {"rifle", BuildRifle},
    {"heavy_gun", BuildHeavyGun},     {"laser_rifle", BuildLaserRifle},
    {"energy_pack", BuildEnergyPack}, {"grenade", BuildGrenade},
};
}

// The span refers to a constant array that lives as long as the program, so callers may keep it.
std::span<const Part> GetWeapons()
{
  return kWeaponParts;
}
