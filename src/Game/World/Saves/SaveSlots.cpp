/*
 * Defines the layout of save files and reads, checks and writes them. Reading runs through
 * ReadStart, ReadHeader and ReadPayload in the order of the file, since each continues where the
 * last one stopped, and SaveFileReader carries the first error through all three. ExchangeHeader
 * serves both directions, which keeps the order of the fields the same. WriteSaveFile builds the
 * whole file in memory before it replaces anything, and moves an existing file aside if
 * ReadSaveFile can't load it.
 */
#include "Game/World/Saves/SaveSlots.h"

#include "Engine/Base/Error.h"
#include "Engine/Base/Files/Files.h"
#include "Game/App/Platform/CloudFiles.h"
#include "Game/App/Platform/UserFolder.h"
#include "Game/App/TextHelpers.h"
#include "Game/World/Saves/SaveStream.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <filesystem>

#include <zlib.h>

uint64_t g_SaveUserId = 0;

// Names

VString GetSaveFolder()
{
  return VPathHelper::CombineDirAndFile(GetUserFolder(), "savegames");
}

static VString GetSlotFileName(int slot)
{
  return FormatString("slot_%i.vaelsave", slot);
}

VString GetSaveFileName(int slot)
{
  return VPathHelper::CombineDirAndFile(GetSaveFolder(), GetSlotFileName(slot));
}

// Builds the name again from the number and compares it, so only the exact form counts:
// "slot_3.vaelsave" gives 3, but "slot_03.vaelsave" and "slot_3.vaelsave.kept1" give -1. INT_MAX
// is excluded because GetSaveSlotCount adds 1 to the highest slot.
int GetSlotOfFile(std::string_view fileName)
{
  constexpr std::string_view kStart = "slot_";
  int slot = -1;
  if (fileName.starts_with(kStart))
    ParseInt(fileName.substr(kStart.size(), fileName.find('.') - kStart.size()), slot, -1);
  return slot >= 0 && slot < INT_MAX && GetSlotFileName(slot) == fileName ? slot : -1;
}

VString GetReasonTextId(SaveSlotState state)
{
  switch (state)
  {
    case SaveSlotState::NoDevice:
      return "ui_xbox_game_load_no_device";
    case SaveSlotState::Foreign:
      return "ui_xbox_game_load_foreign";
    case SaveSlotState::Corrupt:
      return "ui_loadsave_corrupt";
    default:
      return "ui_loadsave_unknown_error";
  }
}

// File format: "VAELSAVE" and the version, then the header, then the compressed payload. Header and payload begin with
// their length and a checksum.

// Increment the version whenever the saved data of any class changes. Files from the oldest version on are read: what
// an object's record lacks is 0 or empty, and an object without a record stays as it is in the scene. If that is not
// good enough for a change, raise the oldest version, too.
static constexpr uint32_t kVersion = 21;
static constexpr uint32_t kOldestVersion = 21;
const uint32_t g_SaveLayout = 0x39596fcf;  // SaveLayoutTest fails when the data changes, and tells the new value

namespace
{
constexpr std::string_view kMagic = "VAELSAVE";

uint32_t GetChecksum(const std::vector<uint8_t>& data)
{
  return static_cast<uint32_t>(crc32_z(0, data.data(), data.size()));
}

// The order and types of these calls are part of the file format. The slot's state is not stored,
// since each read determines it anew.
void ExchangeHeader(VaelSaveGame& stream, SaveFileHeader& header)
{
  stream.Exchange(header.userId);
  stream.Exchange(header.info.fileTime);
  stream.Exchange(header.info.playTime);
  stream.Exchange(header.info.skill);
  stream.Exchange(header.info.sceneName);
  stream.Exchange(header.scene);
  stream.Exchange(header.info.stageTextId);
  stream.Exchange(header.info.name);
}

// Reads a file step by step. The first error determines the state; after it, all further data is empty.
class SaveFileReader
{
public:
  explicit SaveFileReader(const char* path) : m_File(VOpenFileByPath(path))
  {
    if (!m_File)
      Fail(SaveSlotState::NoDevice, "it can't be opened");
  }

  SaveSlotState GetState() const { return m_State; }
  const VString& GetReason() const { return m_Reason; }
  bool IsGood() const { return m_State == SaveSlotState::Loadable; }
  void Fail(SaveSlotState state, const VString& reason)
  {
    // After an error, later checks see empty data and fail too; their reasons would hide the first
    // one.
    if (!IsGood())
      return;
    m_State = state;
    m_Reason = reason;
  }

  std::vector<uint8_t> ReadBytes(uint64_t size)
  {
    // Tested before the buffer is allocated, so a damaged length can't demand a huge amount of
    // memory.
    if (IsGood() && size > GetRemaining())
      Fail(SaveSlotState::Corrupt, "its end is missing");
    std::vector<uint8_t> bytes(IsGood() ? size : 0);
    if (IsGood() && m_File->Read(bytes.data(), bytes.size()) != size)
      Fail(SaveSlotState::NoDevice, "it can't be read");
    return bytes;
  }
  template <typename Number>
  Number ReadNumber()
  {
    Number value = 0;
    VaelSaveGame(ReadBytes(sizeof value)).Exchange(value);
    return value;
  }
  // Needs an open file, so IsGood must be checked first.
  uint64_t GetRemaining() const { return static_cast<uint64_t>(m_File->GetSize() - m_File->GetPos()); }

private:
  VInStreamPtr m_File;
  SaveSlotState m_State = SaveSlotState::Loadable;
  VString m_Reason;
};

void ReadStart(SaveFileReader& file)
{
  const std::vector<uint8_t> magic = file.ReadBytes(kMagic.size());
  if (!std::ranges::equal(magic, kMagic))
    file.Fail(SaveSlotState::Corrupt, "it is no saved game");
  const uint32_t version = file.ReadNumber<uint32_t>();
  // With both limits at 21, version 20 gives Older and 22 gives Newer.
  if (version < kOldestVersion || version > kVersion)
    file.Fail(version > kVersion ? SaveSlotState::Newer : SaveSlotState::Older,
              FormatString("it has version %u, and this game reads %u to %u", version, kOldestVersion, kVersion));
}

void ReadHeader(SaveFileReader& file, SaveFileHeader& header)
{
  const uint32_t size = file.ReadNumber<uint32_t>();
  std::vector<uint8_t> data = file.ReadBytes(size);
  const uint32_t checksum = file.ReadNumber<uint32_t>();
  // Checked before decoding, so a damaged header leaves the caller's structure untouched.
  if (checksum != GetChecksum(data))
    file.Fail(SaveSlotState::Corrupt, "its header is damaged");
  if (!file.IsGood())
    return;
  VaelSaveGame stream(std::move(data));
  ExchangeHeader(stream, header);
  // An ID of 0 on either side matches everyone. A foreign file still fills the header, but its
  // payload is not unpacked.
  if (header.userId != 0 && g_SaveUserId != 0 && header.userId != g_SaveUserId)
    file.Fail(SaveSlotState::Foreign, "it is another player's");
}

void ReadPayload(SaveFileReader& file, std::vector<uint8_t>* payload)
{
  constexpr uint64_t kMaxSize = 1 << 28;  // bytes; much more than any level needs
  const uint64_t packedSize = file.ReadNumber<uint64_t>();
  const uint64_t size = file.ReadNumber<uint64_t>();
  const uint32_t checksum = file.ReadNumber<uint32_t>();
  // The packed content must be exactly the rest of the file, so a cut or extended file is noticed
  // even when only the header is wanted. The size limit, 268,435,456 bytes, is tested before the
  // buffer is resized.
  if (file.IsGood() && (packedSize != file.GetRemaining() || size > kMaxSize))
    file.Fail(SaveSlotState::Corrupt, "its length is wrong");
  if (!payload || !file.IsGood())
    return;

  const std::vector<uint8_t> packed = file.ReadBytes(packedSize);
  payload->resize(size);
  uLongf unpackedSize = size;
  const bool isGood = GetChecksum(packed) == checksum &&
                      uncompress(payload->data(), &unpackedSize, packed.data(), packed.size()) == Z_OK &&
                      unpackedSize == size;
  // The buffer may hold partial data now; only the returned state tells whether it can be used.
  if (!isGood)
    file.Fail(SaveSlotState::Corrupt, "its content is damaged");
}
}

SaveSlotState ReadSaveFile(const char* path, SaveFileHeader& header, std::vector<uint8_t>* payload)
{
  SaveFileReader file(path);
  ReadStart(file);
  ReadHeader(file, header);
  ReadPayload(file, payload);
  if (!file.IsGood())
    VisError_cl::Warning("\"%s\" can't be loaded: %s.", path, file.GetReason().AsChar());
  return file.GetState();
}

// Writing

static std::vector<uint8_t> Pack(const std::vector<uint8_t>& payload)
{
  // compressBound gives the largest possible result, so compress2 has enough room; size then holds
  // the real length.
  std::vector<uint8_t> packed(compressBound(payload.size()));
  uLongf size = packed.size();
  compress2(packed.data(), &size, payload.data(), payload.size(), Z_BEST_SPEED);
  packed.resize(size);
  return packed;
}

static std::vector<uint8_t> MakeSaveFile(SaveFileHeader header, const std::vector<uint8_t>& payload)
{
  VaelSaveGame headerData;
  ExchangeHeader(headerData, header);
  const std::vector<uint8_t> packed = Pack(payload);

  VaelSaveGame file;
  // The type of the argument sets the number of bytes, so it must match the ReadNumber call that
  // reads it back: 4 bytes for the version and the checksums, 8 for the two sizes.
  const auto write = [&file](auto number) { file.Exchange(number); };
  file.Write(kMagic.data(), kMagic.size());
  write(kVersion);
  file.WriteBlock(headerData);
  write(GetChecksum(headerData.GetData()));
  write(uint64_t{packed.size()});
  write(uint64_t{payload.size()});
  write(GetChecksum(packed));
  file.Write(packed.data(), packed.size());
  return file.TakeData();
}

// For slot 0 the first name tried ends with "slot_0.vaelsave.kept1"; if that exists, ".kept2"
// follows, so files kept earlier are not overwritten.
static VString FindFreeName(const char* path)
{
  std::error_code error;
  VString name;
  for (int number = 1; name.IsEmpty() || std::filesystem::exists(name.AsChar(), error); ++number)
    name = FormatString("%s.kept%i", path, number);
  return name;
}

static bool IsKeptWhenReplaced(const char* path)
{
  SaveFileHeader header;
  std::vector<uint8_t> payload;
  std::error_code error;
  // Unpacks the payload too, because the header alone wouldn't show damaged content.
  return std::filesystem::exists(path, error) && ReadSaveFile(path, header, &payload) != SaveSlotState::Loadable;
}

bool WriteSaveFile(const char* path, const SaveFileHeader& header, const std::vector<uint8_t>& payload)
{
  VFileHelper::MkDirRecursive(GetSaveFolder().AsChar());
  const std::vector<uint8_t> file = MakeSaveFile(header, payload);
  const std::string_view content(reinterpret_cast<const char*>(file.data()), file.size());
  const VString keptPath = IsKeptWhenReplaced(path) ? FindFreeName(path) : VString();
  // An empty keptPath means that nothing has to be moved. If the move fails, nothing is written
  // and the old file stays where it is.
  const bool isFree = keptPath.IsEmpty() || std::rename(path, keptPath.AsChar()) == 0;
  if (!isFree || !VReplaceFile(path, content))
  {
    VisError_cl::Warning("\"%s\" can't be written. Is the disc full?", path);
    // Gives the old file its name back, since the new one didn't take its place.
    if (isFree && !keptPath.IsEmpty())
      std::rename(keptPath.AsChar(), path);
    return false;
  }
  if (!CloudFiles::Write(VPathHelper::GetFilename(path), content))
    VisError_cl::Warning("\"%s\" has no cloud copy.", path);
  return true;
}
