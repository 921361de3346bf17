#pragma once

class IntrusiveListNode;

// The weak links to an object. The list is a member of that object, so all links become null when the object is
// destroyed. Main thread only.
class IntrusiveList
{
public:
  explicit IntrusiveList(void* owner = nullptr) : m_Owner(owner) {}
  ~IntrusiveList() { Clear(); }
  IntrusiveList(const IntrusiveList& other) : m_Owner(other.m_Owner) {}  // a copy starts without links
  IntrusiveList& operator=(const IntrusiveList&) { return *this; }

  void SetOwner(void* owner) { m_Owner = owner; }
  void* GetOwner() const { return m_Owner; }
  IntrusiveListNode* GetFirst() const { return m_First; }
  bool IsEmpty() const { return m_First == nullptr; }
  void Clear();  // unlinks every node

private:
  friend class IntrusiveListNode;
  IntrusiveListNode* m_First = nullptr;
  IntrusiveListNode* m_Last = nullptr;
  void* m_Owner;
};

// A weak link to the owner of an IntrusiveList. It becomes null when the owner is destroyed.
class IntrusiveListNode
{
public:
  IntrusiveListNode() = default;
  IntrusiveListNode(const IntrusiveListNode& other) { LinkTo(other.m_List); }
  IntrusiveListNode& operator=(const IntrusiveListNode& other)
  {
    LinkTo(other.m_List);
    return *this;
  }
  ~IntrusiveListNode() { Unlink(); }

  void LinkTo(IntrusiveList* list);  // removes the link from its old list and adds it to the new one, which may be null
  void Unlink();
  bool IsLinked() const { return m_List != nullptr; }
  IntrusiveListNode* GetNext() const { return m_Next; }
  // Owner must be the exact type whose address was passed to the list.
  template <typename Owner>
  Owner* GetOwner() const
  {
    return m_List ? static_cast<Owner*>(m_List->GetOwner()) : nullptr;
  }

private:
  friend class IntrusiveList;
  IntrusiveListNode* m_Next = nullptr;
  IntrusiveListNode* m_Previous = nullptr;
  IntrusiveList* m_List = nullptr;
};
