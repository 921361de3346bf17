#pragma once

#include "Engine/Base/Type.h"
#include "Engine/Base/VString.h"

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class IVFileInStream;
class IVFileOutStream;

class VArchive;

template <typename T>
concept VSerializable = requires(T& value, VArchive& archive)
{
  value.Serialize(archive);
};

// Reads or writes objects and values, little-endian. Serialize of every class is one function for both directions:
//   archive.Exchange(m_OpenTime);
// Reading past the end, or a length beyond the bytes that remain, marks the archive failed; from then on everything
// reads as 0 and "".
class VArchive
{
public:
  VArchive(const char* name, IVFileInStream* stream, int bufferSize = 4096);
  VArchive(const char* name, IVFileOutStream* stream, int bufferSize = 4096);
  ~VArchive();  // writes what is buffered; the stream stays the caller's
  VArchive(const VArchive&) = delete;
  VArchive& operator=(const VArchive&) = delete;

  const VString& GetName() const { return m_Name; }
  bool IsLoading() const { return m_In != nullptr; }
  bool IsSaving() const { return m_Out != nullptr; }
  bool HasFailed() const { return m_Failed; }
  void SetFailed() { m_Failed = true; }
  void Flush();

  static constexpr int32_t kCurrentVersion = 1;
  int32_t GetLoadingVersion() const { return m_LoadingVersion; }
  void SetLoadingVersion(int32_t version) { m_LoadingVersion = version; }

  void Exchange(bool& value);  // 1 byte
  void Exchange(char& value);
  void Exchange(uint8_t& value);
  void Exchange(int16_t& value);
  void Exchange(int32_t& value);
  void Exchange(uint32_t& value);
  void Exchange(int64_t& value);
  void Exchange(float& value);
  void Exchange(double& value);
  void Exchange(VString& value);  // int32 length, then the bytes; -1 is written by nobody and read as ""
  // Everything with a Serialize of its own: vectors, matrices, colours, curves, owned objects.
  template <VSerializable Value>
  void Exchange(Value& value)
  {
    value.Serialize(*this);
  }
  void ExchangeRaw(void* data, size_t size);
  template <typename Enum>
  void ExchangeEnum(Enum& value)  // as int32
  {
    int32_t number = static_cast<int32_t>(value);
    Exchange(number);
    value = static_cast<Enum>(number);
  }
  // Reads a count of entries that take at least the given bytes each; one that can't fit marks the archive failed.
  int32_t ExchangeCount(int32_t count, size_t bytesPerEntry);

  // Objects by class name and length, so that unknown classes are skipped with a warning. Null is allowed. An object
  // that the archive holds already is written as its index; one that is only mentioned goes by its unique ID.
  void WriteObject(VTypedObject* object);
  VSmartPtr<VTypedObject> ReadObject();
  void WriteObjectReference(VTypedObject* object);
  VTypedObject* ReadObjectReference();  // null when nothing of that ID lives

  void WriteProxyObject(const char* fileName);  // a resource by its file
  VString ReadProxyObject();

private:
  size_t GetRemaining() const;

  VString m_Name;
  IVFileInStream* m_In = nullptr;
  IVFileOutStream* m_Out = nullptr;
  bool m_Failed = false;
  int32_t m_LoadingVersion = kCurrentVersion;
  std::vector<uint8_t> m_Buffer;
  size_t m_BufferSize = 0;
  std::vector<VSmartPtr<VTypedObject>> m_Objects;  // in the order in which they were written or read
  std::map<const VTypedObject*, int32_t> m_ObjectIndices;
};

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

// A store of named byte streams in memory, written first and read afterwards. Not the system's clipboard.
class VClipboard
{
public:
  explicit VClipboard(const char* name) : m_Name(name) {}

  std::unique_ptr<IVFileOutStream> OpenForWriting(const char* streamName);  // replaces what the name held
  std::unique_ptr<IVFileInStream> OpenForReading(const char* streamName);   // null without such a stream

private:
  VString m_Name;
  std::map<std::string, std::shared_ptr<std::vector<uint8_t>>, std::less<>> m_Streams;
};
