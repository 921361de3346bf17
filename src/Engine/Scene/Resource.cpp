/*
 * Shares resources by normalised file name, with one manager for each kind. LoadResource finds or
 * makes a resource, loads it and records it. The name map and the ordered list hold plain
 * pointers, which a resource's destructor takes out through ForgetResource; only m_Kept holds
 * references, until a purge drops them. Managers enter themselves in a global list, which
 * PurgeAllResourceManager walks.
 */
#include "Engine/Scene/Resource.h"

#include "Engine/Base/Files/Files.h"

#include <algorithm>

float VManagedResource::g_fGlobalTime = 0.0f;

namespace
{
std::string NormalizeName(std::string_view fileName)
{
  // For example, "\Textures\Wall.DDS" becomes "textures/wall.dds".
  std::string name(ToLowerCopy(fileName).View());
  std::replace(name.begin(), name.end(), '\\', '/');
  return name.starts_with('/') ? name.substr(1) : name;
}

std::vector<IVResourceManager*>& GetManagerList()
{
  // Created on first use and never deleted, so managers that are static objects can register and
  // unregister at any time.
  static std::vector<IVResourceManager*>& managers = *new std::vector<IVResourceManager*>;
  return managers;
}
}

VManagedResource::~VManagedResource()
{
  if (m_Manager)
    m_Manager->ForgetResource(this);
}

bool VManagedResource::EnsureLoaded()
{
  if (m_IsLoaded)
    return true;
  // A failed load leaves the flag false, so the next call tries again.
  m_IsLoaded = Reload();
  if (m_IsLoaded)
    OnLoaded();
  return m_IsLoaded;
}

IVResourceManager::IVResourceManager(const char* name, bool keepsUnused) : m_Name(name), m_KeepsUnused(keepsUnused)
{
  GetManagerList().push_back(this);
}

IVResourceManager::~IVResourceManager()
{
  // Resources deleted here still call ForgetResource, so this comes first. Those that survive are
  // referenced elsewhere and must not call a manager that is gone.
  m_Kept.clear();
  for (VManagedResource* resource : m_Order)
    resource->m_Manager = nullptr;
  std::erase(GetManagerList(), this);
}

const std::vector<IVResourceManager*>& IVResourceManager::GetManagers()
{
  return GetManagerList();
}

VManagedResource* IVResourceManager::FindResource(std::string_view fileName) const
{
  const auto entry = m_Resources.find(NormalizeName(fileName));
  return entry == m_Resources.end() ? nullptr : entry->second;
}

void IVResourceManager::AddResource(VManagedResource* resource)
{
  resource->m_Manager = this;
  m_Resources[NormalizeName(resource->GetFilename())] = resource;
  m_Order.push_back(resource);
  if (m_KeepsUnused)
    m_Kept.emplace_back(resource);
}

void IVResourceManager::ForgetResource(VManagedResource* resource)
{
  std::erase(m_Order, resource);
  const auto entry = m_Resources.find(NormalizeName(resource->GetFilename()));
  // The name may already belong to a newer resource that replaced this one, and that entry must
  // stay.
  if (entry != m_Resources.end() && entry->second == resource)
    m_Resources.erase(entry);
}

VSmartPtr<VManagedResource> IVResourceManager::LoadResource(const char* fileName,
                                                            VManagedResource* (*make)(const char* fileName))
{
  VSmartPtr<VManagedResource> resource(FindResource(fileName));
  const bool isNew = !resource;
  if (isNew)
    resource = make(fileName);
  // A new resource is added only after it has loaded, so a failed one is never found by name.
  if (!resource->EnsureLoaded())
    return nullptr;
  if (isNew)
    AddResource(resource);
  return resource;
}

int IVResourceManager::PurgeUnusedResources()
{
  const auto isUsed = [](const VSmartPtr<VManagedResource>& resource) {
    // One reference is m_Kept's own, so a higher count means that someone else uses the resource.
    return resource->GetRefCount() > 1 || (resource->GetResourceFlags() & kResource_KeepOverPurges) != 0;
  };
  const auto firstUnused = std::stable_partition(m_Kept.begin(), m_Kept.end(), isUsed);
  // The resources leave the list before they are deleted, because a deleted resource may release others of this
  // manager.
  const std::vector<VSmartPtr<VManagedResource>> unused(firstUnused, m_Kept.end());
  m_Kept.erase(firstUnused, m_Kept.end());
  // The count is taken before the local list goes out of scope and releases the resources.
  return static_cast<int>(unused.size());
}

void PurgeAllResourceManager()
{
  // Freeing a resource may release one in a manager already visited, so passes repeat until one
  // frees nothing.
  int freedCount = 1;
  while (freedCount > 0)
  {
    freedCount = 0;
    for (IVResourceManager* manager : IVResourceManager::GetManagers())
      freedCount += manager->PurgeUnusedResources();
  }
}

void VResourceSnapshot::AddFile(std::string_view owner, std::string_view file)
{
  // Only the file is compared, so a file shared by several owners is listed under the first.
  const auto isSame = [&](const Entry& entry) { return entry.file.EqualsI(file); };
  if (std::any_of(m_Entries.begin(), m_Entries.end(), isSame))
    return;
  // The file is opened just to see that it exists and to get its size.
  if (const VInStreamPtr stream = Vision::File.Open(VString(file).AsChar()))
    m_Entries.push_back({VString(owner), VString(file), stream->GetSize()});
}
