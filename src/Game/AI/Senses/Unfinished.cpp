// TODO(ai): replace these bodies.

#include "Game/AI/AIDebug.h"
#include "Game/AI/AIUtil.h"
#include "Game/AI/Quips.h"
#include "Game/AI/Senses/AISensor.h"
#include "Game/AI/Senses/JunctionDetector.h"

AISensor::AISensor(AIContext& context) : m_Context(context), m_EyePos(hkvVec3::Unset()) {}
void AISensor::Update() {}
void AISensor::ClearSensorConfig() {}
void AISensor::SelectSensorConfig(const AISensorConfig&) {}
void AISensor::ProcessStimulus(const AIStimulusInstance&) {}
void AISensor::ForgetAvatar() {}
bool AISensor::GetViewParameters(float&, float&, float&, float&, float&) const
{
  return true;
}
void AISensor::ReportToAwarenessRadar(AwarenessRadar&) const {}
void AISensor::Serialize() {}
void AISensor::DebugShowSenseRecords(const char*) const {}
void AISensor::RegisterConsoleVariables() {}
void AIResetAvatarAwareness(AIContext&) {}

void AIJunctionDetector::Update() {}
void AIJunctionDetector::CancelJob() {}

int AITraceToTargetBody(const AICoverSpot&, const hkvVec3&, float)
{
  return 0;
}
void BuildJumpAnimRequest(const AIContext&, const hkvVec3&, const char*, float, AnimPlayRequest&) {}
void AISerializePath(VSmartPtr<VisPath_cl>&) {}
void AISerializeLocation(const AIContext&, AILocationInfo&) {}
void AISerializeCoverSpotRef(const AIContext&, AICoverSpotLink&) {}
void AISerializeCamperSpotRef(const AIContext&, VWeakPtr<AICamperSpot>&) {}
void AISerializeWaypointRef(const AIContext&, VWeakPtr<AIWaypoint>&) {}
void AISerializePillarClimbSpotIndex(const AIContext&, int&) {}
void AISerializeCutsceneRef(VWeakPtr<Cutscene>&) {}
void AISerializeEntityRefList(std::vector<VWeakPtr<VisBaseEntity_cl>>&) {}
void AISerializeParticleEffectRef(VSmartPtr<VisParticleEffect_cl>&) {}
void RegisterAIUtilCommands() {}
bool AITraceLine(const hkvVec3&, const hkvVec3&, hkvVec3*, uint32_t, float)
{
  return true;
}
bool TraceLineAtBodyHeights(const hkvVec3&, const hkvVec3&, float, hkvVec3*)
{
  return true;
}
bool IsPointNearSegment(const hkvVec3&, const hkvVec3&, const hkvVec3&, float)
{
  return false;
}
bool DoCapsulesOverlap(const GrannyEntity*, const GrannyEntity*)
{
  return false;
}
VisPathNode_cl* FindNearestPathNode(const hkvVec3&, const VisPath_cl*)
{
  return nullptr;
}

AIDebugVariables g_AIDebug;
AIProfilingElements g_AIProfiling;
void RegisterAIDebugVariables() {}
void RegisterAICommands() {}
void AIDebugMessageList::Add(const char*, VColorRef, float) {}
void AIDebugMessageList::AddLine(const char*, VColorRef) {}
void AIDebugMessageList::Draw() {}
void CreateAIProfilingElements() {}
void GetAIActionProfilingIDs(const char*, int& startElement, int& executeElement)
{
  startElement = executeElement = kNoProfilingElement;
}
void RegisterActionProfilingCommand() {}
AIDebugTextLine::AIDebugTextLine(VColorRef lineColor, const char* format, ...) : color(lineColor)
{
  va_list arguments;
  va_start(arguments, format);
  text = VFormatV(format, arguments);
  va_end(arguments);
}

VSoundObjectPtr AIQuipMgr::PlayQuip(const VString&, float, const AIContext&)
{
  return nullptr;
}
void AIQuipMgr::Serialize() {}
void AIQuipMgr::DebugDump(std::vector<AIDebugTextLine>&) const {}
void RegisterQuipConsole() {}
