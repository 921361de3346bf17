#pragma once

#include "Engine/Scene/Object3D.h"

enum AnnotationBoxType : int32_t
{
  kAnnotationBox_Include = 0,   // the avatar may leap here
  kAnnotationBox_Exclude = 1,   // the avatar may not leap here
  kAnnotationBox_CamperBox = 2  // enemies wait for the avatar here
};

// A box that marks an area for the game. It begins at its position and extends along its positive local axes.
class VaelAnnotationBox : public VisObject3D_cl
{
  V_DECLARE_CLASS

public:
  static void VaelAnnotationBox_BuildVarList(VARIABLE_LIST& list);
  void Serialize(VArchive& archive) override;
  bool WantsDeserializationCallback() const override { return true; }
  void OnDeserializationCallback() override { Register(); }

  bool ContainsPoint(const hkvVec3& point) const;  // includes the boundary

  // Add the box to the systems that use it, and remove it again
  virtual void Register();
  virtual void Unregister();

  AnnotationBoxType m_eBoxType = kAnnotationBox_Include;
  hkvVec3 m_vSize;  // lengths along the local axes

protected:
  void OnDispose() override;

private:
  void Announce(VisCallback_cl& callback);

  bool m_IsRegistered = false;
};
