/*
 * Tests the binary stream behind saved games. A stream made without data writes, and one made from
 * data reads, so one Exchange function serves both directions. The exchange functions take no
 * stream: they use the current one, which a SaveStreamScope sets until it ends. Values carry no
 * names or types, so they must be read in the order in which they were written.
 */
#include "Game/World/ConditionManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "tests/Support/GameTest.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
class SaveStreamTest : public GameTest
{};

enum class Mood : int32_t
{
  Calm = 0,
  Angry = 7
};

// Contains every type that can be saved, with one function for writing and reading.
struct Record
{
  bool isOpen = false;
  int32_t count = 0;
  uint32_t mask = 0;
  float length = 0.0f;
  Mood mood = Mood::Calm;
  hkvVec3 place;
  VString name;
  std::vector<hkvVec3> way;
  FlagSet flags;

  // The order of these calls is the layout of the data. Changing it makes data written before
  // unreadable.
  void Exchange(VaelSaveGame& stream)
  {
    const SaveStreamScope scope(stream);
    SaveGameExchangeBool(isOpen);
    SaveGameExchangeInt(count);
    SaveGameExchangeInt(mask);
    SaveGameExchangeFloat(length);
    SaveGameExchangeEnum(mood);
    SaveGameExchangeVec3(place);
    SaveGameExchangeString(name);
    SaveGameExchangeVec3List(way);
    SerializeFlagSet(flags);
  }
};
}

TEST_F(SaveStreamTest, ReadsBackWhatWasWritten)
{
  // The negative count and the mask with its highest bit set would reveal a wrong conversion
  // between signed and unsigned.
  Record saved{true, -5, 0x80000001u, 0.1f, Mood::Angry, {1, 2, 3}, "yard", {{4, 5, 6}, {7, 8, 9}}, {}};
  saved.flags.Add("Seen");
  saved.flags.Add("Alarm");
  VaelSaveGame stream;
  saved.Exchange(stream);
  // One byte for the bool, four values of 4 bytes, 12 for the place and 5 for "yard". Then each
  // list has a 4-byte count before its entries: two points, and the names "alarm" and "seen" with
  // one extra byte each. That makes 77.
  EXPECT_EQ(stream.GetPosition(), 1u + 4 * 4 + 12 + 5 + (4 + 2 * 12) + (4 + 6 + 5)) << "values only, without padding";

  Record loaded;
  // Old content must be replaced, not extended.
  loaded.way.resize(5);
  loaded.flags.Add("old");
  VaelSaveGame reader(stream.TakeData());
  loaded.Exchange(reader);
  EXPECT_TRUE(loaded.isOpen);
  EXPECT_EQ(loaded.count, saved.count);
  EXPECT_EQ(loaded.mask, saved.mask);
  EXPECT_EQ(loaded.length, saved.length);
  EXPECT_EQ(loaded.mood, saved.mood);
  EXPECT_EQ(loaded.place, saved.place);
  EXPECT_EQ(loaded.name, saved.name);
  EXPECT_EQ(loaded.way, saved.way);
  // Names come back in lower case and sorted, though "Seen" was added first.
  EXPECT_THAT(loaded.flags.GetNames(), ElementsAre("alarm", "seen"));
  EXPECT_EQ(reader.GetRemaining(), 0u);
  EXPECT_FALSE(reader.HasOverrun());
  EXPECT_FALSE(GetSaveStream());
}

// If the data is cut off at any place, the record must contain the remaining values and then nothing, even if the data
// promises more entries.
TEST_F(SaveStreamTest, ReadsNothingBeyondTheEnd)
{
  VaelSaveGame stream;
  Record{true, 1, 2, 3.0f, Mood::Angry, {1, 1, 1}, "yard", {{4, 5, 6}}, {}}.Exchange(stream);
  for (size_t length = 0; length < stream.GetData().size(); ++length)
  {
    VaelSaveGame reader({stream.GetData().begin(), stream.GetData().begin() + static_cast<std::ptrdiff_t>(length)});
    Record loaded;
    loaded.Exchange(reader);
    EXPECT_TRUE(reader.HasOverrun()) << length;
    // The name ends at byte 34, which is 1 + 16 + 12 + 5. If even one byte of it is missing, it
    // must be empty rather than shortened.
    EXPECT_EQ(loaded.name, length < 34 ? "" : "yard") << length;
  }

  // The count is followed by 13 bytes, enough for one point of 12 bytes. A huge count must
  // therefore give one point or a block of 13 bytes, and a negative count nothing.
  for (const int32_t count : {INT32_MAX, -1})
  {
    VaelSaveGame damaged;
    damaged.Write(&count, sizeof count);
    damaged.Write("abcdefghijklm", 13);
    std::vector<hkvVec3> way;
    VaelSaveGame(damaged.GetData()).ReadVec3List(way);
    EXPECT_EQ(way.size(), count < 0 ? 0u : 1u);
    VaelSaveGame reader(damaged.GetData());
    EXPECT_EQ(reader.ReadBlock().GetRemaining(), count < 0 ? 0u : 13u);
    EXPECT_TRUE(reader.HasOverrun());
  }
}

TEST_F(SaveStreamTest, NamesObjectsByTheirReferences)
{
  VisBaseEntity_cl* guard = Spawn("VisBaseEntity_cl");
  guard->SetUniqueID(12);
  VisBaseEntity_cl* thief = Spawn("VisBaseEntity_cl");
  thief->SetUniqueID(13);
  VaelSaveGame stream;
  {
    const SaveStreamScope scope(stream);
    WriteObjectReferenceString(guard);
    WriteObjectReferenceString(nullptr);
    WriteEntityWeakRef(stream, guard);
    WriteEntityWeakRef(stream, thief);
  }
  // Its reference is already written, but there is no such entity any more when it is read.
  thief->DisposeObject();

  VaelSaveGame reader(stream.TakeData());
  const SaveStreamScope scope(reader);
  EXPECT_EQ(ReadObjectReferenceString(), guard);
  EXPECT_EQ(ReadObjectReferenceString(), nullptr);
  VWeakPtr<VisBaseEntity_cl> entity;
  ReadEntityWeakRef(reader, entity);
  EXPECT_EQ(entity.Get(), guard);
  // The pointer still holds the guard from the previous call, so a reference that isn't found must
  // clear it.
  ReadEntityWeakRef(reader, entity);
  EXPECT_FALSE(entity);
}
