/*
 * Converts animations and their text events to and from chunks, using the same functions for both
 * directions: an exchange writes the value when saving and replaces it when loading.
 * RequireOfChunk marks the archive as failed when a loaded value is out of range, and
 * ExchangeElements then stops. The timing goes first because its frame count sets the length of
 * the key arrays. Saving can alter the animation, so a caller that needs the original unchanged
 * passes a copy.
 */
#include "Engine/Animation/AnimationChunks.h"

#include "Engine/Animation/Model.h"
#include "Engine/Base/Files/ChunkFile.h"

#include <algorithm>
#include <array>

namespace
{
// These values are stored in files, so their numbers must stay. The range check in ExchangeTrack
// relies on kRotationsAndPositions being the last.
enum TrackKind : uint8_t
{
  kOneRotation,
  kRotations,
  kRotationsAndPositions,
};

constexpr float kLongestAnimation = 3600.0f;  // seconds
constexpr float kShortestAnimation = 0.001f;  // seconds, unless it is 0; rates are divided by it
constexpr float kFarthestKey = 1e6f;          // cm or radians; sums and differences of keys stay finite

// A rotation in 48 bits: three signed 15-bit components, then 2 bits that name the fourth. That one is the largest and
// is made positive, so the others lie within the square root of a half.
using PackedRotation = std::array<uint8_t, 6>;
constexpr int kComponentBits = 15;
constexpr int kComponentSign = 1 << (kComponentBits - 1);
constexpr int kComponentMask = (1 << kComponentBits) - 1;
constexpr float kComponentScale = (kComponentSign - 1) / 0.70710678f;

PackedRotation PackRotation(hkvQuat rotation)
{
  rotation.Normalize();
  const std::array<float, 4> components = {rotation.x, rotation.y, rotation.z, rotation.w};
  const auto largest = std::ranges::max_element(components, {}, [](float value) { return std::abs(value); });
  // A quaternion and its negative are the same rotation, so flipping all signs loses nothing and
  // spares a sign bit for the largest component.
  const float scale = *largest < 0.0f ? -kComponentScale : kComponentScale;

  // The index goes in first; the three shifts by 15 below move it up to bits 45 and 46.
  uint64_t bits = static_cast<uint64_t>(largest - components.begin());
  for (auto component = components.begin(); component != components.end(); ++component)
  {
    // The mask cuts a negative number to 15 bits: -1 becomes 32767.
    if (component != largest)
      bits = bits << kComponentBits | static_cast<uint64_t>(std::lround(*component * scale) & kComponentMask);
  }
  PackedRotation packed;
  // Lowest byte first, whatever the byte order of the machine.
  for (size_t i = 0; i < packed.size(); ++i)
    packed[i] = static_cast<uint8_t>(bits >> (8 * i));
  return packed;
}

hkvQuat UnpackRotation(const PackedRotation& packed)
{
  uint64_t bits = 0;
  for (size_t i = 0; i < packed.size(); ++i)
    bits |= static_cast<uint64_t>(packed[i]) << (8 * i);

  const int largest = static_cast<int>(bits >> (3 * kComponentBits) & 3);
  float components[4] = {};
  float rest = 1.0f;
  // Runs backwards because the component packed last occupies the lowest bits.
  for (int i = 3; i >= 0; --i)
  {
    if (i == largest)
      continue;
    // Restores the sign: 32767 ^ 16384 is 16383, and subtracting 16384 gives -1.
    const int value = (static_cast<int>(bits & kComponentMask) ^ kComponentSign) - kComponentSign;
    bits >>= kComponentBits;
    components[i] = static_cast<float>(value) / kComponentScale;
    rest -= components[i] * components[i];
  }
  // The components of a unit quaternion have squares that sum to 1, so the remainder yields the
  // largest one.
  components[largest] = std::sqrt(std::max(rest, 0.0f));
  hkvQuat rotation(components[0], components[1], components[2], components[3]);
  // Damaged data can hold three components near 0.707, whose squares sum to 1.5. Normalizing then
  // still gives a valid rotation, which is why ExchangeKeyRotation checks nothing.
  if (rest < 0.0f)
    rotation.Normalize();
  return rotation;
}

void RequireOfChunk(VArchive& archive, bool condition)
{
  // Values are only checked when loading; saving relies on the caller's data.
  if (archive.IsLoading() && !condition)
    archive.SetFailed();
}

size_t ExchangeShortCount(VArchive& archive, size_t count)
{
  // The count has 16 bits, so a saved array may hold at most 65535 elements.
  uint16_t stored = static_cast<uint16_t>(count);
  archive.ExchangeRaw(&stored, sizeof stored);
  return stored;
}

// Grows the array while it reads, so that a damaged count cannot reserve more than the chunk holds.
template <typename T, typename Exchange>
void ExchangeElements(VArchive& archive, GrannyArray<T>& elements, size_t count, Exchange exchange)
{
  for (size_t i = 0; i < count && !archive.HasFailed(); ++i)
    exchange(archive, archive.IsLoading() ? elements.emplace_back() : elements[i]);
  elements.shrink_to_fit();
}

void ExchangeKeyPosition(VArchive& archive, hkvVec3& position)
{
  archive.Exchange(position);
  // IsZero with this huge tolerance serves as the range check.
  RequireOfChunk(archive, position.IsValid() && position.IsZero(kFarthestKey));
}

void ExchangeKeyRotation(VArchive& archive, hkvQuat& rotation)
{
  PackedRotation packed = archive.IsSaving() ? PackRotation(rotation) : PackedRotation();
  archive.ExchangeRaw(packed.data(), packed.size());
  if (archive.IsLoading())
    rotation = UnpackRotation(packed);
}

void ExchangeRootKey(VArchive& archive, GrannyRootKey& key)
{
  ExchangeKeyPosition(archive, key.position);
  archive.Exchange(key.yaw);
  RequireOfChunk(archive, std::abs(key.yaw) <= kFarthestKey);
}

void ExchangePlacement(VArchive& archive, GrannyTransform& placement)
{
  ExchangeKeyPosition(archive, placement.position);
  archive.Exchange(placement.orientation);
  // Rejects a length of zero, infinity or NaN before the division in Normalize.
  RequireOfChunk(archive, std::isnormal(placement.orientation.Dot(placement.orientation)));
  placement.orientation.Normalize();
}

void ExchangeTrack(VArchive& archive, GrannyTrack& track, size_t frameCount)
{
  // This choice only matters when saving; loading replaces it with the stored kind.
  uint8_t kind = !track.positions.empty()     ? kRotationsAndPositions
                 : track.rotations.size() > 1 ? kRotations
                                              : kOneRotation;
  ExchangeShortText(archive, track.boneName);
  archive.Exchange(kind);
  RequireOfChunk(archive, kind <= kRotationsAndPositions);
  // This kind stores one rotation a frame. A single rotation is repeated, otherwise the exchange
  // below would index past the end.
  if (archive.IsSaving() && kind == kRotationsAndPositions && track.rotations.size() == 1)
    track.rotations.resize(frameCount, hkvQuat(track.rotations[0]));
  ExchangeElements(archive, track.rotations, kind == kOneRotation ? 1 : frameCount, ExchangeKeyRotation);
  ExchangeElements(archive, track.positions, kind == kRotationsAndPositions ? frameCount : 0, ExchangeKeyPosition);
}

void ExchangeTiming(VArchive& archive, GrannyAnimation& animation)
{
  // Playback spreads the frames over the duration. The frame rate is only stored for people and other tools.
  float framesPerSecond =
      animation.duration > 0.0f ? static_cast<float>(animation.frameCount - 1) / animation.duration : 0.0f;
  archive.Exchange(animation.duration, framesPerSecond);
  animation.frameCount = static_cast<int>(ExchangeShortCount(archive, static_cast<size_t>(animation.frameCount)));
  // NaN fails each of these comparisons. At least one frame is needed because FindFrame subtracts
  // one from the count.
  const bool hasSoundDuration = animation.duration == 0.0f ||
                                (animation.duration >= kShortestAnimation && animation.duration <= kLongestAnimation);
  RequireOfChunk(archive, hasSoundDuration && animation.frameCount >= 1);
}
}

void GrannyAnimationChunk::Serialize(VArchive& archive)
{
  ExchangeShortText(archive, animation.name);
  ExchangeTiming(archive, animation);
  const size_t frameCount = static_cast<size_t>(animation.frameCount);

  // Creates the group when loading; TEXT chunks that follow rely on it.
  animation.trackGroups.resize(1);
  GrannyTrackGroup& group = animation.trackGroups[0];
  ExchangePlacement(archive, group.initialPlacement);
  uint8_t hasRootMotion = !animation.rootKeys.empty();
  archive.Exchange(hasRootMotion);
  ExchangeElements(archive, animation.rootKeys, hasRootMotion ? frameCount : 0, ExchangeRootKey);

  ExchangeElements(archive, animation.tracks, ExchangeShortCount(archive, animation.tracks.size()),
                   [&](VArchive&, GrannyTrack& track) { ExchangeTrack(archive, track, frameCount); });
  const auto isRoot = [](const GrannyTrack& track) { return track.boneName == kGrannyRootName; };
  // The group's name is not stored but derived from the tracks just exchanged.
  group.name = std::ranges::any_of(animation.tracks, isRoot) ? kGrannyRootName : "";
}

void GrannyTextChunk::Serialize(VArchive& archive)
{
  // Starting at 0 rules out negative times. Equal times are allowed: 0.5, 0.5, 1.2 passes, while
  // 1.2 followed by 0.5 fails.
  float previousTime = 0.0f;
  ExchangeElements(archive, track.entries, ExchangeShortCount(archive, track.entries.size()),
                   [&](VArchive&, GrannyTextEntry& entry) {
                     archive.Exchange(entry.time);
                     ExchangeShortText(archive, entry.text);
                     RequireOfChunk(archive, entry.time >= previousTime && entry.time <= kLongestAnimation);
                     previousTime = entry.time;
                   });
}
