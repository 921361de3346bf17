#include "Game/Rendering/Streaming/StreamingTextureDiscReader.h"

#include "Engine/Base/Files/Files.h"

#include <utility>

StreamingTextureDiscReader::StreamingTextureDiscReader() : VBackgroundThread("Streaming Texture Disc Reader")
{
  for (DecodeTask& task : m_Tasks)
  {
    task.m_Reader = this;
    m_FreeTasks.TryPush(&task);
  }
  Start();
}

StreamingTextureDiscReader::~StreamingTextureDiscReader()
{
  Stop();
}

// Main thread

int StreamingTextureDiscReader::RequestLoad(LoadRequest request)
{
  const int ticket = request.ticket = m_NextTicket++;
  if (!m_Requests.TryPush(std::move(request)))
    return 0;
  m_Outstanding.insert(ticket);
  return ticket;
}

void StreamingTextureDiscReader::Cancel(int& ticket)
{
  m_Outstanding.erase(std::exchange(ticket, 0));
}

void StreamingTextureDiscReader::CollectResults()
{
  DropStaleResults();
  while (std::optional<LoadResult> result = m_Results.TryPop())
  {
    const int ticket = result->ticket;
    if (m_Outstanding.contains(ticket))
      m_Finished.try_emplace(ticket, FinishedLoad{std::move(*result)});
  }
}

// Removes results that nobody has collected. A texture that still needs one will not find its ticket, and request the
// levels again.
void StreamingTextureDiscReader::DropStaleResults()
{
  constexpr int kGreatestAge = 5;
  for (auto& [ticket, load] : m_Finished)
  {
    if (++load.age > kGreatestAge)
      m_Outstanding.erase(ticket);
  }
  std::erase_if(m_Finished, [this](const auto& entry) { return !m_Outstanding.contains(entry.first); });
}

LoadState StreamingTextureDiscReader::Poll(int ticket, LoadResult& result)
{
  if (!m_Outstanding.contains(ticket))
    return LoadState::Unknown;
  auto finished = m_Finished.extract(ticket);
  if (!finished)
    return LoadState::Loading;
  m_Outstanding.erase(ticket);
  result = std::move(finished.mapped().result);
  return result.mips ? LoadState::Finished : LoadState::Failed;
}

void StreamingTextureDiscReader::Pause()
{
  m_IsPauseRequested = true;
  WakeThread();
}

void StreamingTextureDiscReader::Stop()
{
  AskToEnd();
  while (m_IsStarted)
  {
    WakeThread();
    VSleep(1);
    CollectResults();  // the thread may be waiting because the results are full
  }
  Join();
}

// The reader's thread

void StreamingTextureDiscReader::Run()
{
  while (!IsEndAsked())
  {
    m_IsPaused = m_IsPauseRequested.load();
    if (m_IsPaused)
      VSleep(1);
    else if (const LoadRequest request = m_Requests.Pop(); request.levelCount > 0)
      Serve(request);
  }
  for (DecodeTask& task : m_Tasks)
    Vision::GetThreadManager()->WaitForTask(&task);
  m_IsStarted = false;
}

static std::optional<ReadResult> ReadFile(const LoadRequest& request, VString& error)
{
  if (const VInStreamPtr stream = Vision::File.Open(request.fileName.AsChar()))
    return ReadZctLevels(*stream, request, error);
  error = FormatString("Could not open texture file %s\n", request.fileName.AsChar());
  return {};
}

// Reads a request and passes it to a decode task. There is always a free result slot for each running task, so that
// workers never wait for the main thread.
void StreamingTextureDiscReader::Serve(const LoadRequest& request)
{
  VString error;
  std::optional<ReadResult> read = ReadFile(request, error);
  if (!read)
  {
    m_Results.WaitForFreeSlots(kDecodeTaskCount + 1);
    m_Results.TryPush({request.ticket, std::nullopt, error});
    return;
  }
  DecodeTask* task = m_FreeTasks.Pop();
  Vision::GetThreadManager()->WaitForTask(task);  // the task is returned shortly before its worker has finished with it
  m_Results.WaitForFreeSlots(kDecodeTaskCount);
  task->m_ReadResult = std::move(*read);
  Vision::GetThreadManager()->ScheduleTask(task, request.priority);
}

// Workers

void StreamingTextureDiscReader::DecodeTask::Run()
{
  ZctBuffers buffers;
  const ReadResult read = std::move(m_ReadResult);
  m_Result = {read.request.ticket, DecodeZctMips(read, buffers), {}};
}

void StreamingTextureDiscReader::DecodeTask::OnFinished()
{
  m_Reader->m_Results.TryPush(std::move(m_Result));
  m_Reader->m_FreeTasks.TryPush(this);
}
