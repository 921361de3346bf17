#pragma once

#include "Engine/Scene/TypedEngineObject.h"

// A part that adds something to an object of the scene. The object holds it from AddComponent to RemoveComponent.
class IVObjectComponent : public VisTypedEngineObject_cl
{
  V_DECLARE_CLASS

public:
  static void IVObjectComponent_BuildVarList(VARIABLE_LIST& list);  // "ComponentID"
  void DisposeObject() override;                                    // also leaves its owner

  VisTypedEngineObject_cl* GetOwner() const { return m_Owner; }  // null while it belongs to nobody
  VisZoneResource_cl* GetParentZone() const override;            // its own, else its owner's
  virtual void SetOwner(VisTypedEngineObject_cl* owner) { m_Owner = owner; }
  // Whether it fits the object; else why not, appended to the text.
  virtual bool CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText);

  // Texts by which components of one class are told apart. Each has one number for the whole run; "" has 0.
  static int RegisterStringID(const char* text);
  static const char* GetIDString(int id);  // "" for unknown numbers
  int GetComponentID() const { return RegisterStringID(m_ComponentID.AsChar()); }
  void SetComponentID(int id) { m_ComponentID = GetIDString(id); }
  const VString& GetComponentIDText() const { return m_ComponentID; }
  void SetComponentIDText(const VString& text) { m_ComponentID = text; }

  // Made by code: archives leave it out, unless a scene's file brought it.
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
