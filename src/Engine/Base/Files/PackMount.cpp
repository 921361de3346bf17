/*
 * Serves the files of a zip archive as a mount, without unpacking the archive to disc.
 * OpenPackMount finds the list of files from the end of the archive and passes its range to
 * PackMount, whose constructor reads the list once into a map and leaves out what it can't serve.
 * Opening a file looks up its entry, finds the data behind the local header, and then either
 * streams it from the pack or inflates it into memory and checks it. The map doesn't change after
 * construction, so look-ups take no lock; only the set of reported names has one.
 */
#include "Engine/Base/Error.h"
#include "Engine/Base/Files/FileMount.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <optional>
#include <set>

#include <zlib.h>

namespace
{
// The size limit of compressed files, which are unpacked into memory as a whole when they are opened. Larger files must
// be stored in the pack uncompressed.
constexpr uint64_t kMaxUnpackedSize = 1u << 30;

constexpr uint32_t kLocalHeaderMark = 0x04034b50;
constexpr uint32_t kEntryMark = 0x02014b50;
constexpr uint32_t kEndMark = 0x06054b50;
constexpr uint32_t kLargeEndMark = 0x06064b50;
constexpr uint32_t kLargeEndLocatorMark = 0x07064b50;

constexpr size_t kLocalHeaderSize = 30;
constexpr size_t kEntrySize = 46;
constexpr size_t kEndSize = 22;
constexpr size_t kLargeEndSize = 56;
constexpr size_t kLargeEndLocatorSize = 20;
constexpr size_t kMaxCommentSize = 65535;

constexpr uint16_t kStored = 0;
constexpr uint16_t kDeflated = 8;
constexpr uint16_t kEncryptedFlag = 1;
// A 32-bit field with this value has its real number among the extra fields, see ApplyLargeFields.
constexpr uint32_t kSeeLargeField = 0xFFFFFFFF;

// Copies the bytes because the fields of zip records aren't aligned. There is no bounds check, so
// the caller must have read offset + sizeof(Number) bytes. The machine's byte order is used, which
// is the archive's on little-endian machines.
template <typename Number>
Number GetNumber(const uint8_t* record, size_t offset)
{
  Number number;
  std::memcpy(&number, record + offset, sizeof(number));
  return number;
}

struct PackEntry
{
  std::string name;
  uint64_t headerPosition;
  uint64_t packedSize;
  uint64_t size;
  uint32_t checksum;
  uint16_t method;
};

struct DirectoryRange
{
  uint64_t begin;
  uint64_t size;
  uint64_t entryCount;
};

// Reads the second end record, which archives beyond 4 GB or 65535 files have before the usual one.
std::optional<DirectoryRange> ReadLargeEnd(const SharedFile& file, int64_t endPosition)
{
  std::array<uint8_t, kLargeEndLocatorSize> locator;
  // The locator stands directly before the usual end record and holds the position of the large
  // one at offset 8.
  const int64_t locatorPosition = endPosition - static_cast<int64_t>(locator.size());
  if (locatorPosition < 0 || file.ReadAt(locatorPosition, locator.data(), locator.size()) != locator.size() ||
      GetNumber<uint32_t>(locator.data(), 0) != kLargeEndLocatorMark)
    return std::nullopt;
  std::array<uint8_t, kLargeEndSize> record;
  const auto position = GetNumber<uint64_t>(locator.data(), 8);
  // The large record must begin before its locator, which also keeps the position small enough for
  // the signed cast.
  if (position >= static_cast<uint64_t>(locatorPosition) ||
      file.ReadAt(static_cast<int64_t>(position), record.data(), record.size()) != record.size() ||
      GetNumber<uint32_t>(record.data(), 0) != kLargeEndMark)
    return std::nullopt;
  return DirectoryRange{GetNumber<uint64_t>(record.data(), 48), GetNumber<uint64_t>(record.data(), 40),
                        GetNumber<uint64_t>(record.data(), 32)};
}

// Finds the list of files from the archive's end record, which is followed only by a comment of variable length.
std::optional<DirectoryRange> FindDirectory(const SharedFile& file)
{
  // The comment's length has 16 bits, so the end record begins within the last 22 + 65535 = 65557
  // bytes. A file below 22 bytes never enters the loop.
  std::vector<uint8_t> tail(std::min(static_cast<size_t>(file.GetSize()), kEndSize + kMaxCommentSize));
  const int64_t tailPosition = file.GetSize() - static_cast<int64_t>(tail.size());
  if (file.ReadAt(tailPosition, tail.data(), tail.size()) != tail.size())
    return std::nullopt;
  for (size_t left = kEndSize; left <= tail.size(); ++left)
  {
    const uint8_t* record = tail.data() + tail.size() - left;
    // The mark may occur by chance inside the comment, so the comment that the record states must
    // also fit behind it: at left = 30, it may have up to 8 bytes.
    if (GetNumber<uint32_t>(record, 0) != kEndMark || kEndSize + GetNumber<uint16_t>(record, 20) > left)
      continue;
    const int64_t endPosition = file.GetSize() - static_cast<int64_t>(left);
    // The large record is preferred whenever it is found, even if no field of the usual one is at
    // its limit.
    const DirectoryRange range =
        ReadLargeEnd(file, endPosition)
            .value_or(DirectoryRange{GetNumber<uint32_t>(record, 16), GetNumber<uint32_t>(record, 12),
                                     GetNumber<uint16_t>(record, 10)});
    // The list must lie before the end record. The check subtracts because begin + size could
    // overflow with 64-bit values from the file.
    const auto limit = static_cast<uint64_t>(endPosition);
    if (range.begin <= limit && range.size <= limit - range.begin)
      return range;
    return std::nullopt;
  }
  return std::nullopt;
}

// Reads the sizes and positions that are too large for the entry itself. They are among its extra fields, in this
// order.
void ApplyLargeFields(const std::vector<uint8_t>& extra, PackEntry& entry)
{
  constexpr uint16_t kLargeFieldsId = 1;
  for (size_t at = 0; at + 4 <= extra.size();)
  {
    const auto id = GetNumber<uint16_t>(extra.data(), at);
    const size_t end = at + 4 + GetNumber<uint16_t>(extra.data(), at + 2);
    at += 4;
    // Only fields that hold the marker have a value here, so the places shift: if headerPosition
    // alone is marked, its value is the first in the block, not the third.
    for (uint64_t* field : {&entry.size, &entry.packedSize, &entry.headerPosition})
    {
      if (id != kLargeFieldsId || *field != kSeeLargeField || at + 8 > std::min(end, extra.size()))
        continue;
      *field = GetNumber<uint64_t>(extra.data(), at);
      at += 8;
    }
    // Continues at the stated end, whatever was used of the block. That is at least 4 bytes
    // further on, so the loop ends even with damaged lengths.
    at = end;
  }
}

class PackMount : public FileMount
{
public:
  PackMount(const std::string& path, std::shared_ptr<const SharedFile> file, const DirectoryRange& directory)
      : FileMount(path),
        m_File(std::move(file)),
        m_DataEnd(directory.begin)
  {
    ReadDirectory(directory);
  }

  bool Contains(std::string_view name) override { return Find(name) != nullptr; }
  std::string GetAbsolutePath(std::string_view) override { return ""; }

  // Returns null both for an unknown name and for a damaged file, but reports only the latter.
  VInStreamPtr Open(std::string_view name, const char* shownName) override
  {
    const PackEntry* entry = Find(name);
    VInStreamPtr stream = entry ? OpenEntry(*entry, shownName) : nullptr;
    if (entry && !stream)
      ReportDamage(*entry);
    return stream;
  }

private:
  // Reads the list of files. Unusable entries are left out and reported together.
  void ReadDirectory(const DirectoryRange& directory)
  {
    const VInStreamPtr stream = OpenPartOfFile(m_File, static_cast<int64_t>(directory.begin),
                                               static_cast<int64_t>(directory.size), GetPath().c_str());
    uint64_t readCount = 0;
    int refusedCount = 0;
    std::string firstRefused;
    PackEntry entry;
    uint16_t flags = 0;
    while (ReadEntry(*stream, entry, flags))
    {
      // Folders are counted as well, because the total in the end record includes them. A total of
      // 70000 that was kept as 4464 still matches below, since both have the same low 16 bits.
      ++readCount;
      const bool isFolder = entry.name.ends_with('/') || entry.name.ends_with('\\');
      if (isFolder)
        continue;
      const std::string name = NormalizeFileName(entry.name);
      if (!name.empty() && (flags & kEncryptedFlag) == 0 && HasSoundSizes(entry))
        AddEntry(name, entry);
      else if (refusedCount++ == 0)
        firstRefused = entry.name;
    }
    if (refusedCount > 0)
      VisError_cl::Warning(
          "Pack '%s': %i files are encrypted, damaged or packed in an unknown way and left out, the "
          "first is '%s'.",
          GetPath().c_str(), refusedCount, firstRefused.c_str());
    // Some tools keep only the low 16 bits of the count.
    if ((readCount & 0xFFFF) != (directory.entryCount & 0xFFFF))
      VisError_cl::Warning("Pack '%s': the list of files is damaged, only %i of them are known.", GetPath().c_str(),
                           static_cast<int>(readCount));
  }

  // Reads a record with its name, extra fields and comment, which leaves the stream at the next
  // record. Returns false at the end of the list and at damage alike; ReadDirectory tells them
  // apart by the count. On success each field of the entry has been overwritten, so the caller can
  // reuse one entry.
  static bool ReadEntry(IVFileInStream& stream, PackEntry& entry, uint16_t& flags)
  {
    std::array<uint8_t, kEntrySize> record;
    if (stream.Read(record.data(), record.size()) != record.size() ||
        GetNumber<uint32_t>(record.data(), 0) != kEntryMark)
      return false;
    flags = GetNumber<uint16_t>(record.data(), 8);
    entry.method = GetNumber<uint16_t>(record.data(), 10);
    entry.checksum = GetNumber<uint32_t>(record.data(), 16);
    entry.packedSize = GetNumber<uint32_t>(record.data(), 20);
    entry.size = GetNumber<uint32_t>(record.data(), 24);
    entry.headerPosition = GetNumber<uint32_t>(record.data(), 42);
    entry.name.resize(GetNumber<uint16_t>(record.data(), 28));
    std::vector<uint8_t> extra(GetNumber<uint16_t>(record.data(), 30));
    const auto commentSize = GetNumber<uint16_t>(record.data(), 32);
    if (stream.Read(entry.name.data(), entry.name.size()) != entry.name.size() ||
        stream.Read(extra.data(), extra.size()) != extra.size() || !stream.Skip(commentSize))
      return false;
    ApplyLargeFields(extra, entry);
    return true;
  }

  // Checks what the later steps rely on. The data must lie before the list of files, a stored file
  // must have equal sizes because its bytes are served as they are, and the limit for deflated
  // files keeps the buffers and the casts to zlib's types in Unpack within range.
  bool HasSoundSizes(const PackEntry& entry) const
  {
    const bool isInside = entry.headerPosition <= m_DataEnd && entry.packedSize <= m_DataEnd - entry.headerPosition;
    if (entry.method == kStored)
      return isInside && entry.size == entry.packedSize;
    return isInside && entry.method == kDeflated && std::max(entry.size, entry.packedSize) <= kMaxUnpackedSize;
  }

  void AddEntry(const std::string& name, const PackEntry& entry)
  {
    // Tools that add to an archive may append a newer file of the same name.
    const auto [first, last] = m_Entries.equal_range(name);
    // Replaces only an entry with exactly the same spelling, so there is at most one of each.
    // Other names that the map treats as equal stay beside it.
    const auto older = std::find_if(first, last, [&](const auto& other) { return other.first == name; });
    if (older != last)
      m_Entries.erase(older);
    m_Entries.emplace(name, entry);
  }

  // Prefers the exact spelling and otherwise takes the first entry that the map treats as equal.
  const PackEntry* Find(std::string_view name) const
  {
    const auto [first, last] = m_Entries.equal_range(name);
    if (first == last)
      return nullptr;
    const auto exact = std::find_if(first, last, [&](const auto& entry) { return entry.first == name; });
    return exact != last ? &exact->second : &first->second;
  }

  VInStreamPtr OpenEntry(const PackEntry& entry, const char* shownName) const
  {
    std::array<uint8_t, kLocalHeaderSize> header;
    if (m_File->ReadAt(static_cast<int64_t>(entry.headerPosition), header.data(), header.size()) != header.size() ||
        GetNumber<uint32_t>(header.data(), 0) != kLocalHeaderMark)
      return nullptr;
    // The lengths of the name and extra field are taken from the local header, as they may differ
    // from those in the list. With the header at 1000, a name of 10 and an extra field of 20
    // bytes, the data begins at 1000 + 30 + 10 + 20 = 1060.
    const uint64_t begin = entry.headerPosition + kLocalHeaderSize + GetNumber<uint16_t>(header.data(), 26) +
                           GetNumber<uint16_t>(header.data(), 28);
    // HasSoundSizes couldn't count the local header yet, so the range is checked again from the
    // real start.
    if (begin > m_DataEnd || entry.packedSize > m_DataEnd - begin)
      return nullptr;
    if (entry.method == kStored)
      return OpenPartOfFile(m_File, static_cast<int64_t>(begin), static_cast<int64_t>(entry.size), shownName);

    std::vector<uint8_t> packed(entry.packedSize);
    if (m_File->ReadAt(static_cast<int64_t>(begin), packed.data(), packed.size()) != packed.size())
      return nullptr;
    std::optional<std::vector<uint8_t>> data = Unpack(packed, entry);
    return data ? VOpenMemoryStream(std::move(*data), shownName) : nullptr;
  }

  // Unpacks a file. The buffer grows with the actual output, because the size that the entry claims may be wrong.
  static std::optional<std::vector<uint8_t>> Unpack(std::vector<uint8_t>& packed, const PackEntry& entry)
  {
    constexpr size_t kFirstStep = 64 * 1024;
    z_stream stream = {};
    stream.next_in = packed.data();
    stream.avail_in = static_cast<uInt>(packed.size());
    // Negative window bits make zlib expect bare deflate data, since zip entries have no zlib
    // header.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK)
      return std::nullopt;

    // The spare byte gives inflate room to reach the end of the stream, and shows when there is
    // more output than claimed.
    const size_t tooMuch = entry.size + 1;
    std::vector<uint8_t> data;
    int result = Z_OK;
    while (result == Z_OK && data.size() < tooMuch)
    {
      // For a size of 100000 the buffer has 65536 bytes first and then 100001, not 131072. Growing
      // may move it, so next_out is set anew each time.
      data.resize(std::min(tooMuch, std::max(kFirstStep, data.size() * 2)));
      stream.next_out = data.data() + stream.total_out;
      stream.avail_out = static_cast<uInt>(data.size() - stream.total_out);
      result = inflate(&stream, Z_NO_FLUSH);
    }
    // Cuts off the unused rest, so that the size and checksum below cover just the real output.
    data.resize(stream.total_out);
    inflateEnd(&stream);
    const bool isSound =
        result == Z_STREAM_END && data.size() == entry.size && crc32_z(0, data.data(), data.size()) == entry.checksum;
    return isSound ? std::optional(std::move(data)) : std::nullopt;
  }

  // Warns once per name, however often the file is requested. The lock covers only the set and is
  // released before the warning.
  void ReportDamage(const PackEntry& entry)
  {
    std::unique_lock lock(m_ReportLock);
    const bool isNew = m_ReportedNames.insert(entry.name).second;
    lock.unlock();
    if (isNew)
      VisError_cl::Warning("Pack '%s': '%s' is damaged and can't be opened.", GetPath().c_str(), entry.name.c_str());
  }

  std::shared_ptr<const SharedFile> m_File;
  uint64_t m_DataEnd;  // the position where the list of files begins
  // The keys are normalized names, while PackEntry::name keeps the spelling of the archive for
  // messages.
  NameMap<PackEntry> m_Entries;

  std::mutex m_ReportLock;
  std::set<std::string> m_ReportedNames;
};
}

std::unique_ptr<FileMount> OpenPackMount(const std::string& path)
{
  // A file that can't be opened gives null without a warning, unlike one that has no usable end
  // record.
  std::shared_ptr<const SharedFile> file = SharedFile::Open(path.c_str());
  if (!file)
    return nullptr;
  const std::optional<DirectoryRange> directory = FindDirectory(*file);
  if (!directory)
  {
    VisError_cl::Warning("Pack '%s' is damaged or no zip archive; it is not used.", path.c_str());
    return nullptr;
  }
  return std::make_unique<PackMount>(path, std::move(file), *directory);
}
