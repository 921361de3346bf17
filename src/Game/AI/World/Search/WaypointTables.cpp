#include "Engine/Base/Files/Xml.h"
#include "Game/AI/World/AIZone.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/VaelGame.h"

#include <unordered_map>

namespace
{
// Reads the tables of a zone:
//
//   <AIWaypoints>
//     <Visibility fromWaypointUniqueID="301" toWaypointUniqueID="302">0</Visibility>
//     <Reachability fromWaypointUniqueID="301" toWaypointUniqueID="302">840.5</Reachability>
//   </AIWaypoints>
//
// An entry counts for both directions. Each waypoint needs one of each kind with itself and with every other.
class WaypointFileReader
{
public:
  WaypointFileReader(std::vector<int64_t> ids, std::vector<bool>& visibility, std::vector<float>& reachability)
      : m_IDs(std::move(ids)),
        m_Visibility(visibility),
        m_Reachability(reachability)
  {
    for (size_t i = 0; i < m_IDs.size(); ++i)
      m_Rows[m_IDs[i]] = i;
  }

  // Both return false with a reason.
  bool Read(const char* fileName)
  {
    m_FileName = fileName;
    TiXmlDocument document;
    if (!LoadXml(document, fileName))
    {
      m_Error = FormatString("Could not load file %s: %s.", fileName, document.ErrorDesc());
      return false;
    }
    const TiXmlElement* root = document.RootElement();
    if (!root || root->ValueStr() != "AIWaypoints")
      return Fail("root element 'AIWaypoints' missing.");
    for (const TiXmlElement* entry = root->FirstChildElement(); entry; entry = entry->NextSiblingElement())
    {
      if (!ReadEntry(*entry))
        return false;
    }
    return FillTable(m_Visibilities, m_Visibility, "visibility") &&
           FillTable(m_Distances, m_Reachability, "reachability");
  }
  const VString& GetError() const { return m_Error; }

private:
  template <typename Value>
  using PairMap = std::unordered_map<size_t, std::unordered_map<size_t, Value>>;  // by the rows of two waypoints

  bool Fail(const VString& reason)
  {
    m_Error = FormatString("Could not load file %s: %s", m_FileName.AsChar(), reason.AsChar());
    return false;
  }

  bool ReadEntry(const TiXmlElement& entry)
  {
    const char* names[] = {"fromWaypointUniqueID", "toWaypointUniqueID"};
    int64_t ids[2];
    size_t rows[2];
    for (const char* name : names)
    {
      if (!entry.Attribute(name))
        return Fail(FormatString("line #%i is missing the '%s' attribute.", entry.Row(), name));
    }
    for (int i = 0; i < 2; ++i)
    {
      if (!ParseInt64(entry.Attribute(names[i]), ids[i]))
        return Fail(FormatString("line #%i: attribute '%s' could not be parsed into a long long: '%s'.", entry.Row(),
                                 names[i], entry.Attribute(names[i])));
    }
    for (int i = 0; i < 2; ++i)
    {
      const auto row = m_Rows.find(ids[i]);
      if (row == m_Rows.end())
        return Fail(FormatString("line #%i: AIWaypoint with UniqueID '%lli' not found among the %u loaded waypoints.",
                                 entry.Row(), static_cast<long long>(ids[i]), static_cast<unsigned int>(m_IDs.size())));
      rows[i] = row->second;
    }
    return ReadValue(entry, rows[0], rows[1]);
  }

  bool ReadValue(const TiXmlElement& entry, size_t from, size_t to)
  {
    const char* text = entry.GetText() ? entry.GetText() : "";
    if (entry.ValueStr() == "Reachability")
    {
      float distance;
      if (!ParseFloat(text, distance))
        return Fail(FormatString("line #%i: could not parse '%s' into a float.", entry.Row(), text));
      m_Distances[from][to] = m_Distances[to][from] = distance;
      return true;
    }
    if (entry.ValueStr() == "Visibility")
    {
      bool isVisible;
      if (!ParseBool(text, isVisible))
        return Fail(FormatString("line #%i: could not parse '%s' into a bool.", entry.Row(), text));
      m_Visibilities[from][to] = m_Visibilities[to][from] = isVisible;
      return true;
    }
    return Fail(FormatString("unknown element in line #%i: '%s'", entry.Row(), entry.Value()));
  }

  template <typename Value>
  bool FillTable(const PairMap<Value>& values, std::vector<Value>& table, const char* kind)
  {
    for (size_t from = 0; from < m_IDs.size(); ++from)
    {
      const auto row = values.find(from);
      if (row == values.end())
        return Fail(FormatString("it lacks the %s entry for waypoint with UniqueID %lli.", kind,
                                 static_cast<long long>(m_IDs[from])));
      for (size_t to = from; to < m_IDs.size(); ++to)
      {
        const auto value = row->second.find(to);
        if (value == row->second.end())
          return Fail(FormatString("it lacks the %s entry for waypoint pair with UniqueIDs %lli and %lli.", kind,
                                   static_cast<long long>(m_IDs[from]), static_cast<long long>(m_IDs[to])));
        table[from * m_IDs.size() + to] = table[to * m_IDs.size() + from] = value->second;
      }
    }
    return true;
  }

  VString m_FileName;
  VString m_Error;
  std::vector<int64_t> m_IDs;
  std::unordered_map<int64_t, size_t> m_Rows;
  PairMap<bool> m_Visibilities;
  PairMap<float> m_Distances;
  std::vector<bool>& m_Visibility;
  std::vector<float>& m_Reachability;
};
}

bool AIWaypointMgr::LoadTables(VString& errorText)
{
  std::vector<int64_t> ids;
  for (Entry& entry : m_Entries)
  {
    entry.row = static_cast<int>(ids.size());
    ids.push_back(entry.waypoint->GetUniqueID());
  }
  m_RowCount = static_cast<int>(ids.size());
  m_Visibility.assign(ids.size() * ids.size(), false);
  m_Reachability.assign(ids.size() * ids.size(), 0.0f);

  const VString name = FormatString("waypoints.%s.xml", m_Zone.GetContext().zoneName.AsChar());
  const VString& folder = VaelGame::Get()->m_SceneFolder;
  WaypointFileReader reader(std::move(ids), m_Visibility, m_Reachability);
  const bool isRead = reader.Read((folder.IsEmpty() ? name : folder + "/" + name).AsChar());
  errorText = reader.GetError();
  return isRead;
}
