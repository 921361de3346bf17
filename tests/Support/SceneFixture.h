/*
 * Keeps the objects of a test alive and cleans them up. Add, AddAt and Copy put what they return
 * into one list of smart pointers, so a test works with raw pointers and deletes nothing. RunFrame
 * steps the scene by hand, and the destructor empties the list and ends a last frame.
 */
#pragma once

#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Entity.h"
#include "tests/Support/HeardErrors.h"

#include <gtest/gtest.h>

// A scene that ends with the test.
class SceneFixture : public testing::Test
{
protected:
  ~SceneFixture() override
  {
    // Each object is disposed while the list still holds its reference, so the pointer stays valid
    // during the call.
    for (const VSmartPtr<VisTypedEngineObject_cl>& object : m_Objects)
      object->DisposeObject();
    m_Objects.clear();
    VisElementManager_cl::EndFrame();
  }

  template <typename T, typename... Arguments>
  T* Add(Arguments... arguments)
  {
    T* object = new T(arguments...);
    m_Objects.emplace_back(object);
    return object;
  }
  template <typename T = VisObject3D_cl>
  T* AddAt(const hkvVec3& position)
  {
    T* object = Add<T>();
    object->SetPosition(position);
    return object;
  }

  static void RunFrame()
  {
    VisElementManager_cl::RunPreThink();
    VisElementManager_cl::RunThink();
    VisElementManager_cl::EndFrame();
  }

  // Writes the object to an archive, and returns the object that is read from it.
  template <typename T>
  T* Copy(T* object)
  {
    // The inner block destroys the archive and then its stream, so writing has ended before the
    // clipboard is opened for reading.
    VClipboard clipboard("test");
    {
      const std::unique_ptr<IVFileOutStream> stream = clipboard.OpenForWriting("copy");
      VArchive archive("copy", stream.get());
      archive.WriteObject(object);
    }
    const std::unique_ptr<IVFileInStream> stream = clipboard.OpenForReading("copy");
    VArchive archive("copy", stream.get());
    T* copy = VCast<T>(archive.ReadObject().Get());
    // An object that is not a T gives null, which is returned but not kept.
    if (copy)
      m_Objects.emplace_back(copy);
    return copy;
  }

  HeardErrors m_Errors;

private:
  std::vector<VSmartPtr<VisTypedEngineObject_cl>> m_Objects;
};

inline void ExpectNear(const hkvVec3& actual, const hkvVec3& expected, float tolerance = 0.01f)
{
  EXPECT_LT(actual.GetDistanceTo(expected), tolerance)
      << "is " << actual.x << "/" << actual.y << "/" << actual.z << ", not " << expected.x << "/" << expected.y << "/"
      << expected.z;
}
