/*
 * Saves and loads binary data through a buffer, with the same Exchange calls for both directions,
 * so that one routine can describe a layout. Loading passes through Consume, which counts down
 * m_Remaining and thereby stays within the stream or the current block. Once a read has failed,
 * later reads deliver zeros or empty values, so callers can check for failure at the end. Objects
 * are stored in blocks with a length in front, which lets loading skip a damaged or unknown one
 * and go on behind it.
 */
#include "Engine/Base/Types/Archive.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"

#include <algorithm>
#include <cstring>

// Nested blocks are read recursively, so this bounds the stack that damaged data can use up.
constexpr int kMaxBlockDepth = 64;
constexpr int32_t kNoObject = 0;
// Doesn't clash with the complement of an object number: numbers start at 1, and the complement of
// 1 is -2.
constexpr int32_t kByUniqueID = -1;

constinit VArchive::ObjectFinder VArchive::s_FindByUniqueID = nullptr;

// Loading may begin partway through a stream; just the bytes behind the current position count as
// remaining.
VArchive::VArchive(const char* name, IVFileInStream* stream, int bufferSize)
    : m_Name(name),
      m_In(stream),
      m_BufferSize(static_cast<size_t>(bufferSize)),
      m_Remaining(static_cast<size_t>(stream->GetSize() - stream->GetPos()))
{}

VArchive::VArchive(const char* name, IVFileOutStream* stream, int bufferSize)
    : m_Name(name),
      m_Out(stream),
      m_BufferSize(static_cast<size_t>(bufferSize))
{}

VArchive::~VArchive()
{
  // Writes what is still buffered, so the output stream must outlive the archive.
  Flush();
}

void VArchive::Flush()
{
  if (!m_Out)
    return;
  if (m_Out->Write(m_Buffer.data(), m_Buffer.size()) != m_Buffer.size())
    m_Failed = true;
  m_Buffer.clear();
}

bool VArchive::FillBuffer()
{
  m_Buffer.resize(m_BufferSize);
  // Cuts the buffer to the bytes that were really read; an empty one means that nothing more came.
  m_Buffer.resize(m_In->Read(m_Buffer.data(), m_BufferSize));
  m_BufferPosition = 0;
  return !m_Buffer.empty();
}

bool VArchive::Consume(void* data, size_t size)
{
  // A request beyond the limit is refused as a whole, before anything is copied or skipped.
  if (m_Failed || size > m_Remaining)
    return false;
  uint8_t* target = static_cast<uint8_t*>(data);
  for (m_Remaining -= size; size > 0;)
  {
    // With 10 bytes left in the buffer, a request for 16 copies 10, refills the buffer and takes
    // the other 6 from its start.
    if (m_BufferPosition == m_Buffer.size() && !FillBuffer())
      return false;
    const size_t part = std::min(size, m_Buffer.size() - m_BufferPosition);
    // A null target skips the bytes, as ReadBlock does with the unread rest of a block.
    if (target)
      target = std::copy_n(m_Buffer.data() + m_BufferPosition, part, target);
    m_BufferPosition += part;
    size -= part;
  }
  return true;
}

void VArchive::Write(const void* data, size_t size)
{
  const uint8_t* bytes = static_cast<const uint8_t*>(data);
  m_Buffer.insert(m_Buffer.end(), bytes, bytes + size);
  // Inside a block, the buffer is kept so that the block's length can be filled in.
  if (m_BlockDepth == 0 && m_Buffer.size() >= m_BufferSize)
    Flush();
}

void VArchive::ExchangeRaw(void* data, size_t size)
{
  if (IsSaving())
    return Write(data, size);
  if (Consume(data, size))
    return;
  m_Failed = true;
  std::fill_n(static_cast<uint8_t*>(data), size, uint8_t{0});  // data may be null if size is 0
}

void VArchive::Exchange(bool& value)
{
  // Going through a byte lets any nonzero value load as true, where a bool must not hold other bit
  // patterns.
  uint8_t byte = value;
  Exchange(byte);
  value = byte != 0;
}

void VArchive::ExchangeBoolAsInt(bool& value)
{
  int32_t number = value;
  Exchange(number);
  value = number != 0;
}

void VArchive::Exchange(VString& value)
{
  int32_t length = value.GetLength();
  Exchange(length);
  if (IsSaving())
    return Write(value.AsChar(), static_cast<size_t>(length));
  value = "";
  if (length == -1)
    return;
  // Tested before the text is allocated, so a damaged length can't request a huge amount of
  // memory.
  if (length < 0 || static_cast<size_t>(length) > m_Remaining)
  {
    m_Failed = true;
    return;
  }
  std::string text(static_cast<size_t>(length), '\0');
  ExchangeRaw(text.data(), text.size());
  if (!m_Failed)
    value = VString(std::move(text));
}

// When loading, the argument is ignored and the stored count returned. It must fit the remaining
// data: with 100 bytes left and 8 per entry, 12 passes and 13 fails. A failure returns 0, so the
// caller's loop over the entries doesn't run.
int32_t VArchive::ExchangeCount(int32_t count, size_t bytesPerEntry)
{
  Exchange(count);
  if (IsSaving())
    return count;
  if (count >= 0 && static_cast<size_t>(count) <= m_Remaining / std::max<size_t>(bytesPerEntry, 1))
    return count;
  m_Failed = true;
  return 0;
}

int32_t VArchive::ExchangeVersion(int32_t version)
{
  int32_t stored = version;
  Exchange(stored);
  // A version above the caller's own has a layout that the caller doesn't know, so it counts as a
  // failure. Older versions are returned for the caller to handle.
  if (stored > version || stored < 0)
    m_Failed = true;
  return m_Failed ? 0 : stored;
}

// Blocks

bool VArchive::ExchangeBlock(const std::function<void()>& exchange)
{
  if (IsLoading())
    return ReadBlock(exchange);
  WriteBlock(exchange);
  return true;
}

void VArchive::WriteBlock(const std::function<void()>& write)
{
  ++m_BlockDepth;  // keeps the buffer from being flushed until the length is filled in
  int32_t length = 0;
  Exchange(length);
  // An offset and not a pointer, because the buffer may move as it grows.
  const size_t start = m_Buffer.size();
  write();
  length = static_cast<int32_t>(m_Buffer.size() - start);
  // If the length field lies at offset 100, start is 104; with 20 bytes written the buffer ends at
  // 124, and 20 is filled in at 100.
  std::memcpy(m_Buffer.data() + start - sizeof length, &length, sizeof length);
  --m_BlockDepth;
}

bool VArchive::ReadBlock(const std::function<void()>& read)
{
  const size_t length = static_cast<size_t>(ExchangeCount(0, 1));
  if (m_Failed || m_BlockDepth == kMaxBlockDepth)
  {
    m_Failed = true;
    return false;
  }
  const size_t remainingBehind = m_Remaining - length;
  // Reads inside now end at the block's end. With 100 bytes remaining and a block of 30, the
  // reader gets 30, and 70 are restored afterwards.
  m_Remaining = length;
  ++m_BlockDepth;
  read();
  --m_BlockDepth;
  const bool isGood = !m_Failed;
  m_Failed = false;  // a failure inside the block doesn't affect the data after it
  // Skips what the reader left unread. Consume refuses to work while m_Failed is set, so the flag
  // has to be cleared first.
  m_Failed = !Consume(nullptr, m_Remaining);
  m_Remaining = remainingBehind;
  return isGood;
}

// Objects. Each is written as a number: 0 for null, the number of an object that was written before, or the complement
// of a new object's number. The class name, the length and the content of a new object follow.

int32_t VArchive::GetWrittenNumber(const VTypedObject* object) const
{
  const auto known = m_ObjectNumbers.find(object);
  return known == m_ObjectNumbers.end() ? kNoObject : known->second;
}

void VArchive::WriteObject(VTypedObject* object)
{
  int32_t number = GetWrittenNumber(object);
  if (!object || number != kNoObject)
    return Exchange(number);

  number = static_cast<int32_t>(m_ObjectNumbers.size()) + 1;
  // Registered before the content is written, so that an object that leads back to itself is
  // written as a number there instead of recursing without end.
  m_ObjectNumbers.emplace(object, number);
  number = ~number;
  VString className = object->GetTypeId()->GetClassName();
  Exchange(number, className);
  WriteBlock([&] { object->SerializeWithParts(*this); });
}

VSmartPtr<VTypedObject> VArchive::MakeByName(const VString& className)
{
  VSmartPtr<VTypedObject> object = Vision::CreateInstance(className);
  if (!object)
    VisError_cl::Warning("VArchive::ReadObject: unknown class '%s', the object is left out", className.AsChar());
  return object;
}

VSmartPtr<VTypedObject> VArchive::ReadObject(const ObjectMaker& make)
{
  int32_t number = kNoObject;
  Exchange(number);
  // A number that belongs to no loaded object gives null, as 0 does.
  return number < 0 ? ReadNewObject(~number, make) : VSmartPtr<VTypedObject>(FindObject(number));
}

VSmartPtr<VTypedObject> VArchive::ReadNewObject(int32_t number, const ObjectMaker& make)
{
  VString className;
  Exchange(className);
  VSmartPtr<VTypedObject> object;
  const bool isGood = ReadBlock([&] {
    object = make(className);
    // Nothing needs to be read here, since ReadBlock skips the content.
    if (!object)
      return;
    // Entered before its content is read, so that references from inside the content find it,
    // matching the order in WriteObject.
    m_ReadObjects[number] = object;
    object->SerializeWithParts(*this);
  });
  if (isGood || !object)
    return object;

  VisError_cl::Warning("VArchive::ReadObject: %s: damaged data of a '%s', the object is left out", m_Name.AsChar(),
                       className.AsChar());
  // Later references to this number then give null instead of the disposed object.
  m_ReadObjects.erase(number);
  object->DisposeObject();
  return nullptr;
}

VTypedObject* VArchive::FindObject(int32_t number) const
{
  const auto object = m_ReadObjects.find(number);
  return object == m_ReadObjects.end() ? nullptr : object->second.Get();
}

void VArchive::WriteObjectReference(VTypedObject* object)
{
  int32_t number = GetWrittenNumber(object);
  // Only objects written earlier have a number, so one that follows later in the archive is also
  // referenced by its unique ID.
  if (object && number == kNoObject)
    number = kByUniqueID;
  Exchange(number);
  if (number != kByUniqueID)
    return;
  int64_t id = object->GetUniqueID();
  Exchange(id);
}

VTypedObject* VArchive::ReadObjectReference()
{
  int32_t number = kNoObject;
  Exchange(number);
  if (number != kByUniqueID)
    return FindObject(number);
  int64_t id = 0;
  Exchange(id);
  return id != 0 && s_FindByUniqueID ? s_FindByUniqueID(id) : nullptr;
}

void VArchive::WriteProxyObject(const char* fileName)
{
  VString name = fileName;
  Exchange(name);
}

VString VArchive::ReadProxyObject()
{
  VString name;
  Exchange(name);
  return name;
}

// Clipboard

class ClipboardOutStream : public IVFileOutStream
{
public:
  explicit ClipboardOutStream(std::shared_ptr<std::vector<uint8_t>> data) : m_Data(std::move(data)) {}

  size_t Write(const void* data, size_t size) override
  {
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    m_Data->insert(m_Data->end(), bytes, bytes + size);
    return size;
  }
  bool Flush() override { return true; }
  bool Close() override { return true; }

private:
  std::shared_ptr<std::vector<uint8_t>> m_Data;
};

std::unique_ptr<IVFileOutStream> VClipboard::OpenForWriting(const char* streamName)
{
  std::shared_ptr<std::vector<uint8_t>>& stream = m_Streams[streamName];
  // A new vector leaves the old data to any stream that still writes to it, as the streams share
  // ownership.
  stream = std::make_shared<std::vector<uint8_t>>();
  return std::make_unique<ClipboardOutStream>(stream);
}

std::unique_ptr<IVFileInStream> VClipboard::OpenForReading(const char* streamName)
{
  const auto stream = m_Streams.find(streamName);
  return stream == m_Streams.end() ? nullptr : VOpenMemoryStream(*stream->second, streamName);
}
