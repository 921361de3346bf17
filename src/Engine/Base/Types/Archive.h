#pragma once

#include "Engine/Base/Types/Type.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <type_traits>
#include <unordered_map>
#include <vector>

class IVFileInStream;
class IVFileOutStream;
class VArchive;

template <typename T>
concept VSerializable = requires(T& value, VArchive& archive)
{
  value.Serialize(archive);
};

template <typename T>
concept VEnumeration = std::is_enum_v<T>;

// Reads or writes objects and values, little-endian. Serialize of every class is one function for both directions:
//
//   void VaelDoor::Serialize(VArchive& archive)
//   {
//     VaelBaseEntity::Serialize(archive);
//     const int version = archive.ExchangeVersion(2);
//     archive.Exchange(m_OpenTime, m_Kind, m_Sounds);
//     if (version >= 2)
//       archive.ExchangeReference(m_ChildDoor);
//   }
//
// Reading past the end, or reading a length greater than the remaining bytes, marks the archive as failed; all further
// reads return 0 or "". A failure inside an object affects only that object, which is skipped with a warning.
class VArchive
{
public:
  VArchive(const char* name, IVFileInStream* stream, int bufferSize = 4096);
  VArchive(const char* name, IVFileOutStream* stream, int bufferSize = 4096);
  ~VArchive();  // flushes the buffer; does not close the stream
  VArchive(const VArchive&) = delete;
  VArchive& operator=(const VArchive&) = delete;

  const VString& GetName() const { return m_Name; }
  bool IsLoading() const { return m_In != nullptr; }
  bool IsSaving() const { return m_Out != nullptr; }
  bool HasFailed() const { return m_Failed; }
  void SetFailed() { m_Failed = true; }
  void Flush();

  // Values
  void Exchange(bool& value);           // 1 byte
  void ExchangeBoolAsInt(bool& value);  // 4 bytes
  void Exchange(char& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(uint8_t& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(int16_t& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(int32_t& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(uint32_t& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(int64_t& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(float& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(double& value) { ExchangeRaw(&value, sizeof value); }
  void Exchange(VString& value);  // int32 length, then the bytes; a length of -1 reads as ""
  template <VEnumeration Enum>
  void Exchange(Enum& value);  // as int32
  template <VSerializable Value>
  void Exchange(Value& value)  // any type with its own Serialize: vectors, matrices, colours, curves
  {
    value.Serialize(*this);
  }
  template <typename Value>
  void Exchange(std::vector<Value>& values);  // int32 count, then the values
  template <typename First, typename Second, typename... More>
  void Exchange(First& first, Second& second, More&... more)
  {
    Exchange(first);
    Exchange(second);
    (Exchange(more), ...);
  }
  void ExchangeRaw(void* data, size_t size);
  // Reads or writes a version number at the start of a Serialize. Reading a version newer than the given one fails.
  int32_t ExchangeVersion(int32_t version);
  // Reads or writes an entry count. Reading fails and returns 0 if that many entries of the given minimum size cannot
  // fit.
  int32_t ExchangeCount(int32_t count, size_t bytesPerEntry);

  // Wraps data in a length-prefixed block, so that reading continues after it however much the function reads. Returns
  // false if the block is damaged.
  bool ExchangeBlock(const std::function<void()>& exchange);

  // Reads or writes an owned object, which may be null: class name, length, then its Serialize. An object that occurs
  // again is stored as a back reference. Unknown classes are skipped with a warning.
  template <typename T>
  void Exchange(VSmartPtr<T>& object);
  void WriteObject(VTypedObject* object);
  // Returns the object to read into, new or existing, or null to skip the stored one.
  using ObjectMaker = std::function<VSmartPtr<VTypedObject>(const VString& className)>;
  VSmartPtr<VTypedObject> ReadObject(const ObjectMaker& make = MakeByName);
  static VSmartPtr<VTypedObject> MakeByName(const VString& className);  // null, with a warning, for unknown classes

  // Reads or writes a reference to an object that the archive does not own. It is resolved among the archive's objects
  // first, then by unique ID among the live ones, and reads as null if it is missing or of another class. Store the
  // result in a weak or counted pointer.
  template <typename T>
  void ExchangeReference(T*& object);
  template <template <typename> typename Link, typename T>
  void ExchangeReference(Link<T>& link)
  {
    T* object = link.Get();
    ExchangeReference(object);
    link = object;
  }
  void WriteObjectReference(VTypedObject* object);
  VTypedObject* ReadObjectReference();

  void WriteProxyObject(const char* fileName);  // stores a resource by its file name
  VString ReadProxyObject();

  // Finds an object by its unique ID. The scene installs this function.
  using ObjectFinder = VTypedObject* (*)(int64_t id);
  static ObjectFinder s_FindByUniqueID;

private:
  void Write(const void* data, size_t size);
  bool Consume(void* data, size_t size);  // skips the bytes if data is null
  bool FillBuffer();
  VSmartPtr<VTypedObject> ReadNewObject(int32_t number, const ObjectMaker& make);
  void WriteBlock(const std::function<void()>& write);
  bool ReadBlock(const std::function<void()>& read);
  VTypedObject* FindObject(int32_t number) const;              // searches the objects read so far
  int32_t GetWrittenNumber(const VTypedObject* object) const;  // 0 if it has not been written yet

  VString m_Name;
  IVFileInStream* m_In = nullptr;
  IVFileOutStream* m_Out = nullptr;
  bool m_Failed = false;
  size_t m_BufferSize;
  std::vector<uint8_t> m_Buffer;  // bytes read ahead, or waiting to be written
  size_t m_BufferPosition = 0;    // position of the next byte to read
  size_t m_Remaining = 0;         // bytes left in the innermost block, or in the stream when outside any block
  int m_BlockDepth = 0;           // how many blocks are open
  std::unordered_map<const VTypedObject*, int32_t> m_ObjectNumbers;    // the numbers of the objects written, from 1
  std::unordered_map<int32_t, VSmartPtr<VTypedObject>> m_ReadObjects;  // the objects read, by their numbers
};

template <VEnumeration Enum>
void VArchive::Exchange(Enum& value)
{
  int32_t number = static_cast<int32_t>(value);
  Exchange(number);
  value = static_cast<Enum>(number);
}

template <typename Value>
void VArchive::Exchange(std::vector<Value>& values)
{
  const int32_t count = ExchangeCount(static_cast<int32_t>(values.size()), 1);
  if (IsLoading())
    values.clear();
  for (int32_t i = 0; i < count && !m_Failed; ++i)
    Exchange(IsLoading() ? values.emplace_back() : values[static_cast<size_t>(i)]);
}

template <typename T>
void VArchive::Exchange(VSmartPtr<T>& object)
{
  if (IsSaving())
    return WriteObject(object);
  const VSmartPtr<VTypedObject> read = ReadObject();
  object = VCast<T>(read.Get());
  if (read && !object)
    read->DisposeObject();
}

template <typename T>
void VArchive::ExchangeReference(T*& object)
{
  if (IsSaving())
    WriteObjectReference(object);
  else
    object = VCast<T>(ReadObjectReference());
}

template <typename T>
concept VExchangeable = requires(T& value, VArchive& archive)
{
  archive.Exchange(value);
};

template <VExchangeable T>
VArchive& operator<<(VArchive& archive, const T& value)
{
  T copy = value;
  archive.Exchange(copy);
  return archive;
}
template <VExchangeable T>
VArchive& operator>>(VArchive& archive, T& value)
{
  archive.Exchange(value);
  return archive;
}

// Named in-memory byte streams that are written first and read afterwards. Unrelated to the system clipboard.
class VClipboard
{
public:
  explicit VClipboard(const char* name) : m_Name(name) {}

  std::unique_ptr<IVFileOutStream> OpenForWriting(const char* streamName);  // replaces any stream of that name
  std::unique_ptr<IVFileInStream> OpenForReading(const char* streamName);   // null without such a stream

private:
  VString m_Name;
  std::map<std::string, std::shared_ptr<std::vector<uint8_t>>, std::less<>> m_Streams;
};
