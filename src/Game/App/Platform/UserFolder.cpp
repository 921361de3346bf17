/*
 * Finds the game's folder below XDG_DATA_HOME, or below .local/share in the home folder, and
 * creates it when it is missing.
 */
#include "Game/App/Platform/UserFolder.h"

#include "Engine/Base/Files/Files.h"

#include <cstdlib>

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
VString GetHomeFolder()
{
  if (const char* home = getenv("HOME"); home && *home)
    return home;
  // Without HOME, the user database is asked; the root folder is the last resort.
  const passwd* user = getpwuid(getuid());
  return user ? user->pw_dir : "/";
}

VString GetDataHome()
{
  const char* dataHome = getenv("XDG_DATA_HOME");
  // A relative path is ignored, as the XDG standard demands.
  if (dataHome && *dataHome == '/')
    return dataHome;
  return VPathHelper::CombineDirAndFile(GetHomeFolder(), ".local/share");
}

// Creates a folder that only the user can read, and its missing parents.
void MakePrivateFolder(const VString& path)
{
  // The search starts at 1 to skip the leading slash. For "/a/b/c", the loop makes "/a" and
  // "/a/b"; mkdir just fails for folders that exist.
  for (int end = path.Find("/", 1); end > 0; end = path.Find("/", end + 1))
    mkdir(path.Mid(0, end).AsChar(), 0700);
  mkdir(path.AsChar(), 0700);
}
}

VString GetUserFolder()
{
  const VString folder = VPathHelper::CombineDirAndFile(GetDataHome(), "Sabrel Media/Vael");
  if (!VFileHelper::ExistsDir(folder.AsChar()))
    MakePrivateFolder(folder);
  return folder;
}

VString GetScreenshotFolder()
{
  return VPathHelper::CombineDirAndFile(GetUserFolder(), "Screenshots");
}
