#pragma once

#include "Engine/Scene/Meshes/StaticMesh.h"

#include <array>

class VaelDockingObject;

// A character that uses a docking object holds this reference. It stays valid when the object is unloaded meanwhile.
class LedgeOccupancy : public VRefTarget
{
public:
  explicit LedgeOccupancy(VaelDockingObject& object) : m_Object(&object) {}
  VaelDockingObject* GetObject() const { return m_Object; }  // null if the object no longer exists

private:
  friend class VaelDockingObject;
  VaelDockingObject* m_Object;
};

// Sides of the mesh's bounding box, in the order of the level files.
enum class DockingSide
{
  PlusX,
  PlusY,
  MinusY,
  MinusX
};
inline constexpr int kDockingSideCount = 4;

// An invisible static mesh along a wall or an edge. Characters can use those sides of its box that are enabled.
class VaelDockingObject : public VisStaticMeshInstance_cl, public IVisCallbackHandler_cl
{
  V_DECLARE_CLASS

public:
  VaelDockingObject();
  ~VaelDockingObject() override;
  static void VaelDockingObject_BuildVarList(VARIABLE_LIST& list);

  // Life
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { OnLoaded(); }
  virtual void OnLoaded();

  void SetUsable(bool isUsable);  // false while the object's layer is hidden
  bool IsUsable() const { return m_IsUsable; }
  bool HasSide(DockingSide side) const { return m_HasSide[static_cast<size_t>(side)]; }
  LedgeOccupancy* GetOccupancy();  // created on first use

  // Debugging
  void SetShown(bool isShown);
  void OnHandleCallback(IVisCallbackDataObject_cl* data) override;

protected:
  void OnDispose() override;
  virtual void OnUsableChanged() {}

private:
  template <DockingSide Side>
  static void AddSideVariable(VARIABLE_LIST& list, const char* name, const char* helpText);
  void DrawSides() const;

  std::array<bool, kDockingSideCount> m_HasSide{};
  std::array<int32_t, 2> m_Values{};  // stored in levels, but not used
  bool m_IsUsable = true;
  bool m_IsShown = false;
  VSmartPtr<LedgeOccupancy> m_Occupancy;
};
