/*
 * Lets level designers steer guards through components whose references are plain strings. A
 * specialization turns its strings into a cutscene with parameters when asked, a guard point turns
 * them into a position and direction for an enemy, and the sniper points resolve theirs in advance
 * and keep the coordinates. Specializations on anything but a guard are entered in one shared
 * list, from attaching until detaching. Specializations and guard points put only their Activated
 * flag into a save game.
 */
#include "Game/Entities/Components/BrainHooks.h"

#include "Engine/Base/Math/Random.h"
#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Messages.h"
#include "Game/AI/Enemy/Enemy.h"
#include "Game/App/GameModule.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/Cutscenes/Cutscene.h"
#include "Game/World/References/ObjectReference.h"
#include "Game/World/References/PositionTracker.h"
#include "Game/World/Saves/SaveStream.h"

V_DEFINE_CLASS(BrainSpecialization, VaelComponent, GameModule);
V_REGISTER_VARIABLES(BrainSpecialization, BrainSpecialization_BuildVarList,
                     "Starts a cutscene when its owner, or any guard if the owner is none, has a reason to");
V_DEFINE_CLASS(BrainGuardPoint, VaelComponent, GameModule);
V_REGISTER_VARIABLES(BrainGuardPoint, BrainGuardPoint_BuildVarList, "Where a guard stands guard");
V_DEFINE_CLASS(OstroSniperPointBase, VaelComponent, GameModule);
V_REGISTER_VARIABLES(OstroSniperPointBase, OstroSniperPointBase_BuildVarList,
                     "(do not use this component directly, use derived classes!)");
V_DEFINE_CLASS(OstroSniperPoint, OstroSniperPointBase, GameModule);
V_REGISTER_VARIABLES(OstroSniperPoint, OstroSniperPointBase_BuildVarList,
                     "Random sniping position of Ostro (while he has more than 1 hitpoint left).");
V_DEFINE_CLASS(OstroSniperPointFinal, OstroSniperPointBase, GameModule);
V_REGISTER_VARIABLES(OstroSniperPointFinal, OstroSniperPointBase_BuildVarList,
                     "Final sniping position of Ostro (for when he has only 1 hitpoint left).");
V_DEFINE_CLASS(OstroSniperPointInitial, OstroSniperPointBase, GameModule);
V_REGISTER_VARIABLES(OstroSniperPointInitial, OstroSniperPointBase_BuildVarList,
                     "Initial sniping position of Ostro (AI logic will position him here on start-up).");

static constexpr const char* kReferenceHint = "VaelReference";

// A guard is a character that counts as an enemy. This decides both which specializations are
// global and where sniper points may be attached.
static bool IsGuard(const VisTypedEngineObject_cl* object)
{
  const auto* character = VCast<GrannyEntity>(object);
  return character && character->IsEnemy();
}

// Specializations

static std::vector<BrainSpecialization*> s_GlobalSpecializations;

void BrainSpecialization::BrainSpecialization_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  // The names stand in the order of the Hook values: the blank is kHook_None (0), Idle is 1 and
  // SuspiciousNoise is 4. A new hook must take the same place in both lists.
  list.Add<&BrainSpecialization::m_Hook>("Hook", " ", "Place to attach the specialization into the brain.",
                                         " ,Idle,Alerted,Died,SuspiciousNoise");
  list.Add<&BrainSpecialization::m_Cutscene>("Cutscene", "", "Cutscene to execute as brain specialization.",
                                             kReferenceHint);
  constexpr const char* kHelpText = "Parameter to the cutscene specialization";
  list.Add<&BrainSpecialization::m_Param2>("Param2", "", kHelpText, kReferenceHint);
  list.Add<&BrainSpecialization::m_Param3>("Param3", "", kHelpText, kReferenceHint);
  list.Add<&BrainSpecialization::m_Param4>("Param4", "", kHelpText, kReferenceHint);
  list.Add<&BrainSpecialization::m_Param5>("Param5", "", kHelpText, kReferenceHint);
  list.Add<&BrainSpecialization::Activated>("Activated", "TRUE", "Whether this specialization is active or not.");
}

// The order of these calls is the order of the data in the archive, so moving or inserting a field
// breaks the reading of existing data.
void BrainSpecialization::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(m_Hook, m_Cutscene, m_Param2, m_Param3, m_Param4, m_Param5);
  archive.ExchangeBoolAsInt(Activated);
}

void BrainSpecialization::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (id != VAEL_MSG_SAVE_STATE && id != VAEL_MSG_LOAD_STATE)
    return;
  int32_t isActivated = Activated;
  SaveGameExchangeInt(isActivated);
  Activated = isActivated != 0;
}

// Decides once, at attaching, whether the component is global. One on a guard stays out of the
// list, because it applies to that guard alone.
void BrainSpecialization::OnAttach()
{
  if (!IsGuard(GetOwner()))
    s_GlobalSpecializations.push_back(this);
}

// The list holds plain pointers, so the component must leave it before it is destroyed. Erasing
// one that was never entered, because its owner is a guard, does nothing.
void BrainSpecialization::OnDetach()
{
  std::erase(s_GlobalSpecializations, this);
}

// This is the live list, not a copy: attaching or detaching a global specialization while a caller
// loops over it can invalidate the loop.
const std::vector<BrainSpecialization*>& BrainSpecialization::GetGlobal()
{
  return s_GlobalSpecializations;
}

Cutscene* BrainSpecialization::GetCutscene() const
{
  if (!Activated)
    return nullptr;
  // The owner steps in not only for an empty reference but also for one that leads to something
  // other than a cutscene.
  auto* cutscene = VCast<Cutscene>(ResolveObjectReference(m_Cutscene.AsChar()));
  if (!cutscene)
    cutscene = VCast<Cutscene>(GetOwner());
  if (!cutscene)
    return nullptr;
  // The parameters are written into the cutscene itself, so if several specializations share it,
  // the last call wins. Ask for the cutscene right before starting it. Parameter 1 is left alone.
  cutscene->SetParam(2, m_Param2);
  cutscene->SetParam(3, m_Param3);
  cutscene->SetParam(4, m_Param4);
  cutscene->SetParam(5, m_Param5);
  return cutscene;
}

// Guard points

void BrainGuardPoint::BrainGuardPoint_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&BrainGuardPoint::GuardPoint>("GuardPoint", "",
                                         "Point to use (instead of the spawn position) when guarding. If this is an "
                                         "object, use its orientation as well.",
                                         kReferenceHint);
  list.Add<&BrainGuardPoint::GuardLookAt>(
      "GuardLookAt", "", "If empty, use the orientation of GuardPoint (if GuardPoint is an object).", kReferenceHint);
  list.Add<&BrainGuardPoint::Activated>("Activated", "TRUE", "Whether this specialization is active or not.");
  list.Add<&BrainGuardPoint::IsDefensePointAsWell>(
      "IsDefensePointAsWell", "FALSE", "Whether this guard point shall also be used as defense point in combat.");
}

void BrainGuardPoint::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(GuardPoint, GuardLookAt);
  archive.ExchangeBoolAsInt(Activated);
  archive.ExchangeBoolAsInt(IsDefensePointAsWell);
}

void BrainGuardPoint::MessageFunction(int id, intptr_t paramA, intptr_t paramB)
{
  VaelComponent::MessageFunction(id, paramA, paramB);
  if (id == VAEL_MSG_SAVE_STATE || id == VAEL_MSG_LOAD_STATE)
    SaveGameExchangeBool(Activated);
}

void BrainGuardPoint::Apply(Enemy& enemy) const
{
  if (!Activated)
    return;
  if (GuardPoint.IsEmpty())
  {
    // Without a guard point, the enemy guards the spot where it stands now, and this is not a
    // defense point, whatever IsDefensePointAsWell says.
    enemy.SetGuardPosition(enemy.GetPosition(), enemy.GetDirection(), false);
    return;
  }
  const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(GuardPoint.AsChar());
  // A reference that cannot be resolved leaves the enemy's guard position unchanged.
  if (!tracker)
    return;
  const hkvVec3 position = tracker->GetPosition();
  const hkvVec3 lookAt = ResolvePositionReference(GuardLookAt.AsChar());
  // The direction comes from the first source that exists: the look-at point, the object at the
  // guard point, the enemy itself. From (100, 0, 0) with a look-at of (100, 200, 0) it is (0, 1,
  // 0).
  const VisObject3D_cl& model = tracker->GetObject() ? *tracker->GetObject() : enemy;
  const hkvVec3 direction = lookAt.IsValid() ? (lookAt - position).GetNormalized() : model.GetDirection();
  enemy.SetGuardPosition(position, direction, IsDefensePointAsWell);
}

// Sniper points

void OstroSniperPointBase::OstroSniperPointBase_BuildVarList(VARIABLE_LIST& list)
{
  IVObjectComponent_BuildVarList(list);
  list.Add<&OstroSniperPointBase::Position>("Position", "", "Link to a position Ostro is standing at this stage.",
                                            kReferenceHint);
  constexpr const char* kHelpText = "Target point Ostro is looking at (approximately).";
  list.Add<&OstroSniperPointBase::LookAt1>("LookAt1", "", kHelpText, kReferenceHint);
  list.Add<&OstroSniperPointBase::LookAt2>("LookAt2", "", kHelpText, kReferenceHint);
  list.Add<&OstroSniperPointBase::LookAt3>("LookAt3", "", kHelpText, kReferenceHint);
  list.Add<&OstroSniperPointBase::LookAt4>("LookAt4", "", kHelpText, kReferenceHint);
  list.Add<&OstroSniperPointBase::LookAt5>("LookAt5", "", kHelpText, kReferenceHint);
}

void OstroSniperPointBase::Serialize(VArchive& archive)
{
  VaelComponent::Serialize(archive);
  archive.Exchange(Position, LookAt1, LookAt2, LookAt3, LookAt4, LookAt5);
  for (float& value : m_LookAtValues)
    archive.Exchange(value);
}

void OstroSniperPointBase::OnAttach()
{
  ResolvePoints();
}

bool OstroSniperPointBase::IsValidOwner(VisTypedEngineObject_cl* object)
{
  return IsGuard(object);
}

bool OstroSniperPointBase::CanAttachToObject(VisTypedEngineObject_cl* object, VString& errorText)
{
  if (IsValidOwner(object))
    return VaelComponent::CanAttachToObject(object, errorText);
  errorText += "Can only be attached to an entity of type 'Enemy'";
  return false;
}

// Stores coordinates instead of trackers, so an object that moves later is not followed until the
// next call. It runs on attaching and after deserialization; clearing the list first keeps a
// second run from doubling the points.
void OstroSniperPointBase::ResolvePoints()
{
  // A reference that cannot be resolved leaves the earlier position in place.
  if (const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(Position.AsChar()))
    m_ResolvedPosition = tracker->GetPosition();
  m_ResolvedLookAts.clear();
  for (const VString* lookAt : {&LookAt1, &LookAt2, &LookAt3, &LookAt4, &LookAt5})
    if (const std::unique_ptr<PositionTracker> tracker = CreatePositionTracker(lookAt->AsChar()))
      m_ResolvedLookAts.push_back(tracker->GetPosition());
}

void OstroSniperPointBase::GetRandomLookAt(hkvVec3& position, float& value) const
{
  position = {};
  value = 0.0f;
  if (m_ResolvedLookAts.empty())
    return;
  // An empty list has returned above, so the division is never by 0. With three points, a random
  // number of 7 picks index 1. At most five references fill the list, so the index also fits
  // m_LookAtValues.
  const size_t index = static_cast<size_t>(EngineRand()) % m_ResolvedLookAts.size();
  position = m_ResolvedLookAts[index];
  value = m_LookAtValues[index];
}

void OstroSniperPointBase::DebugDraw() const
{
  constexpr VColorRef kRed{255, 0, 0};
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  shapes.AddSphere(m_ResolvedPosition, 3.0f, kRed);
  for (const hkvVec3& lookAt : m_ResolvedLookAts)
    shapes.AddLine(m_ResolvedPosition, lookAt, kRed);
}
