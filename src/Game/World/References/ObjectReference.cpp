/*
 * Turns reference texts into objects and objects back into texts. ResolveObjectReference first
 * replaces a cutscene parameter by its value and then tries special names, copies of cutscenes,
 * and finally unique IDs and keys. ResolveQualifiedObjectReference looks for a component before
 * that and for shape names after it. FormatObjectReference works the other way and chooses a form
 * that these functions can read, so a change to one side needs the same change on the other.
 * Resolving can have a side effect: while a saved game is being loaded, it may create a missing
 * copy of a cutscene.
 */
#include "Game/World/References/ObjectReference.h"

#include "Engine/Base/Profiling.h"
#include "Engine/Render/RenderContext.h"
#include "Engine/Scene/Component.h"
#include "Engine/Scene/Light.h"
#include "Engine/Scene/Path.h"
#include "Game/App/TextHelpers.h"
#include "Game/Avatar/Avatar.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/Cutscenes/CutsceneProfiling.h"
#include "Game/World/ConditionManager.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/References/ShapeInfo.h"
#include "Game/World/Saves/SaveGames.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/StageTable.h"
#include "Game/World/Zones/ZoneResource.h"
#include "Game/World/Zones/ZoneSceneManager.h"

#include <algorithm>

// Parameters of a cutscene

VString ExpandParamReference(const VString& text, const Cutscene* cutscene)
{
  if (!cutscene)
    return text;
  const VProfilingScope profiling(g_CutsceneProfiling.parameters);
  // The comment behind "#" is cut off only for this test. A text that is no parameter is returned
  // whole, because "#" also has a meaning in references to children.
  const int number = GetParamNumber(text.Mid(0, text.Find("#")));
  return number > 0 ? cutscene->GetParam(number) : text;
}

VString ExpandParamReferenceWithDefault(const VString& text, const Cutscene* cutscene, const VString& defaultText)
{
  const VString expanded = ExpandParamReference(text, cutscene);
  // The default also replaces a text that was empty from the start, not just an empty parameter.
  return expanded.IsEmpty() ? defaultText : expanded;
}

namespace
{
// Children of cutscenes, referred to by key or as "#n", where n is the index in depth-first order

void ListDescendants(const VisObject3D_cl& parent, std::vector<VisObject3D_cl*>& descendants)
{
  // A child is listed directly before its own descendants. If the parent has the children A and B,
  // and A has A1 and A2, the indices are A 0, A1 1, A2 2 and B 3; the parent itself is not in the
  // list.
  for (int i = 0; i < parent.GetNumChildren(); ++i)
  {
    descendants.push_back(parent.GetChild(i));
    ListDescendants(*parent.GetChild(i), descendants);
  }
}

VisObject3D_cl* FindDescendant(const VisObject3D_cl& parent, std::string_view key)
{
  std::vector<VisObject3D_cl*> descendants;
  ListDescendants(parent, descendants);
  int number = -1;
  // With four descendants, "#3" is the last one and "#4" gives null. If no valid number follows
  // the "#", the whole text is searched as a key instead.
  if (key.starts_with('#') && ParseInt(key.substr(1), number, -1) && number >= 0)
    return static_cast<size_t>(number) < descendants.size() ? descendants[static_cast<size_t>(number)] : nullptr;
  const auto found =
      std::ranges::find_if(descendants, [&](const VisObject3D_cl* child) { return child->HasObjectKey(key, true); });
  return found == descendants.end() ? nullptr : *found;
}

VisTypedEngineObject_cl* FindChild(std::string_view key, Cutscene* cutscene)
{
  return cutscene ? FindDescendant(*cutscene, key) : nullptr;
}

// Resolves "<cutscene>,<key>".
VisTypedEngineObject_cl* FindChildOfCutscene(std::string_view text, Cutscene*)
{
  // The last comma counts, because the reference to the cutscene may contain commas itself.
  // "77@Cutscene:2,Door" is the child "Door" of the cutscene "77@Cutscene:2".
  const size_t comma = text.rfind(',');
  const Cutscene* parent =
      comma == text.npos ? nullptr : ResolveQualifiedCutsceneReference(VString(text.substr(0, comma)).AsChar());
  return parent ? FindDescendant(*parent, text.substr(comma + 1)) : nullptr;
}

// Copies of cutscenes, referred to as "<source>@Cutscene:<instance number>"

constexpr std::string_view kCopyMark = "@Cutscene:";

// Finds a copy of a cutscene. While a saved game is being loaded, a missing copy is created again.
VisTypedEngineObject_cl* FindCutsceneCopy(std::string_view text)
{
  // "77@Cutscene:2" is split into the source "77" and the instance number 2. Numbers below 1 are
  // refused, and the caller then goes on to search the text as an ID or key.
  const size_t mark = text.rfind(kCopyMark);
  int number = 0;
  if (mark == text.npos || !ParseInt(text.substr(mark + kCopyMark.size()), number) || number <= 0)
    return nullptr;
  Cutscene* source = ResolveCutsceneReference(VString(text.substr(0, mark)).AsChar(), nullptr);
  Cutscene* copy = source ? source->FindCopy(number) : nullptr;
  // Only loading may create a copy, with the number from the text, so that saved references to it
  // find it again. At other times a missing copy gives null.
  const bool isRemade = source && !copy && VaelGame::Get() && VaelGame::Get()->GetSaves().IsLoading();
  return isRemade ? source->Clone(number).Get() : copy;
}

VString FormatChildReference(const Cutscene& cutscene, const VisObject3D_cl& child)
{
  VString key = child.GetObjectKey();
  // The key is only used if it leads back to this very child. If two children are called "Door"
  // and the search finds the other one, this one is written by its index, such as "#3".
  if (FindDescendant(cutscene, key) != &child)
  {
    std::vector<VisObject3D_cl*> descendants;
    ListDescendants(cutscene, descendants);
    key = FormatString("#%i", static_cast<int>(std::ranges::find(descendants, &child) - descendants.begin()));
  }
  return "CutsceneChild:" + FormatObjectReference(const_cast<Cutscene*>(&cutscene)) + "," + key;
}

// Returns the copied cutscene to which the object belongs, or null.
const Cutscene* FindEnclosingCopy(const VisTypedEngineObject_cl& object)
{
  const auto* child = VCast<VisObject3D_cl>(&object);
  // The search starts at the parent, so a copy is not its own enclosing copy. Cutscenes that are
  // not copies are passed over on the way up.
  for (const VisObject3D_cl* parent = child ? child->GetParent() : nullptr; parent; parent = parent->GetParent())
  {
    const Cutscene* cutscene = VCast<Cutscene>(parent);
    if (cutscene && cutscene->IsCopy())
      return cutscene;
  }
  return nullptr;
}

// Special names

VisTypedEngineObject_cl* GetAvatar(std::string_view, Cutscene*)
{
  const VProfilingScope profiling(g_CutsceneProfiling.specialNames);
  // The search through all elements below is needed only as long as the game object or its avatar
  // pointer is not set.
  if (VaelGame::Get() && VaelGame::Get()->m_Avatar)
    return VaelGame::Get()->m_Avatar;
  for (int i = 0; i < VisElementManager_cl::GetElementCount(); ++i)
  {
    if (auto* avatar = VCast<Avatar>(VisElementManager_cl::GetElement(i)))
      return avatar;
  }
  return nullptr;
}

VisTypedEngineObject_cl* GetCamera(std::string_view, Cutscene*)
{
  const VProfilingScope profiling(g_CutsceneProfiling.specialNames);
  const VisRenderContext_cl* context = VisRenderContext_cl::GetMainContext();
  return context ? context->GetCamera() : nullptr;
}

VisTypedEngineObject_cl* FindStageZone(std::string_view stageName, Cutscene*)
{
  // A stage in the table decides the result, even if it has no zone; only a name that is not in
  // the table is searched among the zones.
  if (VaelStageState* stage = GetStageTable().FindStage(stageName))
    return stage->GetZone();
  const ZoneSceneManager* manager = ZoneSceneManager::Get();  // each zone has an implicit stage of the same name
  return manager ? manager->FindZoneByName(VString(stageName).AsChar()) : nullptr;
}

VisTypedEngineObject_cl* FindConditionManager(std::string_view name, Cutscene*)
{
  return ConditionManager::Find(name);
}

// Ends the search for texts that must not be looked up as IDs or keys.
VisTypedEngineObject_cl* FindNothing(std::string_view, Cutscene*)
{
  return nullptr;
}

struct SpecialReference
{
  std::string_view start;
  bool hasRest;  // if false, the whole text must be equal to start
  VisTypedEngineObject_cl* (*find)(std::string_view rest, Cutscene* cutscene);
};

// The empty text must be compared as a whole, because every text starts with it. For
// "_ConditionManager__scene", the rest passed on is "_scene", with its underscore.
constexpr SpecialReference kSpecialReferences[] = {
    {"", false, FindNothing},
    {"doof", false, FindNothing},
    {"Avatar", false, GetAvatar},
    {"Camera", false, GetCamera},
    {"CutsceneChild:", true, FindChildOfCutscene},
    {"Child:", true, FindChild},
    {"Stage:", true, FindStageZone},
    {"_ConditionManager_", true, FindConditionManager},
    {"Marker:", true, FindNothing},  // this and the next entry stand for positions
    {"Calculate:", true, FindNothing},
};

const SpecialReference* FindSpecialReference(std::string_view text)
{
  const auto fits = [text](const SpecialReference& special) {
    return special.hasRest ? text.starts_with(special.start) : text == special.start;
  };
  const auto found = std::ranges::find_if(kSpecialReferences, fits);
  return found == std::end(kSpecialReferences) ? nullptr : found;
}

// Unique IDs and keys

// Returns the priority of an object's class. If several objects have the same key, a reference means the one with the
// lowest value.
int GetKindOrder(const VisTypedEngineObject_cl* object)
{
  // The result is the index of the first class that fits, so the general VisObject3D_cl must come
  // last. A light gives 2, and an object of none of these classes gives 4.
  const VType* kinds[] = {&VisBaseEntity_cl::s_Type, &VisPath_cl::s_Type, &VisLightSource_cl::s_Type,
                          &VisObject3D_cl::s_Type};
  return static_cast<int>(std::ranges::find_if(kinds, [object](const VType* kind) { return object->IsOfType(*kind); }) -
                          kinds);
}

VisTypedEngineObject_cl* FindByIDOrKey(std::string_view text)
{
  int64_t id = 0;
  const VProfilingScope profiling(g_CutsceneProfiling.uniqueIDs);
  // A number other than 0 is only taken as an ID: if no object has it, the keys are not searched.
  // "0" is treated as a key.
  if (ParseInt64(text, id) && id != 0)
    return VisTypedEngineObject_cl::GetObjectByUniqueID(id);
  const std::vector<VisTypedEngineObject_cl*> objects = VisTypedEngineObject_cl::GetObjectsByKey(text);
  // If a light and an entity share a key, their values are 2 and 0 and the entity is chosen. Among
  // equals, the first in the list wins.
  const auto first = std::ranges::min_element(objects, {}, GetKindOrder);
  return first == objects.end() ? nullptr : *first;
}

// Resolves "<owner>@=<component ID>" and "<owner>@<class>".
IVObjectComponent* FindComponent(std::string_view text)
{
  // The last "@" separates the component, so the owner may be a copy such as "77@Cutscene:2". That
  // text alone also gets here, but finds no component unless a class is called "Cutscene:2".
  const size_t at = text.rfind('@');
  if (at == std::string_view::npos)
    return nullptr;
  const std::string_view name = text.substr(at + 1);
  const VisTypedEngineObject_cl* owner = ResolveObjectReference(VString(text.substr(0, at)).AsChar());
  if (!owner || name.empty())
    return nullptr;
  for (IVObjectComponent* component : owner->GetComponents())
  {
    // "=" is followed by a component ID; otherwise the class name must match exactly, so a derived
    // class does not count. The check for an empty name above makes name[0] valid.
    const bool isMeant = name[0] == '=' ? component->GetComponentIDText() == name.substr(1)
                                        : component->GetTypeId()->GetClassName() == name;
    if (isMeant)
      return component;
  }
  return nullptr;
}
}

VisTypedEngineObject_cl* ResolveObjectReference(const char* text, Cutscene* cutscene)
{
  const VProfilingScope profiling(g_CutsceneProfiling.idToObject);
  const VString expanded = ExpandParamReference(text ? text : "", cutscene);
  // This is a view into expanded, which must therefore stay alive and unchanged until the end of
  // the function.
  const std::string_view reference = expanded;
  // A special name is final: if its function finds nothing, the result is null and no key is
  // tried.
  if (const SpecialReference* special = FindSpecialReference(reference))
    return special->find(reference.substr(special->start.size()), cutscene);
  if (VisTypedEngineObject_cl* copy = FindCutsceneCopy(reference))
    return copy;
  VisTypedEngineObject_cl* object = FindByIDOrKey(reference);
  // The text is first searched as it stands, because a key may contain "#". Only then is the
  // comment cut off, so that "1234#lamp" is found as 1234.
  return object ? object : FindByIDOrKey(reference.substr(0, reference.find('#')));
}

// Returns the first object of the class. Several objects may have the same name, and some of them may belong to zones
// that are not loaded.
template <typename T>
static T* FindByReferenceOrName(const char* text)
{
  if (T* object = VCast<T>(ResolveObjectReference(text)))
    return object;
  // This is also reached if the reference leads to an object of another class.
  for (const VString& id : GetShapeInfo().Load(text))
  {
    if (T* object = VCast<T>(ResolveObjectReference(id.AsChar())))
      return object;
  }
  return nullptr;
}

VisTypedEngineObject_cl* ResolveQualifiedObjectReference(const char* text)
{
  if (IVObjectComponent* component = FindComponent(text ? text : ""))
    return component;
  return FindByReferenceOrName<VisTypedEngineObject_cl>(text);
}

static VString FormatComponentReference(const IVObjectComponent& component)
{
  const VString owner = FormatObjectReference(component.GetOwner());
  if (owner.IsEmpty())
    return "";
  const VString& id = component.GetComponentIDText();
  // The component ID is preferred, because the class name only leads to the first component of
  // that class.
  return owner + (id.IsEmpty() ? VString("@") + component.GetTypeId()->GetClassName() : "@=" + id);
}

// Prefers the unique ID to the key, because several objects may have the same key.
VString FormatObjectReference(VisTypedEngineObject_cl* object)
{
  if (!object)
    return "";
  // This must come before the search for an enclosing copy, so that a copy inside another copy is
  // named by its source and number and not as a child.
  if (const Cutscene* cutscene = VCast<Cutscene>(object); cutscene && cutscene->IsCopy())
    return FormatString("%s@Cutscene:%i", cutscene->GetSourceReference().AsChar(), cutscene->GetInstanceNumber());
  // The cast is valid because FindEnclosingCopy returns null for anything but 3D objects.
  if (const Cutscene* copy = FindEnclosingCopy(*object))
    return FormatChildReference(*copy, static_cast<const VisObject3D_cl&>(*object));
  if (const ZoneResource* zone = VCast<ZoneResource>(object))
    return "Stage:" + zone->GetZoneName();
  if (const ConditionManager* conditions = VCast<ConditionManager>(object))
    return "_ConditionManager_" + conditions->GetDisplayName();
  if (const IVObjectComponent* component = VCast<IVObjectComponent>(object))
    return FormatComponentReference(*component);
  // An ID of 0 means that the object has none. Without a key as well, the result is empty and
  // can't be resolved again.
  return object->GetUniqueID() != 0 ? UniqueIDToString(object) : object->GetObjectKey();
}

VString UniqueIDToString(const VisTypedEngineObject_cl* object)
{
  return object ? VString(std::to_string(object->GetUniqueID())) : VString();
}

hkvVec3 ResolvePositionReference(const char* text, Cutscene* cutscene)
{
  // The tracker is asked once and then dropped, so the result doesn't follow an object that moves
  // later.
  const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(text, cutscene);
  return tracker ? tracker->GetPosition() : hkvVec3::Unset();
}

VisObject3D_cl* FindObject3DByKey(const char* text)
{
  return FindByReferenceOrName<VisObject3D_cl>(text);
}

template <typename T>
static T* FindByKey(std::string_view key, std::vector<T*>* all)
{
  T* first = nullptr;
  for (VisTypedEngineObject_cl* object : VisTypedEngineObject_cl::GetObjectsByKey(key))
  {
    T* match = VCast<T>(object);
    // The loop goes on after the first match to fill the list. Matches are appended without
    // clearing it, and the list may be null. Unlike in FindByIDOrKey, the order of the classes
    // plays no part here.
    first = first ? first : match;
    if (match && all)
      all->push_back(match);
  }
  return first;
}

VisBaseEntity_cl* FindObjectsByKey(std::string_view key, std::vector<VisBaseEntity_cl*>* entities)
{
  return FindByKey(key, entities);
}

VisLightSource_cl* FindEntitiesByObjectKey(std::vector<VisLightSource_cl*>* lights, std::string_view key)
{
  return FindByKey(key, lights);
}
