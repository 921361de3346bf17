/*
 * Tests that colors, vectors, matrices, quaternions and curves survive a trip through an archive
 * and take exactly the expected number of bytes. Serialize is one function for both directions, so
 * the loaded values are read in the order in which the saved ones were written.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Color.h"
#include "Engine/Base/Math/Curve.h"
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Base/Types/Archive.h"

#include <gtest/gtest.h>

namespace
{
// Values of an object, with one function for writing and reading.
struct Values
{
  VColorRef color;
  hkvVec3 position;
  hkvMat3 rotation;
  hkvQuat orientation;
  VSmartPtr<Curve2D> curve;
  VSmartPtr<Curve2D> missingCurve;

  void Serialize(VArchive& archive)
  {
    archive.Exchange(color);
    archive.Exchange(position);
    archive.Exchange(rotation);
    archive.Exchange(orientation);
    ExchangeCurve(archive, curve);
    ExchangeCurve(archive, missingCurve);
  }
};
}

TEST(VArchive, KeepsValueTypes)
{
  Values saved;
  saved.color = VColorRef(1, 2, 3, 4);
  saved.position = {1.5f, -2, 1e9f};
  // Distinct numbers make swapped components show up.
  saved.rotation = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
  saved.orientation = {0.5f, -0.5f, 0.5f, -0.5f};
  saved.curve = new Curve2D;
  saved.curve->AddPoint({{0, 1}, {2, 3}, {4, 5}});
  saved.curve->AddPoint({{6, 7}, {8, 9}, {10, 11}});

  VClipboard clipboard("values");
  {
    // The inner scope closes the archive and then the stream before the clipboard is opened for
    // reading.
    const VOutStreamPtr stream = clipboard.OpenForWriting("test");
    VArchive archive("test", stream.get());
    archive << saved;
  }
  const VInStreamPtr stream = clipboard.OpenForReading("test");
  // Color, vector, matrix and quaternion come first. A curve is a count of 4 bytes plus 24 for
  // each point, which has three pairs of floats; the missing curve is just a count.
  EXPECT_EQ(stream->GetSize(), 4 + 12 + 36 + 16 + (4 + 2 * 24) + 4);
  VArchive archive("test", stream.get());
  Values loaded;
  archive >> loaded;

  EXPECT_FALSE(archive.HasFailed());
  EXPECT_EQ(loaded.color, saved.color);
  EXPECT_EQ(loaded.position, saved.position);
  EXPECT_EQ(loaded.rotation, saved.rotation);
  EXPECT_EQ(loaded.orientation, saved.orientation);
  ASSERT_EQ(loaded.curve->GetPointCount(), 2);
  EXPECT_EQ(loaded.curve->GetPoint(1).position, hkvVec2(6, 7));
  EXPECT_EQ(loaded.curve->GetPoint(1).tangentIn, hkvVec2(8, 9));
  EXPECT_EQ(loaded.curve->GetPoint(1).tangentOut, hkvVec2(10, 11));
  // A null curve is written like one without points and comes back as an empty object, not as
  // null.
  ASSERT_TRUE(loaded.missingCurve);
  EXPECT_FALSE(loaded.missingCurve->HasPoints());
}
