/*
 * Reads the input as a sequence of archived objects, writes the first one back and reads it again.
 * Box covers the kinds of data an archive exchanges, including nested objects and a weak
 * reference. Boxes can own each other in circles, so s_Living records them and FreeEverything
 * disposes of them after each input.
 */
#include "Engine/Base/Files/Files.h"
#include "Engine/Base/Math/Curve.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Scene/Component.h"

#include <cstdlib>
#include <set>

namespace
{
constinit VModule FuzzModule("Fuzz");

class Box : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  Box()
  {
    HoldInScene();
    s_Living.insert(this);
  }
  ~Box() override { s_Living.erase(this); }
  void Serialize(VArchive& archive) override
  {
    VisTypedEngineObject_cl::Serialize(archive);
    archive.ExchangeVersion(1);
    archive.Exchange(m_IsOpen, m_Name, m_Lengths, m_Labels, m_Curve, m_Content);
    archive.ExchangeReference(m_Lid);
  }
  // Dropping the content here breaks circles of boxes, which reference counts alone would keep
  // alive.
  void LeaveScene() override { m_Content = nullptr; }

  static inline std::set<Box*> s_Living;

private:
  bool m_IsOpen = false;
  VString m_Name;
  std::vector<double> m_Lengths;
  std::vector<VString> m_Labels;
  VCurve2D m_Curve;
  VSmartPtr<Box> m_Content;
  VWeakPtr<IVObjectComponent> m_Lid;
};

class Lid : public IVObjectComponent
{
  V_DECLARE_CLASS
};

V_DEFINE_CLASS(Box, VisTypedEngineObject_cl, FuzzModule);
V_DEFINE_CLASS(Lid, IVObjectComponent, FuzzModule);

VSmartPtr<VTypedObject> Read(VClipboard& clipboard)
{
  const VInStreamPtr stream = clipboard.OpenForReading("input");
  VArchive archive("fuzz", stream.get(), 64);
  VSmartPtr<VTypedObject> first = archive.ReadObject();
  // Reading stops only when the archive fails, so running out of input has to count as a failure.
  while (!archive.HasFailed())
    archive.ReadObject();
  return first;
}

void FreeEverything()
{
  while (!Box::s_Living.empty())
  {
    // Iterates over a copy, because the destructor of a box erases it from s_Living.
    for (Box* box : std::set<Box*>(Box::s_Living))
      box->DisposeObject();
    VisTypedEngineObject_cl::FreeDisposedObjects();
  }
}
}

// Any bytes can be read as objects, or are refused. Objects that were read can be written and read again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
  Vision::RegisterModule(&FuzzModule);
  VClipboard clipboard("fuzz");
  clipboard.OpenForWriting("input")->Write(data, size);
  VSmartPtr<VTypedObject> object = Read(clipboard);
  if (object)
  {
    {
      // The inner scope closes the archive and its stream before the result is read.
      const VOutStreamPtr stream = clipboard.OpenForWriting("input");
      VArchive archive("fuzz", stream.get());
      archive.WriteObject(object);
    }
    if (!Read(clipboard))
      std::abort();
  }
  // This reference must go first: FreeEverything repeats until no box is left.
  object = nullptr;
  FreeEverything();
  return 0;
}
