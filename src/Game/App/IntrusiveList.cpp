/*
 * Maintains the doubly linked chain of weak links, where Unlink repairs the neighbours or, at an
 * end, the list itself.
 */
#include "Game/App/IntrusiveList.h"

void IntrusiveList::Clear()
{
  while (m_First)
    m_First->Unlink();
}

void IntrusiveListNode::LinkTo(IntrusiveList* list)
{
  // A node already in this list moves to its end.
  Unlink();
  if (!list)
    return;
  m_List = list;
  m_Previous = list->m_Last;
  (m_Previous ? m_Previous->m_Next : list->m_First) = this;
  list->m_Last = this;
}

void IntrusiveListNode::Unlink()
{
  if (!m_List)
    return;
  (m_Previous ? m_Previous->m_Next : m_List->m_First) = m_Next;
  (m_Next ? m_Next->m_Previous : m_List->m_Last) = m_Previous;
  m_Next = nullptr;
  m_Previous = nullptr;
  m_List = nullptr;
}
