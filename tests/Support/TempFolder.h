#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>

#include <stdlib.h>

// A fresh, empty folder of the machine. It is deleted together with this object.
class TempFolder
{
public:
  TempFolder()
  {
    std::string pattern = std::filesystem::temp_directory_path() / "vael-test-XXXXXX";
    if (!mkdtemp(pattern.data()))
      throw std::runtime_error("no temporary folder");
    m_Path = pattern;
  }
  ~TempFolder()
  {
    std::error_code error;
    std::filesystem::remove_all(m_Path, error);
  }
  TempFolder(const TempFolder&) = delete;
  TempFolder& operator=(const TempFolder&) = delete;

  const char* GetPath() const { return m_Path.c_str(); }
  std::string GetPath(std::string_view name) const { return m_Path + '/' + std::string(name); }

  // Writes a file, and creates missing folders. Returns the file's path.
  std::string Write(std::string_view name, std::string_view content) const
  {
    const std::string path = GetPath(name);
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary) << content;
    return path;
  }
  std::string Read(std::string_view name) const  // "" if the file is missing
  {
    std::ostringstream content;
    content << std::ifstream(GetPath(name), std::ios::binary).rdbuf();
    return content.str();
  }
  bool Exists(std::string_view name) const { return std::filesystem::exists(GetPath(name)); }

private:
  std::string m_Path;
};
