/*
 * Keeps a list of the boxes in the scene and works out their world-space bounds on demand. A box
 * joins the list when it is constructed and leaves it in LeaveScene or, at the latest, in its
 * destructor.
 */
#include "Engine/Base/Math/Matrix.h"
#include "Engine/Render/Visibility/Visibility.h"

V_DEFINE_CLASS(VisVisibilityObjectAABox_cl, VisObject3D_cl, Vision::EngineModule);

static std::vector<VisVisibilityObjectAABox_cl*>& GetBoxList()
{
  static auto& boxes = *new std::vector<VisVisibilityObjectAABox_cl*>;  // boxes may outlast main
  return boxes;
}

const std::vector<VisVisibilityObjectAABox_cl*>& VisVisibilityObjectAABox_cl::GetBoxes()
{
  return GetBoxList();
}

void VisObject3DVisData_cl::UpdateNodeList(std::span<VisVisibilityZone_cl* const> zones)
{
  m_Zones.assign(zones.begin(), zones.end());
}

VisVisibilityObjectAABox_cl::VisVisibilityObjectAABox_cl(int testFlags) : m_TestFlags(testFlags)
{
  GetBoxList().push_back(this);
}

VisVisibilityObjectAABox_cl::~VisVisibilityObjectAABox_cl()
{
  std::erase(GetBoxList(), this);
}

void VisVisibilityObjectAABox_cl::LeaveScene()
{
  VisObject3D_cl::LeaveScene();
  // The destructor erases the box again, which does nothing once it is gone from the list.
  std::erase(GetBoxList(), this);
}

void VisVisibilityObjectAABox_cl::SetLocalBoundingBox(const hkvAlignedBBox& box)
{
  m_LocalBox = box;
  m_IsBoxStale = true;
}

const hkvAlignedBBox& VisVisibilityObjectAABox_cl::GetBoundingBox() const
{
  // Moving the box or changing its local bounds only sets the flag, so several changes between two
  // reads cost one transformation.
  if (m_IsBoxStale)
    m_Box = m_LocalBox.GetTransformed(hkvMat4(GetRotationMatrix(), GetPosition()));
  m_IsBoxStale = false;
  return m_Box;
}
