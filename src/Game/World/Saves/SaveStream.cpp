/*
 * Turns game state into a flat run of bytes and back. The Exchange functions serve both
 * directions, so one piece of code fixes the order of the values for saving and loading. Writing
 * appends to the buffer; reading moves a position forward, and a shortfall sets a flag instead of
 * stopping the caller. Strings, counted lists and nested blocks are built on these raw bytes. The
 * free functions without a stream parameter use the innermost stream, so a SaveStreamScope must be
 * alive when they are called.
 */
#include "Game/World/Saves/SaveStream.h"

#include "Engine/Scene/Entity.h"
#include "Game/App/ConditionFlags.h"
#include "Game/World/References/ObjectReference.h"

#include <algorithm>
#include <bit>
#include <cassert>

// Numbers are copied byte by byte: the 32-bit value 258 is stored as 02 01 00 00.
static_assert(std::endian::native == std::endian::little, "values are saved as they lie in memory");

// Bytes

void VaelSaveGame::Write(const void* data, size_t size)
{
  const auto* bytes = static_cast<const uint8_t*>(data);
  m_Data.insert(m_Data.end(), bytes, bytes + size);
}

void VaelSaveGame::Read(void* data, size_t size)
{
  auto* bytes = static_cast<uint8_t*>(data);
  // Compared with the remaining size, because adding the size to the position could overflow. A
  // short read gives no partial data: with 3 bytes left, reading 4 returns four zeros and moves to
  // the end, so that later values aren't read from the wrong place.
  if (size > GetRemaining())
  {
    std::fill_n(bytes, size, uint8_t{0});
    m_Position = m_Data.size();
    m_HasOverrun = true;
    return;
  }
  std::copy_n(m_Data.begin() + static_cast<std::ptrdiff_t>(m_Position), size, bytes);
  m_Position += size;
}

// Values

void VaelSaveGame::Exchange(bool& value)
{
  // Goes through a byte, so that a stored 2 becomes true; a bool must not hold such a bit pattern
  // itself.
  uint8_t byte = value;
  Exchange(byte);
  value = byte != 0;
}

void VaelSaveGame::Exchange(hkvVec3& value)
{
  Exchange(value.x);
  Exchange(value.y);
  Exchange(value.z);
}

void VaelSaveGame::Exchange(VString& value)
{
  if (m_IsWriting)
    WriteString(value);
  else
    ReadString(value);
}

int32_t VaelSaveGame::ExchangeCount(size_t count, size_t bytesPerEntry)
{
  // When reading, the stored number replaces this one.
  int32_t number = static_cast<int32_t>(count);
  Exchange(number);
  if (m_IsWriting)
    return number;
  // Keeps a damaged count from causing a huge allocation. With 40 bytes left and 12 per entry the
  // limit is 3: a stored 5 gives 3, a stored -1 gives 0, and both set the overrun flag.
  // bytesPerEntry must be the smallest size an entry can have, and not zero.
  const int32_t limit = static_cast<int32_t>(std::min<size_t>(GetRemaining() / bytesPerEntry, INT32_MAX));
  m_HasOverrun |= number < 0 || number > limit;
  return std::clamp(number, 0, limit);
}

void VaelSaveGame::WriteString(std::string_view text)
{
  // Cuts the text at an embedded zero, because the reader stops there and would take the rest for
  // the next value.
  text = text.substr(0, text.find('\0'));
  Write(text.data(), text.size());
  Write("", 1);
}

void VaelSaveGame::ReadString(VString& text)
{
  const auto start = m_Data.begin() + static_cast<std::ptrdiff_t>(m_Position);
  const auto end = std::find(start, m_Data.end(), uint8_t{0});
  // A text without its terminating zero counts as cut off and is read as empty. Otherwise the
  // position moves behind the zero: a text of 2 characters at position 10 leaves it at 13.
  const bool isWhole = end != m_Data.end();
  text = isWhole ? VString(std::string(start, end)) : VString();
  m_Position = isWhole ? static_cast<size_t>(end + 1 - m_Data.begin()) : m_Data.size();
  m_HasOverrun |= !isWhole;
}

void VaelSaveGame::WriteVec3List(const std::vector<hkvVec3>& list)
{
  ExchangeCount(list.size(), sizeof(hkvVec3));
  Write(list.data(), list.size() * sizeof(hkvVec3));
}

void VaelSaveGame::ReadVec3List(std::vector<hkvVec3>& list)
{
  // The count is limited to whole vectors that are still there, so the read below can't run short.
  list.resize(static_cast<size_t>(ExchangeCount(0, sizeof(hkvVec3))));
  Read(list.data(), list.size() * sizeof(hkvVec3));
}

std::vector<uint8_t> VaelSaveGame::ReadBytes()
{
  std::vector<uint8_t> bytes(GetRemaining());
  Read(bytes.data(), bytes.size());
  return bytes;
}

// Blocks

void VaelSaveGame::WriteBlock(const VaelSaveGame& block)
{
  ExchangeCount(block.m_Data.size(), 1);
  Write(block.m_Data.data(), block.m_Data.size());
}

VaelSaveGame VaelSaveGame::ReadBlock()
{
  // The block gets its own copy of the bytes, so this stream already stands behind it, however
  // much of it the caller reads. A length that is too large is cut and flags this stream, not the
  // returned one.
  std::vector<uint8_t> data(static_cast<size_t>(ExchangeCount(0, 1)));
  Read(data.data(), data.size());
  return VaelSaveGame(std::move(data));
}

// The current stream

static std::vector<VaelSaveGame*> g_Streams;

VaelSaveGame* GetSaveStream()
{
  return g_Streams.empty() ? nullptr : g_Streams.back();
}

SaveStreamScope::SaveStreamScope(VaelSaveGame& stream)
{
  // Only the address is kept, so the stream must outlive the scope.
  g_Streams.push_back(&stream);
}

SaveStreamScope::~SaveStreamScope()
{
  // Removes the top entry, whichever it is, so scopes must end in the reverse order of their
  // creation.
  g_Streams.pop_back();
}

static VaelSaveGame& GetCurrentStream()
{
  assert(GetSaveStream() && "only while an object saves or loads its state");
  return *GetSaveStream();
}

void SaveGameExchangeBool(bool& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeInt(int32_t& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeInt(uint32_t& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeFloat(float& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeVec3(hkvVec3& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeString(VString& value)
{
  GetCurrentStream().Exchange(value);
}

void SaveGameExchangeVec3List(std::vector<hkvVec3>& list)
{
  if (GetCurrentStream().IsWriting())
    GetCurrentStream().WriteVec3List(list);
  else
    GetCurrentStream().ReadVec3List(list);
}

void SerializeFlagSet(FlagSet& flags)
{
  VaelSaveGame& stream = GetCurrentStream();
  // Even an empty name takes one byte, its terminating zero.
  const int32_t count = stream.ExchangeCount(flags.GetNames().size(), 1);
  if (stream.IsWriting())
  {
    for (const VString& name : flags.GetNames())
      stream.WriteString(name);
    return;
  }
  flags.Clear();
  VString name;
  for (int32_t i = 0; i < count; ++i)
  {
    stream.ReadString(name);
    flags.Add(name);
  }
}

// Objects

void WriteObjectReferenceString(VisTypedEngineObject_cl* object)
{
  GetCurrentStream().WriteString(FormatObjectReference(object));
}

static VisTypedEngineObject_cl* ReadObject(VaelSaveGame& stream)
{
  VString reference;
  // The text is consumed whether or not the object is found, so the next value is read from the
  // right place.
  stream.ReadString(reference);
  return ResolveQualifiedObjectReference(reference.AsChar());
}

VisTypedEngineObject_cl* ReadObjectReferenceString()
{
  return ReadObject(GetCurrentStream());
}

void WriteEntityWeakRef(VaelSaveGame& stream, const VWeakPtr<VisBaseEntity_cl>& entity)
{
  stream.WriteString(FormatObjectReference(entity.Get()));
}

void ReadEntityWeakRef(VaelSaveGame& stream, VWeakPtr<VisBaseEntity_cl>& entity)
{
  entity = VCast<VisBaseEntity_cl>(ReadObject(stream));
}

void ExchangeEntityWeakRef(VaelSaveGame& stream, VWeakPtr<VisBaseEntity_cl>& entity)
{
  if (stream.IsWriting())
    WriteEntityWeakRef(stream, entity);
  else
    ReadEntityWeakRef(stream, entity);
}

void ExchangeEntityWeakRefs(VaelSaveGame& stream, std::vector<VWeakPtr<VisBaseEntity_cl>>& entities)
{
  // When writing, the count comes back unchanged and so does the list's size. When reading, the
  // list gets its final length here and the loop fills it.
  entities.resize(static_cast<size_t>(stream.ExchangeCount(entities.size(), 1)));
  for (VWeakPtr<VisBaseEntity_cl>& entity : entities)
    ExchangeEntityWeakRef(stream, entity);
}
