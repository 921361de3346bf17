/*
 * Fills a zone's visibility and reachability tables from an XML file. LoadTables sizes both tables
 * for the ids already loaded, then a reader goes through the file in two stages. First each entry
 * is checked, its two ids are turned into row numbers, and its value is kept in a sparse map. Only
 * when the whole file has been read are the maps copied into the dense tables, which is also where
 * missing pairs are noticed. The first error ends the reading, and its text travels back through
 * Fail and GetError.
 */
#include "Engine/Base/Files/Xml.h"
#include "Game/AI/World/Search/AIWaypoints.h"
#include "Game/App/TextHelpers.h"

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
// An entry counts for both directions. Each waypoint needs an entry of each kind with every waypoint, including itself.
class WaypointFileReader
{
public:
  explicit WaypointFileReader(AIWaypointTables& tables) : m_Tables(tables)
  {
    // The row of a waypoint is its position in ids. If an id occurs twice, the later row wins; the
    // earlier one then never receives entries, and FillTable reports it as missing.
    for (size_t i = 0; i < tables.ids.size(); ++i)
      m_Rows[tables.ids[i]] = i;
  }

  // Returns false with a reason on an error.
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
    // The second table is filled only if the first was complete, so a failure in reachability
    // leaves visibility already filled.
    return FillTable(m_Visibilities, m_Tables.visibility, "visibility") &&
           FillTable(m_Distances, m_Tables.reachability, "reachability");
  }
  const VString& GetError() const { return m_Error; }

private:
  template <typename Value>
  // Indexed by the rows of two waypoints.
  using PairMap = std::unordered_map<size_t, std::unordered_map<size_t, Value>>;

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
    // Both ids are parsed before either is looked up, so a malformed number is reported ahead of
    // an unknown waypoint.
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
                                 entry.Row(), static_cast<long long>(ids[i]),
                                 static_cast<unsigned int>(m_Tables.ids.size())));
      rows[i] = row->second;
    }
    return ReadValue(entry, rows[0], rows[1]);
  }

  bool ReadValue(const TiXmlElement& entry, size_t from, size_t to)
  {
    // GetText returns null for an element without text. The empty string lets the parsers and the
    // error messages work without a null check.
    const char* text = entry.GetText() ? entry.GetText() : "";
    if (entry.ValueStr() == "Reachability")
    {
      float distance;
      if (!ParseFloat(text, distance))
        return Fail(FormatString("line #%i: could not parse '%s' into a float.", entry.Row(), text));
      // Storing both directions is what lets FillTable check only half of the pairs. A later entry
      // for the same pair replaces the earlier one, even if its from and to are swapped.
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
    const std::vector<int64_t>& ids = m_Tables.ids;
    for (size_t from = 0; from < ids.size(); ++from)
    {
      const auto row = values.find(from);
      if (row == values.end())
        return Fail(FormatString("it lacks the %s entry for waypoint with UniqueID %lli.", kind,
                                 static_cast<long long>(ids[from])));
      // Starts at the diagonal, as the maps are symmetric. With three waypoints, the pair of rows
      // 1 and 2 is written to 1 * 3 + 2 = 5 and 2 * 3 + 1 = 7.
      for (size_t to = from; to < ids.size(); ++to)
      {
        const auto value = row->second.find(to);
        if (value == row->second.end())
          return Fail(FormatString("it lacks the %s entry for waypoint pair with UniqueIDs %lli and %lli.", kind,
                                   static_cast<long long>(ids[from]), static_cast<long long>(ids[to])));
        table[from * ids.size() + to] = table[to * ids.size() + from] = value->second;
      }
    }
    return true;
  }

  VString m_FileName;
  VString m_Error;
  AIWaypointTables& m_Tables;
  std::unordered_map<int64_t, size_t> m_Rows;
  PairMap<bool> m_Visibilities;
  PairMap<float> m_Distances;
};
}

bool AIWaypointTables::LoadTables(const char* fileName, VString& errorText)
{
  // FillTable writes by index and never grows the tables, so they need their full size before
  // Read. This also drops the values of an earlier load.
  visibility.assign(ids.size() * ids.size(), false);
  reachability.assign(ids.size() * ids.size(), 0.0f);
  WaypointFileReader reader(*this);
  const bool isWhole = reader.Read(fileName);
  errorText = reader.GetError();
  return isWhole;
}
