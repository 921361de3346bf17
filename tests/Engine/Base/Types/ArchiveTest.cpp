/*
 * Tests how typed objects are written to a stream and read back, including the objects they own,
 * the ones they merely refer to, and damaged data. The fixture registers the module with the test
 * classes and keeps the stream in a clipboard, where Write, Patch and Read work on it in turn.
 * Objects are checked one by one, so a broken object reads as null while the rest of the stream
 * stays usable.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/Types/Archive.h"

#include <gtest/gtest.h>

namespace
{
constinit VModule TestModule("Test");

enum class Temper : uint8_t
{
  Calm,
  Angry
};

class Guard : public VTypedObject
{
  V_DECLARE_CLASS

public:
  // Serves both directions, so the order of these calls is the order in the stream.
  void Serialize(VArchive& archive) override
  {
    archive.ExchangeVersion(2);
    archive.Exchange(m_Name, m_Mood, m_Position, m_Route, m_Pet);
    // Keeps only the link; the object itself has to be written elsewhere in the stream to be found
    // again.
    archive.ExchangeReference(m_Friend);
  }

  VString m_Name;
  Temper m_Mood = Temper::Calm;
  hkvVec3 m_Position;
  std::vector<int> m_Route;
  VSmartPtr<Guard> m_Pet;  // written together with its owner
  Guard* m_Friend = nullptr;
};

class Ghost : public Guard
{
  V_DECLARE_CLASS
};

V_DEFINE_CLASS(Guard, VTypedObject, TestModule);
V_DEFINE_CLASS(Ghost, Guard, TestModule);

class ArchiveTest : public testing::Test
{
protected:
  ArchiveTest() { Vision::RegisterModule(&TestModule); }
  ~ArchiveTest() override { Vision::UnregisterModule(&TestModule); }

  template <typename Action>
  void Write(Action action)
  {
    const std::unique_ptr<IVFileOutStream> stream = m_Clipboard.OpenForWriting("stream");
    // The small buffer of 16 makes even these short streams cross its border. The archive is
    // declared after the stream and so goes away before it.
    VArchive archive("test", stream.get(), 16);
    action(archive);
  }
  template <typename Action>
  void Read(Action action)
  {
    const std::unique_ptr<IVFileInStream> stream = m_Clipboard.OpenForReading("stream");
    VArchive archive("test", stream.get(), 16);
    action(archive);
  }

  // Replaces the first occurrence in the stream.
  void Patch(std::string_view old, std::string_view replacement)
  {
    const std::unique_ptr<IVFileInStream> stream = m_Clipboard.OpenForReading("stream");
    std::string bytes(static_cast<size_t>(stream->GetSize()), '\0');
    stream->Read(bytes.data(), bytes.size());
    // Overwrites as many bytes as the replacement has, so everything behind it keeps its place. If
    // the old text is not found, replace throws.
    bytes.replace(bytes.find(old), replacement.size(), replacement);
    m_Clipboard.OpenForWriting("stream")->WriteText(bytes);
  }

  VClipboard m_Clipboard{"test"};
};
}

TEST_F(ArchiveTest, ObjectsComeBackWithWhatTheyOwnAndMention)
{
  const VSmartPtr<Guard> guard = new Guard;
  guard->m_Name = "Corin";
  guard->m_Mood = Temper::Angry;
  guard->m_Position = {1.0f, 2.0f, 3.0f};
  guard->m_Route = {4, 5, 6};
  guard->m_Pet = new Ghost;
  guard->m_Pet->m_Name = "a name that is longer than the buffer";
  // The pet refers back to its owner, which is still being read when this link is met.
  guard->m_Pet->m_Friend = guard;
  Write([&](VArchive& archive) {
    archive.WriteObject(guard);
    // Writing the same object again must give the same pointer on reading, not a second copy.
    archive.WriteObject(guard);
    archive.WriteObject(nullptr);
    archive << 77;
  });

  Read([&](VArchive& archive) {
    const VSmartPtr<VTypedObject> object = archive.ReadObject();
    const Guard* read = VCast<Guard>(object.Get());
    ASSERT_TRUE(read);
    EXPECT_EQ(read->m_Name, "Corin");
    EXPECT_EQ(read->m_Mood, Temper::Angry);
    EXPECT_EQ(read->m_Position, guard->m_Position);
    EXPECT_EQ(read->m_Route, guard->m_Route);
    EXPECT_EQ(read->m_Pet->GetTypeId(), &Ghost::s_Type);
    EXPECT_EQ(read->m_Pet->m_Name, guard->m_Pet->m_Name);
    EXPECT_EQ(read->m_Pet->m_Friend, read);
    EXPECT_EQ(archive.ReadObject(), object) << "named, not copied";
    EXPECT_EQ(archive.ReadObject(), nullptr);
    int number = 0;
    archive >> number;
    EXPECT_EQ(number, 77);
    EXPECT_FALSE(archive.HasFailed());
    // Reading past the end fails and sets the number to zero instead of leaving 77.
    archive >> number;
    EXPECT_TRUE(archive.HasFailed()) << "the end";
    EXPECT_EQ(number, 0);
  });
}

TEST_F(ArchiveTest, ABadObjectCostsOnlyItself)
{
  const VSmartPtr<Ghost> ghost = new Ghost;
  // The pet is stored inside the ghost, so it is lost together with it, and the later reference to
  // it reads as null.
  ghost->m_Pet = new Guard;
  const VSmartPtr<Guard> broken = new Guard;
  broken->m_Name = "broken";
  const VSmartPtr<Guard> guard = new Guard;
  guard->m_Name = "last";
  Write([&](VArchive& archive) {
    archive.WriteObject(ghost);
    archive.WriteObject(broken);
    archive.WriteObject(guard);
    archive.WriteObjectReference(ghost->m_Pet);
    archive.WriteObjectReference(guard);
  });
  // The new name has the same five letters in length, so only the class lookup fails.
  Patch("Ghost", "Gone!");                                   // an unknown class
  // The text is stored as a four-byte length, 6, followed by its letters. Just the length is
  // replaced, by 0x7fffffff. The size 10 is given because the zeros would otherwise end the search
  // text early.
  Patch({"\x06\0\0\0broken", 10}, {"\xff\xff\xff\x7f", 4});  // a text longer than the file

  Read([&](VArchive& archive) {
    EXPECT_EQ(archive.ReadObject(), nullptr);
    EXPECT_EQ(archive.ReadObject(), nullptr);
    const VSmartPtr<VTypedObject> last = archive.ReadObject();
    ASSERT_TRUE(last);
    EXPECT_EQ(VCast<Guard>(last.Get())->m_Name, "last");
    EXPECT_EQ(archive.ReadObjectReference(), nullptr);
    EXPECT_EQ(archive.ReadObjectReference(), last);
    EXPECT_FALSE(archive.HasFailed());
  });
}

TEST_F(ArchiveTest, LengthsAndVersionsAreChecked)
{
  Write([](VArchive& archive) { archive << 1000000 << 3 << 1 << 2; });
  std::vector<int> numbers{7};
  Read([&](VArchive& archive) {
    // The count of 1000000 exceeds what the stream holds, so the vector ends up empty and loses
    // its old 7.
    archive.Exchange(numbers);
    EXPECT_TRUE(archive.HasFailed());
    EXPECT_TRUE(numbers.empty());
  });
  Read([](VArchive& archive) {
    EXPECT_EQ(archive.ExchangeVersion(1000000), 1000000);
    // The stored version 3 is above the highest one known here, 2.
    EXPECT_EQ(archive.ExchangeVersion(2), 0) << "written by a newer program";
    EXPECT_TRUE(archive.HasFailed());
  });
}
