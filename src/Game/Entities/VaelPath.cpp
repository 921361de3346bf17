/*
 * Attaches a record to each node of a path that says what happens there. Records are made on first
 * need, when the path is serialized or a node variable is set, and hang on the node's user data
 * pointer. The path owns them and deletes them in its destructor.
 */
#include "Game/Entities/VaelPath.h"

#include "Engine/Base/Types/Archive.h"
#include "Engine/Base/Types/Variables.h"
#include "Engine/Scene/Loading/LevelElement.h"
#include "Game/App/GameModule.h"
#include "Game/App/TextHelpers.h"
#include "Game/Cutscenes/CutsceneParameters.h"

V_DEFINE_CLASS(VaelPath, VisPath_cl, GameModule);
V_REGISTER_VARIABLES(VaelPath, VisPath_BuildVarList, "A path whose nodes say what happens there");

// Node records

void VaelPathNodeData::Serialize(VArchive& archive)
{
  uint8_t version = 8;
  archive.Exchange(version);
  archive.Exchange(m_WaitTime, m_Cutscene);
  for (VString& parameter : m_Parameters)
    archive.Exchange(parameter);
  m_FirstPosition.SerializeAsVisVector(archive);
  m_SecondPosition.SerializeAsVisVector(archive);
  archive.Exchange(m_ParameterPairs);
}

std::map<VString, VString> VaelPathNodeData::BuildCutsceneParameters() const
{
  return BuildCutsceneParamMap(m_Parameters, m_ParameterPairs);
}

// The path

VaelPath::~VaelPath()
{
  for (int i = 0; i < GetPathNodeCount(); ++i)
  {
    // The nodes still exist here, because the base class's destructor runs later. Deleting null
    // does nothing, so nodes without a record need no test.
    delete GetNodeData(*GetPathNode(i));
    GetPathNode(i)->m_UserData = nullptr;
  }
}

VaelPathNodeData& VaelPath::GetOrMakeNodeData(VisPathNode_cl& node)
{
  if (!node.m_UserData)
    node.m_UserData = new VaelPathNodeData(&node);
  return *GetNodeData(node);
}

void VaelPath::Serialize(VArchive& archive)
{
  VisPath_cl::Serialize(archive);
  uint8_t version = 0;
  archive.Exchange(version);
  // Makes missing records, so that the archive holds one for each node and reading stays in step
  // with writing.
  for (int i = 0; i < GetPathNodeCount(); ++i)
    GetOrMakeNodeData(*GetPathNode(i)).Serialize(archive);
}

bool VaelPath::SetNodeVariable(VisPathNode_cl& node, const char* name, const char* text)
{
  VaelPathNodeData& data = GetOrMakeNodeData(node);
  const std::string_view variable = name;
  if (variable == "wait")
    return ParseFloat(text, data.m_WaitTime);
  // Writes three floats from x on, so it relies on y and z following directly.
  if (variable == "first")
    return ReadLevelNumbers(text, &data.m_FirstPosition.x, 3);
  if (variable == "second")
    return ReadLevelNumbers(text, &data.m_SecondPosition.x, 3);

  // Accepts "p1" to "p5", which become the indices 0 to 4: for "p3", '3' - '1' is 2. "p0", "p6"
  // and "p10" are refused.
  const bool isParameter = variable.size() == 2 && variable[0] == 'p' && variable[1] >= '1' && variable[1] <= '5';
  VString* target = variable == "cutscene" ? &data.m_Cutscene
                    : variable == "pairs"  ? &data.m_ParameterPairs
                    : isParameter          ? &data.m_Parameters[variable[1] - '1']
                                           : nullptr;
  if (target)
    *target = text;
  return target != nullptr;
}
