#pragma once

#include "Engine/Base/Tasks.h"
#include "Game/Rendering/Streaming/StreamingQueue.h"
#include "Game/Rendering/Streaming/ZctLevels.h"

#include <map>
#include <set>

struct LoadResult
{
  int ticket = 0;
  std::optional<std::vector<DecodedMip>> mips;  // no value if the file could not be read
  VString error;                                // reason for a failure
};

enum class LoadState
{
  Unknown = 0,  // the request was cancelled, or its result was not collected in time
  Finished = 1,
  Loading = 2,
  Failed = 3
};

// Reads texture mip levels on its own thread and has worker tasks decode them:
//
//   main thread -> requests -> this thread -> a free decode task -> results -> main thread
//
// The threads share only the three queues. All public functions are for the main thread.
class StreamingTextureDiscReader : private VBackgroundThread
{
public:
  static constexpr size_t kQueueSize = 12;  // size of the queues for requests and results

  StreamingTextureDiscReader();
  ~StreamingTextureDiscReader() override;

  // Reads
  int RequestLoad(LoadRequest request);  // returns a ticket, or 0 if the queue is full
  bool HasRoomForRequest() const { return m_Requests.GetFreeSlotCount() > 0; }
  VCriticalSection& GetRequestLock() { return m_Requests.GetLock(); }  // while this lock is held, no read starts
  void Cancel(int& ticket);                                            // also sets the ticket to 0
  void CollectResults();                                               // call this once a frame, before Poll
  LoadState Poll(int ticket, LoadResult& result);  // returns the result only once; afterwards, the ticket is unknown

  // The thread
  void Pause();  // has an effect after the current read; requests stay in the queue
  void Resume() { m_IsPauseRequested = false; }
  bool IsPauseRequested() const { return m_IsPauseRequested; }
  bool IsPaused() const { return m_IsPaused; }  // true once the thread has paused
  void Stop();                                  // waits until all work has ended

private:
  class DecodeTask : public VThreadedTask
  {
  public:
    void Run() override;
    void OnFinished() override;

    StreamingTextureDiscReader* m_Reader = nullptr;
    ReadResult m_ReadResult;

  private:
    LoadResult m_Result;
  };

  struct FinishedLoad
  {
    LoadResult result;
    int age = 0;  // number of calls of CollectResults since the result has arrived
  };

  void Run() override;
  void Serve(const LoadRequest& request);
  void WakeThread() { m_Requests.TryPush({}); }
  void DropStaleResults();

  static constexpr size_t kDecodeTaskCount = 4;

  std::atomic<bool> m_IsPauseRequested = false;
  std::atomic<bool> m_IsPaused = false;
  std::atomic<bool> m_IsStarted = true;  // false after the thread and all decoding have ended
  std::array<DecodeTask, kDecodeTaskCount> m_Tasks;
  StreamingQueue<DecodeTask*, kDecodeTaskCount> m_FreeTasks;
  StreamingQueue<LoadRequest, kQueueSize> m_Requests;
  StreamingQueue<LoadResult, kQueueSize> m_Results;

  // Main thread
  int m_NextTicket = 1;
  std::map<int, FinishedLoad> m_Finished;  // results by ticket
  std::set<int> m_Outstanding;             // tickets that have not been collected or cancelled
};
