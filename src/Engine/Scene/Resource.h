#pragma once

#include "Engine/Base/Ref.h"
#include "Engine/Base/VString.h"

#include <map>
#include <vector>

class IVResourceManager;

enum VResourceFlags : int
{
  kResource_KeepOverPurges = 0x200  // other flags are stored but have no effect
};

// A resource loaded from a file and shared by name. Its manager either drops it with the last reference or caches it
// until a purge. Main thread only.
class VManagedResource : public VRefTarget
{
public:
  static float g_fGlobalTime;  // clock of the resources, in seconds

  explicit VManagedResource(const char* fileName) : m_FileName(fileName) {}
  ~VManagedResource() override;

  const VString& GetFilename() const { return m_FileName; }  // name as spelled in the first request
  bool IsLoaded() const { return m_IsLoaded; }
  bool EnsureLoaded();  // returns false if the resource can't be loaded

  int GetResourceFlags() const { return m_Flags; }
  void SetResourceFlags(int flags) { m_Flags = flags; }

protected:
  virtual bool Reload() = 0;
  virtual void Unload() = 0;
  virtual void OnLoaded() {}  // called when the resource is complete

private:
  friend class IVResourceManager;
  VString m_FileName;
  IVResourceManager* m_Manager = nullptr;
  int m_Flags = 0;
  bool m_IsLoaded = false;
};

// The resources of one kind. Names are compared ignoring case, separator style and a leading separator.
class IVResourceManager
{
public:
  // With keepsUnused, unreferenced resources stay cached until a purge. Use it for resources that are expensive to
  // load.
  explicit IVResourceManager(const char* name, bool keepsUnused = false);
  virtual ~IVResourceManager();
  static const std::vector<IVResourceManager*>& GetManagers();

  const char* GetName() const { return m_Name; }
  int GetResourceCount() const { return static_cast<int>(m_Order.size()); }
  VManagedResource* GetResourceByIndex(int index) const { return m_Order[static_cast<size_t>(index)]; }
  VManagedResource* FindResource(std::string_view fileName) const;  // null if there is none

  void AddResource(VManagedResource* resource);  // replaces any resource of the same name
  // Returns the named resource, creating and loading it if necessary. Returns null if it can't be loaded.
  VSmartPtr<VManagedResource> LoadResource(const char* fileName, VManagedResource* (*make)(const char* fileName));
  int PurgeUnusedResources();  // frees unreferenced resources and returns their number

private:
  friend class VManagedResource;
  void ForgetResource(VManagedResource* resource);

  const char* m_Name;
  bool m_KeepsUnused;
  std::map<std::string, VManagedResource*, std::less<>> m_Resources;
  std::vector<VManagedResource*> m_Order;
  std::vector<VSmartPtr<VManagedResource>> m_Kept;
};

void PurgeAllResourceManager();  // frees all unreferenced resources, including those that only they referenced

// A list of the files that objects depend on, written when a level is built.
class VResourceSnapshot
{
public:
  struct Entry
  {
    VString owner;
    VString file;
    int64_t size;
  };
  void AddFile(std::string_view owner, std::string_view file);  // duplicates and missing files are skipped
  const std::vector<Entry>& GetEntries() const { return m_Entries; }

private:
  std::vector<Entry> m_Entries;
};
