#pragma once

#include "Engine/Base/VString.h"
#include "Engine/Base/Vector.h"

#include <cstdint>
#include <type_traits>
#include <vector>

class FlagSet;
class VisTypedEngineObject_cl;

// The bytes of saved state, in memory: values only, little-endian, without names or padding. Reading past the end of an
// object's record gives zeros and empty texts, with one warning.
class VaelSaveGame
{
public:
  VaelSaveGame() : m_IsWriting(true) {}
  explicit VaelSaveGame(std::vector<uint8_t> data) : m_Data(std::move(data)), m_End(m_Data.size()) {}

  bool IsWriting() const { return m_IsWriting; }
  void Write(const void* data, size_t size);
  void Read(void* data, size_t size);
  void Exchange(void* data, size_t size) { m_IsWriting ? Write(data, size) : Read(data, size); }

  void WriteString(std::string_view text);  // with a NUL behind it
  void ReadString(VString& text);
  void WriteVec3List(const std::vector<hkvVec3>& list);
  void ReadVec3List(std::vector<hkvVec3>& list);
  int32_t ReadCount(size_t bytesPerEntry);  // cut to what the rest can hold

  // Records: a name, a length, the bytes. Reading is kept within the innermost open one.
  void BeginRecord(std::string_view name);
  void EndRecord();
  bool OpenRecord(VString& name);  // false at the end
  void CloseRecord();              // goes to its end; warns when less or more was read

  size_t GetPosition() const { return m_IsWriting ? m_Data.size() : m_Position; }
  size_t GetRemaining() const { return m_End - m_Position; }
  const std::vector<uint8_t>& GetData() const { return m_Data; }
  std::vector<uint8_t> TakeData() { return std::move(m_Data); }

private:
  bool m_IsWriting = false;
  std::vector<uint8_t> m_Data;
  size_t m_Position = 0;
  size_t m_End = 0;  // of the innermost record
  std::vector<size_t> m_OuterEnds;
  std::vector<size_t> m_LengthPositions;
  bool m_HasOverrun = false;
};

// The stream of the running save or load; what the operations below read or write. A stack, because a zone's state is
// written and read inside a running save or load.
VaelSaveGame* GetSaveStream();  // null outside
class SaveStreamScope
{
public:
  explicit SaveStreamScope(VaelSaveGame& stream);
  ~SaveStreamScope();
  SaveStreamScope(const SaveStreamScope&) = delete;
  SaveStreamScope& operator=(const SaveStreamScope&) = delete;
};

void SaveGameExchangeBool(bool& value);  // 1 byte
void SaveGameExchangeInt(int32_t& value);
void SaveGameExchangeInt(uint32_t& value);
void SaveGameExchangeInt(float& value);  // by its bits
template <typename Enum>
void SaveGameExchangeEnum(Enum& value)
{
  static_assert(sizeof(Enum) == 4, "saved enumerations have a 32-bit base type");
  int32_t number = static_cast<int32_t>(value);
  SaveGameExchangeInt(number);
  value = static_cast<Enum>(number);
}
void SaveGameExchangeVec3(hkvVec3& value);
void SaveGameExchangeString(VString& value);
void SaveGameExchangeVec3List(std::vector<hkvVec3>& list);
void SerializeFlagSet(FlagSet& flags);  // loading replaces them

void WriteObjectReferenceString(VisTypedEngineObject_cl* object);
VisTypedEngineObject_cl* ReadObjectReferenceString();  // null when it can't be found
