/*
 * Turns a text or an object into a tracker that works out a position and orientation at each
 * query. CreatePositionTracker() expands cutscene parameters, then offers the text to the create
 * functions in turn and returns the first tracker that one of them makes. Markers and calculated
 * places call it again for the place at the end of their text, so an outer tracker owns the inner
 * one. Objects, path nodes and cutscenes are held as plain pointers and must outlive the tracker.
 */
#include "Game/World/References/PositionTracker.h"

#include "Engine/Scene/Entity.h"
#include "Engine/Scene/Meshes/CollisionToolkit.h"
#include "Engine/Scene/Meshes/Mesh.h"
#include "Engine/Scene/Meshes/Skeleton.h"
#include "Engine/Scene/Path.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/Animations/Steering/VaelSteerer.h"
#include "Game/App/MathHelpers.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/CutsceneProfiling.h"
#include "Game/World/References/ObjectReference.h"

namespace
{
using TrackerPtr = std::unique_ptr<PositionTracker>;

// Splits the text at the first separator: returns the part before it and keeps the rest. Returns false if there is no
// separator.
bool TakeUntil(std::string_view& text, char separator, std::string_view& part)
{
  // "Key,Head" gives "Key" and leaves "Head". "Key" and "Key," both leave an empty text, but only
  // the second returns true.
  const size_t end = text.find(separator);
  part = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return end != std::string_view::npos;
}

// Must run before the text is split, so that a comma in the comment isn't taken for a separator:
// "Key#a,b" becomes "Key".
std::string_view WithoutComment(std::string_view text)
{
  return text.substr(0, text.find('#'));
}

template <typename T>
T* Resolve(std::string_view text, Cutscene* cutscene)
{
  // A view into a longer text has no terminating zero of its own, so the part is copied for the
  // call.
  return VCast<T>(ResolveObjectReference(VString(text).AsChar(), cutscene));
}

// Objects

class ObjectPositionTracker : public PositionTracker
{
public:
  explicit ObjectPositionTracker(VisObject3D_cl* object) : m_Object(object) {}
  hkvVec3 GetPosition() const override { return m_Object->GetPosition(); }
  void GetOrientation(hkvVec3& position, hkvQuat& rotation) const override
  {
    position = m_Object->GetPosition();
    rotation = m_Object->GetRotationMatrix().GetQuat();
  }
  VisObject3D_cl* GetObject() const override { return m_Object; }

private:
  VisObject3D_cl* m_Object;
};

TrackerPtr CreateObjectTracker(std::string_view text, Cutscene* cutscene)
{
  VisObject3D_cl* object = Resolve<VisObject3D_cl>(text, cutscene);
  return object ? std::make_unique<ObjectPositionTracker>(object) : nullptr;
}

// Bones

class BonePositionTracker : public PositionTracker
{
public:
  static constexpr int kPivot = -1;

  BonePositionTracker(VisBaseEntity_cl* entity, int bone, bool isExplicit, std::string_view name)
      : m_Entity(entity),
        m_Bone(bone),
        m_IsExplicit(isExplicit),
        m_Name(name)
  {}
  hkvVec3 GetPosition() const override
  {
    hkvVec3 position;
    hkvQuat rotation;
    GetOrientation(position, rotation);
    return position;
  }
  void GetOrientation(hkvVec3& position, hkvQuat& rotation) const override
  {
    // A character's bone number comes from GetGrannyBone(), not from the mesh skeleton, so it
    // isn't passed to the mesh function. If the character provides no pose, its pivot is used.
    const auto* character = VCast<GrannyEntity>(m_Entity);
    if (!character || !character->GetBoneWorldPose(m_Bone, position, rotation))
      m_Entity->GetBoneCurrentWorldSpaceTransformation(character ? kPivot : m_Bone, position, rotation);
  }
  const char* GetBoneName() const override { return m_Name.AsChar(); }
  VisObject3D_cl* GetObject() const override { return m_Entity; }
  bool HasExplicitBone() const override { return m_IsExplicit; }

private:
  VisBaseEntity_cl* m_Entity;
  int m_Bone;
  bool m_IsExplicit;
  VString m_Name;  // "" for the entity's pivot
};

// Returns -1 if there is no such bone. For characters, only the bones in BoneIndices have names.
int FindTrackedBone(const VisBaseEntity_cl& entity, std::string_view name)
{
  if (const auto* character = VCast<GrannyEntity>(&entity))
  {
    // BONE_HEAD is only a start value: the variable is read only if the name was found.
    BoneIndices bone = BONE_HEAD;
    return FindBoneIndexByName(name, bone) ? character->GetGrannyBone(bone) : -1;
  }
  const VisSkeleton_cl* skeleton = entity.GetMesh() ? entity.GetMesh()->GetSkeleton() : nullptr;
  return skeleton ? skeleton->GetBoneIndexByName(name) : -1;
}

// For a character without a head, tracks its pivot instead.
TrackerPtr TrackBone(VisBaseEntity_cl& entity, std::string_view name, bool isExplicit)
{
  const auto* character = VCast<GrannyEntity>(&entity);
  // Only characters are checked here. For other entities, CreateBonePositionTracker() returns null
  // if the bone is missing, and the callers can then follow the whole object.
  const bool lacksBone = character && !character->HasBone(name);
  if (name == "Pivot" || (lacksBone && !isExplicit))
    return std::make_unique<BonePositionTracker>(&entity, BonePositionTracker::kPivot, isExplicit, "");
  return lacksBone ? nullptr : CreateBonePositionTracker(&entity, name, isExplicit);
}

TrackerPtr CreateBoneTracker(std::string_view text, Cutscene* cutscene)
{
  std::string_view reference;
  text = WithoutComment(text);
  // "Key,Hand" is explicit. "Key" and "Key," aren't and get "Head", which TrackBone() may replace
  // by the pivot.
  const bool isExplicit = TakeUntil(text, ',', reference) && !text.empty();
  VisBaseEntity_cl* entity = Resolve<VisBaseEntity_cl>(reference, cutscene);
  return entity ? TrackBone(*entity, isExplicit ? text : "Head", isExplicit) : nullptr;
}

// Nodes of paths

class PathPositionTracker : public PositionTracker
{
public:
  // The rotation is calculated once from the first control vector, whereas the position is read
  // from the node at each query.
  explicit PathPositionTracker(VisPathNode_cl* node)
      : m_Node(node),
        m_Rotation(RotationBetweenVectors(node->GetControlVector(0), {1, 0, 0}))
  {}
  hkvVec3 GetPosition() const override { return m_Node->GetPosition(); }
  void GetOrientation(hkvVec3& position, hkvQuat& rotation) const override
  {
    position = m_Node->GetPosition();
    rotation = m_Rotation;
  }
  VisPathNode_cl* GetPathNode() const override { return m_Node; }
  VisObject3D_cl* GetObject() const override { return m_Node->GetPath(); }

private:
  VisPathNode_cl* m_Node;
  hkvQuat m_Rotation;
};

TrackerPtr TrackNode(const VisPath_cl& path, VisPathNode_cl* node)  // null stands for the last node
{
  const int count = path.GetPathNodeCount();
  return count > 0 ? std::make_unique<PathPositionTracker>(node ? node : path.GetPathNode(count - 1)) : nullptr;
}

TrackerPtr CreatePathTracker(std::string_view text, Cutscene* cutscene)
{
  std::string_view reference;
  text = WithoutComment(text);
  TakeUntil(text, ',', reference);
  const VisPath_cl* path = Resolve<VisPath_cl>(reference, cutscene);
  // Numbers start at 0, so 3 is the last of four nodes. TrackNode() also uses the last node if
  // GetPathNode() returns null.
  return path ? TrackNode(*path, text.empty() ? nullptr : path->GetPathNode(ParseInt(text))) : nullptr;
}

// Points

class MarkerPositionTracker : public PositionTracker
{
public:
  MarkerPositionTracker(const hkvVec3& offset, std::string_view zoneName, TrackerPtr parent)
      : m_Offset(offset),
        m_ZoneName(zoneName),
        m_Parent(std::move(parent))
  {}
  // With a parent, the offset turns and moves with it: (100, 0, 0) on a parent at (10, 0, 0) whose
  // x axis points along the world's y axis gives (10, 100, 0).
  hkvVec3 GetPosition() const override
  {
    if (!m_Parent)
      return m_Offset;
    hkvVec3 position;
    hkvQuat rotation;
    m_Parent->GetOrientation(position, rotation);
    return position + rotation * m_Offset;
  }
  void GetOrientation(hkvVec3& position, hkvQuat& rotation) const override
  {
    position = GetPosition();
    // The parent's rotation turns only the offset and isn't passed on.
    rotation = hkvQuat();
  }
  VString GetZoneName() const override { return m_ZoneName; }

private:
  hkvVec3 m_Offset;
  VString m_ZoneName;
  TrackerPtr m_Parent;  // may be null
};

constexpr std::string_view kMarkerStart = "Marker:";

TrackerPtr CreateMarkerTracker(std::string_view text, Cutscene* cutscene)
{
  if (!text.starts_with(kMarkerStart))
    return nullptr;
  text.remove_prefix(kMarkerStart.size());

  hkvVec3 offset;
  // The separator after the third number stays in the text, because it decides what follows.
  // "Marker:1,2" runs out of text after the second number and is rejected.
  for (int i = 0; i < 3; ++i)
  {
    const size_t end = std::min(text.find_first_of(",#@"), text.size());
    ParseFloat(text.substr(0, end), offset[i]);
    text.remove_prefix(end);
    if (i == 2)
      break;
    if (text.empty())
      return nullptr;
    text.remove_prefix(1);
  }

  // The comment reaches up to the next comma, so an "@" inside it starts no zone. "#note,Key"
  // becomes ",Key".
  if (text.starts_with('#'))
    text.remove_prefix(std::min(text.find(','), text.size()));
  std::string_view zoneName;
  if (text.starts_with('@'))
  {
    // For "@Zone,Key", the comma is at 5: four characters are taken and five removed, which leaves
    // ",Key". If no separator follows, substr() limits the huge count to the rest of the text.
    zoneName = text.substr(1, text.find_first_of(",#") - 1);
    text.remove_prefix(zoneName.size() + 1);
  }
  // The place may contain commas itself, so the whole rest is passed on. If it yields no tracker,
  // the offset counts as a position in the world.
  const VString parent = text.starts_with(',') ? text.substr(1) : "";
  return std::make_unique<MarkerPositionTracker>(offset, zoneName, CreatePositionTracker(parent.AsChar(), cutscene));
}

// Calculated places

class CalculatedPositionTracker : public PositionTracker
{
public:
  // The place must not be null, because the methods use it unchecked. Its object and path node
  // aren't forwarded, so an outer calculation sees only a bare position here.
  CalculatedPositionTracker(int mode, std::string_view argument, TrackerPtr place, const Cutscene* cutscene)
      : m_Mode(mode),
        m_Place(std::move(place)),
        m_Cutscene(cutscene)
  {
    std::string_view number;
    // "10|20|30" fills x, y and z. With "10", the loop ends after x.
    for (int i = 0; i < 3 && !argument.empty(); ++i)
    {
      TakeUntil(argument, '|', number);
      ParseFloat(number, m_Offset[i]);
    }
  }
  hkvVec3 GetPosition() const override { return ApplyCalculation(m_Place->GetPosition()); }
  void GetOrientation(hkvVec3& position, hkvQuat& rotation) const override
  {
    m_Place->GetOrientation(position, rotation);
    position = ApplyCalculation(position);
  }

private:
  hkvVec3 ApplyCalculation(const hkvVec3& position) const
  {
    switch (m_Mode)
    {
      case 1:
        // The place's own entity is ignored, otherwise the trace could hit it instead of the
        // ground.
        return DropToGround(position, VCast<VisBaseEntity_cl>(m_Place->GetObject()));
      case 2:
      case 3:
        return MoveAlongAxes(position);
      case 4:
        return m_Cutscene && m_Place->GetPathNode() ? LookAheadOnPath(*m_Place->GetPathNode()) : position;
      default:
        return position;
    }
  }
  hkvVec3 MoveAlongAxes(const hkvVec3& position) const
  {
    const VisObject3D_cl* object = m_Place->GetObject();
    // With an object, the offset starts at the object's own position, even if a bone or node is
    // tracked. Without one, as for a marker, it is added along the world's axes.
    return object ? object->GetPosition() + object->GetRotationMatrix() * m_Offset : position + m_Offset;
  }
  // Returns a point ahead of the node, in the direction in which the cutscene's enemy walks along the path.
  hkvVec3 LookAheadOnPath(const VisPathNode_cl& node) const
  {
    constexpr float kDistance = 100.0f;
    const int last = node.GetPath()->GetPathNodeCount() - 1;
    const VaelSteerer* steerer = GetSteerer(VCast<Enemy>(ResolveObjectReference(m_Cutscene->GetParam(1).AsChar())));
    // The first node always looks forwards and, on longer paths, the last one backwards, so the
    // point doesn't lie beyond the path's end. In between, the enemy's last direction decides, or
    // forwards if there is no steerer.
    const bool isBackwards =
        node.GetIndex() > 0 && (node.GetIndex() == last || (steerer && steerer->GetLastMoveDirection() < 0));
    hkvVec3 point = node.GetPosition();
    hkvVec3 direction;
    // Converts the index to the range from 0 to 1: node 2 of five gives 2 / 4 = 0.5. The maximum
    // avoids a division by zero for a single node.
    node.GetPath()->EvalPoint(static_cast<float>(node.GetIndex()) / static_cast<float>(std::max(last, 1)), point,
                              &direction);
    return point + direction.GetNormalized() * (isBackwards ? -kDistance : kDistance);
  }

  int m_Mode;
  hkvVec3 m_Offset;
  TrackerPtr m_Place;
  const Cutscene* m_Cutscene;  // may be null
};

constexpr std::string_view kCalculationStart = "Calculate:";

TrackerPtr CreateCalculatedTracker(std::string_view text, Cutscene* cutscene)
{
  if (!text.starts_with(kCalculationStart))
    return nullptr;
  text.remove_prefix(kCalculationStart.size());
  std::string_view mode;
  std::string_view argument;
  // Both commas are required, even without an argument: "Calculate:1,,Key,Head" has the mode "1"
  // and the place "Key,Head".
  if (!TakeUntil(text, ',', mode) || !TakeUntil(text, ',', argument))
    return nullptr;
  TrackerPtr place = CreatePositionTracker(VString(text).AsChar(), cutscene);
  return place ? std::make_unique<CalculatedPositionTracker>(ParseInt(mode), argument, std::move(place), cutscene)
               : nullptr;
}
}

std::unique_ptr<PositionTracker> CreateBonePositionTracker(VisBaseEntity_cl* entity, std::string_view boneName,
                                                           bool isExplicit)
{
  if (!entity)
    return nullptr;
  // The default name never counts as explicit, whatever the caller passes.
  const std::string_view name = boneName.empty() ? "Head" : boneName;
  const int bone = FindTrackedBone(*entity, name);
  return bone >= 0 ? std::make_unique<BonePositionTracker>(entity, bone, isExplicit && !boneName.empty(), name)
                   : nullptr;
}

std::unique_ptr<PositionTracker> CreatePositionTrackerFromObject(VisObject3D_cl* object)
{
  TrackerPtr tracker;
  if (auto* entity = VCast<VisBaseEntity_cl>(object))
    tracker = TrackBone(*entity, "Head", false);
  else if (const auto* path = VCast<VisPath_cl>(object))
    tracker = TrackNode(*path, nullptr);
  // An entity without a tracked bone or a path without nodes is still followed as a plain object.
  return tracker || !object ? std::move(tracker) : std::make_unique<ObjectPositionTracker>(object);
}

hkvVec3 DropToGround(const hkvVec3& position, const VisBaseEntity_cl* ignored)
{
  // The higher start also finds a floor into which the position has sunk slightly. For z = 200,
  // the trace runs from 230 to -800, so the result can be up to 30 higher than the position.
  constexpr hkvVec3 kAbove(0, 0, 30);
  constexpr hkvVec3 kBelow(0, 0, -1000);
  VisTraceLineInfo_t ground;
  const bool isFree = VisCollisionToolkit_cl::TraceLine(position + kAbove, position + kBelow, ignored, -1, 0, &ground);
  return isFree ? position : ground.point;
}

std::unique_ptr<PositionTracker> CreatePositionTracker(const char* text, Cutscene* cutscene)
{
  const VProfilingScope profiling(g_CutsceneProfiling.trackerCreation);
  constexpr size_t kLongestText = 4096;  // limits the recursion, because each place may contain another one
  // Nested places come through here too, so their parameters are expanded as well.
  const VString reference = ExpandParamReference(text ? text : "", cutscene);
  if (static_cast<size_t>(reference.GetLength()) > kLongestText)
    return nullptr;
  // The order matters: entities and paths are 3D objects too, so CreateObjectTracker() would
  // otherwise take them before their head or last node is tried.
  for (const auto create :
       {CreateBoneTracker, CreatePathTracker, CreateObjectTracker, CreateMarkerTracker, CreateCalculatedTracker})
  {
    if (TrackerPtr tracker = create(reference, cutscene))
      return tracker;
  }
  return nullptr;
}
