/*
 * Computes noise in space and the distance to a tube through elliptic sections. A Loft
 * interpolates its curves once, in the constructor, and stores evenly spaced sections; a distance
 * query then only blends two neighbouring ones. The noise keeps no state, so equal positions give
 * equal values.
 */
#include "Tools/Characters/Figure/Volumes.h"

#include <vector>

float SolidNoise(const hkvVec3& p)
{
  // Coordinates must therefore stay above -4096.
  constexpr float kOffset = 4096;  // makes the coordinates positive, so that the conversion rounds down
  const hkvVec3 place = p + hkvVec3(kOffset, kOffset, kOffset);
  const int x = static_cast<int>(place.x), y = static_cast<int>(place.y), z = static_cast<int>(place.z);
  // Hashes a lattice corner to a value from 0 to just below 1. Neighbouring cells get the same
  // value for a shared corner, which keeps the noise continuous. The shift leaves 24 bits, which a
  // float holds exactly.
  const auto corner = [&](int i, int j, int k) {
    uint32_t hash = static_cast<uint32_t>(x + i) * 0x8da6b343u ^ static_cast<uint32_t>(y + j) * 0xd8163841u ^
                    static_cast<uint32_t>(z + k) * 0xcb1ab31fu;
    hash = (hash ^ hash >> 15) * 0x2c1b3c6du;
    return static_cast<float>(static_cast<int>(hash >> 8)) * (1.0f / (1 << 24));
  };
  const float u = Rise(0, 1, place.x - static_cast<float>(x)), v = Rise(0, 1, place.y - static_cast<float>(y)),
              w = Rise(0, 1, place.z - static_cast<float>(z));
  const auto layer = [&](int k) {
    return Mix(Mix(corner(0, 0, k), corner(1, 0, k), u), Mix(corner(0, 1, k), corner(1, 1, k), u), v);
  };
  return Mix(layer(0), layer(1), w);
}

// The weights add up to 1, so the result keeps the range of SolidNoise. The largest factor, 4.3,
// narrows the valid coordinates to those above about -952.
float Mottle(const hkvVec3& p)
{
  return 0.5f * SolidNoise(p) + 0.3f * SolidNoise(p * 2.1f) + 0.2f * SolidNoise(p * 4.3f);
}

static constexpr float Loft::Section::*kSectionValues[] = {&Loft::Section::centerU, &Loft::Section::centerV,
                                                           &Loft::Section::radiusU, &Loft::Section::radiusV};

// Interpolates with a Hermite curve whose slopes come from the neighbouring sections.
static Loft::Section InterpolateSections(const std::vector<Loft::Section>& sections, float place)
{
  // Finds the segment that contains the place, and stops at the last one. There must be at least
  // two sections, with strictly rising places, or the divisions below fail.
  size_t first = 0;
  while (first + 2 < sections.size() && sections[first + 1].place < place)
    ++first;
  // At either end the missing neighbour is replaced by the end section itself, so the slope there
  // is that of the segment.
  const Loft::Section &before = sections[first > 0 ? first - 1 : 0], &start = sections[first],
                      &end = sections[first + 1], &after = sections[std::min(first + 2, sections.size() - 1)];
  const float span = end.place - start.place, t = (place - start.place) / span;

  Loft::Section result{place, 0, 0, 0, 0};
  for (const auto value : kSectionValues)
  {
    const float startSlope = (end.*value - before.*value) / (end.place - before.place);
    const float endSlope = (after.*value - start.*value) / (after.place - start.place);
    // The slope term vanishes at both ends of the segment. With a span of 10, slopes of 1 and -1
    // and t = 0.5, it adds 2.5.
    result.*value =
        Mix(start.*value, end.*value, Rise(0, 1, t)) + span * t * (1 - t) * (startSlope * (1 - t) - endSlope * t);
  }
  return result;
}

Loft::Loft(std::initializer_list<Section> sections)
{
  const std::vector<Section> list = sections;
  for (size_t i = 0; i <= kSteps; ++i)
    m_Steps[i] = InterpolateSections(list, Mix(list.front().place, list.back().place, static_cast<float>(i) / kSteps));
}

Loft::Section Loft::GetSection(float place) const
{
  const float first = m_Steps.front().place, last = m_Steps.back().place;
  const float inside = std::clamp(place, first, last);
  const float position = (inside - first) / (last - first) * kSteps;
  // At the far end position is 128; the limit of 127 keeps step + 1 inside the array, and share
  // becomes 1.
  const int step = std::min(kSteps - 1, static_cast<int>(position));
  const float share = position - static_cast<float>(step);
  const Section &a = m_Steps[static_cast<size_t>(step)], &b = m_Steps[static_cast<size_t>(step) + 1];
  return {inside, Mix(a.centerU, b.centerU, share), Mix(a.centerV, b.centerV, share), Mix(a.radiusU, b.radiusU, share),
          Mix(a.radiusV, b.radiusV, share)};
}

float Loft::GetDistance(float place, float u, float v, float inflation, float squareness) const
{
  const Section section = GetSection(place);
  const float radiusU = section.radiusU + inflation, radiusV = section.radiusV + inflation;
  const float unitU = (u - section.centerU) / radiusU, unitV = (v - section.centerV) / radiusV;
  // This is 1 on the ellipse; the small addend prevents a division by zero at the centre.
  const float round = Length(unitU, unitV) + 1e-4f;
  const float reach =
      squareness > 0 ? Mix(round, 1.06f * std::sqrt(Length(unitU * unitU, unitV * unitV)), squareness) : round;
  // Dividing by the gradient turns the relative radius into cm. With radii 10 and 5, the point u =
  // 12, v = 0 has round 1.2 and slope 0.1, so the distance is 2. Near the centre the gradient has
  // no clear direction, and the smaller radius is used.
  const float slope = round < 0.05f ? 1 / Min(radiusU, radiusV) : Length(unitU / radiusU, unitV / radiusV) / round;
  const float distance = (reach - 1) / slope;

  // GetSection clamps the place, so this is exactly 0 between the ends.
  const float beyondEnd = std::abs(place - section.place);
  if (beyondEnd <= 0)
    return distance;
  const float rounding = Min(radiusU, radiusV) / 2;
  return distance + rounding > 0 ? Length(distance + rounding, beyondEnd) - rounding : Max(distance, beyondEnd);
}
