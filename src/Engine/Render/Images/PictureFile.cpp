/*
 * Picks the image decoder by file extension alone; the decoder itself then checks the content.
 */
#include "Engine/Render/Images/PictureFile.h"

namespace
{
struct ReaderRow
{
  std::string_view extension;
  const char* (*read)(std::span<const uint8_t> file, VPicture& picture);
};
constexpr ReaderRow kReaders[] = {{".dds", VReadDds}, {".tga", VReadTga}, {".png", VReadPng}};

const ReaderRow* FindReader(std::string_view fileName)
{
  // The name is lowered before the comparison, so extensions in the table must be lower case.
  const VString name = ToLowerCopy(fileName);
  for (const ReaderRow& row : kReaders)
    if (name.EndsWith(row.extension))
      return &row;
  return nullptr;
}
}

const char* VReadPicture(std::string_view fileName, std::span<const uint8_t> file, VPicture& picture)
{
  const ReaderRow* reader = FindReader(fileName);
  return reader ? reader->read(file, picture) : "its type is not known";
}
