#pragma once

#include "Engine/Base/Math/Vector.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <type_traits>
#include <vector>

class FlagSet;
class VisBaseEntity_cl;
class VisTypedEngineObject_cl;
template <typename T>
class VWeakPtr;

// Saved state in memory: little-endian values without names or padding. Reading beyond the end returns zeros and empty
// texts.
class VaelSaveGame
{
public:
  VaelSaveGame() : m_IsWriting(true) {}
  explicit VaelSaveGame(std::vector<uint8_t> data) : m_IsWriting(false), m_Data(std::move(data)) {}

  bool IsWriting() const { return m_IsWriting; }
  void Write(const void* data, size_t size);
  void Read(void* data, size_t size);

  // These functions read or write, depending on the stream's direction.
  void Exchange(void* data, size_t size) { m_IsWriting ? Write(data, size) : Read(data, size); }
  template <typename Number>
  requires std::is_arithmetic_v<Number>
  void Exchange(Number& value) { Exchange(&value, sizeof value); }
  void Exchange(bool& value);  // 1 byte
  void Exchange(hkvVec3& value);
  void Exchange(VString& value);
  // Reads or writes the number of entries. When reading, the result is limited to what the remaining bytes can contain.
  int32_t ExchangeCount(size_t count, size_t bytesPerEntry);

  void WriteString(std::string_view text);  // writes a terminating zero
  void ReadString(VString& text);
  void WriteVec3List(const std::vector<hkvVec3>& list);
  void ReadVec3List(std::vector<hkvVec3>& list);
  void WriteBytes(const std::vector<uint8_t>& bytes) { Write(bytes.data(), bytes.size()); }
  std::vector<uint8_t> ReadBytes();  // returns all remaining bytes

  // Writes a nested stream that begins with its length, so that readers can skip it.
  void WriteBlock(const VaelSaveGame& block);
  VaelSaveGame ReadBlock();

  size_t GetPosition() const { return m_IsWriting ? m_Data.size() : m_Position; }
  size_t GetRemaining() const { return m_Data.size() - m_Position; }
  bool HasOverrun() const { return m_HasOverrun; }  // true after reading beyond the end
  const std::vector<uint8_t>& GetData() const { return m_Data; }
  std::vector<uint8_t> TakeData() { return std::move(m_Data); }

private:
  bool m_IsWriting;
  std::vector<uint8_t> m_Data;
  size_t m_Position = 0;  // position of the next byte to read
  bool m_HasOverrun = false;
};

// The stream of the save or load operation that is in progress. Objects use the functions below while they handle
// VAEL_MSG_SAVE_STATE and VAEL_MSG_LOAD_STATE. Streams form a stack, because zones can be saved and restored within
// another operation.
VaelSaveGame* GetSaveStream();  // null if no operation is in progress
class SaveStreamScope
{
public:
  explicit SaveStreamScope(VaelSaveGame& stream);
  ~SaveStreamScope();
  SaveStreamScope(const SaveStreamScope&) = delete;
  SaveStreamScope& operator=(const SaveStreamScope&) = delete;
};

void SaveGameExchangeBool(bool& value);  // 1 byte; all other numbers take 4 bytes
void SaveGameExchangeInt(int32_t& value);
void SaveGameExchangeInt(uint32_t& value);
void SaveGameExchangeFloat(float& value);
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
void SerializeFlagSet(FlagSet& flags);  // loading replaces all flags

// Objects are stored as references. An object that no longer exists is read as null.
void WriteObjectReferenceString(VisTypedEngineObject_cl* object);
VisTypedEngineObject_cl* ReadObjectReferenceString();
void WriteEntityWeakRef(VaelSaveGame& stream, const VWeakPtr<VisBaseEntity_cl>& entity);
void ReadEntityWeakRef(VaelSaveGame& stream, VWeakPtr<VisBaseEntity_cl>& entity);
void ExchangeEntityWeakRef(VaelSaveGame& stream, VWeakPtr<VisBaseEntity_cl>& entity);
void ExchangeEntityWeakRefs(VaelSaveGame& stream, std::vector<VWeakPtr<VisBaseEntity_cl>>& entities);
