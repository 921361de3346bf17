/*
 * Answers queries about the scene's objects from a table that is read from a text file when first
 * needed. AddLine() fills a map for access by ID and a list that keeps the order of the file; each
 * ID in the list has an entry in the map. Clear() has to run between two scenes, or the old table
 * stays in use.
 */
#include "Game/World/References/ShapeInfo.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Engine/Scene/Entity.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/VaelGame.h"

ShapeInfo& GetShapeInfo()
{
  static ShapeInfo info;
  return info;
}

VString ShapeInfo::GetObjectName(int64_t id)
{
  return GetShape(id).name;
}

VString ShapeInfo::GetObjectVaelID(int64_t id)
{
  return GetShape(id).vaelID;
}

VString ShapeInfo::GetObjectChildLayer(const VisBaseEntity_cl* entity)
{
  return entity ? GetShape(entity->GetUniqueID()).childLayer : VString();
}

int64_t ShapeInfo::GetPairedEntity(int64_t lightID)
{
  // The search itself wouldn't load the file, because an empty list never reaches GetShape().
  LoadOnce();
  const auto entity = std::ranges::find(m_Order, lightID, [this](int64_t id) { return GetShape(id).light; });
  // Objects without a light store 0, so a search for 0 would find one of them.
  return lightID != 0 && entity != m_Order.end() ? *entity : 0;
}

int64_t ShapeInfo::GetPairedLight(int64_t id)
{
  return GetShape(id).light;
}

std::vector<VString> ShapeInfo::Load(const char* text)
{
  LoadOnce();
  std::vector<VString> ids;
  const VString name(text);
  for (int64_t id : m_Order)
  {
    const Shape& shape = m_Shapes[id];
    if (!name.IsEmpty() && (shape.name.EqualsI(name) || shape.vaelID.EqualsI(name)))
      ids.emplace_back(std::to_string(id));
  }
  return ids;
}

void ShapeInfo::Clear()
{
  *this = ShapeInfo();
}

const ShapeInfo::Shape& ShapeInfo::GetShape(int64_t id)
{
  static const Shape unknown;
  LoadOnce();
  const auto shape = m_Shapes.find(id);
  return shape == m_Shapes.end() ? unknown : shape->second;
}

void ShapeInfo::LoadOnce()
{
  // Until a scene is known, queries find nothing, and the next one tries again.
  if (m_IsLoaded || !VaelGame::Get() || VaelGame::Get()->m_SceneName.IsEmpty())
    return;
  // Set before reading, so a failed read isn't repeated at each query.
  m_IsLoaded = true;
  const VString fileName = VaelGame::Get()->m_SceneName + "-shapeinfo.txt";
  const std::vector<uint8_t> data = Vision::File.ReadAll(fileName.AsChar());
  int number = 0;
  for (const VString& line : SplitString({reinterpret_cast<const char*>(data.data()), data.size()}, '\n'))
  {
    ++number;
    if (!line.IsEmpty() && !AddLine(line))
      VisError_cl::Warning("ShapeInfo::Load: %s:%i: '%s' describes no object, it is left out", fileName.AsChar(),
                           number, line.AsChar());
  }
}

bool ShapeInfo::AddLine(std::string_view line)
{
  const std::vector<VString> fields = SplitString(line, '\t');
  int64_t id = 0;
  Shape shape;
  if (fields.size() != 5 || !ParseInt64(fields[0], id) || id == 0 || !ParseInt64(fields[4], shape.light))
    return false;
  shape.name = fields[1];
  shape.vaelID = fields[2];
  shape.childLayer = fields[3];
  // The first line with an ID wins. A repeated ID returns false too, so it causes a warning and
  // isn't listed twice.
  const bool isNew = m_Shapes.emplace(id, std::move(shape)).second;
  if (isNew)
    m_Order.push_back(id);
  return isNew;
}
