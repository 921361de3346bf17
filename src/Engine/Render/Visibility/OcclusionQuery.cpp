/*
 * Counts samples that pass the depth test with an OpenGL query and hands over the number later.
 * Calls go in the order Begin, End, then TakeResult until it succeeds. The generation number ties
 * a query's handle to the OpenGL context that created it; after a change of context the handle is
 * neither read nor deleted, and Begin makes a new one.
 */
#include "Engine/Base/Tasks.h"
#include "Engine/Render/Device/Graphics.h"
#include "Engine/Render/Visibility/Visibility.h"

static bool g_IsCounting = false;  // true while a query is active; OpenGL allows only one at a time

VOcclusionQuery::~VOcclusionQuery()
{
  if (m_Handle && m_Generation == VGraphics::GetGeneration() && VGraphics::IsReady())
    glDeleteQueries(1, &m_Handle);
}

bool VOcclusionQuery::Begin()
{
  if (g_IsCounting || !VGraphics::IsReady())
    return false;
  if (!m_Handle || m_Generation != VGraphics::GetGeneration())
    glGenQueries(1, &m_Handle);
  m_Generation = VGraphics::GetGeneration();
  glBeginQuery(GL_SAMPLES_PASSED, m_Handle);
  g_IsCounting = true;
  m_IsInProgress = true;
  return true;
}

void VOcclusionQuery::End()
{
  if (g_IsCounting)
    glEndQuery(GL_SAMPLES_PASSED);
  g_IsCounting = false;
}

bool VOcclusionQuery::IsResultReady() const
{
  if (!m_IsInProgress || g_IsCounting || m_Generation != VGraphics::GetGeneration())
    return false;
  if (VThreadManager::IsLockstep())
    return true;  // reading the result waits for the GPU, so it always arrives in the same frame
  GLuint isAvailable = 0;
  glGetQueryObjectuiv(m_Handle, GL_QUERY_RESULT_AVAILABLE, &isAvailable);
  return isAvailable != 0;
}

bool VOcclusionQuery::TakeResult(int& pixels, bool wait)
{
  if (!m_IsInProgress || m_Generation != VGraphics::GetGeneration())
  {
    // If the context has changed, the count is lost, so the query becomes idle instead of waiting
    // for ever.
    m_IsInProgress = false;
    return false;
  }
  if (!wait && !IsResultReady())
    return false;
  GLuint count = 0;
  glGetQueryObjectuiv(m_Handle, GL_QUERY_RESULT, &count);
  pixels = static_cast<int>(count);
  m_IsInProgress = false;
  return true;
}
