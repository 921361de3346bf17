/*
 * Keeps the list of stimuli that guards can notice and the table of definitions that says how each
 * type is noticed. The table has to be loaded first, because an instance cannot exist without its
 * definition. One-shot stimuli are allocated here, join the list when they are emitted and are
 * deleted by the manager's update. Persistent ones join and leave through their wrapper, which
 * owns the memory, and a wrapper set moves them along with a character's bones. The list and the
 * table are plain statics without a lock.
 */
#include "Game/AI/Senses/AIStimulus.h"

#include "Engine/Base/Error.h"
#include "Engine/Render/RenderContext.h"
#include "Game/AI/AIDebug.h"
#include "Game/AI/DefinitionReader.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/Animations/GrannyEntity.h"
#include "Game/App/DebugOutput.h"
#include "Game/App/MathHelpers.h"
#include "Game/Console/ConsoleRecord.h"
#include "Game/Console/DebugShapes/DebugPrimitiveManager.h"
#include "Game/World/Saves/SaveStream.h"
#include "Game/World/VaelGame.h"
#include "Game/World/Zones/ZoneResource.h"

// Indexed by type. The invalid type has no definition.
static std::array<std::unique_ptr<AIStimulusDef>, kAICount<AIStimulusType>> s_Definitions;
// Oldest first. This list owns the one-shot stimuli; the others belong to their AIStimulusWrapper.
static std::vector<AIStimulusInstance*> s_ActiveStimuli;

// Definitions

static void LoadStimulusDef(AIDefinitionReader& reader, const TiXmlElement& element)
{
  AIStimulusDef def;
  const VString type = reader.ReadAttribute(element, "type");
  def.type = ParseAIStimulusType(type.AsChar());
  if (def.type == kAIStimulus_Invalid)
    reader.Fail(element, "<Stimulus>: unknown stimulus type specified by attribute 'type': '%s'.", type.AsChar());
  else if (s_Definitions[def.type])
    reader.Fail(element, "duplicate <Stimulus>: '%s'.", type.AsChar());

  const char* behaviour = FindChildText(element, "UseAiBehaviour");
  def.behaviourType = behaviour ? ParseAIStimulusType(behaviour) : def.type;
  const VString modality = reader.ReadText(element, "SenseModality");
  def.modality = ParseAISenseModality(modality.AsChar());
  if (def.modality == kAISenseModality_Invalid)
    reader.Fail(element, "unrecognized <SenseModality>: '%s'.", modality.AsChar());
  def.overfloodCooldown = reader.ReadFloat(element, "OverfloodCooldown");
  // Testing for the element first leaves the optional empty when it is absent, which is not the
  // same as a value of 0.
  if (FindChildText(element, "Radius"))
    def.radius = reader.ReadFloat(element, "Radius");
  if (FindChildText(element, "MaxZDiff"))
    def.maxZDiff = reader.ReadFloat(element, "MaxZDiff");
  if (reader.HasSucceeded())
    s_Definitions[def.type] = std::make_unique<AIStimulusDef>(def);
}

bool LoadAIStimuli(VString& errorText)
{
  ClearAIStimulusDefs();
  AIDefinitionReader reader(errorText);
  for (const TiXmlElement* element = reader.Load("AIDB/AIStimuli.xml", "Stimuli"); element && reader.HasSucceeded();
       element = element->NextSiblingElement())
    if (element->ValueStr() == "Stimulus")
      LoadStimulusDef(reader, *element);
  if (!reader.HasSucceeded())
    return false;
  // Index 0 is skipped because the invalid type stays null. The offset of the first gap is the
  // type to report: a null at index 3 names type 3.
  const auto missing = std::find(s_Definitions.begin() + 1, s_Definitions.end(), nullptr);
  if (missing != s_Definitions.end())
    errorText.Format("Definition for stimulus %s is missing (and possibly others, too).",
                     GetAIName(static_cast<AIStimulusType>(missing - s_Definitions.begin())));
  return missing == s_Definitions.end();
}

// Frees every definition. Instances refer to theirs without owning it, so no stimulus, one-shot or
// in a wrapper, may be used after this.
void ClearAIStimulusDefs()
{
  s_Definitions = {};
}

// Returns null for an invalid type, which a damaged level may contain as a number.
const AIStimulusDef* FindAIStimulusDef(AIStimulusType type)
{
  // The cast to an unsigned type makes one comparison enough: -1 becomes the largest size_t and
  // fails the test just as a number past the end does.
  const auto index = static_cast<size_t>(type);
  return index < s_Definitions.size() ? s_Definitions[index].get() : nullptr;
}

// Stimuli

AIStimulusInstance::AIStimulusInstance(const AIStimulusDef& definition)
    : def(definition),
      debugId([] {
        static int s_NextDebugId = 0;
        return s_NextDebugId++;
      }())
{}

AIStimulusInstance* EmitAIStimulus(const hkvVec3& position, AIStimulusType type, float radius, float maxZDiff,
                                   VisBaseEntity_cl* source)
{
  const AIStimulusDef* def = FindAIStimulusDef(type);
  if (!def)
    return nullptr;
  auto* stimulus = new AIStimulusInstance(*def);
  stimulus->oneShot = true;
  stimulus->position = position;
  stimulus->source = source;
  // An override is stored only where the value differs from the definition. A type without a
  // radius thus stays unlimited when the caller passes 0. With a defined radius of 400, passing
  // 400 stores nothing and passing 200 stores 200.
  if (radius != def->radius.value_or(0.0f))
    stimulus->radiusOverride = radius;
  if (maxZDiff != def->maxZDiff.value_or(0.0f))
    stimulus->maxZDiffOverride = maxZDiff;
  // The list now owns the stimulus. Callers may set further fields through the returned pointer
  // but must not keep it, as AIStimulusMgr::Update deletes the object on its second pass.
  s_ActiveStimuli.push_back(stimulus);
  return stimulus;
}

AIStimulusInstance* EmitAIStimulusWithRadius(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                             float radius)
{
  const AIStimulusDef* def = FindAIStimulusDef(type);
  return def ? EmitAIStimulus(position, type, radius, def->maxZDiff.value_or(0.0f), source) : nullptr;
}

AIStimulusInstance* EmitAIStimulusScaled(AIStimulusType type, VisBaseEntity_cl* source, const hkvVec3& position,
                                         float factor)
{
  const AIStimulusDef* def = FindAIStimulusDef(type);
  // A definition without a radius gives 0 * factor = 0, which EmitAIStimulus treats as no
  // override. A radius of 300 with factor 1.5 gives an override of 450.
  return def ? EmitAIStimulusWithRadius(type, source, position, def->radius.value_or(0.0f) * factor) : nullptr;
}

static void DeleteOneShots()
{
  std::erase_if(s_ActiveStimuli, [](const AIStimulusInstance* stimulus) {
    // The flag is copied first, since the object is gone by the time the predicate returns it.
    const bool isOneShot = stimulus->oneShot;
    if (isOneShot)
      delete stimulus;
    return isOneShot;
  });
}

static VString DescribeStimulus(const AIStimulusInstance& stimulus, bool isActive)
{
  const VString text = FormatString("%s / debugID: %i / ", GetAIName(stimulus.def.type), stimulus.debugId);
  const VisBaseEntity_cl* source = stimulus.source.Get();
  if (!source)
    return text + "(stimulus has no emitter)";
  const auto* zone = VCast<ZoneResource>(source->GetParentZone());
  const VString place = zone ? "zone: " + zone->GetZoneName() : "(emitter is in no zone)";
  const VString height =
      isActive ? FormatString(" (.z = %f)", stimulus.position.z - source->GetPosition().z) : VString();
  return text + place + height;
}

static void DrawStimulus(const AIStimulusInstance& stimulus, bool isActive)
{
  if (!g_AIDebug.ai_showStimuli)
    return;
  DebugPrimitiveManager& shapes = GetDebugPrimitives();
  const VColorRef color = isActive ? VColorRef(0, 255, 0) : VColorRef(255, 0, 0);
  const float seconds = isActive ? 0.0f : 3.0f;
  const hkvVec3& position = stimulus.position;
  const float radius = stimulus.GetRadius().value_or(0.0f);
  const hkvVec3 halfSize(10.0f, 10.0f, 10.0f);
  shapes.AddAABB(position - halfSize, position + halfSize, color, seconds);
  shapes.AddText(DescribeStimulus(stimulus, isActive), color, seconds, position);
  shapes.AddSphere(position, radius, color, seconds);
  constexpr int kCircles = 8;
  for (int i = 0; i < kCircles; ++i)
    shapes.AddCircle(position, radius, RotateAroundUpAxis({1.0f, 0.0f, 0.0f}, 45.0f * i), 32, color, seconds);
  if (isActive && stimulus.direction)
  {
    const hkvVec3 onPlane = position + *stimulus.direction * stimulus.directionDistance;
    shapes.AddFrustum(onPlane, onPlane + *stimulus.direction * 100.0f, color, seconds);
  }
}

void AIStimulusMgr::Update()
{
  // Every guard thinks exactly once between two updates, so it has had its chance to notice a one-shot stimulus.
  std::erase_if(s_ActiveStimuli, [](AIStimulusInstance* stimulus) {
    // The old value of seenOnce has to be read before the next line changes it. A new one-shot
    // survives the first update, which sets the flag, and is deleted by the second, after it has
    // been drawn a last time.
    const bool isOver = stimulus->oneShot && stimulus->seenOnce;
    stimulus->seenOnce = stimulus->oneShot;
    DrawStimulus(*stimulus, !isOver);
    if (isOver)
      delete stimulus;
    return isOver;
  });
}

void AIStimulusMgr::ForEachStimulus(AISensor& sensor)
{
  // ProcessStimulus must not emit or withdraw a stimulus: changing the vector would invalidate the
  // iterators of this loop.
  for (const AIStimulusInstance* stimulus : s_ActiveStimuli)
    sensor.ProcessStimulus(*stimulus);
}

void AIStimulusMgr::Clear()
{
  // The one-shots have to be freed before the list forgets them. What remains belongs to wrappers,
  // and a wrapper that is updated later adds itself again.
  DeleteOneShots();
  s_ActiveStimuli.clear();
}

// Reads or writes the one-shot stimuli. The guards would notice them only in the frame after the save.
void AIStimulusMgr::ExchangeState(VaelSaveGame& stream)
{
  if (!stream.IsWriting())
    DeleteOneShots();  // noises of the game that was played before the load
  // A separate list, because EmitAIStimulus adds to s_ActiveStimuli during the loop below. When
  // loading, it is empty until the resize fills it with one null for each saved stimulus.
  std::vector<AIStimulusInstance*> stimuli;
  std::ranges::copy_if(s_ActiveStimuli, std::back_inserter(stimuli), &AIStimulusInstance::oneShot);
  stimuli.resize(static_cast<size_t>(stream.ExchangeCount(stimuli.size(), sizeof(hkvVec3))));
  for (const AIStimulusInstance* stimulus : stimuli)
  {
    int32_t type = stimulus ? stimulus->def.type : kAIStimulus_Invalid;
    hkvVec3 position = stimulus ? stimulus->position : hkvVec3();
    float radius = stimulus ? stimulus->GetRadius().value_or(0.0f) : 0.0f;
    float maxZDiff = stimulus ? stimulus->GetMaxZDiff().value_or(0.0f) : 0.0f;
    bool seenOnce = stimulus && stimulus->seenOnce;
    VWeakPtr<VisBaseEntity_cl> source = stimulus ? stimulus->source : nullptr;
    // The order of these calls is the layout in the save. All fields are read even if the type has
    // no definition, so that the next stimulus starts at the right place.
    stream.Exchange(type);
    stream.Exchange(position);
    stream.Exchange(radius);
    stream.Exchange(maxZDiff);
    stream.Exchange(seenOnce);
    ExchangeEntityWeakRef(stream, source);
    if (stream.IsWriting())
      continue;
    // Emitting again stores overrides only where the saved values differ from the definition.
    // Without the saved seenOnce, a stimulus that had been through its first update would live one
    // frame too long.
    if (AIStimulusInstance* restored =
            EmitAIStimulus(position, static_cast<AIStimulusType>(type), radius, maxZDiff, source.Get()))
      restored->seenOnce = seenOnce;
  }
}

const std::vector<AIStimulusInstance*>& AIStimulusMgr::GetActive()
{
  return s_ActiveStimuli;
}

// Persistent stimuli

AIStimulusWrapper::AIStimulusWrapper(AIStimulusType type, bool silent)
{
  const AIStimulusDef* def = FindAIStimulusDef(type);
  if (!def)
    return;
  m_Instance = std::make_unique<AIStimulusInstance>(*def);
  m_Instance->silent = silent;
}

AIStimulusWrapper::~AIStimulusWrapper()
{
  // Runs before the members are destroyed, so the list never keeps a pointer to the freed
  // instance.
  Withdraw();
}

void AIStimulusWrapper::Update(VisBaseEntity_cl* source, const hkvVec3& position,
                               AIStimulusInstance::ObserverSet* observerSet)
{
  if (!m_Instance)
    return;
  // After a withdrawal or AIStimulusMgr::Clear, the stimulus joins again at the end of the list,
  // as the youngest.
  if (!IsActive())
    s_ActiveStimuli.push_back(m_Instance.get());
  m_Instance->observerSet = observerSet;
  m_Instance->position = position;
  m_Instance->source = source;
}

void AIStimulusWrapper::Withdraw()
{
  std::erase(s_ActiveStimuli, m_Instance.get());
}

bool AIStimulusWrapper::IsActive() const
{
  // Searching the shared list instead of keeping a flag gives the right answer even after
  // AIStimulusMgr::Clear.
  return m_Instance && std::ranges::find(s_ActiveStimuli, m_Instance.get()) != s_ActiveStimuli.end();
}

AIStimulusWrapperSet::AIStimulusWrapperSet(GrannyEntity* owner) : m_Owner(owner) {}

GrannyEntity* AIStimulusWrapperSet::GetOwner() const
{
  return m_Owner.Get();
}

void AIStimulusWrapperSet::AddWrapper(AIStimulusType type, BoneIndices bone, bool silent)
{
  // A wrapper can be neither copied nor moved, so the entry holds it by pointer to let the vector
  // grow.
  m_Entries.push_back({std::make_unique<AIStimulusWrapper>(type, silent), bone});
}

void AIStimulusWrapperSet::Update(const AIStimulusWrapperParams& params)
{
  // The conditions are tested from left to right, so Place, which dereferences the owner
  // unchecked, runs only while the owner exists.
  for (const Entry& entry : m_Entries)
    if (!params.enabled || !m_Owner || !Place(*entry.wrapper, entry.bone, params))
      entry.wrapper->Withdraw();
}

bool AIStimulusWrapperSet::Place(AIStimulusWrapper& wrapper, BoneIndices bone,
                                 const AIStimulusWrapperParams& params) const
{
  GrannyEntity& owner = *m_Owner.Get();
  if (owner.GetGrannyBone(bone) < 0)
  {
    VisError_cl::Warning(
        "[%6i] AIStimulusWrapperSet::Update: a bone that had a stimulus attached got removed on "
        "entity @%p (I can't tell which one, because bone names are no longer present at this time)",
        VaelGame::Get()->GetFrameCounter(), static_cast<const void*>(&owner));
    return false;
  }
  const hkvVec3 base = params.position.value_or(owner.GetPosition());
  // Carries the bone's offset from the owner over to the base. With the owner at z 100, the bone
  // at z 260 and the base at z 0, the result is z 160, which a height limit of 120 lowers to 120.
  hkvVec3 position = base + owner.GetBonePosition(bone) - owner.GetPosition();
  if (params.heightLimit)
    position.z = std::min(position.z, base.z + *params.heightLimit);
  wrapper.Update(&owner, position, params.observerSet);
  if (AIStimulusInstance* stimulus = wrapper.GetInstance())
  {
    // Copied on each update, so that an empty direction also lifts an earlier one.
    stimulus->direction = params.direction;
    stimulus->directionDistance = params.directionDistance;
  }
  return true;
}

// Console

static void EmitOneTimeStimulus(const ConsoleArgs& args)
{
  if (args.GetCount() < 2)
  {
    DebugPrint("usage: %s <stimulus type>\n", args.GetString(0));
    DebugPrint("available stimulus types:\n");
    for (int type = kAIStimulus_SmartObject; type < kAICount<AIStimulusType>; ++type)
      DebugPrint("  %s\n", GetAIName(static_cast<AIStimulusType>(type)));
    return;
  }
  const AIStimulusType type = ParseAIStimulusType(args.GetString(1));
  if (type == kAIStimulus_Invalid)
  {
    DebugWarning("%s: unknown stimulus type: %s\n", args.GetString(0), args.GetString(1));
    return;
  }
  const VisContextCamera_cl* camera = VisRenderContext_cl::GetMainContext()->GetCamera();
  // The factor 1 keeps the radius of the definition, and the stimulus has no emitter.
  EmitAIStimulusScaled(type, nullptr, camera->GetPosition() + camera->GetDirection() * 50.0f, 1.0f);
}

void RegisterOneTimeStimulusCommand()
{
  new ConsoleCommand("AI_OneTimeStimulus", "emits a stimulus at the camera position that lasts for single frame",
                     EmitOneTimeStimulus);
}
