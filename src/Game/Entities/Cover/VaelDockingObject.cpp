/*
 * Keeps the state that covers and ledges share: which faces of the box are enabled, whether the
 * object is usable, and who refers to it. Serialize fills the sides, then the deserialization
 * callback runs OnLoaded. Later changes of usability, also those from a saved game, pass through
 * SetUsable, which informs derived classes. For debugging, SetShown subscribes the object to the
 * end of the scene update, where its faces are drawn.
 */
#include "Game/Entities/Cover/VaelDockingObject.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Base/Vision.h"
#include "Engine/Render/Overlay/DebugDraw.h"
#include "Game/App/GameModule.h"
#include "Game/World/ObjectKinds.h"
#include "Game/World/Saves/SaveStream.h"

#include <utility>

V_DEFINE_CLASS(VaelDockingObject, VisStaticMeshInstance_cl, GameModule);
V_REGISTER_VARIABLES(VaelDockingObject, VaelDockingObject_BuildVarList, "A place that characters can use");

// The value goes through a local variable and SetUsable, so a state changed by the stream also
// reaches OnUsableChanged. An unchanged one has no effect.
static void ExchangeUsable(VaelSaveGame& stream, VaelDockingObject& object)
{
  bool isUsable = object.IsUsable();
  stream.Exchange(isUsable);
  object.SetUsable(isUsable);
}

static const bool s_IsDockingObjectKindRegistered =
    RegisterObjectKind<VaelDockingObject>({&VaelDockingObject::SetUsable, ExchangeUsable});

template <DockingSide Side>
void VaelDockingObject::AddSideVariable(VARIABLE_LIST& list, const char* name, const char* helpText)
{
  // Side is a template argument, so the lambda needs no capture and each side gets its own
  // accessor.
  const VMemberAccess access = [](VTypedObject& object) -> void* {
    return &static_cast<VaelDockingObject&>(object).m_HasSide[static_cast<size_t>(Side)];
  };
  list.Add(VisVariable_cl::NewVariable(name, helpText, VULPTYPE_BOOL, access, "FALSE", sizeof(bool)));
}

// Levels set the sides through these variables.
void VaelDockingObject::VaelDockingObject_BuildVarList(VARIABLE_LIST& list)
{
  VisStaticMeshInstance_BuildVarList(list);
  AddSideVariable<DockingSide::PlusX>(list, "SidePlusX", "The face at the box's maximum x can be used");
  AddSideVariable<DockingSide::PlusY>(list, "SidePlusY", "The face at its maximum y");
  AddSideVariable<DockingSide::MinusY>(list, "SideMinusY", "The face at its minimum y");
  AddSideVariable<DockingSide::MinusX>(list, "SideMinusX", "The face at its minimum x");
}

// Life

VaelDockingObject::VaelDockingObject()
{
  SetShown(false);
}

VaelDockingObject::~VaelDockingObject() = default;

void VaelDockingObject::Serialize(VArchive& archive)
{
  VisStaticMeshInstance_cl::Serialize(archive);
  // The order of these exchanges is the file format: version, two numbers, then the four sides in
  // the order of DockingSide. The unused numbers must stay, or the sides would be read from the
  // wrong place.
  const int version = archive.ExchangeVersion(2);
  archive.Exchange(m_Values[0], m_Values[1]);
  for (bool& hasSide : m_HasSide)
    archive.ExchangeBoolAsInt(hasSide);
  VString oldName;  // only stored in version 1
  if (version == 1)
    archive.Exchange(oldName);
}

// Switches the collision off, because the wall or object beside it collides already.
void VaelDockingObject::OnLoaded()
{
  SetSolid(false);
  // With an unchanged value, this leaves the callback alone and only sets the visibility mask
  // again.
  SetShown(m_IsShown);
}

void VaelDockingObject::OnDispose()
{
  // Characters may hold the occupancy longer than this object exists. Clearing the pointer makes
  // GetObject return null for them.
  if (m_Occupancy)
    m_Occupancy->m_Object = nullptr;
  VisStaticMeshInstance_cl::OnDispose();
}

void VaelDockingObject::SetUsable(bool isUsable)
{
  if (std::exchange(m_IsUsable, isUsable) != isUsable)
    OnUsableChanged();
}

LedgeOccupancy* VaelDockingObject::GetOccupancy()
{
  // After disposal no new occupancy is created, since OnDispose, which clears the pointer, has
  // already run. Callers then get the old one, or null if there was none.
  if (!m_Occupancy && !IsDisposed())
    m_Occupancy = new LedgeOccupancy(*this);
  return m_Occupancy;
}

// Debugging

void VaelDockingObject::SetShown(bool isShown)
{
  // Registers or deregisters only on a real change, so repeated calls don't subscribe twice. The
  // mask below is set in every case.
  if (isShown != m_IsShown && isShown)
    Vision::Callbacks.OnUpdateSceneFinished.RegisterCallback(this);
  else if (isShown != m_IsShown)
    Vision::Callbacks.OnUpdateSceneFinished.DeregisterCallback(this);
  m_IsShown = isShown;
  SetVisibleBitmask(isShown ? kDefaultVisibleBitmask : 0);
}

void VaelDockingObject::OnHandleCallback(IVisCallbackDataObject_cl* data)
{
  if (data->m_pSender == &Vision::Callbacks.OnUpdateSceneFinished && m_IsShown && GetMesh())
    DrawSides();
}

void VaelDockingObject::DrawSides() const
{
  constexpr VColorRef kEnabled(0, 255, 0, 200), kDisabled(255, 0, 0, 200);
  constexpr float kGap = 1.0f;  // distance to the wall behind it
  hkvAlignedBBox box = GetMesh()->GetBoundingBox();
  // The box is a copy, so the mesh keeps its own. It grows sideways but not in height: x from -50
  // to 50 becomes -51 to 51.
  box.m_vMin -= hkvVec3(kGap, kGap, 0);
  box.m_vMax += hkvVec3(kGap, kGap, 0);
  const struct
  {
    DockingSide side;
    hkvVec2 start, end;
  } kFaces[] = {{DockingSide::PlusX, {box.m_vMax.x, box.m_vMin.y}, {box.m_vMax.x, box.m_vMax.y}},
                {DockingSide::PlusY, {box.m_vMin.x, box.m_vMax.y}, {box.m_vMax.x, box.m_vMax.y}},
                {DockingSide::MinusY, {box.m_vMin.x, box.m_vMin.y}, {box.m_vMax.x, box.m_vMin.y}},
                {DockingSide::MinusX, {box.m_vMin.x, box.m_vMin.y}, {box.m_vMin.x, box.m_vMax.y}}};
  const auto corner = [&](const hkvVec2& place, float height) {
    return GetTransform().TransformPoint({place.x, place.y, height});
  };
  for (const auto& face : kFaces)
  {
    const hkvVec3 start = corner(face.start, box.m_vMin.z), oppositeEnd = corner(face.end, box.m_vMax.z);
    const VColorRef color = HasSide(face.side) ? kEnabled : kDisabled;
    // Both triangles share the diagonal from the lower start to the upper end, and together fill
    // the face.
    VDebugDraw::Triangle(start, corner(face.end, box.m_vMin.z), oppositeEnd, color, true);
    VDebugDraw::Triangle(start, oppositeEnd, corner(face.start, box.m_vMax.z), color, true);
  }
}
