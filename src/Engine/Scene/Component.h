#pragma once

#include "Engine/Scene/TypedEngineObject.h"

// Base of components, which add behaviour to a scene object. The owner references it from AddComponent to
// RemoveComponent.
class IVObjectComponent : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  static void IVObjectComponent_BuildVarList(VARIABLE_LIST& list);  // "ComponentID"
  void DisposeObject() override;                                    // also removes the component from its owner

  VisTypedEngineObject_cl* GetOwner() const { return m_Owner; }  // null while the component is not attached
  VisZoneResource_cl* GetParentZone() const override;            // the component's own zone, or that of its owner
  virtual void SetOwner(VisTypedEngineObject_cl* owner) { m_Owner = owner; }
  // Returns whether the component can be attached to the object. If not, appends the reason to errorText.
  virtual bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText);

  // ID strings distinguish components of the same class. Each is interned as a number for the whole run; "" is 0.
  static int RegisterStringID(const char* text);
  static const char* GetIDString(int id);  // "" for unknown numbers
  int GetComponentID() const { return RegisterStringID(m_ComponentID.AsChar()); }
  const VString& GetComponentIDText() const { return m_ComponentID; }
  void SetComponentIDText(const VString& text) { m_ComponentID = text; }

  // A component created by code is not archived, unless it also came from a scene file.
  void SetMadeByCode(bool madeByCode) { m_IsMadeByCode = madeByCode; }
  bool IsMadeByCode() const { return m_IsMadeByCode; }
  bool IsFromSceneFile() const { return m_IsFromSceneFile; }
  void SetFromSceneFile() { m_IsFromSceneFile = true; }
  bool IsArchived() const { return !m_IsMadeByCode || m_IsFromSceneFile; }

private:
  VisTypedEngineObject_cl* m_Owner = nullptr;
  VString m_ComponentID;
  bool m_IsMadeByCode = false;
  bool m_IsFromSceneFile = false;
};
