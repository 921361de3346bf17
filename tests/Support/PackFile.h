/*
 * Builds a zip archive in memory, including archives whose headers contradict their content.
 * MakePack walks the files once and grows two strings side by side: the pack with local headers
 * and data, and the list with the central directory entries. The list and the end record are
 * appended last, because they need the final offsets and sizes.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include <zlib.h>

// A file in the archive's directory. A test may set wrong values.
struct PackedFile
{
  std::string name;
  std::string content;
  bool isDeflated = false;
  uint16_t flags = 0;
  // Initializers run in order of declaration, so the method and size follow the flag and content
  // above unless the test sets them.
  uint16_t method = isDeflated ? 8 : 0;
  uint32_t size = static_cast<uint32_t>(content.size());
  int packedSizeOffset = 0;
  uint32_t headerOffset = 0;
  bool hasLargeFields = false;  // 64-bit sizes, which files above 4 GB need
};

inline std::string Deflate(const std::string& content)
{
  z_stream stream = {};
  // Negative window bits give a raw deflate stream without the zlib header and checksum, as zip
  // entries require.
  deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY);
  // deflateBound covers the worst case, so the single call with Z_FINISH can complete. The string
  // is then cut to the real length.
  std::string packed(deflateBound(&stream, content.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(content.data()));
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

inline void Put16(std::string& target, size_t number)
{
  // Low byte first: 0x1234 becomes 34 12. Higher bits are dropped.
  target += {static_cast<char>(number), static_cast<char>(number >> 8)};
}
inline void Put32(std::string& target, size_t number)
{
  Put16(target, number);
  Put16(target, number >> 16);
}

// Makes a zip archive of these files.
inline std::string MakePack(const std::vector<PackedFile>& files)
{
  std::string pack;
  std::string list;
  for (const PackedFile& file : files)
  {
    const std::string packed = file.isDeflated ? Deflate(file.content) : file.content;
    const auto checksum = crc32_z(0, reinterpret_cast<const Bytef*>(file.content.data()), file.content.size());
    // The offset changes only the size in the headers, not the data itself.
    const size_t packedSize = packed.size() + static_cast<size_t>(file.packedSizeOffset);
    std::string extra;
    if (file.hasLargeFields)
    {
      // Field 1 is the zip64 field. Its 16 bytes are two 64-bit sizes, unpacked first, with upper
      // halves of 0. The normal size fields then hold 0xFFFFFFFF to point here.
      Put16(extra, 1);
      Put16(extra, 16);
      for (const size_t size : {size_t{file.size}, packedSize})
      {
        Put32(extra, size);
        Put32(extra, 0);
      }
    }
    std::string common;  // common part of both headers
    Put16(common, 20);
    Put16(common, file.flags);
    Put16(common, file.method);
    Put32(common, 0);  // time
    Put32(common, checksum);
    Put32(common, file.hasLargeFields ? 0xFFFFFFFF : packedSize);
    Put32(common, file.hasLargeFields ? 0xFFFFFFFF : file.size);
    Put16(common, file.name.size());
    Put16(common, extra.size());

    list += "PK\1\2";
    Put16(list, 20);
    list += common;
    list += std::string(10, '\0');  // comment, disc, attributes
    // The pack still ends where this file's local header will begin, so the entry must be written
    // before the pack grows.
    Put32(list, pack.size() + file.headerOffset);
    list += file.name + extra;

    pack += "PK\3\4" + common + file.name + extra + packed;
  }
  const size_t listPosition = pack.size();
  pack += list + "PK\5\6" + std::string(4, '\0');
  Put16(pack, files.size());
  Put16(pack, files.size());
  Put32(pack, list.size());
  Put32(pack, listPosition);
  // The length of the closing text "comment".
  Put16(pack, 7);
  return pack + "comment";
}
