/*
 * Converts float colours to bytes and exchanges colours with an archive byte by byte.
 */
#include "Engine/Base/Math/Color.h"

#include "Engine/Base/Types/Archive.h"

#include <algorithm>

VColorRef VColorFromFloats(float red, float green, float blue, float alpha)
{
  // With 0 as the first argument, std::max turns NaN into 0.
  const auto toByte = [](float component) {
    // 0.5 gives 127.995, cut to 127; 1.0 gives 255.99, capped at 255.
    return static_cast<int>(std::min(std::max(0.0f, component * 255.99f), 255.0f));
  };
  return VColorRef(toByte(red), toByte(green), toByte(blue), toByte(alpha));
}

void VColorRef::Serialize(VArchive& archive)
{
  archive.Exchange(b);
  archive.Exchange(g);
  archive.Exchange(r);
  archive.Exchange(a);
}
